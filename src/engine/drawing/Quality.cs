namespace Engine;

public enum Shadows { None, Hard, Soft }

/// <summary>Graphics settings that trade quality for speed.</summary>
public static class Quality
{
    /// <summary>0: low, 1: normal, 2: high. Low only draws simplified meshes; high uses full meshes up to a greater distance than
    /// normal.</summary>
    public static int Level { get; set; } = 1;
    /// <summary>Samples per pixel for multisample anti-aliasing: 0, 2, 4 or 8.</summary>
    public static int Multisampling { get; set; }
    public static Shadows Shadows { get; set; } = Shadows.Soft;
    /// <summary>Whether distant players cast shadows with their full meshes, not with simplified ones.</summary>
    public static bool DetailedShadows { get; set; }
    /// <summary>Distance in metres beyond which models cast no shadow.</summary>
    public static float ShadowDistance { get; set; } = 150;
    /// <summary>Render scale: pixels of the scene per pixel of the window, in each direction, from 0.75 to 2. Widgets always use
    /// the full resolution.</summary>
    public static float Scale { get; set; } = 1;

    /// <summary>Chooses the best quality, for screenshots. It is too slow for play.</summary>
    public static void UseBest()
    {
        Level = 2;
        Shadows = Shadows.Soft;
        Multisampling = 0;
        Scale = 2;
    }
}
