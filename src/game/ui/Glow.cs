namespace Game;

/// <summary>Films somebody who glows, nothing but him and in one colour, small and out of focus.
/// It hangs at the camera that films the man.</summary>
public sealed class GlowPrePass : Component
{
    /// <summary>Than his picture: what is out of focus needs no more, and it costs a sixteenth.</summary>
    const int smaller = 4;
    const float apart = 1.5f;

    Camera camera = null!;
    readonly Blur blur = new();

    /// <summary>The man's own camera.</summary>
    public Camera? Follows { get; set; }
    public Texture blurredTexture { get; } = new(1, 1) { Repeats = false, Mips = false };

    protected override void OnCreate()
    {
        camera =
            Node.Add<Camera>(one =>
                (one.Enabled, one.Target, one.Shader, one.Background) = (false, blurredTexture, "GlowReplace", default));
        camera.Effects = blur.Effects;
    }

    /// <summary>Nobody glows: the card's memory is free for others.</summary>
    protected override void OnDisable()
    {
        camera.Enabled = false;
        blurredTexture.Release();
    }

    protected override void OnLateUpdate()
    {
        if (Follows is not { Target: { } picture } film) return;
        blurredTexture.Resize(Math.Max(1, picture.Width / smaller), Math.Max(1, picture.Height / smaller));
        blur.Fit(blurredTexture, apart);
        (camera.Only, camera.Fov, camera.Near, camera.Far, camera.Layers) = (film.Only, film.Fov, film.Near, film.Far,
            film.Layers);
        // His glow moves as often as he does in his picture.
        camera.Enabled = film.Enabled;
    }
}

/// <summary>The light behind a man's picture in a panel.</summary>
public sealed class GlowComposite : Component
{
    Image glow = null!;

    public float Intensity { get; set; } = 0.7f;
    public GlowPrePass? Source { get; set; }
    public Image? Picture { get; set; }

    protected override void OnCreate() => glow = Node.Add<Image>(one => one.Touchable = false);

    protected override void OnLateUpdate()
    {
        glow.Visible = Source is { Running: true } && Picture.Alive() is { Running: true, Visible: true };
        if (!glow.Visible) return;
        (glow.Texture, glow.Size, glow.At, glow.Alpha) = (Source!.blurredTexture, Picture!.Size, Picture.At,
            Intensity * Picture.Alpha);
        // It reaches a little further than he.
        glow.Spare = Picture.Spare / 2;
    }
}

/// <summary>Somebody who glows softly while the pointer is on him.</summary>
public sealed class GlowObject : Component
{
    /// <summary>Nobody sees a smaller difference.</summary>
    const float nothing = 1 / 512f;
    static readonly Color dark = new(0, 0, 0, 1);

    readonly List<Material> glowMaterials = [];
    Color targetColor;

    public Color GlowColor { get; set; }
    /// <summary>The part of the way to its colour that it goes in a second.</summary>
    public float LerpFactor { get; set; } = 10;
    public Model[] Renderers { get; private set; } = [];
    public Color CurrentColor { get; private set; }
    /// <summary>There is something to see.</summary>
    public bool Glows => CurrentColor != default && CurrentColor != dark || targetColor != CurrentColor;

    /// <summary>The pointer has come, or has gone.</summary>
    public void Point(bool on)
    {
        // He may wear something else since the last time.
        Renderers = [.. Node.All<Model>()];
        glowMaterials.Clear();
        foreach (Model one in Renderers) glowMaterials.AddRange(one.Materials);
        targetColor = on ? GlowColor : dark;
        Enabled = true;
    }

    /// <summary>At once: nobody sees him any more.</summary>
    public void End() => CurrentColor = targetColor = default;

    protected override void OnUpdate()
    {
        CurrentColor += (targetColor - CurrentColor) * Math.Clamp(App.Delta * LerpFactor, 0, 1);
        Vector4 left = Vector4.Abs(targetColor - CurrentColor);
        if (MathF.Max(MathF.Max(left.X, left.Y), MathF.Max(left.Z, left.W)) < nothing) CurrentColor = targetColor;
        foreach (Material one in glowMaterials) one.Set("_GlowColor", CurrentColor);
        Enabled = CurrentColor != targetColor;
    }
}
