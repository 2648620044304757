namespace Game;

/// <summary>Focuses on a player, as a telephoto lens does. A second camera renders the stands behind him at low resolution and
/// blurs them, which also costs less than a sharp background.</summary>
sealed class LongLens
{
    /// <summary>Factor by which the background's resolution is reduced, and distance between blur samples in it.</summary>
    const int smaller = 3;
    const float apart = 0.7f;
    /// <summary>Layer of the stands in the scene's layout.</summary>
    const int stands = 1 << 1;

    readonly Camera near, far;
    readonly Blur blur = new(1);
    readonly Texture picture = new(Width, Height) { Repeats = false, Mips = false };

    static int Width => Math.Max(1, App.Width / smaller);
    static int Height => Math.Max(1, App.Height / smaller);

    internal LongLens(Camera near)
    {
        this.near = near;
        far = new Node("lens", near.Node).Add<Camera>(camera =>
        {
            (camera.Target, camera.Layers, camera.Sky, camera.Effects) = (picture, stands, near.Sky, blur.Effects);
            camera.Enabled = false;
        });
        far.Node.Add<SyncTargetParam>().srcCamera = near;
    }

    /// <summary>Call it again whenever the camera's near and far planes change.</summary>
    internal void Use(bool on)
    {
        if (far.Enabled != on)
        {
            far.Enabled = on;
            near.Layers = on ? ~stands : -1;
            near.Beyond = on ? picture : null;
        }
        if (!on) return;
        picture.Resize(Width, Height);
        blur.Fit(picture, apart);
        (far.Near, far.Far) = (near.Near, near.Far);
    }
}
