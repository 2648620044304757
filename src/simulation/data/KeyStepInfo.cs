namespace Simulation;

/// A pass, dribble or shot that counts towards a side's tactic routines.
public sealed class KeyStepInfo : ResettableItem
{
    public string playerName = "";
    public string headIcon = "";
    public int playerId;
    public FixVector3 position;
    public int areaIndex;

    /// All 0 without a target.
    public int targetPlayerId;
    public int targetAreaIndex;
    public int targetRoleId;

    /// The skill that brought the step about; 0: none.
    public int skillId;

    /// In ms of live play.
    public ulong stepTime;
    public PlayerActionType actionType;
    public SkillPlayKind stepKind;
    public SFix energy;

    public override void Reset()
    {
        playerName = headIcon = "";
        playerId = areaIndex = targetPlayerId = targetAreaIndex = targetRoleId = skillId = 0;
        position = default;
        stepTime = 0;
        actionType = PlayerActionType.None;
        stepKind = SkillPlayKind.None;
        energy = SFix.kZero;
        base.Reset();
    }

    public void CopyFrom(KeyStepInfo source)
    {
        playerName = source.playerName;
        headIcon = source.headIcon;
        playerId = source.playerId;
        position = source.position;
        areaIndex = source.areaIndex;
        targetPlayerId = source.targetPlayerId;
        targetAreaIndex = source.targetAreaIndex;
        targetRoleId = source.targetRoleId;
        skillId = source.skillId;
        stepTime = source.stepTime;
        actionType = source.actionType;
        stepKind = source.stepKind;
        energy = source.energy;
    }
}
