namespace Simulation;

/// A pass, dribble or shot that counts towards a side's tactic routines. Never changes: snapshots and views may keep it.
public sealed record KeyStepInfo
{
    public string playerName { get; init; } = "";
    public string headIcon { get; init; } = "";
    public int playerId { get; init; }
    public FixVector3 position { get; init; }
    public int areaIndex { get; init; }

    /// All 0 without a target.
    public int targetPlayerId { get; init; }
    public int targetAreaIndex { get; init; }
    public int targetRoleId { get; init; }

    /// The skill that brought the step about; 0: none.
    public int skillId { get; init; }

    /// In ms of live play.
    public ulong stepTime { get; init; }
    public PlayerActionType actionType { get; init; }
    public SkillPlayKind stepKind { get; init; }
    public SFix energy { get; init; }
}
