namespace Engine;

public enum Shadows { None, Hard, Soft }

/// <summary>How much work a picture may be.</summary>
public static class Quality
{
    /// <summary>0 low, 1 normal, 2 high. Low draws far meshes only, high full ones sooner.</summary>
    public static int Level { get; set; } = 1;
    /// <summary>Samples a pixel for smooth edges: 0, 2, 4 or 8.</summary>
    public static int Smoothing { get; set; }
    public static Shadows Shadows { get; set; } = Shadows.Soft;
    /// <summary>Men who are far away throw them with all their triangles, not with a few.</summary>
    public static bool FineShadows { get; set; }
    /// <summary>Models further away than this throw no shadow.</summary>
    public static float ShadowReach { get; set; } = 150;
    /// <summary>Pixels that the scene is drawn with for each one of the window, in each direction: 0.75 to 2. Widgets stay
    /// sharp.</summary>
    public static float Scale { get; set; } = 1;

    /// <summary>For pictures to look at, not for play.</summary>
    public static void Best()
    {
        Level = 2;
        Shadows = Shadows.Soft;
        Smoothing = 0;
        Scale = 2;
    }
}
