namespace Engine;

[Flags]
public enum Align { Left = 0, Middle = 0, Center = 1, Right = 2, Top = 4, Bottom = 8 }

/// <summary>Text with colour tags: &lt;color=red&gt;..&lt;/color&gt; or [color=#ccc]..[/color]; two colours, #ccc,#888, form a
/// vertical gradient. In a widget with a size it wraps if there is room for several lines, and otherwise shrinks to fit; "\n" and
/// "^" start a new line.</summary>
public partial class Text : Widget
{
    /// <summary>Returns the text for "@Key" in layouts, in the user's language.</summary>
    public static Func<string, string?>? Translate { get; set; }

    string text = "";
    float fontSize = 24;
    bool bold, oneColor;
    Align align;
    readonly TextLayout layout;

    public Text() => layout = new(this);

    public string Value
    {
        get => text;
        set
        {
            value ??= "";
            if (text == value) return;
            text = value;
            caret = value.Length;
            layout.Invalidate();
        }
    }

    public float FontSize { get => fontSize; set => SetFormat(ref fontSize, value); }
    public bool Bold { get => bold; set => SetFormat(ref bold, value); }
    /// <summary>Whether colour tags are ignored, for text written by other users.</summary>
    public bool OneColor { get => oneColor; set => SetFormat(ref oneColor, value); }
    /// <summary>Font of the text; `null`: the default one.</summary>
    public Font? Font { get; set; }
    public Align Align { get => align; set => SetFormat(ref align, value); }
    /// <summary>Colour of an outline around the letters.</summary>
    public Color Outline { get; set; }
    public float OutlineWidth { get; set; } = 1.5f;
    /// <summary>The colour at the bottom of each line, for a vertical gradient.</summary>
    public Color? Lower { get; set; }

    /// <summary>Sets a part of the format. The text is only laid out again if the value differs, as it may be set in every
    /// frame.</summary>
    void SetFormat<T>(ref T field, T value)
    {
        if (EqualityComparer<T>.Default.Equals(field, value)) return;
        field = value;
        layout.Invalidate();
    }

    /// <summary>Size of the laid out text, in design pixels.</summary>
    public Vector2 Extent
    {
        get
        {
            if (layout.LetterSize > 0) layout.Update(layout.LetterSize, bold, layout.Unit);
            else layout.Update(PixelSize(1), bold, fontSize / PixelSize(1));
            return layout.Extent * layout.Unit;
        }
    }

    /// <summary>Sets the height to what the text needs at this width.</summary>
    public void FitHeight()
    {
        const float unlimited = 10000;
        Size = Size with { Y = unlimited };
        Size = Size with { Y = MathF.Ceiling(Extent.Y) };
    }

    /// <summary>Returns the size at which letters are rendered. In the world and in animations it changes all the time: coarse
    /// steps keep the atlas small.</summary>
    int PixelSize(float scale)
    {
        float size = fontSize * scale;
        int step = size < 20 ? 1 : size < 64 ? 2 : 8;
        return Math.Clamp((int)MathF.Round(size / step) * step, 5, 240);
    }

    internal override void Draw(in DrawState state)
    {
        if (text.Length == 0 && !IsEditing) return;
        int size = PixelSize(state.Scale);
        bool isAligned = state.IsOnScreen && Node.ChildTransform is { M11: 1, M12: 0 };
        // Letters that already have nearly the right size are drawn unscaled.
        float unit = isAligned && fontSize * state.Scale / size is > 0.97f and < 1.03f ? 1 / state.Scale : fontSize / size;
        layout.Update(size, bold || state.HasBoldTitle && Node.Name == "title", unit);
        bool isHighlighted = state.TextColor.W > 0;
        Vector2 nudge = default;
        if (isAligned)
        {
            // Letters are only sharp if they are aligned to whole pixels.
            Vector3 corner = ToPosition(0, 0);
            Vector2 pixels = new Vector2(corner.X + state.Corner.X, state.Corner.Y - corner.Y) * state.Scale;
            nudge = (new Vector2(MathF.Round(pixels.X), MathF.Round(pixels.Y)) - pixels) / state.Scale;
        }
        uint upper = GetColor(state, Color.One),
            lower = Lower is { } other ? GetColor(state, other, false) : upper;
        if (isHighlighted) upper = lower = Colors.Pack(state.TextColor with { W = Color.W * state.Alpha });
        if (IsEditing) DrawSelection(state, unit);
        if (Outline.W > 0 && !isHighlighted)
        {
            uint rim = Colors.Pack(Outline with { W = Outline.W * state.Alpha * Color.W });
            foreach (Letter letter in layout.Letters)
                if (letter.Outline is { Size.X: > 0 } glyph) DrawGlyph(glyph, letter.At, unit, nudge, rim, rim, 0);
        }
        foreach (Letter letter in layout.Letters)
        {
            if (letter.Glyph.Size.X <= 0) continue;
            bool hasOwnColor = letter.Colored && !isHighlighted;
            DrawGlyph(letter.Glyph, letter.At, unit, nudge, hasOwnColor ? GetColor(state, letter.Upper, false) : upper,
                hasOwnColor ? GetColor(state, letter.Lower, false) : lower, state.Gray ? 1 : 0);
        }
        if (IsEditing) DrawCaret(state, unit);
    }

    void DrawGlyph(Glyph glyph, Vector2 place, float unit, Vector2 nudge, uint upper, uint lower, float gray)
    {
        Vector2 from = (place + glyph.Offset * layout.Shrink) * unit + nudge, to = from + glyph.Size * (unit * layout.Shrink);
        DrawRectangle(GlyphAtlas.Atlas, from.X, from.Y, to.X, to.Y, glyph.UvMin, glyph.UvMax, upper, lower, gray);
    }
}
