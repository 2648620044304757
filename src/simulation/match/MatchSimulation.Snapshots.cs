namespace Simulation;

/// <summary>Steps on guessed inputs are kept one by one, so that they can be taken back. Every part of the match keeps its own
/// state; position i of all rings belongs to the same step. A snapshot lies between the two halves of a step.</summary>
public sealed partial class MatchSimulation
{
    [Scratch] ulong snapshotClock;
    [Scratch] bool exitStoppedPrediction;

    /// <summary>Time up to which everything is certain while guesses are held, else 0.</summary>
    public ulong GetSnapshotClock() => snapshotClock;
    /// <summary>Steps have run that may be taken back.</summary>
    public bool HoldsGuesses => CopyCount > 0;

    [Scratch] bool predicting;
    [Scratch] bool predictionAllowed;

    /// <summary>The step that comes runs on inputs that were guessed.</summary>
    public bool IsPredicting() => predicting;
    public void SetPredicting(bool value) => predicting = value;
    /// <summary>Off while play stands still: a guess must not decide a restart.</summary>
    public bool IsPredictionAllowed() => predictionAllowed;
    public void SetPredictionAllowed(bool value) => predictionAllowed = value;

    protected override void AddParts(List<ISnapshots> parts)
    {
        parts.AddRange(teams);
        parts.Add(Pace);
        parts.Add(View);
    }

    public override void TakeSnapshot()
    {
        base.TakeSnapshot();
        if (snapshotClock == 0) snapshotClock = stepClock;
    }

    public override void RestoreSnapshot(bool oldest)
    {
        base.RestoreSnapshot(oldest);
        Pace.StartFrom(stepClock);
        Memory.ForgetAfter(stepClock);
    }

    /// <summary>Dropping the oldest confirms its step.</summary>
    public override void DiscardSnapshot(bool oldest)
    {
        if (oldest)
        {
            var before = (MatchSimulation)OldestCopy;
            SyncReports.Confirm(before.stepCount + 1, before.stepClock + GameDefines.kLogicFrameTime);
            Memory.Confirm();
        }
        base.DiscardSnapshot(oldest);
        if (!HoldsGuesses) snapshotClock = 0;
        else if (oldest) snapshotClock += GameDefines.kLogicFrameTime;
    }

    /// <summary>The state stays as it is; the way back is gone.</summary>
    public override void ClearSnapshots()
    {
        base.ClearSnapshots();
        SyncReports.ClearVerificationData();
        Memory.ConfirmAll();
        snapshotClock = 0;
    }

    [Scratch] StateImage? image;

    /// <summary>One number for everything that a later step reads. Two machines that disagree on it play different
    /// matches.</summary>
    public ulong Checksum()
    {
        image ??= new StateImage();
        image.Capture(this);
        return image.Checksum();
    }
}
