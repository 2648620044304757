namespace Simulation;

/// Steps on guessed inputs are kept one by one, so that they can be taken back. Every part of the match keeps its own
/// state; position i of all rings belongs to the same step. A snapshot lies between the two halves of a step.
public sealed partial class MatchSimulation
{
    [Scratch] ulong snapshotClock;
    [Scratch] bool exitStoppedPrediction;

    /// Time up to which everything is certain while guesses are held, else 0.
    public ulong GetSnapshotClock() => snapshotClock;
    /// Steps have run that may be taken back.
    public bool HoldsGuesses => CopyCount > 0;

    /// The step that comes runs on inputs that were guessed.
    [Scratch] public bool IsPredicting { get; set; }
    /// Off while play stands still: a guess must not decide a restart.
    [Scratch] public bool IsPredictionAllowed { get; set; }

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

    /// Dropping the oldest confirms its step.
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

    /// The state stays as it is; the way back is gone.
    public override void ClearSnapshots()
    {
        base.ClearSnapshots();
        SyncReports.ClearVerificationData();
        Memory.ConfirmAll();
        snapshotClock = 0;
    }

    [Scratch] StateImage? image;

    /// One number for everything that a later step reads. Two machines that disagree on it play different matches.
    public ulong Checksum()
    {
        image ??= new StateImage();
        image.Capture(this);
        return image.Checksum();
    }
}
