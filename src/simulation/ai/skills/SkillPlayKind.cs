namespace Simulation;

/// What an action counts as in a team's tactic routine.
public enum SkillPlayKind
{
    None,
    Pass,
    Dribble,
    Shot,
}
