using SkiaSharp;

namespace Content;

/// <summary>The island with all towns, seen from straight above. A unit is 100 pixels; the origin is in the middle of the
/// image.</summary>
static class MapImage
{
    const int width = 1400, height = 1160, corners = 240;
    static readonly double[] bays = CreateBays();

    /// <summary>Position of the map's camera, relative to the middle of the land. Deeper layers shrink towards the point below
    /// it.</summary>
    const float cameraSouth = 920, cameraAbove = 960;

    /// <summary>Draws the map. All layers are in one image: since nothing moves, they need not be blended in every
    /// frame.</summary>
    public static void Run(string content, string build) =>
        Images.Write(Path.Combine(build, "ui", "League", "island"), width, height, Draw);

    static void Draw(SKCanvas canvas)
    {
        AtDepth(20, DrawWater);
        using SKPaint rock = new() { IsAntialias = true, Color = SKColor.Parse("1b2b3b") };
        for (int depth = 20; depth > 0; depth -= 2) AtDepth(depth, below => below.DrawPath(CoastOutline(1), rock));
        DrawLand(canvas);

        void AtDepth(float depth, Action<SKCanvas> draw)
        {
            float scale = cameraAbove / (cameraAbove + depth);
            canvas.Save();
            canvas.Scale(scale, scale, width / 2, height / 2 + cameraSouth);
            draw(canvas);
            canvas.Restore();
        }
    }

    static void DrawWater(SKCanvas canvas)
    {
        using SKPaint shade = new()
        {
            IsAntialias = true, Color = new(0, 0, 0, 150), MaskFilter = SKMaskFilter.CreateBlur(SKBlurStyle.Normal, 22),
        };
        canvas.DrawPath(CoastOutline(1.02f), shade);
        foreach (var (part, strength) in new (float, byte)[] { (1.07f, 34), (1.13f, 18) })
        {
            using SKPaint wave = new()
            {
                IsAntialias = true, Color = SKColor.Parse("9fc0dd").WithAlpha(strength), Style = SKPaintStyle.Stroke,
                StrokeWidth = 2,
            };
            canvas.DrawPath(CoastOutline(part), wave);
        }
    }

    static void DrawLand(SKCanvas canvas)
    {
        using SKPaint ground = new()
        {
            IsAntialias = true, Shader = SKShader.CreateLinearGradient(new(0, 0), new(0, height),
            [SKColor.Parse("2c4256"), SKColor.Parse("3a5468")], SKShaderTileMode.Clamp)
        };
        canvas.DrawPath(CoastOutline(1), ground);
        using SKPaint higher = new() { IsAntialias = true, Color = new(255, 255, 255, 13) };
        foreach (float part in (float[])[0.8f, 0.58f, 0.36f]) canvas.DrawPath(CoastOutline(part), higher);
        using SKPaint edge =
            new() { IsAntialias = true, Color = new(255, 255, 255, 41), Style = SKPaintStyle.Stroke, StrokeWidth = 2 };
        canvas.DrawPath(CoastOutline(1), edge);
    }

    static double[] CreateBays()
    {
        long seed = 7;
        return [.. Enumerable.Range(0, 9).Select(_ => (seed = seed * 16807 % 2147483647) / 2147483647.0 * 6.28)];
    }

    static SKPath CoastOutline(float scale)
    {
        SKPath path = new();
        for (int i = 0; i < corners; i++)
        {
            double angle = i * Math.Tau / corners, radius = 1;
            for (int bay = 2; bay < 9; bay++) radius += 0.3 / bay * Math.Sin(angle * bay + bays[bay]) * (bay < 4 ? 0.9 : 1.15);
            SKPoint at =
                new((float)(width / 2 + 100 * (Math.Cos(angle) * 4.7 * radius * scale + 0.1)),
                    (float)(height / 2 - 100 * (Math.Sin(angle) * 3.6 * radius * scale + 0.1)));
            if (i == 0) path.MoveTo(at);
            else path.LineTo(at);
        }
        path.Close();
        return path;
    }
}
