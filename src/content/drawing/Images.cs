using System.Numerics;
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

    /// <summary>Computes the colour of each pixel from its column and row, and saves the image as a PNG file. Channels range from
    /// 0 to 1.</summary>
    public static void Paint(string file, int width, int height, Func<int, int, Vector3> colour)
    {
        using SKBitmap bitmap = new(new SKImageInfo(width, height, SKColorType.Rgba8888, SKAlphaType.Premul));
        Span<byte> bytes = bitmap.GetPixelSpan();
        for (int i = 0; i < width * height; i++)
        {
            Vector3 pixel = Vector3.Clamp(colour(i % width, i / width) * 255, default, new(255));
            (bytes[i * 4], bytes[i * 4 + 1], bytes[i * 4 + 2], bytes[i * 4 + 3]) =
                ((byte)pixel.X, (byte)pixel.Y, (byte)pixel.Z, 255);
        }
        Save(file, bitmap);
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
