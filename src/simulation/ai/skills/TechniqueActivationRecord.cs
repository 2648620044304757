namespace Simulation;

/// <summary>A technique that is active on a player for a limited time.</summary>
public sealed class TechniqueActivationRecord : ResettableItem
{
    public TechniqueActionKind actionKind;

    /// <summary>The technique with the lowest value takes precedence.</summary>
    public int priority;
    public EventFileKind source;
    public TechniqueKind technique;
    /// <summary>1 if the player's team can see that he has the technique, else 0.</summary>
    public int enabled;
    public SFix strength;
    public int available;

    /// <summary>When the technique begins and ends, both inclusive, in ms of live play.</summary>
    public ulong startTime;
    public ulong endTime;

    /// <summary>Clears everything except `actionKind`.</summary>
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
