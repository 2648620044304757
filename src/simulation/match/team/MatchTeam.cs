namespace Simulation;

/// <summary>What the two sides want from each other at this moment, and so what the buttons mean.</summary>
public enum ControlMode
{
    /// <summary>In possession inside the own half: the shot button clears.</summary>
    AttackFromOwnHalf = 1,
    Attack,
    Defence,
    OwnRestart,
    OpponentKickOff,
}

/// <summary>One side of a match: its players, whom its user steers, and how it stands against the other side.
/// Positions: 10000 = 1 m. Times: ms.</summary>
public sealed partial class MatchTeam : Undoable
{
    const int kCooldown = 1000;
    const ulong kSlidePause = 50000;

    [Scratch] readonly MatchSimulation match;
    readonly TeamData teamData;
    readonly int teamIndex;
    readonly TeamPositioning positioning;
    readonly TeamTacticRoutineManager tacticRoutines;
    /// <summary>In the order of the line-up, on the pitch or not.</summary>
    readonly List<MatchPlayer> players = new(11);

    bool canPlayBall;
    int minReachTime = 100;
    int minInterceptTime = 100;
    SFix rawControlRatio = SFix.kOne;
    /// <summary>0.5 to 1.5</summary>
    SFix controlRatio = SFix.kOne;
    bool inControl;
    SFix contestBias;
    int goalCount;
    ulong nextSlide;

    /// <summary>The last of this side to take the ball, kept after it is lost.</summary>
    MatchPlayer? ballHolder;
    PlayerActionType lastTouchAction;
    MatchPlayer? lastDefender;

    /// <summary>Whom a short pass is meant for.</summary>
    MatchPlayer? focusPlayer;
    MatchPlayer? firstToBallOverride;

    public MatchTeam(int teamIndex, MatchSimulation match, TeamData teamData)
    {
        this.teamIndex = teamIndex;
        this.match = match;
        this.teamData = teamData;
        teamData.Match = match;
        positioning = new TeamPositioning(this);
        tacticRoutines = new TeamTacticRoutineManager(this);
    }

    public KeeperPressure KeeperPressure { get; } = new();

    public ControlMode ControlMode { get; private set; } = ControlMode.AttackFromOwnHalf;

    /// <summary>Whoever has the ball decides what a person's keys mean. The mode is slower: a side that has lost the ball still
    /// attacks for a while, to see whether it gets it back.</summary>
    public bool HasBallToPlay
    {
        get
        {
            // A corner or a throw-in of the others is theirs, whoever attacked before.
            if (!match.IsClockRunning())
                return match.GetReferee().GetRestartState() is { active: true } restart
                    ? restart.takerSide == teamIndex : ControlMode is not (ControlMode.Defence or ControlMode.OpponentKickOff);
            var opponent = GetOpponent();
            bool theirsAlone = opponent.canPlayBall && !canPlayBall;
            if (match.GetPossessionPlayer()?.GetTeam() == this) return !theirsAlone;
            // Theirs was the last touch, but nobody there can have the ball before him: he plays it first time.
            return !opponent.canPlayBall && canPlayBall;
        }
    }

    /// <summary>What a person's keys mean now: words beside them must not say "pass" when they press.</summary>
    public ControlMode KeyMode =>
        !HasBallToPlay ? ControlMode == ControlMode.OpponentKickOff ? ControlMode : ControlMode.Defence
        : match.IsClockRunning() ? AttackMode : ControlMode;

    ControlMode AttackMode
    {
        get
        {
            const long inside = 10000;
            bool isOut = match.GetBall().PredictL(0).x * GetDefendedSide() < inside;
            return isOut ? ControlMode.Attack : ControlMode.AttackFromOwnHalf;
        }
    }

    /// <summary>Shirt slots count from 1.</summary>
    public void CreatePlayers(IReadOnlyList<int> slots)
    {
        foreach (int slot in slots)
            players.Add(new MatchPlayer(slot - 1 + teamIndex * GameDefines.kPlayerNum, this, teamData.GetPlayerData(slot - 1)));
        controlledPlayer = players[0];
    }

    /// <summary>Before every restart. `ball` is where it will lie.</summary>
    public void ResetSituation(FixVector3 ball)
    {
        canPlayBall = inControl = false;
        minReachTime = minInterceptTime = 100;
        rawControlRatio = controlRatio = SFix.kOne;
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
        switchCooldown = kCooldown;
        pressureSwitchPending = false;
        KeeperPressure.Clear();
    }

    /// <summary>Before a match that begins anew: whoever was sent off or hurt plays again.</summary>
    public void ResetMatchState()
    {
        keeperStandIn = null;
        goalCount = 0;
        nextSlide = 0;
        foreach (var player in players) player.ResetForPeriod();
        tacticRoutines.ResetState();
        positioning.ForgetRuns();
        SetControlledPlayer(controlledPlayer);
        KeeperPressure.Clear();
    }

    MatchPlayer? FindFirstActive()
    {
        foreach (var player in players)
            if (player.IsOnPitch()) return player;
        return null;
    }

    /// <summary>He is off the pitch from now on: nothing may wait for him.</summary>
    public void OnPlayerLeft(MatchPlayer player)
    {
        if (focusPlayer == player) SetFocusPlayer(null);
        if (firstToBallOverride == player) firstToBallOverride = null;
        if (switchCandidate == player) switchCandidate = null;
        if (lastDefender == player) lastDefender = null;
        if (controlledPlayer == player) controlledPlayer = GetFirstToBall() ?? player;
        if (player.IsGoalkeeper()) ReplaceKeeper(player);
    }

    /// <summary>The best pair of hands among those who are left takes the place and the shirt of a keeper who has left.</summary>
    void ReplaceKeeper(MatchPlayer keeper)
    {
        MatchPlayer? best = null;
        SFix bestHands = default;
        foreach (var player in players)
        {
            if (!player.IsOnPitch()) continue;
            SFix hands = default;
            for (var stat = PlayerProperty.KeeperSave; stat <= PlayerProperty.KeeperCatch; stat++)
                hands += player.GetPlayerData().GetStat(stat);
            if (best != null && hands <= bestHands) continue;
            best = player;
            bestHands = hands;
        }
        if (best == null) return;
        if (keeper != keeperStandIn) keeperSlot = GetSlot(keeper.GetPlayerIndex());
        keeperStandIn = best;
        best.TakeOverRole();
        if (match.HasExtraLocalController())
            match.Notifier.QueueLuaCall("Network", "SwitchTeamPlayerRequest", keeper.GetPlayerData().DatabaseID,
                best.GetPlayerData().DatabaseID);
        match.View.Show(new MatchSignal(MatchSignalKind.Substitution, teamIndex, best.GetPlayerIndex(), keeper.GetPlayerIndex()));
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
