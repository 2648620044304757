namespace Simulation;

/// <summary>A team's shape: each player's position, who presses, who makes runs, who marks whom, and how the team lines up for a
/// restart. Lengths: 10000 = 1 m. "Depth" grows towards the own goal: x times the sign of the end that the team
/// defends.</summary>
public sealed partial class TeamPositioning : Undoable
{
    [Scratch] readonly MatchSimulation match;
    [Scratch] readonly MatchTeam team;

    MatchPlayer? setPieceTaker;
    SetPieceType setPieceKind;

    // The race for the ball in this step. Only `inControl` and `controlRatio` are read. The others are still part of the
    // checksums, which would change without them.
    bool canPlayBall;
    bool playsBallAlone;
    bool opponentCanPlayBall;
    bool opponentPlaysBallAlone;
    bool inControl;
    SFix rawControlRatio;
    SFix controlRatio;
    int reachTime;
    int opponentReachTime;

    long defensiveLineX;
    /// <summary>A teammate close ahead of the controlled player.</summary>
    MatchPlayer? supportPlayer;

    /// <summary>The opponents in this step, the most dangerous first.</summary>
    [Scratch] readonly List<ThreatEntry> threats = new(GameDefines.kPlayerNum);
    [Scratch] readonly List<MatchPlayer> scratchPlayers = new(22);

    readonly record struct ThreatEntry(MatchPlayer player, SFix weight) : IComparable<ThreatEntry>
    {
        public int CompareTo(ThreatEntry other) => other.weight.CompareTo(weight);
    }

    public TeamPositioning(MatchTeam team)
    {
        this.team = team;
        match = team.GetMatch();
        depthScale = match.Options.IsSmallPitch ? new SFix(95, 100) : new SFix(45, 100);
        LoadTacticValues();
        LoadRoleTacticOffsets();
        RefreshTactics();
    }

    long DefendedSide => team.GetDefendedSide();
    long HalfLength => match.Defines.pitchHalfWL;
    long HalfWidth => match.Defines.pitchHalfHL;

    public SetPieceType GetSetPieceKind() => setPieceKind;
    public MatchPlayer? GetSetPieceTaker() => setPieceTaker;
    public long GetDefensiveLineX() => defensiveLineX;
    public MatchPlayer? GetSupportPlayer() => supportPlayer;
    public MatchPlayer? GetPresser() => presser;
    public ulong GetPressUntil() => pressUntil;
    /// <summary>Returns the time until which a goalkeeper waits with a restart. Always 0: he does not wait.</summary>
    public ulong GetRestartHoldUntil() => 0;

    /// <summary>Updates tactics, the defensive line, runs and pressing. Runs in every step while the ball is in play.</summary>
    public void Step()
    {
        const ulong tacticsPeriod = 1000, supportPeriod = 1500, pressPeriod = 500;
        ulong now = match.GetMatchTimeMs();
        if (now % tacticsPeriod == 0) RefreshTactics();
        UpdateTeamState();
        UpdateDefensiveLine();
        RankThreats();
        UpdateInducedRun();
        UpdateCrossRuns();
        if (now % supportPeriod == 0) UpdateSupportPlayer();
        if (now % pressPeriod == 0 && !inControl && !team.IsUserTeam() && IsPressDue()) AssignPresser();
    }

    void UpdateTeamState()
    {
        var opponent = team.GetOpponent();
        canPlayBall = team.CanPlayBall();
        playsBallAlone = team.CanPlayBallAlone();
        opponentCanPlayBall = opponent.CanPlayBall();
        opponentPlaysBallAlone = opponent.CanPlayBallAlone();
        inControl = match.GetControlSide() == team.GetIndex();
        rawControlRatio = team.GetRawControlRatio();
        controlRatio = team.GetSmoothedControlRatio();
        reachTime = team.GetMinReachTime();
        opponentReachTime = opponent.GetMinReachTime();
    }

