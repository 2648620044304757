namespace Engine;

/// The sun: it shines along its node's forward.
public sealed class Light : Component
{
    internal static readonly List<Light> All = [];

    public Color Color { get; set; } = new(1, 0.97f, 0.9f, 1);
    /// What comes from above and from the ground where the sun does not reach.
    public Color Sky { get; set; } = new(0.52f, 0.6f, 0.72f, 1);
    public Color Ground { get; set; } = new(0.3f, 0.36f, 0.26f, 1);
    public int Layers { get; set; } = -1;
    public bool Shadows { get; set; } = true;
    /// The plane that shadows fall on, and how dark they are.
    public float GroundHeight { get; set; }
    public float Darkness { get; set; } = 0.5f;

    protected override void OnEnable() => All.Add(this);
    protected override void OnDisable() => All.Remove(this);
}
