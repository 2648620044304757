/*
 * Saves the changing state of a body and puts it back later. `TakeSnapshot` copies the live fields
 * into a new entry of `snapshots`, and `RestoreSnapshot` copies an entry back without removing it,
 * which is left to `DiscardSnapshot`. The field list, the saving and the restoring must stay in
 * line: a field missing from one of them would leave the body with values from two different
 * steps.
 */
namespace Simulation;

/// What a body was at the end of one step.
public sealed class HumanoidSnapshot
{
    /// <summary>
    /// Filled through `CopyFrom`, not by reference: `Process` advances the live clip in place and
    /// would otherwise change the record too.
    /// </summary>
    public readonly ClipPlayback currentAnim = new();
    public PlayerActionType previousActionType;
    public FixVector3 clipStartPosition;
    public SFix clipStartHeading;
    public FixVector3 predictedPosition;
    public SFix predictedHeading;
    public readonly HumanoidMotionState motion = new();
    public SFix selectionHeading;
    public FixVector3 previousPosition;
    public InterruptionReason interruption;
    public int interruptCooldown;
    public int tripType;
    public FixVector3 tripDirection;
    public FixVector3 impulse;
    public SFix exertion;
    public SVector3 modelScale;
    public bool isGoalkeeperModel;
}

public partial class HumanoidBase
{
    /// <summary>
    /// Subclasses with state of their own must override this together with `RestoreSnapshot`.
    /// </summary>
    public virtual void TakeSnapshot()
    {
        var record = snapshots.Push();
        record.currentAnim.CopyFrom(currentAnim);
        record.previousActionType = previousActionType;
        record.clipStartPosition = clipStartPosition;
        record.clipStartHeading = clipStartHeading;
        record.predictedPosition = predictedPosition;
        record.predictedHeading = predictedHeading;
        record.motion.CopyFrom(motion);
        record.selectionHeading = selectionHeading;
        record.previousPosition = previousPosition;
        record.interruption = interruption;
        record.interruptCooldown = interruptCooldown;
        record.tripType = tripType;
        record.tripDirection = tripDirection;
        record.impulse = impulse;
        record.exertion = exertion;
        record.modelScale = modelScale;
        record.isGoalkeeperModel = isGoalkeeperModel;
    }

    /// <summary>
    /// Needs a stored record. As the record stays in place, the same step can be restored
    /// repeatedly.
    /// </summary>
    public virtual void RestoreSnapshot(bool oldest)
    {
        var record = snapshots.Peek(oldest);
        currentAnim.CopyFrom(record.currentAnim);
        previousActionType = record.previousActionType;
        clipStartPosition = record.clipStartPosition;
        clipStartHeading = record.clipStartHeading;
        predictedPosition = record.predictedPosition;
        predictedHeading = record.predictedHeading;
        motion.CopyFrom(record.motion);
        selectionHeading = record.selectionHeading;
        previousPosition = record.previousPosition;
        interruption = record.interruption;
        interruptCooldown = record.interruptCooldown;
        tripType = record.tripType;
        tripDirection = record.tripDirection;
        impulse = record.impulse;
        exertion = record.exertion;
        modelScale = record.modelScale;
        isGoalkeeperModel = record.isGoalkeeperModel;
    }

    /// <summary>
    /// Pass the same `oldest` as to `RestoreSnapshot` to drop the record that was just restored.
    /// </summary>
    public virtual void DiscardSnapshot(bool oldest) => snapshots.Drop(oldest);

    public virtual void ClearSnapshots() => snapshots.Clear();
}
