using Simulation;

namespace Game;

/// <summary>A skill to show on a button. `Recharge`: how far it has recharged, from 0 to 1.</summary>
readonly record struct SkillState(string Name, string Icon, float Recharge, bool IsReady);

/// <summary>The player whom the user controls, and the skill that he can use.</summary>
public static class UserPlayer
{
    /// <summary>Maximum distances of the ball from the goal line and from the middle for a promising shot, in units of 0.1
    /// mm.</summary>
    const long shootingDistance = 220000, shootingWidth = 200000;

    /// <summary>Returns the player whom the user controls. While the computer plays, returns the one whom the user would take
    /// over.</summary>
    public static MatchPlayer GetUserPlayer(this MatchSimulation match) => match.GetLocalTeam().GetUserPlayer();
    public static MatchPlayer GetUserPlayer(this MatchTeam team) => team.GetActiveSlotPlayer() ?? team.GetControlledPlayer();

    /// <summary>Returns the index of the user's player, or 0 if no user plays.</summary>
    public static int GetMyContrlPlayerID(this MatchSimulation match) =>
        match.GetUserSide() >= 0 ? match.GetUserPlayer().GetPlayerIndex() : 0;

    /// <summary>Returns the skill that the skill key triggers: the player's own, or else the technique that is ready
    /// first.</summary>
    public static SkillButtonTrigger? GetKeySkill(this MatchPlayer player)
    {
        if (player.Skills.GetSkillComboTrigger() is { skillId: not 0 } own
            && own.GetButtonFunction() != ButtonFunction.e_ButtonFunction_Size)
            return own;
        SkillKeyTrigger? first = null;
        foreach (SkillKeyTrigger technique in player.Skills.KeyTriggers)
            if (technique.GetButtonFunction() != ButtonFunction.e_ButtonFunction_Size
                && (first == null || technique.GetCooldownProgress() < first.GetCooldownProgress())) first = technique;
        return first;
    }

    /// <summary>Returns the skill that would help the user now, or `null` if it is not ready.</summary>
    internal static SkillButtonTrigger? GetReadySkill(this MatchSimulation match) =>
        GetSuitableSkill(match) is { } skill && match.GetPeriod() != MatchPeriod.Penalties
        && skill.GetCooldownProgress() <= 0 && skill.IsRageEnough() && skill.ShowsUseTips()
        && match.IsProperSkillTypeAndArea(skill) ? skill : null;

    /// <summary>Whether a skill makes sense at the ball's position: skills for shots need a goal in range.</summary>
    static bool IsProperSkillTypeAndArea(this MatchSimulation match, SkillButtonTrigger skill) =>
        skill.actionType != PlayerActionType.Shot || match.IsInShootingRange();

    /// <summary>Returns the skill that suits the situation, and how far it has recharged.</summary>
    internal static SkillState? GetSkillState(this MatchSimulation match) => GetSuitableSkill(match) is not { } skill ? null
        : new(LTLocalization.GetText(skill.displayName),
            MatchPanelView.GetSkillIcon(match.Tables, skill.skillId, skill is SkillKeyTrigger),
            skill.IsActive() ? 1 : 1 - skill.GetCooldownProgress(), match.GetReadySkill() != null);

    static SkillButtonTrigger? GetSuitableSkill(MatchSimulation match) =>
        match.GetUserSide() >= 0 && match.IsClockRunning() && match.GetLocalInputController().IsManualControl()
        && match.GetUserPlayer().GetKeySkill() is { } skill && SkillKey.SuitsSituation(skill, match.GetLocalTeam())
            ? skill : null;

    internal static bool IsInShootingRange(this MatchSimulation match) =>
        match.GetDistanceToGoalLine() < shootingDistance && match.GetDistanceToMiddle() < shootingWidth;

    /// <summary>Returns the ball's distance from the goal line that the user's team attacks, in units of 0.1 mm.</summary>
    internal static long GetDistanceToGoalLine(this MatchSimulation match) =>
        Math.Abs(match.GetBall().PredictL(0).x - match.Options.PitchWidth / 2 * match.GetLocalTeam().GetAttackDirection());

    /// <summary>Returns the ball's distance from the line between the two goals, in units of 0.1 mm.</summary>
    internal static long GetDistanceToMiddle(this MatchSimulation match) => Math.Abs(match.GetBall().PredictL(0).y);
}
