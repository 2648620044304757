namespace Simulation;

/// <summary>The origin of a skill, which determines the type of its event file.</summary>
public enum EventFileKind
{
    None,
    Skill,
    Technich,
    TeamStrategy,
}
