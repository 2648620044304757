namespace Game;

public enum MarkShape
{
    /// <summary>Light on the grass, as long and wide as the mark.</summary>
    Light,
    /// <summary>Like `Light`, but with edges and slanted stripes, for an area of the pitch.</summary>
    Zone,
    /// <summary>A ring around the node with diameter `Size.X`.</summary>
    Ring,
    /// <summary>A line along x, centred on the node.</summary>
    Line,
    /// <summary>A line that fades out towards its rear end.</summary>
    Wake,
}

/// <summary>Light or a thin line on the grass. Shaders calculate it in metres, so that it is sharp at any distance. All marks of
/// a match are drawn in one batch.</summary>
public sealed class Mark : Component
{
    static readonly Mesh square = new()
    {
        Vertices = [new(-0.5f, 0, -0.5f), new(-0.5f, 0, 0.5f), new(0.5f, 0, 0.5f), new(0.5f, 0, -0.5f)],
        Normals = [Vector3.UnitY, Vector3.UnitY, Vector3.UnitY, Vector3.UnitY],
        Uvs = [new(0, 0), new(0, 1), new(1, 1), new(1, 0)], Triangles = [0, 1, 2, 0, 2, 3],
    };
    /// <summary>Margin in metres around lines, for their anti-aliased edge.</summary>
    const float margin = 0.3f;

    public MarkShape Shape { get; set; }
    /// <summary>Extent along x and z, in metres.</summary>
    public Vector2 Size { get; set; } = Vector2.One;
    public float Width { get; set; } = 0.05f;
    public float Strength { get; set; } = 0.9f;
    /// <summary>How much white is mixed into the colour, from 0 to 1.</summary>
    public float White { get; set; }
    /// <summary>Whether the mark has a colour of its own instead of the team's.</summary>
    public bool Own { get; set; }
    public Color Color { get; set; } = Color.One;
    /// <summary>Number of segments of a ring, or distance in metres between the dashes of a line. `Gap`: fraction of each segment
    /// or dash that is left out.</summary>
    public float Gaps { get; set; }
    public float Gap { get; set; }
    /// <summary>Rotations per second, or metres per second along a line.</summary>
    public float Turn { get; set; }
    /// <summary>Distance in metres between the arrows on a line.</summary>
    public float Arrows { get; set; }
    /// <summary>Seconds that a highlight takes to move along a line.</summary>
    public float Gleam { get; set; }
    /// <summary>Scale at the beginning and at the end.</summary>
    public Vector2 Grow { get; set; } = Vector2.One;
    /// <summary>Seconds of the fade-in, of the whole display (0: until `Stop`) and of the fade-out.</summary>
    public float In { get; set; } = 0.25f;
    public float Length { get; set; }
    public float Out { get; set; } = 0.5f;
    /// <summary>Temporarily fades out, because something else is displayed at the same position.</summary>
    public bool Hidden { get; set; }

    Model model = null!;
    float age, left, shown = 1;

    protected override void OnCreate()
    {
        model = Node.Add<Model>();
        model.Mesh = square;
        model.Material = Look(Shape is MarkShape.Light or MarkShape.Zone);
    }

    /// <summary>One material for lines and one for lights.</summary>
    internal static Material[] Looks => [Look(false), Look(true)];

    static Material Look(bool light) =>
        new() { Shader = light ? "MarkLight" : "MarkLine", Blend = light ? Blend.Light : Blend.Decal, TwoSided = true };

    protected override void OnEnable()
    {
        (age, left, shown) = (0, float.MaxValue, Hidden ? 0 : 1);
        UpdateModel();
    }

    /// <summary>Starts to fade out.</summary>
    public void Stop() => left = MathF.Min(left, Out);

    protected override void OnLateUpdate()
    {
        age += App.Delta;
        left -= App.Delta;
        if (Length > 0) left = MathF.Min(left, Length - age);
        shown = Math.Clamp(shown + (Hidden ? -App.Delta : App.Delta) * 4, 0, 1);
        UpdateModel();
    }

    void UpdateModel()
    {
        float came = In <= 0 ? 1 : MathF.Min(1, age / In), gone = Out <= 0 ? left > 0 ? 1 : 0 : Math.Clamp(left / Out, 0, 1);
        float alpha = Strength * gone * shown * (Shape == MarkShape.Ring ? 1 : came);
        model.Enabled = alpha > 0.004f;
        if (!model.Enabled) return;
        float grown = Tween.Evaluate(Ease.OutQuad, Length > 0 ? MathF.Min(1, age / Length) : came),
            size = Grow.X + (Grow.Y - Grow.X) * grown;
        Vector2 all = Shape switch
        {
            MarkShape.Ring => new(Size.X * size + margin),
            MarkShape.Line or MarkShape.Wake => new(Size.X, (Arrows > 0 ? 0.5f : Width) + margin),
            _ => Size * size,
        };
        Node.Scale = new(all.X, 1, all.Y);
        model.Material.Color = Vector4.Lerp(Color, Color.One, White) with { W = alpha };
        model.Material.Set("measure", new Vector4(all, (int)Shape, Width));
        model.Material.Set("pieces", new Vector4(Gaps, Gap, Turn * age, Shape == MarkShape.Ring ? came : 1));
        model.Material.Set("along", new Vector2(Arrows, Gleam > 0 ? age / Gleam % 1 : -1));
    }
}
