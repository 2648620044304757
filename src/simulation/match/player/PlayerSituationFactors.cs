namespace Simulation;

/// <summary>How free and how dangerous a player is, refreshed every 100 ms. Of the pressures, 1 is free and 0 is
/// pressed.</summary>
public sealed class PlayerSituationFactors
{
    /// <summary>4 m ahead of him, towards the attacked goal.</summary>
    public SFix pressureAhead;

    /// <summary>Nobody sets it.</summary>
    public SFix spareFactor;

    /// <summary>Where he will be in a tenth of a second.</summary>
    public SFix pressureNext;
    public SFix goalCloseness;

    public void Reset() => pressureAhead = spareFactor = pressureNext = goalCloseness = SFix.kZero;

    public void CopyFrom(PlayerSituationFactors source) => CopyPlan.CopyAll(source, this);
}
