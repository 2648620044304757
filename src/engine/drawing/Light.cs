namespace Engine;

/// <summary>The sun: it shines along its node's forward.</summary>
public sealed class Light : Component
{
    internal static readonly List<Light> All = [];

    public Color Color { get; set; } = new(0.72f, 0.7f, 0.64f, 1);
    /// <summary>What comes from above and from the ground where the sun does not reach.</summary>
    public Color Sky { get; set; } = new(0.46f, 0.5f, 0.56f, 1);
    public Color Ground { get; set; } = new(0.3f, 0.34f, 0.27f, 1);
    /// <summary>Models on the others throw no shadow.</summary>
    public int Layers { get; set; } = -1;
    public bool Shadows { get; set; } = true;
    /// <summary>Something high keeps the sun off a part of the ground: it shines where x * X + z * Y is above Z.</summary>
    public Vector3 Shade { get; set; } = new(0, 0, -1);
    /// <summary>In place of the sun's one shadow each of these, four at most, throws a faint one.</summary>
    public Vector3[] Lamps { get; set; } = [];
    /// <summary>Shadows grow paler with the height of what throws them: from where on, in metres, how many more it takes until
    /// half of that is done, how quickly it begins, and how much is gone in the end.</summary>
    public Vector4 Fading { get; set; } = new(0, 1, 1, 0);
    /// <summary>The plane that shadows fall on.</summary>
    public float GroundHeight { get; set; }

    protected override void OnEnable() => All.Add(this);
    protected override void OnDisable() => All.Remove(this);
}
