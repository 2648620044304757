using Simulation;

namespace Game;

// What the crowd makes of play: most are for the side at home.
public sealed partial class AudioMgr
{
    /// The crowd rises when an attack comes so near to the goal line, in metres, it shouts when the ball is so near to the goal
    /// itself, and it calms down so many seconds later.
    const float danger = 27, near = 19, breath = 1.8f;
    /// So many seconds it is beside itself after a goal, and so long it remembers a shot.
    const float afterGoal = 11, afterShot = 3;

    /// How excited it is, and the seconds in which it gets there.
    static readonly (string Snapshot, float Rises)[] moods = [("", 0), ("attack", 0.7f), ("chance", 0.7f), ("joy", 0.15f)];

    string heard = "";
    bool rests, isCorner;
    int excited;
    float calm, joy;
    double lastShot = -afterShot;

    void Blend(string snapshot, float seconds)
    {
        heard = snapshot;
        if (!rests) Mixer.Blend(snapshot, seconds);
    }

    /// Who stops the match wants to think, or to answer the telephone.
    bool Rests()
    {
        bool paused = Launch.Instance.Alive()?.IsPaused == true;
        if (paused == rests) return rests;
        rests = paused;
        Mixer.Blend(rests ? "pause" : heard, 0.3f);
        return rests;
    }

    void FollowPlay(MatchSimulation match)
    {
        RestartState restart = match.GetReferee().GetRestartState();
        bool corner = restart.active && restart.kind == SetPieceType.Corner;
        if (corner && !isCorner) GreetCorner(restart.takerSide);
        isCorner = corner;
        joy -= App.Delta;
        int wanted = joy > 0 ? 3 : corner || restart is { active: true, kind: SetPieceType.Penalty } ? 1 : Danger(match);
        calm = wanted < excited ? calm + App.Delta : 0;
        if (wanted == excited || wanted < excited && calm < breath) return;
        Blend(wanted == 0 ? audianceArray[0] : moods[wanted].Snapshot, wanted > excited ? moods[wanted].Rises : 2.2f);
        (excited, calm) = (wanted, 0);
    }

    static int Danger(MatchSimulation match)
    {
        int side = match.GetControlSide();
        if (side < 0 || !match.IsClockRunning()) return 0;
        Vector3 ball = match.GetBall().CurrentPos().ToSceneVector();
        float left = match.Defines.pitchHalfWL / 10000f + ball.X * match.GetTeam(side)!.GetDefendedSide();
        return left > danger ? 0 : new Vector2(left, ball.Z).Length() > near ? 1 : 2;
    }

    /// A shot that somebody turned round the post is regretted, and then everybody claps the taker on.
    void GreetCorner(int side)
    {
        if (App.Now - lastShot < afterShot) Miss(side, 0.8f);
        Request(AudioSlot.Applause, side == MatchAudioMgr.Host ? 0.6f : 0.25f);
    }

    void Miss(int side, float volume) =>
        Request(side == MatchAudioMgr.Host ? AudioSlot.HomeAttackFailed : AudioSlot.AwayAttackFailed, volume);

    internal void HitFrame()
    {
        if (Match is not { } match) return;
        bool atHome = match.GetBall().CurrentPos().x * match.GetTeam(0)!.GetDefendedSide() > 0;
        Miss(atHome ? 1 : 0, 1);
    }

    /// Half time is clapped, a victory is cheered.
    internal void EndPeriod(MatchPeriod period)
    {
        bool half = period is MatchPeriod.FirstHalf or MatchPeriod.FirstExtraTime;
        Request(AudioSlot.Applause, half ? 0.6f : 1);
        int host = MatchAudioMgr.Host;
        if (!half && Match?.GetStatistics() is { } score && score.GetGoalCount(host) > score.GetGoalCount(1 - host))
            Request(AudioSlot.HomeGoal, 0.6f);
    }
}
