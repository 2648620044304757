namespace Simulation;

/// <summary>A pass, dribble or shot that counts towards a team's tactic routines. Immutable, so snapshots and views can share
/// it.</summary>
public sealed record KeyStepInfo
{
    public string playerName { get; init; } = "";
    public string headIcon { get; init; } = "";
    public int playerId { get; init; }
    public FixVector3 position { get; init; }
    public int areaIndex { get; init; }

    /// <summary>The receiver of a pass. All 0 if there is none.</summary>
    public int targetPlayerId { get; init; }
    public int targetAreaIndex { get; init; }
    public int targetRoleId { get; init; }

    /// <summary>The skill that was used for this step, or 0.</summary>
    public int skillId { get; init; }

    /// <summary>In ms of live play.</summary>
    public ulong stepTime { get; init; }
    public PlayerActionType actionType { get; init; }
    public SkillPlayKind stepKind { get; init; }
    public SFix energy { get; init; }
}
