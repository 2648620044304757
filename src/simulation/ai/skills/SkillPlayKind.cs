namespace Simulation;

/// <summary>What an action counts as in a team's tactic routine.</summary>
public enum SkillPlayKind
{
    None,
    Pass,
    Dribble,
    Shot,
}
