namespace Simulation;

public enum OfficialsVisibility
{
    Normal,
    /// A replay runs: nobody is shown.
    Paused,
    /// The linesmen would stand in the way of the corner.
    Corner,
}
