namespace Simulation;

/// <summary>Current intention of a team, which also determines the function of its user's buttons.</summary>
public enum ControlMode
{
    /// <summary>In possession in its own half: the shot button clears the ball.</summary>
    AttackFromOwnHalf = 1,
    Attack,
    Defence,
    OwnRestart,
    OpponentKickOff,
}

/// <summary>One team of a match: its players, which of them is under control, and how it is doing in the contest for the ball.
/// Positions: 10000 = 1 m. Times: ms.</summary>
public sealed partial class MatchTeam : Undoable
{
    const int kSwitchCooldown = 1000;
    const ulong kSlidePause = 50000;

    [Scratch] readonly MatchSimulation match;
    readonly TeamData teamData;
    readonly int teamIndex;
    readonly TeamPositioning positioning;
    readonly TeamTacticRoutineManager tacticRoutines;
    /// <summary>All players in the order of the line-up, on the pitch or not.</summary>
    readonly List<MatchPlayer> players = new(11);

    readonly BallContest contest;
    /// <summary>Bonus in the aerial duel after a cross.</summary>
    SFix contestBias;
    int goalCount;
    ulong nextSlide;

    /// <summary>The last player of this team who took the ball, also after it is lost.</summary>
    MatchPlayer? ballHolder;
    PlayerActionType lastTouchAction;
    MatchPlayer? lastDefender;

    /// <summary>Receiver of the next short pass.</summary>
    MatchPlayer? focusPlayer;
    /// <summary>The player for whom the ball is meant. He goes for it even if others would reach it sooner.</summary>
    MatchPlayer? firstToBallOverride;

    public MatchTeam(int teamIndex, MatchSimulation match, TeamData teamData)
    {
        this.teamIndex = teamIndex;
        this.match = match;
        this.teamData = teamData;
        teamData.Match = match;
        contest = new BallContest(this);
        positioning = new TeamPositioning(this);
        tacticRoutines = new TeamTacticRoutineManager(this);
    }

    internal KeeperStaminaPenalty KeeperStaminaPenalty { get; } = new();

    public ControlMode ControlMode { get; private set; } = ControlMode.AttackFromOwnHalf;

    /// <summary>Whether the ball is this team's to play, which decides what the user's buttons mean. `ControlMode` reacts more
    /// slowly: a team that has lost the ball keeps attacking for a while, in case it wins the ball back.</summary>
    public bool HasBallToPlay
    {
        get
        {
            // A restart belongs to the team that takes it, whoever attacked before.
            if (!match.IsClockRunning())
                return match.GetReferee().GetRestartState() is { active: true } restart
                    ? restart.takerSide == teamIndex : ControlMode is not (ControlMode.Defence or ControlMode.OpponentKickOff);
            var opponent = GetOpponent();
            if (match.GetPossessionPlayer()?.GetTeam() == this) return !opponent.CanPlayBallAlone();
            // The opponents touched the ball last, but this team gets to it first and can play it first time.
            return CanPlayBallAlone();
        }
    }

    /// <summary>Mode that decides what the user's buttons do, and how they are labelled.</summary>
    public ControlMode ButtonMode =>
        !HasBallToPlay ? ControlMode == ControlMode.OpponentKickOff ? ControlMode : ControlMode.Defence
        : match.IsClockRunning() ? AttackMode : ControlMode;

    ControlMode AttackMode
    {
        get
        {
            const long margin = 10000;
            bool isOutOfOwnHalf = match.GetBall().PredictL(0).x * GetDefendedSide() < margin;
            return isOutOfOwnHalf ? ControlMode.Attack : ControlMode.AttackFromOwnHalf;
        }
    }

    /// <summary>Creates the players in these slots of the line-up, counted from 1.</summary>
    public void CreatePlayers(IReadOnlyList<int> slots)
    {
        foreach (int slot in slots)
            players.Add(new MatchPlayer(slot - 1 + teamIndex * GameDefines.kPlayerNum, this, teamData.GetPlayerData(slot - 1)));
        controlledPlayer = players[0];
    }

    /// <summary>Clears the state of the previous situation. Called before every restart. `ball`: where the restart is
    /// taken.</summary>
    public void ResetSituation(FixVector3 ball)
    {
        contest.Reset();
        contestBias = default;
        ballHolder = lastDefender = null;
        lastTouchAction = PlayerActionType.None;
        SetFocusPlayer(null);
        firstToBallOverride = switchCandidate = null;
        controlledPlayer = FindFirstActive() ?? players[0];
        foreach (var player in players)
            if (player.IsOnPitch()) player.ResetSituation(ball);
        tacticRoutines.ResetSituation();
        positioning.Clear();
        switchCooldown = kSwitchCooldown;
        pressureSwitchPending = false;
        KeeperStaminaPenalty.Clear();
    }

    /// <summary>Prepares the team for starting a match over: players who were sent off or injured play again.</summary>
    internal void ResetMatchState()
    {
        keeperStandIn = null;
        goalCount = 0;
        nextSlide = 0;
        foreach (var player in players) player.ResetForPeriod();
        tacticRoutines.ResetState();
        positioning.ClearRuns();
        SetControlledPlayer(controlledPlayer);
        KeeperStaminaPenalty.Clear();
    }

    MatchPlayer? FindFirstActive()
    {
        foreach (var player in players)
            if (player.IsOnPitch()) return player;
        return null;
    }

    /// <summary>Removes all references to a player who has left the pitch.</summary>
    internal void OnPlayerLeft(MatchPlayer player)
    {
        if (focusPlayer == player) SetFocusPlayer(null);
        if (firstToBallOverride == player) firstToBallOverride = null;
        if (switchCandidate == player) switchCandidate = null;
        if (lastDefender == player) lastDefender = null;
        if (controlledPlayer == player) controlledPlayer = GetFirstToBall() ?? player;
        if (player.IsGoalkeeper()) ReplaceKeeper(player);
    }

    /// <summary>Gives the position and shirt of a goalkeeper who has left to the best goalkeeper among the other
    /// players.</summary>
    void ReplaceKeeper(MatchPlayer keeper)
    {
        MatchPlayer? best = null;
        SFix bestSkill = default;
        foreach (var player in players)
        {
            if (!player.IsOnPitch()) continue;
            SFix skill = default;
            for (var stat = PlayerProperty.KeeperSave; stat <= PlayerProperty.KeeperCatch; stat++)
                skill += player.GetPlayerData().GetStat(stat);
            if (best != null && skill <= bestSkill) continue;
            best = player;
            bestSkill = skill;
        }
        if (best == null) return;
        if (keeper != keeperStandIn) keeperSlot = GetSlot(keeper.GetPlayerIndex());
        keeperStandIn = best;
        best.TakeOverRole();
        if (match.IsNetplay) match.Notifier.ReportKeeperReplacement(keeper, best);
        match.Signals.Send(new(MatchSignalKind.Substitution, teamIndex, best.GetPlayerIndex(), keeper.GetPlayerIndex()));
    }

    public void Release()
    {
        foreach (var player in players) player.Dispose();
        foreach (var slot in controlSlots) slot.Teardown();
        controlSlots.Clear();
        tacticRoutines.Release();
        teamData.Match = null;
    }
}
