namespace Engine;

public enum Shadows { None, Hard, Soft }

/// How much work a picture may be.
public static class Quality
{
    /// 0 low, 1 normal, 2 high. Low draws far meshes only, high full ones sooner.
    public static int Level { get; set; } = 1;
    /// Samples a pixel for smooth edges: 0, 2, 4 or 8.
    public static int Smoothing { get; set; }
    public static Shadows Shadows { get; set; } = Shadows.Soft;
    /// Models further away than this throw no shadow.
    public static float ShadowReach { get; set; } = 150;
    /// Pixels that the scene is drawn with for each one of the window, in each direction: 0.75 to 2. Widgets stay sharp.
    public static float Scale { get; set; } = 1;

    /// For pictures to look at, not for play.
    public static void Best()
    {
        Level = 2;
        Shadows = Shadows.Soft;
        Smoothing = 0;
        Scale = 2;
    }
}
