namespace Simulation;

// Off the pitch he keeps no snapshots. He never leaves it in a step that can be undone.
public sealed partial class MatchPlayer
{
    [Scratch] readonly SnapshotRing<MatchPlayerSnapshot> snapshots = new();

    public void TakeSnapshot()
    {
        if (!active) return;
        GetAiController()?.TakeSnapshot();
        body.TakeSnapshot();
        playerData.TakeSnapshot();
        comboTrigger?.TakeSnapshot();
        foreach (var trigger in keyTriggers) trigger.TakeSnapshot();
        skillHub?.TakeSnapshot();

        var r = snapshots.Push();
        r.overrideController = overrideController;
        r.pendingController = pendingController;
        r.controlSwitchUntil = ControlSwitchUntil;
        r.active = active;
        r.ballTakenTime = ballTakenTime;
        r.ballControlledTime = ballControlledTime;
        r.touchIntent = touchIntent;
        r.lastTouchAction = lastTouchAction;
        positionTrail.CopyInto(r.positionTrail);
        r.heldBySlot = HeldBySlot;
        r.lockUntil = lockUntil;
        r.stampTime = stampTime;
        r.crossRunTarget = crossRunTarget;
        r.ikTargetPoint = ikTargetPoint;
        r.moveTarget = moveTarget;
        r.moveTargetMsLeft = moveTargetMsLeft;

        r.assignedFormationEntry.Clone(assignedFormationEntry);
        r.moveLimits.CopyFrom(moveLimits);
        r.lastCollision.CopyFrom(lastCollision);
        r.assignedIndex = assignedIndex;
        r.holdOffMs = holdOffMs;
        r.hubTickCountdown = hubTickCountdown;
        r.pitchAreaId = PitchAreaId;
        r.handsClipActive = handsClipActive;
        r.inDragClip = inDragClip;
        r.auxState = auxState;
        r.brainMark = BrainMark;
        r.collisionBonus = collisionBonus;

        r.canPlayBall = canPlayBall;
        r.reachesBeforeOpponents = reachesBeforeOpponents;
        r.isFirstToBall = isFirstToBall;
        r.canPlayHeldMs = canPlayHeldMs;
        r.lastCanPlayTime = lastCanPlayTime;
        r.reachTimeMs = reachTimeMs;
        r.earliestReachMs = earliestReachMs;
        r.previousReachTimeMs = previousReachTimeMs;
        r.interceptTimeMs = interceptTimeMs;
        r.bodyTouchedBall = bodyTouchedBall;

        r.sendOffTime = sendOffTime;
        r.injuryExitTime = injuryExitTime;
        r.touchLevel = touchLevel;
        r.touchLevelEnd = touchLevelEnd;
        r.pierceGuardEnd = pierceGuardEnd;
        r.piercePower = piercePower;
        r.piercePowerEnd = piercePowerEnd;
        r.timedFactor = timedFactor;
        r.timedFactorEnd = timedFactorEnd;
        r.aerialDuelFactor = aerialDuelFactor;

        r.buffActiveFlags.Clear();
        foreach (var buff in buffStates) r.buffActiveFlags.Add(buff.available);
        r.timedMoveCommand = timedMoveCommand;
        specialStats.CopyTo(r.specialStats, 0);
        r.timedEffectValue = timedEffectValue;
        r.timedEffectTarget = timedEffectTarget;
        r.timedEffectParam = timedEffectParam;
        r.timedEffectEnd = timedEffectEnd;
        r.skillCooldownEnd = skillCooldownEnd;
        r.attackSprintEnd = AttackSprintEnd;
        r.defenceSprintEnd = DefenceSprintEnd;
        r.teamPressureEnd = TeamPressureEnd;
        r.fatigueReportSum = fatigueReportSum;
        r.fatigueReportTime = fatigueReportTime;

        r.isDribbling = isDribbling;
        r.lastShotTime = lastShotTime;
        r.animationStarted = AnimationStarted;
        r.animationEnded = AnimationEnded;
        r.lineCollided = LineCollided;
    }

