namespace Game;

/// <summary>Renders the glow of a highlighted footballer: his silhouette in one colour, small and blurred. Belongs on the node of
/// the camera that renders him.</summary>
public sealed class GlowPrePass : Component
{
    /// <summary>Factor by which the glow's image is smaller than the footballer's own, in width and height. It is blurred anyway,
    /// and has only a sixteenth of the pixels.</summary>
    const int downscale = 4;
    const float sampleDistance = 1.5f;

    Camera camera = null!;
    readonly Blur blur = new();

    /// <summary>The camera that renders the footballer.</summary>
    public Camera? SourceCamera { get; set; }
    public Texture blurredTexture { get; } = new(1, 1) { Repeats = false, HasMipmaps = false };

    protected override void OnCreate()
    {
        camera = Node.Add<Camera>(added =>
            (added.Enabled, added.Target, added.Shader, added.Background) = (false, blurredTexture, "GlowReplace", default));
        camera.Effects = blur.Effects;
    }

    /// <summary>Frees the GPU memory while nobody glows.</summary>
    protected override void OnDisable()
    {
        camera.Enabled = false;
        blurredTexture.Release();
    }

    protected override void OnLateUpdate()
    {
        if (SourceCamera is not { Target: { } image } source) return;
        blurredTexture.Resize(Math.Max(1, image.Width / downscale), Math.Max(1, image.Height / downscale));
        blur.SetSize(blurredTexture, sampleDistance);
        (camera.Only, camera.Layers) = (source.Only, source.Layers);
        (camera.Fov, camera.Near, camera.Far) = (source.Fov, source.Near, source.Far);
        // The glow is updated as often as the footballer's own image.
        camera.Enabled = source.Enabled;
    }
}

/// <summary>Shows the glow behind a footballer's image in a panel.</summary>
public sealed class GlowComposite : Component
{
    Image glow = null!;

    public float Intensity { get; set; } = 0.7f;
    public GlowPrePass? Source { get; set; }
    public Image? PlayerImage { get; set; }

    protected override void OnCreate() => glow = Node.Add<Image>(image => image.Touchable = false);

    protected override void OnLateUpdate()
    {
        glow.Visible = Source is { Running: true } && PlayerImage.Alive() is { Running: true, Visible: true };
        if (!glow.Visible) return;
        (glow.Texture, glow.Alpha) = (Source!.blurredTexture, Intensity * PlayerImage!.Alpha);
        (glow.Size, glow.At) = (PlayerImage.Size, PlayerImage.At);
        // Crop the glow less than the footballer's image, because it is wider than he is.
        glow.Spare = PlayerImage.Spare / 2;
    }
}

/// <summary>Makes a footballer glow softly while the pointer is over him.</summary>
public sealed class GlowObject : Component
{
    /// <summary>Smaller colour differences are invisible.</summary>
    const float colorTolerance = 1 / 512f;
    static readonly Color dark = new(0, 0, 0, 1);

    readonly List<Material> glowMaterials = [];
    Color targetColor;

    public Color GlowColor { get; set; }
    /// <summary>Speed of the colour change: the fraction of the remaining difference covered per second.</summary>
    public float LerpFactor { get; set; } = 10;
    public Model[] Renderers { get; private set; } = [];
    public Color CurrentColor { get; private set; }
    /// <summary>Whether there is a visible glow.</summary>
    public bool IsGlowing => CurrentColor != default && CurrentColor != dark || targetColor != CurrentColor;

    /// <summary>Starts or ends the glow when the pointer enters or leaves.</summary>
    public void SetHovered(bool on)
    {
        // The footballer's clothes may have changed since the last time.
        Renderers = [.. Node.All<Model>()];
        glowMaterials.Clear();
        foreach (Model model in Renderers) glowMaterials.AddRange(model.Materials);
        targetColor = on ? GlowColor : dark;
        Enabled = true;
    }

    /// <summary>Stops at once, for a footballer who is no longer visible.</summary>
    public void StopAtOnce() => CurrentColor = targetColor = default;

    protected override void OnUpdate()
    {
        CurrentColor += (targetColor - CurrentColor) * Math.Clamp(App.Delta * LerpFactor, 0, 1);
        Vector4 remaining = Vector4.Abs(targetColor - CurrentColor);
        if (Vector4.LessThanAll(remaining, new(colorTolerance))) CurrentColor = targetColor;
        foreach (Material material in glowMaterials) material.Set("_GlowColor", CurrentColor);
        Enabled = CurrentColor != targetColor;
    }
}
