using Simulation;

namespace Game;

// The crowd's reactions to play. Most spectators support the home team.
public sealed partial class AudioMgr
{
    /// <summary>Distance in metres from the goal line at which an attack excites the crowd, distance of the ball from the goal at
    /// which the crowd shouts, and seconds after which it calms down.</summary>
    const float danger = 27, near = 19, calmDelay = 1.8f;
    /// <summary>Seconds of celebration after a home goal, and of silence after an away goal.</summary>
    const float afterGoal = 11, afterAwayGoal = 9;
    const int attack = 1, chance = 2, fear = 3, grief = 4, joy = 5;

    /// <summary>Mixer snapshots by mood, with the seconds to get there and back.</summary>
    static readonly (string Snapshot, float Rises, float Falls)[] moods =
        [("", 0, 0), ("attack", 0.7f, 2.2f), ("chance", 0.7f, 2.2f), ("fear", 0.6f, 2.5f), ("grief", 0.4f, 5), ("joy", 0.15f, 7)];

    /// <summary>Whether the last touch was a shot, so that the crowd reacts if it is saved.</summary>
    public bool IsShoot { get; set; }
    /// <summary>The team that touched the ball last; -1: none since play was stopped.</summary>
    public int PossessionID { get; set; } = -1;

    string currentSnapshot = "";
    bool isPaused, isGreeted;
    int currentMood, goalMood;
    float calmTime, goalMoodLeft;

    /// <summary>Name of the mixer's current snapshot.</summary>
    internal string Mood => currentSnapshot;

    void Blend(string snapshot, float seconds)
    {
        currentSnapshot = snapshot;
        if (!isPaused) Mixer.FadeTo(snapshot, seconds);
    }

    /// <summary>Turns the crowd down while the match is paused.</summary>
    bool UpdatePause()
    {
        bool paused = Launch?.IsPaused == true;
        if (paused == isPaused) return isPaused;
        isPaused = paused;
        Mixer.FadeTo(isPaused ? "pause" : currentSnapshot, 0.3f);
        return isPaused;
    }

    void FollowPlay(MatchSimulation match)
    {
        RestartState restart = match.GetReferee().GetRestartState();
        bool corner = restart.active && restart.kind == SetPieceType.Corner,
            penalty = restart.active && restart.kind == SetPieceType.Penalty;
        if ((corner || penalty) && !isGreeted) ReactToSetPiece(restart.takerSide, corner);
        isGreeted = corner || penalty;
        goalMoodLeft -= App.Delta;
        int newMood = goalMoodLeft > 0 ? goalMood : isGreeted ? attack : GetMood(match);
        calmTime = newMood < currentMood ? calmTime + App.Delta : 0;
        if (newMood == currentMood || newMood < currentMood && calmTime < calmDelay) return;
        if (newMood is chance or fear && newMood > currentMood)
            ChangeAudioPhase(newMood == chance ? AudioPhase.HomeCrit : AudioPhase.AwayCrit);
        else Enter(newMood, newMood > currentMood ? moods[newMood].Rises : moods[currentMood].Falls);
        (currentMood, calmTime) = (newMood, 0);
    }

    void Enter(int mood, float seconds) => Blend(mood == 0 ? audianceArray[0] : moods[mood].Snapshot, seconds);

    int GetMood(MatchSimulation match)
    {
        int side = PossessionID;
        if (side < 0 || !match.IsClockRunning()) return 0;
        Vector3 ball = match.GetBall().CurrentPos().ToSceneVector();
        float left = match.Defines.pitchHalfWL / 10000f + ball.X * match.GetTeam(side)!.GetDefendedSide();
        return left > danger ? 0 : new Vector2(left, ball.Z).Length() > near ? attack
            : side == 0 ? chance : fear;
    }

    /// <summary>Reacts to a corner or a penalty: with regret if a shot was turned behind, and then with applause or whistles for
    /// the taker.</summary>
    void ReactToSetPiece(int side, bool corner)
    {
        if (corner && IsShoot) ReactToMiss(side, 0.8f);
        if (side == 0) Request(AudioSlot.Applause, 0.6f);
        else Request(AudioSlot.Jeers, corner ? 0.6f : 1);
    }

    void ReactToMiss(int side, float volume) =>
        Request(side == 0 ? AudioSlot.HomeAttackFailed : AudioSlot.AwayAttackFailed, volume);

    /// <summary>Reacts to a save: with regret and, for the home goalkeeper, with applause.</summary>
    internal void ReactToTouch(int side, int player)
    {
        if (!IsShoot || Match?.FindPlayerById(player)?.IsGoalkeeper() != true) return;
        ReactToMiss(1 - side, 0.8f);
        if (side == 0) Request(AudioSlot.Applause, 0.7f);
        IsShoot = false;
    }

    /// <summary>Plays applause for a card to an away player, and protest for one to a home player.</summary>
    internal void ReactToCard(int side, bool red) =>
        Request(side == 0 ? AudioSlot.HomeFoul : AudioSlot.Applause, red ? 1 : 0.5f);

    internal void ReactToFrameHit()
    {
        if (Match is not { } match) return;
        bool atHome = match.GetBall().CurrentPos().x * match.GetTeam(0)!.GetDefendedSide() > 0;
        ReactToMiss(atHome ? 1 : 0, 1);
    }

    /// <summary>Plays applause at half-time; at full time cheers from the winner's supporters, and whistles after a home
    /// defeat.</summary>
    internal void EndPeriod(MatchPeriod period)
    {
        bool half = period is MatchPeriod.FirstHalf or MatchPeriod.FirstExtraTime;
        Request(AudioSlot.Applause, half ? 0.6f : 1);
        if (half || Match?.GetStatistics() is not { } score) return;
        int ahead = score.GetGoalCount(0) - score.GetGoalCount(1);
        if (ahead > 0) Request(AudioSlot.HomeGoal, 0.6f);
        if (ahead >= 0) return;
        Request(AudioSlot.AwayGoal);
        Request(AudioSlot.Jeers, 0.7f);
    }
}
