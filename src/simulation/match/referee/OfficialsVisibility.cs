namespace Simulation;

public enum OfficialsVisibility
{
    Normal,
    /// <summary>A replay is running: no officials are visible.</summary>
    Paused,
    /// <summary>The linesmen would block the view of the corner.</summary>
    Corner,
}
