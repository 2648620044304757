using Simulation;

namespace Game;

/// <summary>The player whom the user controls, and the skill on the user's skill key.</summary>
public static class UserPlayer
{
    /// <summary>While the computer plays: the player whom the user would take over.</summary>
    public static MatchPlayer GetUserPlayer(this MatchSimulation match) => match.GetLocalTeam().GetUserPlayer();
    public static MatchPlayer GetUserPlayer(this MatchTeam team) => team.GetActiveSlotPlayer() ?? team.GetControlledPlayer();

    /// <summary>The skill that the skill key triggers: the player's own, or else the technique that is ready first.</summary>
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

    /// <summary>Whether a skill has recharged and its player has the stamina for it.</summary>
    public static bool IsReady(this SkillButtonTrigger skill) => skill.GetCooldownProgress() <= 0 && skill.IsRageEnough();
}
