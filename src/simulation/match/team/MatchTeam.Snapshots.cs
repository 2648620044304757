namespace Simulation;

public sealed partial class MatchTeam
{
    [Scratch] readonly SnapshotRing<TeamSnapshot> snapshots = new();

    public void TakeSnapshot()
    {
        positioning.TakeSnapshot();
        teamData.TakeSnapshot();
        tacticRoutines.TakeSnapshot();
        foreach (var player in players) player.TakeSnapshot();
        foreach (var slot in controlSlots) slot.TakeSnapshot();

        var r = snapshots.Push();
        r.canPlayBall = canPlayBall;
        r.minReachTime = minReachTime;
        r.minInterceptTime = minInterceptTime;
        r.rawControlRatio = rawControlRatio;
        r.controlRatio = controlRatio;
        r.inControl = inControl;
        r.controlMode = ControlMode;
        r.contestBias = contestBias;
        r.goalCount = goalCount;
        r.ballHolder = ballHolder;
        r.lastTouchIntent = lastTouchIntent;
        r.lastTouchAction = lastTouchAction;
        lastTouchByIntent.CopyTo(r.lastTouchByIntent, 0);
        r.lastDefender = lastDefender;
        r.focusPlayer = focusPlayer;
        r.firstToBallOverride = firstToBallOverride;
        r.keeperStandIn = keeperStandIn;
        r.keeperSlot = keeperSlot;

        slotOrder.CopyInto(r.slotOrder);
        r.controlledPlayer = controlledPlayer;
        r.switchCandidate = switchCandidate;
        r.switchCooldown = switchCooldown;
        r.pressureSwitchPending = pressureSwitchPending;
        r.reselectPending = reselectPending;
        r.hasHumanControl = HasHumanControl;

        r.staminaDrain = StaminaDrain;
        r.staminaDrainExpiring = staminaDrainExpiring;
        r.capacityEffectValue = CapacityEffectValue;
        r.capacityEffectAmount = capacityEffectAmount;
        r.capacityEffectArmed = capacityEffectArmed;
        r.capacityEffectKeeper = capacityEffectKeeper;
    }

    public void RestoreSnapshot(bool oldest)
    {
        positioning.RestoreSnapshot(oldest);
        teamData.RestoreSnapshot(oldest);
        tacticRoutines.RestoreSnapshot(oldest);
        foreach (var player in players) player.RestoreSnapshot(oldest);
        foreach (var slot in controlSlots) slot.RestoreSnapshot(oldest);

        var r = snapshots.Peek(oldest);
        canPlayBall = r.canPlayBall;
        minReachTime = r.minReachTime;
        minInterceptTime = r.minInterceptTime;
        rawControlRatio = r.rawControlRatio;
        controlRatio = r.controlRatio;
        inControl = r.inControl;
        ControlMode = r.controlMode;
        contestBias = r.contestBias;
        goalCount = r.goalCount;
        ballHolder = r.ballHolder;
        lastTouchIntent = r.lastTouchIntent;
        lastTouchAction = r.lastTouchAction;
        r.lastTouchByIntent.CopyTo(lastTouchByIntent, 0);
        lastDefender = r.lastDefender;
        focusPlayer = r.focusPlayer;
        firstToBallOverride = r.firstToBallOverride;
        keeperStandIn = r.keeperStandIn;
        keeperSlot = r.keeperSlot;

        r.slotOrder.CopyInto(slotOrder);
        controlledPlayer = r.controlledPlayer;
        switchCandidate = r.switchCandidate;
        switchCooldown = r.switchCooldown;
        pressureSwitchPending = r.pressureSwitchPending;
        reselectPending = r.reselectPending;
        HasHumanControl = r.hasHumanControl;

        StaminaDrain = r.staminaDrain;
        staminaDrainExpiring = r.staminaDrainExpiring;
        CapacityEffectValue = r.capacityEffectValue;
        capacityEffectAmount = r.capacityEffectAmount;
        capacityEffectArmed = r.capacityEffectArmed;
        capacityEffectKeeper = r.capacityEffectKeeper;
    }

    public void DiscardSnapshot(bool oldest)
    {
        positioning.DiscardSnapshot(oldest);
        teamData.DiscardSnapshot(oldest);
        tacticRoutines.DiscardSnapshot(oldest);
        foreach (var player in players) player.DiscardSnapshot(oldest);
        foreach (var slot in controlSlots) slot.DiscardSnapshot(oldest);
        snapshots.Drop(oldest);
    }

    public void ClearSnapshots()
    {
        positioning.ClearSnapshots();
        teamData.ClearSnapshots();
        tacticRoutines.ClearSnapshots();
        foreach (var player in players) player.ClearSnapshots();
        foreach (var slot in controlSlots) slot.ClearSnapshots();
        snapshots.Clear();
    }
}
