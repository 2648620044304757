namespace Simulation;

/// <summary>A playing position in a formation.</summary>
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

/// <summary>The line of the team that a role belongs to. Not the table row of the same name, `Config.PlayerRoleDefine`.</summary>
public enum PlayerRoleDefine
{
    None,
    GK,
    Back,
    Mid,
    Front,
}
