namespace Game;

/// <summary>A long lens is sharp on the man alone. The stands behind him are filmed by a camera of their own whose small picture
/// is out of focus, which also costs less than a sharp one.</summary>
sealed class LongLens
{
    /// <summary>Than the picture of the man, and how far samples lie apart in it.</summary>
    const int smaller = 3;
    const float apart = 0.7f;
    /// <summary>Where the stands are in the layout of the scene.</summary>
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

    /// <summary>From where the camera stands now.</summary>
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
