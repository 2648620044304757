namespace Simulation;

public sealed class TeamPositioningSnapshot
{
    public MatchPlayer? setPieceTaker;
    public SetPieceType setPieceKind;
    public readonly SFix[] activeTactics = new SFix[(int)TeamTacticParam.Count];
    public SFix urgency;
    public long defensiveLineX;
    public bool canPlayBall;
    public bool playsBallAlone;
    public bool opponentCanPlayBall;
    public bool opponentPlaysBallAlone;
    public bool inControl;
    public SFix rawControlRatio;
    public SFix controlRatio;
    public int reachTime;
    public int opponentReachTime;
    public int runBudget;
    public int runRefillTimer;
    public int runCooldown;
    public readonly List<MatchPlayer> crossRunners = new(3);
    public MatchPlayer? specialRolePlayer;
    public ulong pressUntil;
    public MatchPlayer? presser;
    public MatchPlayer? supportPlayer;
    public readonly FixVector3[] cornerPlaces = new FixVector3[GameDefines.kPlayerNum];
    public readonly MatchPlayer?[] cornerTasks = new MatchPlayer?[(int)CornerTask.Count];
}

public sealed partial class TeamPositioning
{
    [Scratch] readonly SnapshotRing<TeamPositioningSnapshot> snapshots = new();

    public void TakeSnapshot()
    {
        var r = snapshots.Push();
        r.setPieceTaker = setPieceTaker;
        r.setPieceKind = setPieceKind;
        activeTactics.CopyTo(r.activeTactics, 0);
        r.urgency = urgency;
        r.defensiveLineX = defensiveLineX;
        r.canPlayBall = canPlayBall;
        r.playsBallAlone = playsBallAlone;
        r.opponentCanPlayBall = opponentCanPlayBall;
        r.opponentPlaysBallAlone = opponentPlaysBallAlone;
        r.inControl = inControl;
        r.rawControlRatio = rawControlRatio;
        r.controlRatio = controlRatio;
        r.reachTime = reachTime;
        r.opponentReachTime = opponentReachTime;
        r.runBudget = runBudget;
        r.runRefillTimer = runRefillTimer;
        r.runCooldown = runCooldown;
        crossRunners.CopyInto(r.crossRunners);
        r.specialRolePlayer = specialRolePlayer;
        r.pressUntil = pressUntil;
        r.presser = presser;
        r.supportPlayer = supportPlayer;
        cornerPlaces.CopyTo(r.cornerPlaces, 0);
        cornerTasks.CopyTo(r.cornerTasks, 0);
    }

    public void RestoreSnapshot(bool oldest)
    {
        var r = snapshots.Peek(oldest);
        setPieceTaker = r.setPieceTaker;
        setPieceKind = r.setPieceKind;
        r.activeTactics.CopyTo(activeTactics, 0);
        urgency = r.urgency;
        defensiveLineX = r.defensiveLineX;
        canPlayBall = r.canPlayBall;
        playsBallAlone = r.playsBallAlone;
        opponentCanPlayBall = r.opponentCanPlayBall;
        opponentPlaysBallAlone = r.opponentPlaysBallAlone;
        inControl = r.inControl;
        rawControlRatio = r.rawControlRatio;
        controlRatio = r.controlRatio;
        reachTime = r.reachTime;
        opponentReachTime = r.opponentReachTime;
        runBudget = r.runBudget;
        runRefillTimer = r.runRefillTimer;
        runCooldown = r.runCooldown;
        r.crossRunners.CopyInto(crossRunners);
        specialRolePlayer = r.specialRolePlayer;
        pressUntil = r.pressUntil;
        presser = r.presser;
        supportPlayer = r.supportPlayer;
        r.cornerPlaces.CopyTo(cornerPlaces, 0);
        r.cornerTasks.CopyTo(cornerTasks, 0);
    }

    public void DiscardSnapshot(bool oldest) => snapshots.Drop(oldest);
    public void ClearSnapshots() => snapshots.Clear();
}
