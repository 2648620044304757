namespace Simulation;

/// A technique that is in force on a player for a while.
public sealed partial class TechniqueActivationRecord : ResettableItem
{
    public TechniqueActionKind actionKind;

    /// The smallest wins.
    public int priority;
    public EventFileKind source;
    public TechniqueKind technique;
    public int enabled;
    public SFix strength;
    public int available;

    /// First and last ms of match time.
    public ulong startTime;
    public ulong endTime;

    /// The kind of action stays.
    public override void Reset()
    {
        technique = TechniqueKind.None;
        source = EventFileKind.None;
        priority = enabled = available = 0;
        startTime = endTime = 0;
        strength = SFix.kZero;
        base.Reset();
    }

    public void CopyFrom(TechniqueActivationRecord other)
    {
        actionKind = other.actionKind;
        priority = other.priority;
        source = other.source;
        technique = other.technique;
        enabled = other.enabled;
        strength = other.strength;
        available = other.available;
        startTime = other.startTime;
        endTime = other.endTime;
    }
}
