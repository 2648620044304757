using SkiaSharp;

namespace Content;

/// <summary>An icon of the menus, drawn as `icons.txt` describes it.</summary>
sealed class IconDrawing : IDisposable
{
    readonly string name;
    readonly SKBitmap bitmap;
    readonly SKCanvas canvas;

    IconDrawing(string[] words)
    {
        name = words[0];
        float[] size = ParseSize(words[1]), drawing = ParseSize(words[2]);
        bitmap = new((int)size[0], (int)size[1], SKColorType.Rgba8888, SKAlphaType.Premul);
        canvas = new(bitmap);
        canvas.Clear(SKColors.Transparent);
        canvas.Scale(size[0] / drawing[0], size[1] / drawing[1]);
    }

    public static void DrawAll(string file, StepOutput output, Faults faults)
    {
        IconDrawing? icon = null;
        int number = 0;
        foreach (string line in File.ReadLines(file))
        {
            number++;
            string[] words = line.Split(' ', StringSplitOptions.RemoveEmptyEntries);
            if (words.Length == 0 || words[0][0] == '#') continue;
            try
            {
                if (char.IsWhiteSpace(line[0])) (icon ?? throw new FormatException()).Draw(words);
                else
                {
                    icon?.Save(output);
                    icon = null;
                    icon = new(words);
                }
            }
            catch (Exception fault) when (fault is FormatException or IndexOutOfRangeException or ArgumentException)
            {
                faults.Add($"icons.txt, line {number}: \"{line.Trim()}\" cannot be drawn.");
            }
        }
        icon?.Save(output);
    }

    void Draw(string[] words)
    {
        if (words[0] == "shade")
        {
            DrawGradient(words[1..]);
            return;
        }
        int pathStart = words[0] == "fill" ? 2 : 3;
        using SKPaint paint = new() { IsAntialias = true, Color = ParseColor(words[1]) };
        float width = pathStart == 3 ? Number.ParseFloat(words[2]) : 0;
        if (words[0] == "line")
            (paint.Style, paint.StrokeWidth, paint.StrokeJoin) = (SKPaintStyle.Stroke, width, SKStrokeJoin.Round);
        if (words[0] == "blur") paint.MaskFilter = SKMaskFilter.CreateBlur(SKBlurStyle.Normal, width);
        using SKPath path = SKPath.ParseSvgPathData(string.Join(' ', words[pathStart..])) ?? throw new FormatException();
        canvas.DrawPath(path, paint);
    }

    /// <summary>Fills the icon with a gradient from left to right.</summary>
    void DrawGradient(string[] words)
    {
        string[][] stops = [.. words.Chunk(2)];
        using SKPaint paint = new()
        {
            Shader = SKShader.CreateLinearGradient(default, new(bitmap.Width, 0), [.. stops.Select(stop => ParseColor(stop[1]))],
                [.. stops.Select(stop => Number.ParseFloat(stop[0]))], SKShaderTileMode.Clamp),
        };
        canvas.DrawPaint(paint);
    }

    void Save(StepOutput output)
    {
        using (FileStream stream = File.Create(output.Add($"ui/{name}.png")))
            bitmap.Encode(stream, SKEncodedImageFormat.Png, 100);
        Dispose();
    }

    public void Dispose()
    {
        canvas.Dispose();
        bitmap.Dispose();
    }

    static float[] ParseSize(string text) => [.. text.Split('x').Select(Number.ParseFloat)];

    // Alpha comes last, as in layouts.
    static SKColor ParseColor(string text) => SKColor.Parse(text.Length == 9 ? "#" + text[7..] + text[1..7] : text);
}
