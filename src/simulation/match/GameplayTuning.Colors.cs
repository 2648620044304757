namespace Simulation;

/// <summary>What the button of the guide's hints is painted with.</summary>
public static partial class GameplayTuning
{
    public static readonly FloatColor kGuideSprintColor = FloatColor.FromBytes([7, 216, 120]);
    public static readonly FloatColor kGuidePassColor = FloatColor.FromBytes([50, 166, 255]);
    public static readonly FloatColor kGuideThroughPassColor = FloatColor.FromBytes([255, 195, 0]);
    public static readonly FloatColor kGuideShootColor = FloatColor.FromBytes([255, 74, 117]);
    public static readonly FloatColor kGuideDefenseColor = kGuideThroughPassColor;
}
