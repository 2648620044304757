namespace Engine;

[Flags]
public enum Align { Left = 0, Middle = 0, Center = 1, Right = 2, Top = 4, Bottom = 8 }

/// <summary>Text with colour tags: &lt;color=red&gt;..&lt;/color&gt; or [color=#ccc]..[/color]; two colours, #ccc,#888, form a
/// vertical gradient. In a widget with a size it wraps if there is room for several lines, and otherwise shrinks to fit; "\n" and
/// "^" start a new line.</summary>
public partial class Text : Widget
{
    struct Letter
    {
        internal Glyph Glyph;
        internal Glyph? Outline;
        internal Vector2 At;
        internal Color Upper, Lower;
        internal bool Colored;
    }

    /// <summary>Returns the text for "@Key" in layouts, in the user's language.</summary>
    public static Func<string, string?>? Words { get; set; }

    string text = "", displayed = "";
    float fontSize = 24;
    bool bold, oneColor;
    Align align;
    readonly List<Letter> letters = [];
    Vector2 extent, laidWidgetSize;
    int laidSize = -1, laidGeneration, laidOutline;
    Font? laidFont;
    float laidUnit, shrink = 1;

    public string Value
    {
        get => text;
        set
        {
            value ??= "";
            if (text == value) return;
            text = value;
            caret = value.Length;
            laidSize = -1;
        }
    }

    // These are set in every frame: the text is only laid out again if they change.
    public float FontSize { get => fontSize; set { if (fontSize != value) (fontSize, laidSize) = (value, -1); } }
    public bool Bold { get => bold; set { if (bold != value) (bold, laidSize) = (value, -1); } }
    /// <summary>Ignores colour tags, for text written by other users.</summary>
    public bool OneColor { get => oneColor; set { if (oneColor != value) (oneColor, laidSize) = (value, -1); } }
    /// <summary>`null`: the default font.</summary>
    public Font? Font { get; set; }
    public Align Align { get => align; set { if (align != value) (align, laidSize) = (value, -1); } }
    /// <summary>Colour of an outline around the letters.</summary>
    public Color Outline { get; set; }
    public float OutlineWidth { get; set; } = 1.5f;
    /// <summary>The colour at the bottom of each line, for a vertical gradient.</summary>
    public Color? Lower { get; set; }

    /// <summary>Size of the laid out text, in design pixels.</summary>
    public Vector2 Extent
    {
        get
        {
            if (laidSize > 0) LayOut(laidSize, bold, laidUnit);
            else LayOut(PixelSize(1), bold, fontSize / PixelSize(1));
            return extent * (fontSize / laidSize);
        }
    }

    /// <summary>Sets the height to what the text needs at this width.</summary>
    public void FitHeight()
    {
        const float unlimited = 10000;
        Size = Size with { Y = unlimited };
        Size = Size with { Y = MathF.Ceiling(Extent.Y) };
    }

    int PixelSize(float scale)
    {
        float size = fontSize * scale;
        // In the world and in animations the size changes all the time: coarse steps keep the atlas small.
        return Math.Clamp(size < 20
            ? (int)MathF.Round(size) : size < 64 ? (int)MathF.Round(size / 2) * 2 : (int)MathF.Round(size / 8) * 8, 5, 240);
    }

    internal override void Draw(in DrawState brush)
    {
        if (text.Length == 0 && !IsTyped) return;
        int size = PixelSize(brush.Scale);
        Matrix4x4 at = Node.ChildTransform;
        bool flat = brush.IsOnScreen && at.M11 == 1 && at.M12 == 0;
        // Letters that already have nearly the right size are drawn unscaled.
        float unit = flat && fontSize * brush.Scale / size is > 0.97f and < 1.03f ? 1 / brush.Scale : fontSize / size;
        LayOut(size, bold || brush.HasBoldTitle && Node.Name == "title", unit);
        bool isHighlighted = brush.TextColor.W > 0;
        Vector2 nudge = default;
        if (flat)
        {
            // Letters are only sharp if they are aligned to whole pixels.
            Vector3 corner = ToPosition(at, 0, 0);
            Vector2 pixels = new Vector2(corner.X + brush.Corner.X, brush.Corner.Y - corner.Y) * brush.Scale;
            nudge = (new Vector2(MathF.Round(pixels.X), MathF.Round(pixels.Y)) - pixels) / brush.Scale;
        }
        uint upper = GetColor(brush, Color.One),
            lower = Lower is { } other ? Colors.Pack(other with { W = other.W * brush.Alpha }) : upper;
        if (isHighlighted) upper = lower = Colors.Pack(brush.TextColor with { W = Color.W * brush.Alpha });
        if (IsTyped) DrawSelection(at, brush, unit);
        if (Outline.W > 0 && !isHighlighted)
        {
            uint rim = Colors.Pack(Outline with { W = Outline.W * brush.Alpha * Color.W });
            foreach (Letter one in letters)
                if (one.Outline is { Size.X: > 0 } glyph) DrawGlyph(at, glyph, one.At, unit, nudge, rim, rim, 0);
        }
        foreach (Letter one in letters)
            if (one.Glyph.Size.X > 0)
                DrawGlyph(at, one.Glyph, one.At, unit, nudge,
                    one.Colored && !isHighlighted ? Colors.Pack(one.Upper with { W = one.Upper.W * brush.Alpha }) : upper,
                    one.Colored && !isHighlighted ? Colors.Pack(one.Lower with { W = one.Lower.W * brush.Alpha }) : lower,
                    brush.Gray ? 1 : 0);
        if (IsTyped) DrawCaret(at, brush, unit);
    }

    void DrawGlyph(in Matrix4x4 at, Glyph glyph, Vector2 place, float unit, Vector2 nudge, uint upper, uint lower, float gray)
    {
        Vector2 from = (place + glyph.Offset * shrink) * unit + nudge, to = from + glyph.Size * (unit * shrink);
        Rectangle(at, GlyphAtlas.Atlas, from.X, from.Y, to.X, to.Y, glyph.UvMin, glyph.UvMax, upper, lower, gray);
    }
}
