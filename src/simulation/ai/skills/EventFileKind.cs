namespace Simulation;

/// Where a skill comes from, and so which kind of event file describes it.
public enum EventFileKind
{
    None,
    Skill,
    Technich,
    TeamStrategy,
}
