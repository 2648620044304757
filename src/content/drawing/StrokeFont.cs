using SkiaSharp;

namespace Content;

/// <summary>A font of block letters, drawn with strokes. It looks the same on every machine, whatever fonts are
/// installed.</summary>
sealed class StrokeFont
{
    readonly Dictionary<char, SKPoint[][]> strokes = [];

    public StrokeFont(string content)
    {
        foreach (string[] words in ContentFiles.ReadWords(SourceFile(content)))
            ContentFiles.WithLocation($"scene/letters.txt, {words[0]}", () => strokes[words[0][0]] =
            [
                .. string.Join(' ', words[1..]).Split('|').Select(part => part.Split(' ', StringSplitOptions.RemoveEmptyEntries)
                    .Select(pair => pair.Split(',').Select(Number.ParseFloat).ToArray())
                    .Select(n => new SKPoint(n[0], n[1])).ToArray()),
            ])();
    }

    public static string SourceFile(string content) => Path.Combine(content, "scene", "letters.txt");

    /// <summary>The gap between two letters, and the width of a space, where letters are 6 high.</summary>
    const float gap = 0.75f, space = 1.5f;

    public float Width(string text, float height, float weight = 1.35f) => TotalWidth(text, weight) * height / (6 + weight);

    float TotalWidth(string text, float weight) => text.Sum(letter => LetterWidth(letter) + weight + gap) - gap;

    float LetterWidth(char letter) =>
        strokes.TryGetValue(char.ToUpperInvariant(letter), out SKPoint[][]? lines)
            ? lines.Max(line => line.Max(p => p.X)) : space;

    /// <summary>Draws the text centred on a point. `rim` makes the strokes thicker, for an outline behind the same
    /// text.</summary>
    public void Draw(SKCanvas canvas, string text, float x, float y, float height, SKColor colour, float weight = 1.25f,
        bool slanted = false, float rim = 0)
    {
        float unit = height / (6 + weight);
        using SKPaint paint = new()
        {
            Color = colour, Style = SKPaintStyle.Stroke, StrokeWidth = (weight + rim) * unit, StrokeJoin = SKStrokeJoin.Miter,
            StrokeMiter = 3, StrokeCap = SKStrokeCap.Butt, IsAntialias = true,
        };
        float left = x - (TotalWidth(text, weight) - weight) / 2 * unit, top = y - 3 * unit;
        foreach (char letter in text)
        {
            if (strokes.TryGetValue(char.ToUpperInvariant(letter), out SKPoint[][]? lines))
            {
                using SKPath path = new();
                foreach (SKPoint[] line in lines)
                    AddStroke(path, [.. line.Select(p => new SKPoint(left + (p.X + (slanted ? (6 - p.Y) * 0.18f : 0)) * unit,
                        top + p.Y * unit))], unit);
                canvas.DrawPath(path, paint);
            }
            left += (LetterWidth(letter) + weight + gap) * unit;
        }
    }

    /// <summary>Adds a line to the path. Slight bends are rounded, sharp ones stay.</summary>
    static void AddStroke(SKPath path, SKPoint[] line, float unit)
    {
        const float maxRounding = 0.9f, minCosine = 0.5f;
        bool closed = line[0] == line[^1];
        int last = line.Length - 1;
        SKPoint before = line[0], first = closed ? Toward(line[0], line[1]) : line[0];
        path.MoveTo(first);
        for (int i = 1; i <= last; i++)
        {
            SKPoint at = line[i];
            if (i == last && !closed) path.LineTo(at);
            else
            {
                SKPoint next = line[i == last ? 1 : i + 1], from = at - before, to = next - at;
                if (from.X * to.X + from.Y * to.Y > minCosine * from.Length * to.Length)
                {
                    path.LineTo(Toward(at, before));
                    path.QuadTo(at, Toward(at, next));
                }
                else path.LineTo(at);
            }
            before = at;
        }
        if (closed) path.Close();

        SKPoint Toward(SKPoint at, SKPoint other)
        {
            SKPoint offset = other - at;
            float distance = MathF.Min(0.5f, maxRounding * unit / offset.Length);
            return new(at.X + offset.X * distance, at.Y + offset.Y * distance);
        }
    }
}
