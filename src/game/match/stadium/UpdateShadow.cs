namespace Game;

/// <summary>Settings for shadows on the ground, which are paler the higher the object is that casts them. Belongs beside the main
/// light.</summary>
public sealed class UpdateShadow : Component
{
    const string light = "MainLight";

    Light? mLight;

    /// <summary>Height in metres from which shadows fade, height at which half of the fade is complete, and how quickly it
    /// begins.</summary>
    public Vector4 shadowFadeParam { get; set; } = new(0, 1.5f, 0.7f, 0);
    /// <summary>Normal of the ground (xyz) and its height in metres (w).</summary>
    public Vector4 shadowPlane { get; set; } = new(0, 1, 0, 0);
    /// <summary>Maximum fraction by which a shadow fades.</summary>
    public float shadowFallOff { get; set; } = 0.5f;

    protected override void OnStart() => mLight = App.Scene.All<Light>().FirstOrDefault(source => source.Node.Tag == light);

    protected override void OnLateUpdate()
    {
        if (mLight.Alive() is not { } sun) return;
        sun.Fading = shadowFadeParam with { W = shadowFallOff };
        sun.GroundHeight = shadowPlane.W;
    }
}
