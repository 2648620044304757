namespace Simulation;

/// Areas, targets and values of skills.
public static partial class SkillUtil
{
    public static SFix ApplyGreenStats(SFix value, MatchPlayer source, MatchPlayer? target) => Missing.Value<SFix>();
    public static SFix GetValueByFunctype(int skillId, SkillEffectDefine action, MatchPlayer source, MatchPlayer? target) =>
        Missing.Value<SFix>();
    public static SFix GetStrategyEnergy(MatchPlayer player, IReadOnlyList<int> factors) => Missing.Value<SFix>();
    public static int GetKeepTime(MatchPlayer player, IReadOnlyList<int> parameters) => Missing.Value<int>();
    /// True when the target ends up weakened.
    public static bool ApplyFatigueHit(MatchSimulation match, MatchPlayer source, SFix power, MatchPlayer target) => Missing.Value<bool>();
    public static int GetAnimModifyFlag(int id) => 1 << ((id - 1) & 31);
}
