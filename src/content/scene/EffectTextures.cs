using System.Numerics;
using SkiaSharp;

namespace Content;

/// <summary>Textures of light and fire for the scene that presents new players. They are added to what is behind them, so black
/// is invisible.</summary>
static class EffectTextures
{
    const int cells = 4, size = 128;
    /// <summary>Cells of noise that the flame rises through in its 16 frames. It is a whole number, so that the last frame leads
    /// to the first.</summary>
    const int period = 4;

    public static void Run(string content, string build)
    {
        string effects = Path.Combine(build, "Effect");
        WriteGlow(Path.Combine(effects, "soft"));
        WriteFlame(Path.Combine(effects, "flame"));
        WriteBeam(Path.Combine(effects, "beam"));
        WriteQuad(Path.Combine(effects, "sheet"));
    }

    static readonly float[] randomValues = CreateRandomValues();

    static float[] CreateRandomValues()
    {
        Random random = new(11);
        float[] values = new float[256];
        for (int i = 0; i < values.Length; i++) values[i] = random.NextSingle();
        return values;
    }

    /// <summary>Smooth noise from 0 to 1 that repeats vertically.</summary>
    static float Noise(float x, float y, int repeats)
    {
        int left = (int)MathF.Floor(x), low = (int)MathF.Floor(y);
        float a = x - left, b = y - low;
        (a, b) = (a * a * (3 - 2 * a), b * b * (3 - 2 * b));
        float At(int i, int k) => randomValues[(i * 31 + ((k % repeats + repeats) % repeats) * 17 + repeats) & 255];
        float below = At(left, low) + (At(left + 1, low) - At(left, low)) * a,
            above = At(left, low + 1) + (At(left + 1, low + 1) - At(left, low + 1)) * a;
        return below + (above - below) * b;
    }

    /// <summary>Draws sixteen frames of a flame, starting in the top left corner.</summary>
    static void WriteFlame(string file) => Images.Paint(file, cells * size, cells * size, static (column, row) =>
    {
        int cell = row / size * cells + column / size;
        float x = (column % size + 0.5f) / size * 2 - 1, y = 1 - (row % size + 0.5f) / size,
            offset = cell * period / (float)(cells * cells);
        float sway = (Noise(x + 3, y * 2.5f - offset, period) - 0.5f) * 0.75f * y;
        float tongues = Noise(x * 4 + 20, y * 4 - 2 * offset, 2 * period) * 0.6f
            + Noise(x * 9 + 50, y * 7 - 4 * offset, 4 * period) * 0.4f;
        float width = 0.62f * MathF.Pow(1 - y, 0.7f) * MathF.Min(1, 0.35f + y * 5);
        float heat = 1 - MathF.Abs(x + sway) / width - y * 0.45f + (tongues - 0.5f) * 1.5f * (0.25f + y);
        heat = Math.Clamp(heat * 1.25f, 0, 1) * Math.Clamp(y * 14, 0, 1) * Math.Clamp((1 - y) * 6, 0, 1);
        return new(MathF.Min(1, heat * 1.9f), MathF.Min(1, heat * heat * 1.25f), MathF.Pow(heat, 5) * 0.75f);
    });

    /// <summary>Draws the beam of a lamp in damp air: narrow above, broad and faint below.</summary>
    static void WriteBeam(string file) => Images.Paint(file, 128, 256, static (column, row) =>
    {
        float down = (row + 0.5f) / 256, half = 0.08f + 0.86f * down, from = MathF.Abs((column + 0.5f) / 64 - 1) / half;
        float across = MathF.Max(0, 1 - from * from);
        return new(across * across * MathF.Pow(1 - down, 1.3f) * MathF.Min(1, down * 30));
    });

    /// <summary>Draws a round glow that fades towards its edge.</summary>
    static void WriteGlow(string file) => Images.Write(file, 64, 64, canvas =>
    {
        using SKShader fades = SKShader.CreateRadialGradient(new(32, 32), 32,
            [SKColors.White, SKColors.White.WithAlpha(110), SKColors.White.WithAlpha(0)], [0, 0.45f, 1], SKShaderTileMode.Clamp);
        using SKPaint paint = new() { Shader = fades };
        canvas.DrawPaint(paint);
    });

    /// <summary>Writes an upright quad for flat effects, one metre wide and high, visible to a camera that looks along
    /// z.</summary>
    static void WriteQuad(string file)
    {
        MeshBuilder sheet = new();
        sheet.AddQuad(new(-0.5f, 1, 0), new(0.5f, 1, 0), new(0.5f, 0, 0), new(-0.5f, 0, 0), Vector2.Zero, Vector2.One);
        sheet.Write(file);
    }
}
