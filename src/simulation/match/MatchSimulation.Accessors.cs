namespace Simulation;

public sealed partial class MatchSimulation
{
    public Ball GetBall() => ball;
    public MatchReferee GetReferee() => referee;
    public MatchStatistics GetStatistics() => statistics;
    public StoryMatchDirector? GetStoryDirector() => storyDirector;
    public MatchOfficialsCrew GetOfficialsCrew() => officialsCrew;
    public AnimationLibrary GetAnimationLibrary() => Options.Animations;

    /// <summary>Time since the start. Advances with every step.</summary>
    public ulong GetMatchTimeMs() => clock.StepClock;
    /// <summary>Time during which the clock was running.</summary>
    public ulong GetMatchClock() => clock.RunningTime;
    int ILineUpMatch.MatchSeconds => Defines.kMatchTotalTimeSec;
    /// <summary>The match clock as displayed. Each period sets it to its own start time.</summary>
    public ulong GetPeriodStartTime() => clock.DisplayedTime;
    public ulong GetHistoryBaseTime() => lastRestartTime;
    int ILineUpMatch.MatchTimeSpeed => Defines.kMatchTimeSpeed;

    public MatchPeriod GetPeriod() => period;
    public SetPieceType GetSetPieceType() => setPieceType;
    public bool IsPlayStopped() => playStopped;
    /// <summary>True until the ball has been kicked, including the step of the kick, at the beginning of which play
    /// resumes.</summary>
    public bool IsTaking(SetPieceType kind) => setPieceType == kind && (playStopped || lastRestartTime == clock.StepClock);
    public bool IsClockRunning() => ballInPlay && !playStopped;
    /// <summary>Whether the ball is in play.</summary>
    public bool IsHoldFlagSet() => ballInPlay;
    public void SetHoldFlag() => ballInPlay = true;
    public void ClearHoldFlag() => ballInPlay = false;
    public bool IsInputEnabled() => inputEnabled;
    public void EnableInput() => inputEnabled = true;
    public void DisableInput() => inputEnabled = false;
    /// <summary>Same as `Options.IsOnline`.</summary>
    public bool GetSecondaryFlag() => Options.IsOnline;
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
    /// <summary>Milliseconds since the goal.</summary>
    public ulong CelebrationTime => celebration.Time;

    /// <summary>The dribbler; kept while the ball is loose.</summary>
    public MatchPlayer? GetPossessionPlayer() => Possession.Owner;
    /// <summary>The player with the ball in his hands.</summary>
    public MatchPlayer? GetHolder() => Possession.Holder;
    public void SetBallHolder(MatchPlayer? player) => Possession.Holder = player;
    public void SetLastPasser(MatchPlayer? player) => Possession.LastPasser = player;
    /// <summary>Team that touched the ball last; -1: none since the restart.</summary>
    public int GetPossessionTeamIndex() => Possession.Side;
    /// <summary>Team 0 while nobody has the ball.</summary>
    public MatchTeam GetPossessionTeam() => Possession.Team;
    /// <summary>The last player of the team in possession who took the ball.</summary>
    public MatchPlayer? GetPossessionTeamLeadPlayer() => Possession.LeadPlayer;
    /// <summary>Team that has the ball in its hands or will reach it first; -1: neither.</summary>
    public int GetControlSide() => Possession.ControlSide;
    public int GetLastTouchSide(BallTouchKind kind) => Possession.GetLastTouchSide(kind);

    public MatchTeam? GetTeam(int side) => side is 0 or 1 ? teams[side] : null;
    /// <summary>Team of the user at this machine; -1: none.</summary>
    public int GetUserSide() => userSide;
    /// <summary>Gives the user another team, as some lessons do.</summary>
    public void SetLocalSide(int side) => userSide = side;
    /// <summary>The user's team, or team 0 if no user plays, since notices, camera and panels need one.</summary>
    public MatchTeam GetLocalTeam() => teams[localSide];
    public MatchTeam GetOpponentTeam() => teams[otherSide];
    int localSide => userSide == 1 ? 1 : 0;
    int otherSide => 1 - localSide;
    public int GetTeamStat(int side) => statistics.GetGoalCount(side);

    /// <summary>Finds a player by his index, whether he is on the pitch or not.</summary>
    public MatchPlayer? FindPlayerById(int playerIndex) =>
        teams[0].GetPlayerByIndex(playerIndex) ?? teams[1].GetPlayerByIndex(playerIndex);

    /// <summary>Adds the team's players who are on the pitch.</summary>
    public void CollectTeamPlayers(int side, List<MatchPlayer> players) => teams[side].AddActivePlayers(players);

    /// <summary>Replaces the contents of the list by all players on the pitch.</summary>
    public void CollectPlayers(List<MatchPlayer> players)
    {
        players.Clear();
        CollectTeamPlayers(0, players);
        CollectTeamPlayers(1, players);
    }

    public void CollectOfficials(List<MatchPlayerBase> figures) => officialsCrew.AppendOfficials(figures);

    // Set by lessons, between steps

    [NoSnapshot] public LessonSettings Lesson { get; set; }
    /// <summary>Whether the clock stands still while play continues, because a script has something to show first.</summary>
    [NoSnapshot] public bool IsClockPaused { get; set; }

    // Notices

    /// <summary>Shows a notice to the user: key of its text, duration in seconds, icon, and "1" to add the direction of
    /// play.</summary>
    public void SendMatchEventNotify(string textKey, int seconds, int icon, string showsDirection) =>
        Signals.Send(new MatchSignal(MatchSignalKind.Notice, A: seconds, B: icon, Text: textKey, Text2: showsDirection));
}
