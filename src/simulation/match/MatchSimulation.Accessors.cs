namespace Simulation;

public sealed partial class MatchSimulation
{
    public Ball GetBall() => ball;
    public MatchReferee GetReferee() => referee;
    public MatchStatistics GetStatistics() => statistics;
    public StoryMatchDirector? GetStoryDirector() => storyDirector;
    public MatchOfficialsCrew GetOfficialsCrew() => officialsCrew;
    public AnimationLibrary GetAnimationLibrary() => Options.Animations;

    /// <summary>Time since the start; counts every step.</summary>
    public ulong GetMatchTimeMs() => stepClock;
    /// <summary>Time in which the clock ran.</summary>
    public ulong GetMatchClock() => runningTime;
    int ILineUpMatch.MatchSeconds => Defines.kMatchTotalTimeSec;
    /// <summary>The shown match time: starts at its period's start and runs on.</summary>
    public ulong GetPeriodStartTime() => shownClock;
    public ulong GetHistoryBaseTime() => historyBaseTime;
    public int MatchTimeSpeed => Defines.kMatchTimeSpeed;

    public MatchPeriod GetPeriod() => period;
    public SetPieceType GetSetPieceType() => setPieceType;
    public bool IsPlayStopped() => playStopped;
    /// <summary>Until the ball has been kicked: play resumes at the beginning of the step with the touch.</summary>
    public bool IsTaking(SetPieceType kind) => setPieceType == kind && (playStopped || historyBaseTime == stepClock);
    public bool IsClockRunning() => ballInPlay && !playStopped;
    /// <summary>The ball is in play.</summary>
    public bool IsHoldFlagSet() => ballInPlay;
    public void SetHoldFlag() => ballInPlay = true;
    public void ClearHoldFlag() => ballInPlay = false;
    public bool IsInputEnabled() => inputEnabled;
    public void EnableInput() => inputEnabled = true;
    public void DisableInput() => inputEnabled = false;
    /// <summary>A goal was scored and play has not begun again.</summary>
    public bool GetRestartFlag() => goalScored;
    public bool IsBallInGoal() => ballInGoal;
    /// <summary>Somebody else plays along over a network.</summary>
    public bool GetSecondaryFlag() => Options.IsOnline;
    public bool IsPlayback() => isPlayback;
    public bool IsGameOver() => gameOver;
    /// <summary>A side got the pause it asked for: no step until somebody ends it.</summary>
    public bool IsSetting() => isSetting;
    public MatchPlayer? Scorer => scorer;
    /// <summary>ms since the goal.</summary>
    public ulong CelebrationTime => goalCelebrationTime;

    public MatchTeam? GetTeam(int side) => side is 0 or 1 ? teams[side] : null;
    /// <summary>The side of the person in front of the screen; -1 when nobody plays here.</summary>
    public int GetUserSide() => userSide;
    /// <summary>A lesson may put the person on the other side.</summary>
    public void SetLocalSide(int side) => userSide = side;
    /// <summary>For notices, camera and panels, which need a side even when nobody plays.</summary>
    public MatchTeam GetLocalTeam() => teams[localSide];
    public MatchTeam GetOpponentTeam() => teams[otherSide];
    int localSide => userSide == 1 ? 1 : 0;
    int otherSide => 1 - localSide;
    public int GetTeamStat(int side) => statistics.GetGoalCount(side);

    /// <summary>On the pitch or not.</summary>
    public MatchPlayer? FindPlayerById(int playerIndex) =>
        teams[0].GetPlayerByIndex(playerIndex) ?? teams[1].GetPlayerByIndex(playerIndex);

    /// <summary>Players on the pitch only.</summary>
    public void CollectTeamPlayers(int side, List<MatchPlayer> players) => teams[side].AddActivePlayers(players);

    /// <summary>Everybody who plays, in place of what the list held.</summary>
    public void CollectPlayers(List<MatchPlayer> players)
    {
        players.Clear();
        CollectTeamPlayers(0, players);
        CollectTeamPlayers(1, players);
    }

    public void CollectOfficials(List<MatchPlayerBase> figures) => officialsCrew.AppendOfficials(figures);

    // Lessons set these between steps.

    [ByHand] public MatchRecorderState RecorderState { get; set; }
    /// <summary>The computer's players keep the ball for themselves, and no side starts a move that its coach taught
    /// it.</summary>
    [ByHand] public bool NoPass { get; set; }
    [ByHand] public bool NoPerk { get; set; }
    /// <summary>Whoever learns to shoot is to score: shots fly between the posts, and keepers stay on their lines and dive past
    /// them.</summary>
    [ByHand] public bool ShotsGoIn { get; set; }
    /// <summary>Play goes on, and no time passes: a script has something to say first.</summary>
    [ByHand] public bool ClockStands { get; set; }

    // Word to the outside

    /// <summary>A notice of three parts for the user: text, two numbers, one more text.</summary>
    public void SendMatchEventNotify(string a, int b, int c, string d) =>
        View.Show(new MatchSignal(MatchSignalKind.Notice, A: b, B: c, Text: a, Text2: d));
}
