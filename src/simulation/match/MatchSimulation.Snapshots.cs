namespace Simulation;

// Rollback: every step on predicted inputs has a snapshot, so that it can be undone. Each part of the match keeps its own
// snapshots in a ring buffer; entries with the same index belong to the same step. Snapshots are taken between the two halves of
// a step.
public sealed partial class MatchSimulation
{
    [Scratch] ulong snapshotClock;
    [Scratch] bool hasExitStoppedPrediction;

    /// <summary>Match time in ms up to which all steps are confirmed; 0: no steps are predicted.</summary>
    public ulong GetSnapshotClock() => snapshotClock;
    /// <summary>Whether steps have run that may still be rolled back.</summary>
    public bool HasPredictedSteps => CopyCount > 0;

    [Scratch] bool isPredicting;
    [Scratch] bool isPredictionAllowed;

    /// <summary>Whether the next step runs on predicted inputs.</summary>
    internal bool IsPredicting() => isPredicting;
    public void SetPredicting(bool value) => isPredicting = value;
    /// <summary>Whether steps may run on predicted inputs. Not while play is stopped: a prediction must not decide on a
    /// restart.</summary>
    public bool IsPredictionAllowed() => isPredictionAllowed;
    public void SetPredictionAllowed(bool value) => isPredictionAllowed = value;

    protected override void AddParts(List<ISnapshots> parts)
    {
        parts.AddRange(teams);
        parts.Add(Pace);
        parts.Add(Signals);
    }

    public override void TakeSnapshot()
    {
        base.TakeSnapshot();
        if (snapshotClock == 0) snapshotClock = clock.StepClock;
    }

    public override void RestoreSnapshot(bool oldest)
    {
        base.RestoreSnapshot(oldest);
        Pace.SetTimeBudget(clock.StepClock);
        Perception.ForgetAfter(clock.StepClock);
    }

    /// <summary>Removes a snapshot. Removing the oldest one confirms its step.</summary>
    public override void DiscardSnapshot(bool oldest)
    {
        if (oldest)
        {
            var before = (MatchSimulation)OldestCopy;
            SyncReports.Confirm(before.stepCount + 1, before.clock.StepClock + GameDefines.kLogicFrameTime);
            Perception.Confirm();
        }
        base.DiscardSnapshot(oldest);
        if (!HasPredictedSteps) snapshotClock = 0;
        else if (oldest) snapshotClock += GameDefines.kLogicFrameTime;
    }

    /// <summary>Removes all snapshots: the current state can no longer be rolled back.</summary>
    public override void ClearSnapshots()
    {
        base.ClearSnapshots();
        SyncReports.ClearVerificationData();
        Perception.ConfirmAll();
        snapshotClock = 0;
    }

    [Scratch] StateImage? image;

    /// <summary>Returns a checksum of everything that affects later steps. If it differs between two machines, their matches are
    /// out of sync.</summary>
    public ulong Checksum()
    {
        image ??= new StateImage();
        image.Capture(this);
        return image.Checksum();
    }
}
