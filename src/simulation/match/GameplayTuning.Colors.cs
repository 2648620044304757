namespace Simulation;

/// <summary>Button colours in the hints of the guide.</summary>
public static partial class GameplayTuning
{
    public static readonly FloatColor kGuideSprintColor = FloatColor.ColorFromList([7, 216, 120]);
    public static readonly FloatColor kGuidePassColor = FloatColor.ColorFromList([50, 166, 255]);
    public static readonly FloatColor kGuideThroughPassColor = FloatColor.ColorFromList([255, 195, 0]);
    public static readonly FloatColor kGuideShootColor = FloatColor.ColorFromList([255, 74, 117]);
    public static readonly FloatColor kGuideDefenseColor = kGuideThroughPassColor;
}
