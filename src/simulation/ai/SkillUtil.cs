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
    /// Adds whom a skill means. `side`: 1 himself, 2 his team-mates, 3 the opponents; missing parameters count as 0.
    public static void SelectTargets(MatchPlayer player, List<MatchPlayer> targets, int side, int kind, ReadOnlySpan<int> parameters) =>
        Missing.Body();
    /// `kind`: 2 team-mates, 3 opponents, 4 the opponent on the ball; within `radius` m (0: any) and a cone of `cone` degrees.
    public static void GetPlayersInFront(MatchPlayer player, List<MatchPlayer> targets, int kind, int radius, int cone) =>
        Missing.Body();
    public static int GetAnimModifyFlag(int id) => 1 << ((id - 1) & 31);
}
