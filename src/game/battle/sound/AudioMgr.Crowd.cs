using Simulation;

namespace Game;

// What the crowd makes of play: most are for the side at home.
public sealed partial class AudioMgr
{
    /// <summary>The crowd rises when an attack comes so near to the goal line, in metres, it shouts when the ball is so near to
    /// the goal itself, and it calms down so many seconds later.</summary>
    const float danger = 27, near = 19, breath = 1.8f;
    /// <summary>So many seconds it is beside itself after a goal, or silent after one of the guests.</summary>
    const float afterGoal = 11, afterLost = 9;
    const int attack = 1, chance = 2, fear = 3, grief = 4, joy = 5;

    /// <summary>How excited it is, the seconds in which it gets there, and those in which it comes back.</summary>
    static readonly (string Snapshot, float Rises, float Falls)[] moods =
        [("", 0, 0), ("attack", 0.7f, 2.2f), ("chance", 0.7f, 2.2f), ("fear", 0.6f, 2.5f), ("grief", 0.4f, 5), ("joy", 0.15f, 7)];

    /// <summary>A shot was the last that was done with the ball: who turns it round the post is heard to.</summary>
    public bool IsShoot { get; set; }
    /// <summary>The side that touched the ball last; -1: nobody since play was stopped.</summary>
    public int PossessionID { get; set; } = -1;

    string heard = "";
    bool rests, isGreeted;
    int excited, feels;
    float calm, feelsLeft;

    /// <summary>The mixer's snapshot that it has gone over to.</summary>
    internal string Mood => heard;

    void Blend(string snapshot, float seconds)
    {
        heard = snapshot;
        if (!rests) Mixer.Blend(snapshot, seconds);
    }

    /// <summary>Who stops the match wants to think, or to answer the telephone.</summary>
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
        bool corner = restart.active && restart.kind == SetPieceType.Corner,
            penalty = restart.active && restart.kind == SetPieceType.Penalty;
        if ((corner || penalty) && !isGreeted) Greet(restart.takerSide, corner);
        isGreeted = corner || penalty;
        feelsLeft -= App.Delta;
        int wanted = feelsLeft > 0 ? feels : isGreeted ? attack : Danger(match);
        calm = wanted < excited ? calm + App.Delta : 0;
        if (wanted == excited || wanted < excited && calm < breath) return;
        if (wanted is chance or fear && wanted > excited)
            ChangeAudioPhase(wanted == chance ? AudioPhase.HomeCrit : AudioPhase.AwayCrit);
        else Enter(wanted, wanted > excited ? moods[wanted].Rises : moods[excited].Falls);
        (excited, calm) = (wanted, 0);
    }

    void Enter(int mood, float seconds) => Blend(mood == 0 ? audianceArray[0] : moods[mood].Snapshot, seconds);

    int Danger(MatchSimulation match)
    {
        int side = PossessionID;
        if (side < 0 || !match.IsClockRunning()) return 0;
        Vector3 ball = match.GetBall().CurrentPos().ToSceneVector();
        float left = match.Defines.pitchHalfWL / 10000f + ball.X * match.GetTeam(side)!.GetDefendedSide();
        return left > danger ? 0 : new Vector2(left, ball.Z).Length() > near ? attack
            : side == MatchAudioMgr.Host ? chance : fear;
    }

    /// <summary>A shot that somebody turned round the post is regretted. Then everybody claps the taker on, or whistles at
    /// him.</summary>
    void Greet(int side, bool corner)
    {
        if (corner && IsShoot) Miss(side, 0.8f);
        if (side == MatchAudioMgr.Host) Request(AudioSlot.Applause, 0.6f);
        else Request(AudioSlot.Jeers, corner ? 0.6f : 1);
    }

    void Miss(int side, float volume) =>
        Request(side == MatchAudioMgr.Host ? AudioSlot.HomeAttackFailed : AudioSlot.AwayAttackFailed, volume);

    /// <summary>A keeper has turned a shot away: who saw it in sighs, and at home he is clapped.</summary>
    internal void SeeTouch(int side, int player)
    {
        if (!IsShoot || Match?.FindPlayerById(player)?.IsGoalkeeper() != true) return;
        Miss(1 - side, 0.8f);
        if (side == MatchAudioMgr.Host) Request(AudioSlot.Applause, 0.7f);
        IsShoot = false;
    }

    /// <summary>A card for a guest is clapped, one for the own side is not.</summary>
    internal void SeeCard(int side, bool red) =>
        Request(side == MatchAudioMgr.Host ? AudioSlot.HomeFoul : AudioSlot.Applause, red ? 1 : 0.5f);

    internal void HitFrame()
    {
        if (Match is not { } match) return;
        bool atHome = match.GetBall().CurrentPos().x * match.GetTeam(0)!.GetDefendedSide() > 0;
        Miss(atHome ? 1 : 0, 1);
    }

    /// <summary>Half time is clapped, a victory is cheered by those who came for the winner, and a defeat at home is whistled
    /// at.</summary>
    internal void EndPeriod(MatchPeriod period)
    {
        bool half = period is MatchPeriod.FirstHalf or MatchPeriod.FirstExtraTime;
        Request(AudioSlot.Applause, half ? 0.6f : 1);
        if (half || Match?.GetStatistics() is not { } score) return;
        int ahead = score.GetGoalCount(MatchAudioMgr.Host) - score.GetGoalCount(1 - MatchAudioMgr.Host);
        if (ahead > 0) Request(AudioSlot.HomeGoal, 0.6f);
        if (ahead >= 0) return;
        Request(AudioSlot.AwayGoal);
        Request(AudioSlot.Jeers, 0.7f);
    }
}
