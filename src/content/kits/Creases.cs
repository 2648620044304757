using SkiaSharp;

namespace Content;

/// <summary>Bakes the shading of creased cloth into a kit's texture, so that the game need not compute it. Folds run from the
/// armpits to the waist, where the cloth bunches; sleeves and shorts are crumpled.</summary>
static class Creases
{
    /// <summary>The strength of the shading, and the distance in metres over which slopes are measured.</summary>
    const float strength = 0.85f, step = 0.006f;

    /// <summary>Number of different crease patterns for shirts, so that players next to each other do not have the
    /// same.</summary>
    public const int Variants = 3;

    static readonly Lazy<Dictionary<int, float[]>>[] shading = [.. Enumerable.Range(0, Variants).Select(variant =>
        new Lazy<Dictionary<int, float[]>>(() => new()
        {
            [KitMap.Front] = ComputeLight(KitMap.Front, 3 + variant * 200),
            [KitMap.Back] = ComputeLight(KitMap.Back, 41 + variant * 200),
            [KitMap.Sleeve] = ComputeLight(KitMap.Sleeve, 77 + variant * 200),
            [KitMap.Shorts] = ComputeLight(KitMap.Shorts, 113 + variant * 200),
        }))];

    public static void Shade(SKBitmap bitmap, int variant)
    {
        Span<byte> bytes = bitmap.GetPixelSpan();
        foreach (var (region, light) in shading[variant].Value)
        {
            var (left, top, width, height) = Area(region, bitmap.Width);
            for (int y = 0; y < height; y++)
                for (int x = 0; x < width; x++)
                {
                    float part = light[y * width + x];
                    int at = ((top + y) * bitmap.Width + left + x) * 4;
                    for (int i = 0; i < 3; i++)
                    {
                        float c = bytes[at + i];
                        // Folds shine a little even on black cloth.
                        bytes[at + i] = (byte)Math.Clamp(c * part + MathF.Max(0, part - 1) * 46, 0, 255);
                    }
                }
        }
    }

    static (int Left, int Top, int Width, int Height) Area(int region, int size)
    {
        TextureRegion area = KitMap.Regions[region];
        int left = (int)(area.Left * size), top = (int)(area.Top * size);
        return (left, top, (int)(area.Right * size) - left, (int)(area.Bottom * size) - top);
    }

    static float[] ComputeLight(int region, int seed)
    {
        const int size = 1024;
        var (_, _, width, height) = Area(region, size);
        TextureRegion area = KitMap.Regions[region];
        float[] light = new float[width * height];
        Parallel.For(0, height, row =>
        {
            float y = area.Y0 + (area.Y1 - area.Y0) * row / height;
            for (int column = 0; column < width; column++)
            {
                float x = area.X0 + (area.X1 - area.X0) * column / width;
                // The light comes from above and slightly from the left.
                float rise = (Height(region, x, y, seed) - Height(region, x - step * 0.55f, y + step, seed)) / step;
                light[row * width + column] = Math.Clamp(1 + strength * rise, 0.62f, 1.28f);
            }
        });
        return light;
    }

    /// <summary>Height of the folds in metres.</summary>
    static float Height(int region, float x, float y, int seed)
    {
        switch (region)
        {
            case KitMap.Sleeve: return Fold(x * 5 + y * 4, y * 13 - x * 6, seed) * 0.008f;
            case KitMap.Shorts: return Fold(x * 13 + (1.06f - y) * 3, y * 3, seed) * 0.0085f;
        }
        float side = MathF.Sqrt(x * x + 0.0009f),
            bunched = Solids.SmoothStep(1.15f, 1.02f, y) * Solids.SmoothStep(0.86f, 0.98f, y),
            chest = Solids.SmoothStep(1.5f, 1.36f, y) * (1 - 0.8f * bunched), low = Solids.SmoothStep(1.04f, 0.92f, y);
        // The cloth is pulled up towards both shoulders.
        float drapes = Fold(side * 8 - (1.42f - y) * 4.5f, y * 2.2f + side * 5 + x * 1.5f, seed) * 0.009f * chest,
            waist = Fold(x * 3.2f, y * 12 + side * 7, seed + 11) * 0.0085f * bunched,
            hangs = Fold(x * 12, y * 1.6f, seed + 23) * 0.0085f * low;
        return drapes + waist + hangs;
    }

    /// <summary>Noise from 0 to 1, with round ridges between wide valleys.</summary>
    static float Fold(float x, float y, int seed)
    {
        float warp = Noise(x * 0.5f + 31, y * 0.5f, seed + 1), at = Noise(x + warp * 0.9f, y + warp * 0.7f, seed);
        float ridge = 1 - MathF.Abs(at * 2 - 1);
        return ridge * ridge * (3 - 2 * ridge);
    }

    static float Noise(float x, float y, int seed)
    {
        int i = (int)MathF.Floor(x), k = (int)MathF.Floor(y);
        float tx = x - i, ty = y - k;
        tx = tx * tx * tx * (tx * (tx * 6 - 15) + 10);
        ty = ty * ty * ty * (ty * (ty * 6 - 15) + 10);
        float a = RandomAt(i, k, seed), b = RandomAt(i + 1, k, seed), c = RandomAt(i, k + 1, seed),
            d = RandomAt(i + 1, k + 1, seed);
        return (a + (b - a) * tx) * (1 - ty) + (c + (d - c) * tx) * ty;
    }

    static float RandomAt(int x, int y, int seed)
    {
        uint n = (uint)(x * 374761393 + y * 668265263 + seed * 1274126177);
        n = (n ^ n >> 13) * 1274126177;
        return ((n ^ n >> 16) & 0xffff) / 65535f;
    }
}
