namespace Simulation;

public enum OfficialsVisibility
{
    Normal,
    /// <summary>A replay runs: nobody is shown.</summary>
    Paused,
    /// <summary>The linesmen would stand in the way of the corner.</summary>
    Corner,
}
