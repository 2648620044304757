namespace Simulation;

/// <summary>How much space a player has and how dangerous he is, updated every 100 ms. The two pressures are 1 for a free player
/// and 0 for one under pressure.</summary>
sealed class PlayerSituationFactors
{
    /// <summary>Pressure at a point 4 m ahead of the player, towards the attacked goal.</summary>
    internal SFix pressureAhead;

    /// <summary>Unused: always 0.</summary>
    internal SFix spareFactor;

    /// <summary>Pressure where the player will be in a tenth of a second.</summary>
    internal SFix pressureNext;
    internal SFix goalCloseness;

    public void Reset() => pressureAhead = spareFactor = pressureNext = goalCloseness = SFix.kZero;

    public void CopyFrom(PlayerSituationFactors source) => CopyPlan.CopyAll(source, this);
}