    public void RestoreSnapshot(bool oldest)
    {
        if (!active) return;
        GetAiController()?.RestoreSnapshot(oldest);
        body.RestoreSnapshot(oldest);
        playerData.RestoreSnapshot(oldest);
        comboTrigger?.RestoreSnapshot(oldest);
        foreach (var trigger in keyTriggers) trigger.RestoreSnapshot(oldest);
        skillHub?.RestoreSnapshot(oldest);

        var r = snapshots.Peek(oldest);
        overrideController = r.overrideController;
        pendingController = r.pendingController;
        ControlSwitchUntil = r.controlSwitchUntil;
        active = r.active;
        ballTakenTime = r.ballTakenTime;
        ballControlledTime = r.ballControlledTime;
        touchIntent = r.touchIntent;
        lastTouchAction = r.lastTouchAction;
        r.positionTrail.CopyInto(positionTrail);
        HeldBySlot = r.heldBySlot;
        lockUntil = r.lockUntil;
        stampTime = r.stampTime;
        crossRunTarget = r.crossRunTarget;
        ikTargetPoint = r.ikTargetPoint;
        moveTarget = r.moveTarget;
        moveTargetMsLeft = r.moveTargetMsLeft;

        assignedFormationEntry.Clone(r.assignedFormationEntry);
        moveLimits.CopyFrom(r.moveLimits);
        lastCollision.CopyFrom(r.lastCollision);
        assignedIndex = r.assignedIndex;
        holdOffMs = r.holdOffMs;
        hubTickCountdown = r.hubTickCountdown;
        PitchAreaId = r.pitchAreaId;
        handsClipActive = r.handsClipActive;
        inDragClip = r.inDragClip;
        auxState = r.auxState;
        BrainMark = r.brainMark;
        collisionBonus = r.collisionBonus;

        canPlayBall = r.canPlayBall;
        reachesBeforeOpponents = r.reachesBeforeOpponents;
        isFirstToBall = r.isFirstToBall;
        canPlayHeldMs = r.canPlayHeldMs;
        lastCanPlayTime = r.lastCanPlayTime;
        reachTimeMs = r.reachTimeMs;
        earliestReachMs = r.earliestReachMs;
        previousReachTimeMs = r.previousReachTimeMs;
        interceptTimeMs = r.interceptTimeMs;
        bodyTouchedBall = r.bodyTouchedBall;

        sendOffTime = r.sendOffTime;
        injuryExitTime = r.injuryExitTime;
        touchLevel = r.touchLevel;
        touchLevelEnd = r.touchLevelEnd;
        pierceGuardEnd = r.pierceGuardEnd;
        piercePower = r.piercePower;
        piercePowerEnd = r.piercePowerEnd;
        timedFactor = r.timedFactor;
        timedFactorEnd = r.timedFactorEnd;
        aerialDuelFactor = r.aerialDuelFactor;

        for (int i = 0; i < Math.Min(buffStates.Count, r.buffActiveFlags.Count); i++)
            buffStates[i].available = r.buffActiveFlags[i];
        timedMoveCommand = r.timedMoveCommand;
        r.specialStats.CopyTo(specialStats, 0);
        timedEffectValue = r.timedEffectValue;
        timedEffectTarget = r.timedEffectTarget;
        timedEffectParam = r.timedEffectParam;
        timedEffectEnd = r.timedEffectEnd;
        skillCooldownEnd = r.skillCooldownEnd;
        AttackSprintEnd = r.attackSprintEnd;
        DefenceSprintEnd = r.defenceSprintEnd;
        TeamPressureEnd = r.teamPressureEnd;
        fatigueReportSum = r.fatigueReportSum;
        fatigueReportTime = r.fatigueReportTime;

        isDribbling = r.isDribbling;
        lastShotTime = r.lastShotTime;
        AnimationStarted = r.animationStarted;
        AnimationEnded = r.animationEnded;
        LineCollided = r.lineCollided;
    }

    public void DiscardSnapshot(bool oldest)
    {
        if (!active) return;
        GetAiController()?.DiscardSnapshot(oldest);
        body.DiscardSnapshot(oldest);
        playerData.DiscardSnapshot(oldest);
        comboTrigger?.DiscardSnapshot(oldest);
        foreach (var trigger in keyTriggers) trigger.DiscardSnapshot(oldest);
        skillHub?.DiscardSnapshot(oldest);
        snapshots.Drop(oldest);
    }

    public void ClearSnapshots()
    {
        if (!active) return;
        GetAiController()?.ClearSnapshots();
        body.ClearSnapshots();
        playerData.ClearSnapshots();
        comboTrigger?.ClearSnapshots();
        foreach (var trigger in keyTriggers) trigger.ClearSnapshots();
        skillHub?.ClearSnapshots();
        for (int i = buffStates.Count - 1; i >= 0; i--)
        {
            if (buffStates[i].startTime < match.GetMatchClock()) continue;
            buffStates[i].Reset();
            buffStates.RemoveAt(i);
        }
        snapshots.Clear();
    }
}
