using SkiaSharp;

namespace Content;

static class Images
{
    /// <summary>Draws an image and saves it as a PNG file.</summary>
    public static void Write(string file, int width, int height, Action<SKCanvas> draw, SKColor? background = null)
    {
        using SKBitmap bitmap = Draw(width, height, draw, background);
        Save(file, bitmap);
    }

    public static SKBitmap Draw(int width, int height, Action<SKCanvas> draw, SKColor? background = null)
    {
        SKBitmap bitmap = new(new SKImageInfo(width, height, SKColorType.Rgba8888, SKAlphaType.Premul));
        using SKCanvas canvas = new(bitmap);
        canvas.Clear(background ?? SKColors.Transparent);
        draw(canvas);
        canvas.Flush();
        return bitmap;
    }

    public static void Save(string file, SKBitmap bitmap)
    {
        Directory.CreateDirectory(Path.GetDirectoryName(file)!);
        using SKPixmap pixels = bitmap.PeekPixels();
        using FileStream stream = File.Create(file + ".png");
        pixels.Encode(stream, new SKPngEncoderOptions(SKPngEncoderFilterFlags.Sub, 4));
    }

    public static SKColor Lerp(SKColor a, SKColor b, float t) => new(
        (byte)(a.Red + (b.Red - a.Red) * t), (byte)(a.Green + (b.Green - a.Green) * t), (byte)(a.Blue + (b.Blue - a.Blue) * t),
        (byte)(a.Alpha + (b.Alpha - a.Alpha) * t));
}
