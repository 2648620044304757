using System.Drawing;

namespace Engine;

// Shapes that several widgets use.
public partial class Widget
{
    /// <summary>Marks a selected row or tab while the focus is elsewhere.</summary>
    void DrawSelected(ref DrawState state)
    {
        state.TextColor = Color.One;
        state.HasBoldTitle = true;
        const float width = 4, height = 20;
        if (Parent is ListView)
            DrawRounded(state, new(0, (size.Y - height) / 2, width, height), 2, GetColor(state, Focus.Mark, false));
    }

    /// <summary>Draws a rounded rectangle: a disc in nine slices, with its corners as they are and the rest stretched.</summary>
    internal void DrawRounded(in DrawState state, RectangleF area, float corner, uint color, uint? below = null,
        float gray = 0)
    {
        corner = MathF.Min(corner, MathF.Min(area.Width, area.Height) / 2);
        if (corner <= 0) return;
        Glyph disc = GlyphAtlas.GetDisc(Math.Clamp((int)MathF.Ceiling(corner * MathF.Min(state.Scale, 4)), 1, 256));
        Vector2 middle = (disc.UvMin + disc.UvMax) / 2;
        DrawNineSlice(GlyphAtlas.Atlas, [area.Left, area.Left + corner, area.Right - corner, area.Right],
            [area.Top, area.Top + corner, area.Bottom - corner, area.Bottom], [disc.UvMin, middle, middle, disc.UvMax], color,
            below ?? color, gray);
    }

    /// <summary>Draws nine parts of a texture between four lines in each direction: at `x` and `y` in the widget, at `uvs` in the
    /// texture.</summary>
    internal void DrawNineSlice(Texture texture, ReadOnlySpan<float> x, ReadOnlySpan<float> y, ReadOnlySpan<Vector2> uvs,
        uint color, uint lower, float gray)
    {
        for (int row = 0; row < 3; row++)
            for (int column = 0; column < 3; column++)
                if (x[column + 1] > x[column] && y[row + 1] > y[row])
                    DrawRectangle(texture, x[column], y[row], x[column + 1], y[row + 1],
                        new(uvs[column].X, uvs[row].Y), new(uvs[column + 1].X, uvs[row + 1].Y),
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
