using System.Globalization;
using SkiaSharp;

namespace Content;

/// The game's own block letters: the same on every machine, whatever fonts it has.
sealed class Letters
{
    readonly Dictionary<char, SKPoint[][]> strokes = [];

    public Letters(string file)
    {
        foreach (string[] words in SceneBuild.Words(file))
            strokes[words[0][0]] =
            [
                .. string.Join(' ', words[1..]).Split('|').Select(part => part.Split(' ', StringSplitOptions.RemoveEmptyEntries)
                    .Select(pair => pair.Split(',').Select(n => float.Parse(n, CultureInfo.InvariantCulture)).ToArray())
                    .Select(n => new SKPoint(n[0], n[1])).ToArray()),
            ];
    }

    /// How wide a letter is where it is 1 high.
    const float Advance = 5.6f / 7;

    public static float Width(string text, float height) => text.Length * Advance * height * 0.98f;

    /// Draws the text around a point.
    public void Draw(SKCanvas canvas, string text, float x, float y, float height, SKColor colour, float weight = 1.25f,
        bool slanted = false)
    {
        float unit = height / (6 + weight), step = (4 + weight + 0.55f) * unit;
        using SKPaint paint = new()
        {
            Color = colour, Style = SKPaintStyle.Stroke, StrokeWidth = weight * unit, StrokeJoin = SKStrokeJoin.Miter,
            StrokeMiter = 3, StrokeCap = SKStrokeCap.Butt, IsAntialias = true,
        };
        float left = x - (text.Length * step - 0.55f * unit) / 2 + weight / 2 * unit, top = y - 3 * unit;
        for (int i = 0; i < text.Length; i++)
        {
            if (!strokes.TryGetValue(char.ToUpperInvariant(text[i]), out SKPoint[][]? lines)) continue;
            using SKPath path = new();
            foreach (SKPoint[] line in lines)
            {
                SKPoint[] points =
                    [.. line.Select(
                        p => new SKPoint(left + i * step + (p.X + (slanted ? (6 - p.Y) * 0.18f : 0)) * unit, top + p.Y * unit))];
                path.AddPoly(points, line[0] == line[^1]);
            }
            canvas.DrawPath(path, paint);
        }
    }
}
