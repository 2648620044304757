namespace Simulation;

public sealed partial class AiPlayerController
{
    sealed class AiControllerSnapshot
    {
        public FixVector3 lastMoveDirection;
        public long lastMoveSpeed;
        public FixVector3 runPlace;
        public ulong restUntil;
        public PlayerActionType lastActionType;
        public FixVector3 lastActionTarget;

        // Two machines must agree on a wish that is still waiting.
        public UserCommandMode userCommandMode;
        public int userCommandReleaseMs;
        public ButtonFunction userCommandButton;
        public SwipeDirection userSwipeDirection;
        public int crossIntent;
        public bool shortPassCommanded;
        public bool longPassCommanded;
        public bool shotCommanded;
        public bool sprintHeld;
        public bool pressureHeld;
        public bool slidingCommanded;
    }

    [Scratch] readonly SnapshotRing<AiControllerSnapshot> snapshots = new();

    public override void TakeSnapshot()
    {
        base.TakeSnapshot();
        var r = snapshots.Push();
        r.lastMoveDirection = lastMoveDirection;
        r.lastMoveSpeed = lastMoveSpeed;
        r.runPlace = runPlace;
        r.restUntil = restUntil;
        r.lastActionType = lastActionType;
        r.lastActionTarget = lastActionTarget;
        r.userCommandMode = userCommandMode;
        r.userCommandReleaseMs = userCommandReleaseMs;
        r.userCommandButton = userCommandButton;
        r.userSwipeDirection = userSwipeDirection;
        r.crossIntent = crossIntent;
        r.shortPassCommanded = shortPassCommanded;
        r.longPassCommanded = longPassCommanded;
        r.shotCommanded = shotCommanded;
        r.sprintHeld = sprintHeld;
        r.pressureHeld = pressureHeld;
        r.slidingCommanded = slidingCommanded;
    }

    public override void RestoreSnapshot(bool oldest)
    {
        base.RestoreSnapshot(oldest);
        var r = snapshots.Peek(oldest);
        lastMoveDirection = r.lastMoveDirection;
        lastMoveSpeed = r.lastMoveSpeed;
        runPlace = r.runPlace;
        restUntil = r.restUntil;
        lastActionType = r.lastActionType;
        lastActionTarget = r.lastActionTarget;
        userCommandMode = r.userCommandMode;
        userCommandReleaseMs = r.userCommandReleaseMs;
        userCommandButton = r.userCommandButton;
        userSwipeDirection = r.userSwipeDirection;
        crossIntent = r.crossIntent;
        shortPassCommanded = r.shortPassCommanded;
        longPassCommanded = r.longPassCommanded;
        shotCommanded = r.shotCommanded;
        sprintHeld = r.sprintHeld;
        pressureHeld = r.pressureHeld;
        slidingCommanded = r.slidingCommanded;
    }

    public override void DiscardSnapshot(bool oldest)
    {
        base.DiscardSnapshot(oldest);
        snapshots.Drop(oldest);
    }

    public override void ClearSnapshots()
    {
        base.ClearSnapshots();
        snapshots.Clear();
    }
}
