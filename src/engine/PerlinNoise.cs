namespace Engine;

/// <summary>Perlin noise on a plane, in several octaves, each with twice the frequency and half the amplitude of the one before.
/// The same seed gives the same noise on every machine.</summary>
public sealed class PerlinNoise(int octaves, float frequency, float amplitude, int seed)
{
    /// <summary>`kB`: size of the tables. `kBM`: mask for indices into them. `kN`: offset that makes all coordinates
    /// positive.</summary>
    const int kB = 1024, kBM = kB - 1, kN = 4096;

    readonly int[] p = new int[2 * kB + 2];
    // Gradients in one, two and three dimensions. All of them are generated, as leaving any out would change the random numbers
    // of the others.
    readonly float[] g1 = new float[2 * kB + 2];
    readonly Vector2[] g2 = new Vector2[2 * kB + 2];
    readonly Vector3[] g3 = new Vector3[2 * kB + 2];
    bool needsInit = true;

    public float Get(float x, float y) => FractalNoise2D(new(x, y));

    public float FractalNoise2D(Vector2 at)
    {
        at *= frequency;
        float sum = 0, weight = amplitude;
        for (int i = 0; i < octaves; i++, at *= 2, weight /= 2) sum += weight * Noise2(at);
        return sum;
    }

    /// <summary>Noise of one octave. Zero where both coordinates are integers; repeats every 1024 units.</summary>
    public float Noise2(Vector2 at)
    {
        if (needsInit) Init();
        var (bx0, bx1, rx0) = GetCell(at.X);
        var (by0, by1, ry0) = GetCell(at.Y);
        float rx1 = rx0 - 1, ry1 = ry0 - 1, sx = SmoothStep(rx0), sy = SmoothStep(ry0);
        int i = p[bx0], j = p[bx1];
        float a = Lerp(sx, Vector2.Dot(g2[p[i + by0]], new(rx0, ry0)), Vector2.Dot(g2[p[j + by0]], new(rx1, ry0)));
        float b = Lerp(sx, Vector2.Dot(g2[p[i + by1]], new(rx0, ry1)), Vector2.Dot(g2[p[j + by1]], new(rx1, ry1)));
        return Lerp(sy, a, b);

        static float SmoothStep(float t) => t * t * (3 - 2 * t);
        static float Lerp(float t, float a, float b) => a + t * (b - a);
    }

    static (int, int, float) GetCell(float at)
    {
        float shifted = at + kN;
        int cell = (int)shifted;
        return (cell & kBM, cell + 1 & kBM, shifted - cell);
    }

    void Init()
    {
        needsInit = false;
        Random random = new(seed);
        for (int i = 0; i < kB; i++)
        {
            p[i] = i;
            g1[i] = NextValue();
            g2[i] = Normalize2(new(NextValue(), NextValue()));
            g3[i] = Normalize3(new(NextValue(), NextValue(), NextValue()));
        }
        for (int i = kB - 1; i > 0; i--)
        {
            int j = random.Next() % kB;
            (p[i], p[j]) = (p[j], p[i]);
        }
        for (int i = 0; i < kB + 2; i++) (p[kB + i], g1[kB + i], g2[kB + i], g3[kB + i]) = (p[i], g1[i], g2[i], g3[i]);

        float NextValue() => (random.Next() % (2 * kB) - kB) / (float)kB;
    }

    static Vector2 Normalize2(Vector2 vector) => vector == default ? Vector2.UnitX : Vector2.Normalize(vector);
    static Vector3 Normalize3(Vector3 vector) => vector == default ? Vector3.UnitX : Vector3.Normalize(vector);
}
