namespace Engine;

/// <summary>The sun: a directional light along its node's forward axis.</summary>
public sealed class Light : Component
{
    internal static readonly List<Light> All = [];

    public Color Color { get; set; } = new(0.72f, 0.7f, 0.64f, 1);
    /// <summary>Ambient light from above and from the ground.</summary>
    public Color Sky { get; set; } = new(0.46f, 0.5f, 0.56f, 1);
    public Color Ground { get; set; } = new(0.3f, 0.34f, 0.27f, 1);
    /// <summary>Bit mask of the layers that the light affects. Models on other layers cast no shadow.</summary>
    public int Layers { get; set; } = -1;
    public bool Shadows { get; set; } = true;
    /// <summary>The shadow of a roof: a point x, z of the ground is sunny if `x * Shade.X + z * Shade.Y` is above
    /// `Shade.Z`.</summary>
    public Vector3 Shade { get; set; } = new(0, 0, -1);
    /// <summary>Positions of up to four floodlights. Each of them casts a faint shadow, instead of the single one of the
    /// sun.</summary>
    public Vector3[] Lamps { get; set; } = [];
    /// <summary>How the shadow of a point fades with its height above the ground. X: height in metres at which fading begins; Y:
    /// metres above that at which half of the fading is reached, if Z is 1; Z: exponent, with which lower values fade sooner; W:
    /// fraction of the shadow that is gone in the end.</summary>
    public Vector4 Fading { get; set; } = new(0, 1, 1, 0);
    /// <summary>Height of the plane that shadows fall on.</summary>
    public float GroundHeight { get; set; }

    protected override void OnEnable() => All.Add(this);
    protected override void OnDisable() => All.Remove(this);
}
