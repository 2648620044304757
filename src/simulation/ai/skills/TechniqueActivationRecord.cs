namespace Simulation;

/// <summary>A technique that is in force on a player for a while.</summary>
public sealed partial class TechniqueActivationRecord : ResettableItem
{
    public TechniqueActionKind actionKind;

    /// <summary>The smallest wins.</summary>
    public int priority;
    public EventFileKind source;
    public TechniqueKind technique;
    /// <summary>His side sees that he has it.</summary>
    public int enabled;
    public SFix strength;
    public int available;

    /// <summary>First and last ms of match time.</summary>
    public ulong startTime;
    public ulong endTime;

    /// <summary>The kind of action stays.</summary>
    public override void Reset()
    {
        technique = TechniqueKind.None;
        source = EventFileKind.None;
        priority = enabled = available = 0;
        startTime = endTime = 0;
        strength = SFix.kZero;
        base.Reset();
    }

    public void CopyFrom(TechniqueActivationRecord other) => CopyPlan.CopyAll(other, this);
}
