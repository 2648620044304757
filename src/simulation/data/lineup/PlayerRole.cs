namespace Simulation;

/// A place in the formation.
public enum PlayerRole
{
    None,
    GK,
    CB,
    LB,
    RB,
    DM,
    LM,
    RM,
    CM,
    AM,
    LWF,
    RWF,
    CF,
    ST,
    Count,
}

/// The line of the team that a role belongs to. The table row of the same name is `Config.PlayerRoleDefine`.
public enum PlayerRoleDefine
{
    None,
    GK,
    Back,
    Mid,
    Front,
}
