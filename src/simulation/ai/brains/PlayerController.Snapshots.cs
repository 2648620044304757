namespace Simulation;

public partial class PlayerController
{
    sealed class PlayerControllerSnapshot
    {
        public FixVector3 moveDirection;
        public SFix moveSpeed;
        public MatchPlayer? opponentFirstToBall;
        public SFix reachTime;
        public ulong takeOverTime;
        public uint takeOverFadeMs;
        public bool canPlayBall;
        public bool canPlayBallUncontested;
        public bool opponentCanPlayBall;
        public bool winsBall;
        public bool ownSideInControl;
        public SFix reachAdvantage;
        public SFix rawControlRatio;
        public SFix controlFactor;
        public int opponentMinReachTime;
        public bool saveAlert;
    }

    [Scratch] readonly SnapshotRing<PlayerControllerSnapshot> snapshots = new();

    public virtual void TakeSnapshot()
    {
        PlayerControllerSnapshot snapshot = snapshots.Push();
        snapshot.moveDirection = moveDirection;
        snapshot.moveSpeed = moveSpeed;
        snapshot.opponentFirstToBall = opponentFirstToBall;
        snapshot.reachTime = reachTime;
        snapshot.takeOverTime = takeOverTime;
        snapshot.takeOverFadeMs = takeOverFadeMs;
        snapshot.canPlayBall = canPlayBall;
        snapshot.canPlayBallUncontested = canPlayBallUncontested;
        snapshot.opponentCanPlayBall = opponentCanPlayBall;
        snapshot.winsBall = winsBall;
        snapshot.ownSideInControl = ownSideInControl;
        snapshot.reachAdvantage = reachAdvantage;
        snapshot.rawControlRatio = rawControlRatio;
        snapshot.controlFactor = controlFactor;
        snapshot.opponentMinReachTime = opponentMinReachTime;
        // The keeper's body reads it before the next step works it out anew.
        snapshot.saveAlert = SaveAlert;
    }

    public virtual void RestoreSnapshot(bool oldest)
    {
        PlayerControllerSnapshot snapshot = snapshots.Peek(oldest);
        moveDirection = snapshot.moveDirection;
        moveSpeed = snapshot.moveSpeed;
        opponentFirstToBall = snapshot.opponentFirstToBall;
        reachTime = snapshot.reachTime;
        takeOverTime = snapshot.takeOverTime;
        takeOverFadeMs = snapshot.takeOverFadeMs;
        canPlayBall = snapshot.canPlayBall;
        canPlayBallUncontested = snapshot.canPlayBallUncontested;
        opponentCanPlayBall = snapshot.opponentCanPlayBall;
        winsBall = snapshot.winsBall;
        ownSideInControl = snapshot.ownSideInControl;
        reachAdvantage = snapshot.reachAdvantage;
        rawControlRatio = snapshot.rawControlRatio;
        controlFactor = snapshot.controlFactor;
        opponentMinReachTime = snapshot.opponentMinReachTime;
        SaveAlert = snapshot.saveAlert;
    }

    public virtual void DiscardSnapshot(bool oldest) => snapshots.Drop(oldest);

    public virtual void ClearSnapshots() => snapshots.Clear();
}
