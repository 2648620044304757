namespace Engine;

/// The sun: it shines along its node's forward.
public sealed class Light : Component
{
    internal static readonly List<Light> All = [];

    public Color Color { get; set; } = new(0.72f, 0.7f, 0.64f, 1);
    /// What comes from above and from the ground where the sun does not reach.
    public Color Sky { get; set; } = new(0.46f, 0.5f, 0.56f, 1);
    public Color Ground { get; set; } = new(0.3f, 0.34f, 0.27f, 1);
    public int Layers { get; set; } = -1;
    public bool Shadows { get; set; } = true;
    /// Something high keeps the sun off a part of the ground: it shines where x * X + z * Y is above Z.
    public Vector3 Shade { get; set; } = new(0, 0, -1);
    /// In place of the sun's one shadow each of these, four at most, throws a faint one.
    public Vector3[] Lamps { get; set; } = [];
    /// The plane that shadows fall on.
    public float GroundHeight { get; set; }

    protected override void OnEnable() => All.Add(this);
    protected override void OnDisable() => All.Remove(this);
}
