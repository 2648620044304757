namespace Simulation;

/// <summary>The kind of step that an action counts as in a tactic routine.</summary>
public enum SkillPlayKind
{
    None,
    Pass,
    Dribble,
    Shot,
}