    /// <summary>Updates the defensive line. It lies behind the ball and behind an opponent who runs with it, and at most 4 m in
    /// front of the team's second-last player.</summary>
    void UpdateDefensiveLine()
    {
        const long margin = 40000, goalArea = 60000;
        const int ahead = 700;
        long side = DefendedSide, end = HalfLength;
        long highest = (30 + 20 * urgency).FromMetres();
        long gap = ((20 + 10 * (SFix.kOne - urgency)) * Patience).FromMetres();

        var ball = match.GetBall();
        long ballDepth = ball.PredictL(0).x * side;
        SFix nearGoal = SFixMath.InverseLerpLong(ballDepth, end - (gap + highest), end - goalArea);
        long line = Math.Max((long)(SFix.FromInt(ballDepth) + SFix.FromInt(gap) * (SFix.kOne - nearGoal)), end - highest);
        line = Math.Max(line, ball.PredictL(ahead).x * side);

        var opponent = team.GetOpponent().GetControlledPlayer();
        long opponentDepth = opponent.GetPosition().x * side + margin, run = opponent.GetVelocity().x * side;
        if (opponentDepth + 15 * run / 100 > line) line = opponentDepth + run / 10;

        var now = match.Perception.GetEvaluatorAtTime(0);
        long lastMan = DribbleEvaluator.ComputeOffsideLineX(match, now, team.GetIndex(), 0) * side;
        defensiveLineX = side * Math.Max(line, lastMan - margin);
    }

    /// <summary>Sorts the opponents by how dangerous they are: the closer to the middle of the own goal and to the ball, the
    /// more. Opponents who are about to play the ball count slightly more.</summary>
    void RankThreats()
    {
        long length = 2 * HalfLength;
        var focus = new FixVector3(DefendedSide * (HalfLength - 20000), 0, 0) * 8 / 10
            + match.GetBall().PredictL(100).FlattenZ() * 2 / 10;
        var opponent = team.GetOpponent();
        threats.Clear();
        foreach (var player in opponent.GetPlayers())
        {
            if (!player.IsOnPitch()) continue;
            SFix near = SFix.kOne - SFixMath.InverseLerpLong(FixVector3.Distance(player.GetPosition(), focus), 0, length);
            SFix weight = near * new SFix(95, 100);
            if (player == opponent.GetControlledPlayer()) weight += new SFix(5, 100);
            threats.Add(new(player, weight));
        }
        StableSort.Sort(threats);
    }

    void UpdateSupportPlayer()
    {
        const long ahead = 15000;
        var controlled = team.GetControlledPlayer();
        var point = controlled.GetPosition().FlattenZ() - new FixVector3(DefendedSide * ahead, 0, 0);
        supportPlayer = DribbleEvaluator.FindNearestTeamPlayer(team, point, false, controlled);
    }

    /// <summary>Keeps a run from dropping behind the defensive line. From 2 m in front of the line on, targets are held back more
    /// and more.</summary>
    public void SoftClampToLine(ref FixVector3 target)
    {
        const long zone = 20000;
        long side = DefendedSide, start = defensiveLineX * side - zone, beyond = target.x * side - start;
        if (beyond <= 0) return;
        SFix fraction = SFix.Clamp(SFix.FromInt(beyond) / (SFix.FromInt(zone) * 2), SFix.kZero, SFix.kOne);
        target = target.WithX((long)(SFix.FromInt(start) + SFix.FromInt(zone) * fraction) * side);
    }

    /// <summary>Forgets who runs to meet a cross, before a match starts again from the beginning.</summary>
    public void ClearRuns() => crossRunners.Clear();

    /// <summary>Resets tactics and special tasks before every restart.</summary>
    public void Clear()
    {
        setPieceTaker = specialRolePlayer = presser = supportPlayer = null;
        setPieceKind = SetPieceType.None;
        defensiveLineX = 0;
        canPlayBall = playsBallAlone = opponentCanPlayBall = opponentPlaysBallAlone = inControl = false;
        pressUntil = 0;
        urgency = SFix.kHalf;
        rawControlRatio = controlRatio = SFix.kOne;
        reachTime = opponentReachTime = 100;
        runBudget = runRefillTimer = runCooldown = 0;
    }
}
