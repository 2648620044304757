/*
 * Draws letters and discs with Skia, white on transparent, and packs them into one shared texture.
 * `Find` and `GetDisc` look in their dictionaries first; on a miss they draw the shape through
 * `AddGlyph`, which fills the texture in rows from left to right. When no row is left, `AddGlyph`
 * empties the texture and both dictionaries and raises `Generation`, so a `Glyph` kept by a caller
 * is only valid while that number is unchanged.
 */
using SkiaSharp;

namespace Engine;

/// <summary>A rendered letter in the atlas, in pixels.</summary>
sealed class Glyph
{
    /// <summary>
    /// The UVs are fractions of the atlas. `Size` and `Offset` include the padding around the
    /// letter. A letter without pixels, such as a space, leaves all four at zero and has only an
    /// `Advance`.
    /// </summary>
    internal Vector2 UvMin, UvMax, Offset, Size;
    internal float Advance;
    /// <summary>Free space on each side of a digit that is narrower than the widest one.</summary>
    internal float Slack;
}

/// <summary>The glyph atlas: a texture in which every letter is rendered once for each size.</summary>
static class GlyphAtlas
{
    const int atlasSize = 2048;

    static readonly Dictionary<(int Char, int Size, Font Font, int Outline), Glyph> glyphs = [];
    static readonly Dictionary<int, Glyph> discs = [];
    static Texture? atlas;
    /// <summary>
    /// Top left corner of the next free place, and the height of the tallest shape in the current
    /// row.
    /// </summary>
    static int x, y, rowHeight;

    internal static Texture Atlas => atlas ??= new(atlasSize, atlasSize) { HasMipmaps = false, Repeats = false };
    /// <summary>Counts how often the atlas was full and had to be cleared. Glyphs from before are then invalid.</summary>
    internal static int Generation { get; private set; }

    internal static void Preload() => _ = SKTypeface.Default;

    static SKFont CreateFont(int letter, int size, Font from)
    {
        SKTypeface[] all = from.Faces;
        // If no face has the letter, the first face supplies its glyph for missing characters.
        SKTypeface face = Array.Find(all, candidate => candidate.ContainsGlyph(letter)) ?? all[0];
        return new(face, size) { Edging = SKFontEdging.Antialias, Hinting = SKFontHinting.None, Subpixel = true };
    }

    /// <summary>
    /// Independent of the atlas pixels, so these stay valid when the atlas is cleared.
    /// </summary>
    static readonly Dictionary<(int Size, Font Font), (float, float)> heights = [];

    internal static (float Above, float Below) Height(int size, Font from)
    {
        if (heights.TryGetValue((size, from), out var known)) return known;
        using SKFont font = new(from.Faces[0], size);
        SKFontMetrics metrics = font.Metrics;
        // Skia's Y axis points down, which makes the ascent negative: -15 becomes 15 above the
        // baseline.
        return heights[(size, from)] = (-metrics.Ascent, metrics.Descent);
    }

    internal static Glyph Find(int letter, int size, Font from, int outline)
    {
        if (glyphs.TryGetValue((letter, size, from, outline), out Glyph? known)) return known;
        using SKFont font = CreateFont(letter, size, from);
        ushort id = font.GetGlyph(letter);
        float advance = font.GetGlyphWidths([id], out SKRect[] bounds)[0], shift = 0;
        if (letter is >= '0' and <= '9')
        {
            // All digits get the width of the widest one, so that a clock does not jitter.
            float widest = font.GetGlyphWidths("0123456789").Max();
            // With a widest digit of 12 and a "1" of 7, the "1" moves right by 2.5 and advances by
            // 12.
            shift = (widest - advance) / 2;
            advance = widest;
        }
        SKRect box = bounds[0];
        Glyph glyph = new() { Advance = advance, Slack = shift };
        if (box.Width > 0 && box.Height > 0)
        {
            // The outline reaches `outline` pixels beyond the box, and one more leaves room for
            // soft edges. With outline 2, a box from 0.6 to 8.2 gives left -3 and width 15.
            int padding = outline + 1, left = (int)MathF.Floor(box.Left) - padding, top = (int)MathF.Floor(box.Top) - padding;
            int width = (int)MathF.Ceiling(box.Right) + padding - left, height = (int)MathF.Ceiling(box.Bottom) + padding - top;
            AddGlyph(glyph, width, height, canvas =>
            {
                using SKPaint paint = new() { Color = SKColors.White, IsAntialias = true };
                if (outline > 0)
                {
                    paint.Style = SKPaintStyle.StrokeAndFill;
                    // A stroke is centred on the path, so only half of its width lies outside.
                    paint.StrokeWidth = outline * 2;
                    paint.StrokeJoin = SKStrokeJoin.Round;
                }
                using SKPath? path = font.GetGlyphPath(id);
                canvas.Translate(-left, -top);
                if (path != null) canvas.DrawPath(path, paint);
            });
            glyph.Offset = new(left + shift, top);
        }
        // Stored only after `AddGlyph`, which may clear this dictionary.
        return glyphs[(letter, size, from, outline)] = glyph;
    }

    /// <summary>Returns a filled circle, for rounded corners.</summary>
    internal static Glyph GetDisc(int radius)
    {
        if (discs.TryGetValue(radius, out Glyph? known)) return known;
        Glyph glyph = new();
        AddGlyph(glyph, radius * 2, radius * 2, canvas =>
        {
            using SKPaint paint = new() { Color = SKColors.White, IsAntialias = true };
            canvas.DrawCircle(radius, radius, radius, paint);
        });
        return discs[radius] = glyph;
    }

    static void AddGlyph(Glyph glyph, int width, int height, Action<SKCanvas> draw)
    {
        if (x + width + 1 > atlasSize) (x, y, rowHeight) = (0, y + rowHeight + 1, 0);
        if (y + height + 1 > atlasSize)
        {
            // Quads drawn so far use the old pixels, so they must go out before these are erased.
            QuadBatch.Flush();
            glyphs.Clear();
            discs.Clear();
            x = y = rowHeight = 0;
            Atlas.Pixels.AsSpan().Clear();
            Atlas.MarkChanged();
            Generation++;
        }
        using SKBitmap bitmap = new(new SKImageInfo(width, height, SKColorType.Rgba8888, SKAlphaType.Premul));
        using (SKCanvas canvas = new(bitmap))
        {
            canvas.Clear(SKColors.Transparent);
            draw(canvas);
        }
        ReadOnlySpan<byte> from = bitmap.GetPixelSpan();
        // Copied line by line, as the atlas is wider than the bitmap. At four bytes per pixel, x
        // 10 and y 2 start at byte 16424.
        for (int line = 0; line < height; line++)
            from.Slice(line * bitmap.RowBytes, width * 4).CopyTo(Atlas.Pixels.AsSpan(((y + line) * atlasSize + x) * 4));
        if (App.HasWindow) Atlas.MarkAreaChanged(x, y, width, height);
        glyph.UvMin = new Vector2(x, y) / atlasSize;
        glyph.UvMax = new Vector2(x + width, y + height) / atlasSize;
        glyph.Size = new(width, height);
        // The empty pixel between neighbours keeps filtering from mixing them.
        x += width + 1;
        rowHeight = Math.Max(rowHeight, height);
    }
}
