namespace Game;

/// <summary>Focuses on a player, as a telephoto lens does. A second camera renders the stands behind him at low resolution and
/// blurs them, which also costs less than a sharp background.</summary>
sealed class LongLens
{
    /// <summary>Factor by which the background's resolution is reduced, and distance between blur samples in pixels of the
    /// reduced image.</summary>
    const int divisor = 3;
    const float sampleDistance = 0.7f;
    /// <summary>Layer of the stands in the scene's layout.</summary>
    const int standsLayer = 1 << 1;

    readonly Camera near, far;
    readonly Blur blur = new(1);
    readonly Texture background = new(Width, Height) { Repeats = false, HasMipmaps = false };

    static int Width => Math.Max(1, App.Width / divisor);
    static int Height => Math.Max(1, App.Height / divisor);

    internal LongLens(Camera near)
    {
        this.near = near;
        far = new Node("lens", near.Node).Add<Camera>(camera =>
        {
            (camera.Target, camera.Layers, camera.Sky, camera.Effects) = (background, standsLayer, near.Sky, blur.Effects);
            camera.Enabled = false;
        });
        far.Node.Add<SyncTargetParam>().srcCamera = near;
    }

    /// <summary>Turns the long lens on or off. Call again whenever the camera's near and far planes change.</summary>
    internal void SetEnabled(bool on)
    {
        if (far.Enabled != on)
        {
            far.Enabled = on;
            near.Layers = on ? ~standsLayer : -1;
            near.Backdrop = on ? background : null;
        }
        if (!on) return;
        background.Resize(Width, Height);
        blur.SetSize(background, sampleDistance);
        (far.Near, far.Far) = (near.Near, near.Far);
    }
}
