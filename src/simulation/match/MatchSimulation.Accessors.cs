namespace Simulation;

public sealed partial class MatchSimulation
{
    public Ball GetBall() => ball;
    public MatchReferee GetReferee() => referee;
    public MatchStatistics GetStatistics() => statistics;
    public StoryMatchDirector? GetStoryDirector() => storyDirector;
    public MatchOfficialsCrew GetOfficialsCrew() => officialsCrew;
    internal AnimationLibrary GetAnimationLibrary() => Options.Animations;

    /// <summary>Milliseconds since the match began. Advances with every step, also while play is stopped.</summary>
    public ulong GetMatchTimeMs() => clock.StepClock;
    /// <summary>Milliseconds during which the match clock was running, over all periods.</summary>
    public ulong GetMatchClock() => clock.RunningTime;
    int ILineUpMatch.MatchSeconds => Defines.kMatchTotalTimeSec;
    /// <summary>Time on the scoreboard in ms, despite the name. Each period starts at a fixed time, however long the previous one
    /// lasted.</summary>
    public ulong GetPeriodStartTime() => clock.DisplayedTime;
    /// <summary>Match time at which the last restart was taken, in ms.</summary>
    public ulong GetHistoryBaseTime() => lastRestartTime;
    int ILineUpMatch.MatchTimeSpeed => Defines.kMatchTimeSpeed;

    public MatchPeriod GetPeriod() => period;
    public SetPieceType GetSetPieceType() => setPieceType;
    public bool IsPlayStopped() => playStopped;
    /// <summary>Whether a restart of this kind is being taken: from the whistle up to and including the step in which the ball is
    /// kicked.</summary>
    public bool IsTaking(SetPieceType kind) => setPieceType == kind && (playStopped || lastRestartTime == clock.StepClock);
    public bool IsClockRunning() => ballInPlay && !playStopped;
    /// <summary>Whether the ball is in play, or the taker of a restart may bring it into play.</summary>
    public bool IsHoldFlagSet() => ballInPlay;
    public void SetHoldFlag() => ballInPlay = true;
    public void ClearHoldFlag() => ballInPlay = false;
    public bool IsInputEnabled() => inputEnabled;
    public void EnableInput() => inputEnabled = true;
    internal void DisableInput() => inputEnabled = false;
    /// <summary>Whether the match was arranged online. Same as `Options.IsOnline`.</summary>
    internal bool GetSecondaryFlag() => Options.IsOnline;
    /// <summary>Whether a replay is being shown.</summary>
    public bool IsPlayback() => celebration.IsReplaying;
    public void EnterPlayback() => celebration.EnterPlayback();
    public void CloseReplay() => celebration.CloseReplay();
    public bool IsGameOver() => gameOver;
    /// <summary>Whether a team is taking a time-out. No step runs until `ContinueAfterPause`.</summary>
    public bool IsSetting() => isSetting;

    /// <summary>Whether a goal was scored and play has not restarted yet.</summary>
    public bool GetRestartFlag() => goalDetector.GoalScored;
    public bool IsBallInGoal() => goalDetector.BallInGoal;
    /// <summary>Team that scored the last goal.</summary>
    public int GetEventSide() => goalDetector.ScoringSide;
    public MatchPlayer? Scorer => goalDetector.Scorer;
    /// <summary>Milliseconds since the goal; 0: there was none, or its replay has begun.</summary>
    internal ulong CelebrationTime => celebration.Time;

    /// <summary>The player who has the ball. While it is loose: the one who had it last, until another player clearly gets to it
    /// first.</summary>
    public MatchPlayer? GetPossessionPlayer() => Possession.Owner;
    /// <summary>The player with the ball in his hands.</summary>
    public MatchPlayer? GetHolder() => Possession.Holder;
    public void SetBallHolder(MatchPlayer? player) => Possession.Holder = player;
    internal void SetLastPasser(MatchPlayer? player) => Possession.LastPasser = player;
    /// <summary>Team that touched the ball last; -1: nobody has since the restart.</summary>
    public int GetPossessionTeamIndex() => Possession.Side;
    /// <summary>The team that touched the ball last; team 0 if nobody has since the restart.</summary>
    public MatchTeam GetPossessionTeam() => Possession.Team;
    /// <summary>The player who took the ball last; `null`: nobody has since the restart.</summary>
    public MatchPlayer? GetPossessionTeamLeadPlayer() => Possession.LeadPlayer;
    /// <summary>Team that holds the ball in its hands or will reach it first; -1: both will reach it at the same time.</summary>
    public int GetControlSide() => Possession.ControlSide;
    internal int GetLastTouchSide(BallTouchKind kind) => Possession.GetLastTouchSide(kind);

    public MatchTeam? GetTeam(int side) => side is 0 or 1 ? teams[side] : null;
    /// <summary>Team of the user at this machine; -1: none.</summary>
    public int GetUserSide() => userSide;
    /// <summary>Gives the user another team, as some lessons do.</summary>
    public void SetLocalSide(int side) => userSide = side;
    /// <summary>The user's team. Team 0 if no user plays, because notices, camera and panels need a team.</summary>
    public MatchTeam GetLocalTeam() => teams[localSide];
    public MatchTeam GetOpponentTeam() => teams[otherSide];
    int localSide => userSide == 1 ? 1 : 0;
    int otherSide => 1 - localSide;
    public int GetTeamStat(int side) => statistics.GetGoalCount(side);

    /// <summary>Finds a player by his index, whether he is on the pitch or not.</summary>
    public MatchPlayer? FindPlayerById(int playerIndex) =>
        teams[0].GetPlayerByIndex(playerIndex) ?? teams[1].GetPlayerByIndex(playerIndex);

    /// <summary>Appends the team's players on the pitch to `players`.</summary>
    internal void CollectTeamPlayers(int side, List<MatchPlayer> players) => teams[side].AddActivePlayers(players);

    /// <summary>Replaces the contents of `players` by all players on the pitch.</summary>
    internal void CollectPlayers(List<MatchPlayer> players)
    {
        players.Clear();
        CollectTeamPlayers(0, players);
        CollectTeamPlayers(1, players);
    }

    public void CollectOfficials(List<MatchPlayerBase> figures) => officialsCrew.AppendOfficials(figures);

    // Set by lessons and scripts, between steps

    [NoSnapshot] public LessonSettings Lesson { get; set; }
    /// <summary>Whether a script has stopped the match clock although play continues.</summary>
    [NoSnapshot] public bool IsClockPaused { get; set; }

    // Notices

    /// <summary>Shows the text with the key `textKey` to the user, for this number of seconds. `showsDirection`: "1" adds arrows
    /// in the direction of play.</summary>
    internal void SendMatchEventNotify(string textKey, int seconds, int icon, string showsDirection) =>
        Signals.Send(new MatchSignal(MatchSignalKind.Notice, A: seconds, B: icon, Text: textKey, Text2: showsDirection));
}
