namespace Simulation;

public sealed class HumanControllerSnapshot
{
    public MatchPlayerBase? owner;
    public int crossIntent;
    public FixVector3 inputDirection;
    public UserCommandMode userCommandMode;
    public ButtonFunction userCommandButton;
    public ulong commandTime;
    public int userCommandReleaseMs;
    public int chargeMs;
    public SwipeDirection userSwipeDirection;
    public MatchPlayer? passReceiver;
    public bool commandIssued;
    public bool firstIssuePending;
    public bool highPassAllowed;
    public FixVector3 lastInputDirection;
    public FixVector3 kickAim;
    public bool passRouteShown;
    public bool pressRouteShown;
}

public sealed partial class HumanPlayerController
{
    [Scratch] readonly SnapshotRing<HumanControllerSnapshot> snapshots = new();

    public override void TakeSnapshot()
    {
        base.TakeSnapshot();
        var r = snapshots.Push();
        r.owner = owner;
        r.crossIntent = crossIntent;
        r.inputDirection = inputDirection;
        r.userCommandMode = userCommandMode;
        r.userCommandButton = userCommandButton;
        r.commandTime = commandTime;
        r.userCommandReleaseMs = userCommandReleaseMs;
        r.chargeMs = chargeMs;
        r.userSwipeDirection = userSwipeDirection;
        r.passReceiver = passReceiver;
        r.commandIssued = commandIssued;
        r.firstIssuePending = firstIssuePending;
        r.highPassAllowed = highPassAllowed;
        r.lastInputDirection = lastInputDirection;
        r.kickAim = kickAim;
        r.passRouteShown = passRouteShown;
        r.pressRouteShown = pressRouteShown;
    }

    public override void RestoreSnapshot(bool oldest)
    {
        base.RestoreSnapshot(oldest);
        var r = snapshots.Peek(oldest);
        owner = r.owner;
        crossIntent = r.crossIntent;
        inputDirection = r.inputDirection;
        userCommandMode = r.userCommandMode;
        userCommandButton = r.userCommandButton;
        commandTime = r.commandTime;
        userCommandReleaseMs = r.userCommandReleaseMs;
        chargeMs = r.chargeMs;
        userSwipeDirection = r.userSwipeDirection;
        passReceiver = r.passReceiver;
        commandIssued = r.commandIssued;
        firstIssuePending = r.firstIssuePending;
        highPassAllowed = r.highPassAllowed;
        lastInputDirection = r.lastInputDirection;
        kickAim = r.kickAim;
        passRouteShown = r.passRouteShown;
        pressRouteShown = r.pressRouteShown;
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
