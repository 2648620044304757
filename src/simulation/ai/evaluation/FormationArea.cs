namespace Simulation;

/// <summary>The area over which a team's formation is spread: from `back` to `front` along the pitch, and from `low` to `high`
/// across it. A line across the pitch, a line along it and a point then attract the players near them. Each pull goes from 0 to
/// 1.</summary>
public struct FormationArea
{
    public long back, front, low, high;
    /// <summary>The x of the line across the pitch.</summary>
    public long depthPoint;
    public SFix depthPull;
    /// <summary>The y of the line along the pitch.</summary>
    public long lateralPoint;
    public SFix lateralPull;
    public FixVector3 focus;
    public SFix focusPull;
    /// <summary>Where `middlePull` moves the middle of the formation: 0 to the back end, 1 to the front.</summary>
    public SFix middleTarget;
    public SFix middlePull;
}
