namespace Simulation;

/// <summary>A pass, dribble or shot that counts towards a side's tactic routines. Never changes: snapshots and views may keep
/// it.</summary>
public sealed record KeyStepInfo
{
    public string playerName { get; init; } = "";
    public string headIcon { get; init; } = "";
    public int playerId { get; init; }
    public FixVector3 position { get; init; }
    public int areaIndex { get; init; }

    /// <summary>All 0 without a target.</summary>
    public int targetPlayerId { get; init; }
    public int targetAreaIndex { get; init; }
    public int targetRoleId { get; init; }

    /// <summary>The skill that brought the step about; 0: none.</summary>
    public int skillId { get; init; }

    /// <summary>In ms of live play.</summary>
    public ulong stepTime { get; init; }
    public PlayerActionType actionType { get; init; }
    public SkillPlayKind stepKind { get; init; }
    public SFix energy { get; init; }
}
