namespace Simulation;

/// <summary>Where a skill comes from, and so which kind of event file describes it.</summary>
public enum EventFileKind
{
    None,
    Skill,
    Technich,
    TeamStrategy,
}
