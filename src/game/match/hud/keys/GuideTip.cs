using Simulation;
using static Simulation.ButtonFunction;

namespace Game;

/// <summary>A key and what it does, for users who are still learning. The key has the colour of its kind of action.</summary>
public readonly record struct GuideTip(string Key, string Label, FloatColor? Colour = null)
{
    internal static FloatColor? ColourOf(ButtonFunction button) => button switch
    {
        e_ButtonFunction_ShortPass or e_ButtonFunction_HighPass => GameplayTuning.kGuidePassColor,
        e_ButtonFunction_LongPass => GameplayTuning.kGuideThroughPassColor,
        e_ButtonFunction_Shot => GameplayTuning.kGuideShootColor,
        e_ButtonFunction_Sprint => GameplayTuning.kGuideSprintColor,
        e_ButtonFunction_Pressure or e_ButtonFunction_TeamPressure or e_ButtonFunction_Sliding =>
            GameplayTuning.kGuideDefenseColor,
        _ => null,
    };

    /// <summary>Returns the colour of the action that the skill is used for.</summary>
    internal static FloatColor? ColourOf(SkillButtonTrigger skill) => skill.actionType switch
    {
        PlayerActionType.ShortPass or PlayerActionType.HighPass or PlayerActionType.CrossPass => GameplayTuning.kGuidePassColor,
        PlayerActionType.ThroughPass => GameplayTuning.kGuideThroughPassColor,
        PlayerActionType.Shot => GameplayTuning.kGuideShootColor,
        _ => ColourOf(skill.GetButtonFunction()),
    };
}
