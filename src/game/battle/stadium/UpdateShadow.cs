namespace Game;

/// <summary>How shadows lie on the ground: a high ball throws a paler one than a man's feet. It stands beside the light that
/// throws them.</summary>
public sealed class UpdateShadow : Component
{
    const string light = "MainLight";

    Light? mLight;

    /// <summary>Metres above the ground from where on they grow paler, and until half of that is done; how quickly it
    /// begins.</summary>
    public Vector4 shadowFadeParam { get; set; } = new(0, 1.5f, 0.7f, 0);
    /// <summary>Which way the ground looks, and how high it lies.</summary>
    public Vector4 shadowPlane { get; set; } = new(0, 1, 0, 0);
    /// <summary>How much of a shadow is gone in the end.</summary>
    public float shadowFallOff { get; set; } = 0.5f;

    protected override void OnStart() => mLight = App.Scene.All<Light>().FirstOrDefault(one => one.Node.Tag == light);

    protected override void OnLateUpdate()
    {
        if (mLight.Alive() is not { } sun) return;
        sun.Fading = shadowFadeParam with { W = shadowFallOff };
        sun.GroundHeight = shadowPlane.W;
    }
}
