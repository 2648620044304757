namespace Engine;

public enum FillWay { Right, Left, Up, Down, Round }

/// <summary>An image, or without one a rectangle in its colour.</summary>
public class Image : Widget
{
    string source = "";

    /// <summary>Name of the image: "ui://Match/ball" or a path. It is loaded at once, and sets the widget's size if that is
    /// 0.</summary>
    public string Source
    {
        get => source;
        set
        {
            source = value;
            Texture = value == "" ? null : Assets.Load<Texture>(value);
            // If the image repeated, filtering would add a thin line from the opposite edge to soft edges.
            if (Texture != null) Texture.Repeats = false;
            if (Size == default && Texture is { } loaded) Size = new(loaded.Width, loaded.Height);
        }
    }

    public Texture? Texture { get; set; }
    /// <summary>Whether no pixel of the image is transparent, which saves time on a software renderer.</summary>
    public bool Opaque { get; set; }
    /// <summary>Fraction of the image that is empty at its left edge, and as much at its right, from 0 to 0.5. These parts are
    /// not drawn, which saves time.</summary>
    public float Spare { get; set; }
    /// <summary>The visible fraction, from 0 to 1.</summary>
    public float Fill { get; set; } = 1;
    public FillWay FillWay { get; set; }
    /// <summary>Radius of the corners.</summary>
    public float Corner { get; set; }
    /// <summary>Nine-slice scaling: the left, top, right and bottom edges of the image that are not stretched, in its
    /// pixels.</summary>
    public Vector4 Border { get; set; }
    /// <summary>The colour at the bottom, for a vertical gradient.</summary>
    public Color? Lower { get; set; }
    /// <summary>Vertices of a shape other than a rectangle, in order around it, in pixels from the top left corner.</summary>
    public (Vector2 At, Color Color)[]? Shape { get; set; }

    internal override bool BlocksPointer => true;

    internal override void Reset()
    {
        base.Reset();
        Source = "";
        Opaque = false;
        Spare = Corner = 0;
        Fill = 1;
        FillWay = FillWay.Right;
        Border = default;
        Lower = null;
        Shape = null;
    }

    internal override void Draw(in DrawState state)
    {
        if (source != "" && Texture == null) return;
        uint color = GetColor(state, Color.One),
            lower = Lower is { } other ? GetColor(state, other, false) : color;
        float gray = state.Gray ? 1 : 0;
        if (Shape is { Length: > 2 } shape)
        {
            Span<QuadCorner> corners = stackalloc QuadCorner[shape.Length];
            for (int i = 0; i < shape.Length; i++)
                corners[i] = new(ToPosition(shape[i].At.X, shape[i].At.Y), default, GetColor(state, shape[i].Color), gray);
            for (int i = 1; i + 1 < shape.Length; i++)
                QuadBatch.DrawTriangle(Texture, corners[0], corners[i], corners[i + 1]);
            return;
        }
        float fill = Math.Clamp(Fill, 0, 1);
        if (fill <= 0) return;
        if (FillWay == FillWay.Round && fill < 1) { DrawRadialFill(fill, color, gray); return; }
        if (Corner > 0 && Texture == null) { DrawRounded(state, color, lower, gray, fill); return; }
        if (Border != default && Texture != null) { DrawNineSlice(color, gray); return; }
        Vector2 from = default, to = Vector2.One;
        switch (FillWay)
        {
            case FillWay.Right: to.X = fill; break;
            case FillWay.Left: from.X = 1 - fill; break;
            case FillWay.Up: from.Y = 1 - fill; break;
            case FillWay.Down: to.Y = fill; break;
        }
        if (Opaque && color >> 24 == 255)
        {
            QuadBatch.DrawQuad(Texture, ToPosition(0, 0), ToPosition(Size.X, 0), ToPosition(Size.X, Size.Y),
                ToPosition(0, Size.Y), default, Vector2.One, color, color, gray, Blend.None);
            return;
        }
        from.X = MathF.Max(from.X, Spare);
        to.X = MathF.Min(to.X, 1 - Spare);
        DrawRectangle(Texture, from.X * Size.X, from.Y * Size.Y, to.X * Size.X, to.Y * Size.Y, from, to, color, lower, gray);
    }

    void DrawRounded(in DrawState state, uint color, uint lower, float gray, float fill)
    {
        float width = FillWay is FillWay.Right or FillWay.Left ? Size.X * fill : Size.X,
            left = FillWay == FillWay.Left ? Size.X - width : 0;
        DrawRounded(state, new(left, 0, width, Size.Y), Corner, color, lower, gray);
    }

    void DrawNineSlice(uint color, float gray)
    {
        Vector2 textureSize = new(Texture!.Width, Texture.Height);
        DrawNineSlice(Texture, [0, Border.X, Size.X - Border.Z, Size.X], [0, Border.Y, Size.Y - Border.W, Size.Y],
            [default, new Vector2(Border.X, Border.Y) / textureSize,
            Vector2.One - new Vector2(Border.Z, Border.W) / textureSize, Vector2.One], color, color, gray);
    }

    /// <summary>Draws a radial fill, clockwise from the top.</summary>
    void DrawRadialFill(float fill, uint color, float gray)
    {
        const int steps = 32;
        float end = fill * MathF.Tau;
        QuadCorner center = GetCorner(new(0.5f)), last = GetCorner(new(0.5f, 0));
        for (int step = 1; step <= steps; step++)
        {
            float angle = MathF.Min(step * MathF.Tau / steps, end);
            Vector2 direction = new(MathF.Sin(angle), -MathF.Cos(angle));
            // A point on the edge of the image, which is a square in texture coordinates.
            QuadCorner next = GetCorner(
                new Vector2(0.5f) + direction * (0.5f / MathF.Max(MathF.Abs(direction.X), MathF.Abs(direction.Y))));
            QuadBatch.DrawTriangle(Texture, center, last, next);
            last = next;
            if (angle >= end) break;
        }

        QuadCorner GetCorner(Vector2 uv) => new(ToPosition(uv.X * Size.X, uv.Y * Size.Y), uv, color, gray);
    }
}
