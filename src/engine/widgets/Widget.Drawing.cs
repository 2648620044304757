using System.Drawing;

namespace Engine;

// Shapes that several widgets use.
public partial class Widget
{
    /// <summary>Marks a selected row or tab while the focus is elsewhere.</summary>
    void DrawSelected(ref DrawState state)
    {
        (state.TextColor, state.HasBoldTitle) = (Color.One, true);
        const float width = 4, height = 20;
        if (Parent is ListView)
            DrawRounded(Node.ChildTransform, state, new(0, (size.Y - height) / 2, width, height), 2,
                GetColor(state, Focus.Mark, false));
    }

    /// <summary>Draws a rounded rectangle: a disc in nine slices, with its corners as they are and the rest stretched.</summary>
    internal void DrawRounded(in Matrix4x4 at, in DrawState state, RectangleF area, float corner, uint color, uint? below = null,
        float gray = 0)
    {
        corner = MathF.Min(corner, MathF.Min(area.Width, area.Height) / 2);
        if (corner <= 0) return;
        Glyph disc = GlyphAtlas.GetDisc(Math.Clamp((int)MathF.Ceiling(corner * MathF.Min(state.Scale, 4)), 1, 256));
        DrawNineSlice(at, GlyphAtlas.Atlas, [area.Left, area.Left + corner, area.Right - corner, area.Right],
            [area.Top, area.Top + corner, area.Bottom - corner, area.Bottom],
            disc.UvMin, (disc.UvMin + disc.UvMax) / 2, (disc.UvMin + disc.UvMax) / 2, disc.UvMax, color, below ?? color, gray);
    }

    internal void DrawNineSlice(in Matrix4x4 at, Texture texture, ReadOnlySpan<float> x, ReadOnlySpan<float> y, Vector2 a,
        Vector2 b, Vector2 c, Vector2 d, uint color, uint lower, float gray)
    {
        ReadOnlySpan<float> u = [a.X, b.X, c.X, d.X], v = [a.Y, b.Y, c.Y, d.Y];
        for (int row = 0; row < 3; row++)
            for (int column = 0; column < 3; column++)
                if (x[column + 1] > x[column] && y[row + 1] > y[row])
                    DrawRectangle(at, texture, x[column], y[row], x[column + 1], y[row + 1], new(u[column], v[row]),
                        new(u[column + 1], v[row + 1]),
                        MixColors(color, lower, y[row] / Size.Y), MixColors(color, lower, y[row + 1] / Size.Y), gray);
    }

    internal static uint MixColors(uint upper, uint lower, float t)
    {
        if (upper == lower) return upper;
        uint mixed = 0;
        for (int shift = 0; shift < 32; shift += 8)
        {
            float a = upper >> shift & 255, b = lower >> shift & 255;
            mixed |= (uint)(a + (b - a) * t + 0.5f) << shift;
        }
        return mixed;
    }
}
