using System.Numerics;

namespace Content;

/// <summary>The cup that a captain holds after a title: turned around its middle, with two handles.</summary>
static class Trophy
{
    const int around = 28;
    static readonly Vector4 gold = Builder.Rgb("e8b84a"), wood = Builder.Rgb("20160f");

    /// <summary>Half its width at each height, in metres, from the foot to the rim.</summary>
    static readonly (float Half, float High)[] foot = [(0, 0), (0.075f, 0), (0.075f, 0.05f), (0.06f, 0.06f)],
        cup =
        [
            (0.055f, 0.06f), (0.03f, 0.085f), (0.016f, 0.12f), (0.03f, 0.14f), (0.016f, 0.16f), (0.05f, 0.19f), (0.085f, 0.24f),
            (0.1f, 0.3f), (0.104f, 0.36f), (0.116f, 0.385f), (0.104f, 0.385f), (0.07f, 0.25f), (0, 0.22f),
        ],
        handle = [(0.1f, 0.35f), (0.145f, 0.365f), (0.168f, 0.33f), (0.155f, 0.28f), (0.115f, 0.245f), (0.08f, 0.225f)];

    public static void Write(string folder)
    {
        Builder made = new();
        Turn(made, foot, wood);
        Turn(made, Curve(cup), gold);
        made.Colour = gold;
        var bow = Curve(handle);
        foreach (int side in (int[])[-1, 1])
            for (int i = 1; i < bow.Length; i++) made.Bar(At(bow[i - 1], side), At(bow[i], side), 0.009f);
        made.Write(Path.Combine(folder, "trophy"));
    }

    /// <summary>The same points with round ways between them.</summary>
    static (float Half, float High)[] Curve((float Half, float High)[] points)
    {
        const int steps = 4;
        List<(float, float)> all = [];
        for (int i = 0; i + 1 < points.Length; i++)
            for (int step = 0; step < steps; step++)
            {
                Vector2 a = P(i - 1), b = P(i), c = P(i + 1), d = P(i + 2);
                float t = (float)step / steps;
                Vector2 at = b + 0.5f * t * (c - a + t * (2 * a - 5 * b + 4 * c - d + t * (3 * (b - c) + d - a)));
                all.Add((MathF.Max(0, at.X), at.Y));
            }
        return [.. all, points[^1]];

        Vector2 P(int i) => points[Math.Clamp(i, 0, points.Length - 1)] is var (half, high) ? new(half, high) : default;
    }

    static Vector3 At((float Half, float High) point, int side) => new(side * point.Half, point.High, 0);

    static void Turn(Builder made, (float Half, float High)[] shape, Vector4 colour)
    {
        for (int i = 1; i < shape.Length; i++)
        {
            var (low, high) = (shape[i - 1], shape[i]);
            Vector2 outward = Vector2.Normalize(new(high.High - low.High, low.Half - high.Half));
            int last = 0;
            for (int part = 0; part <= around; part++)
            {
                (float sin, float cos) = MathF.SinCos(part * MathF.Tau / around);
                Vector3 normal = new(outward.X * cos, outward.Y, outward.X * sin);
                Vector4 tint = (colour * Gleam(part)) with { W = 1 };
                int a = made.Point(new(low.Half * cos, low.High, low.Half * sin), normal, new(0, 1), tint),
                    b = made.Point(new(high.Half * cos, high.High, high.Half * sin), normal, new(0, 1), tint);
                if (part > 0)
                {
                    made.Triangle(last, last + 1, a);
                    made.Triangle(last + 1, b, a);
                }
                last = a;
            }
        }
    }

    /// <summary>Polished metal shows what is around it in upright stripes.</summary>
    static float Gleam(int part) => 0.75f + 0.45f * MathF.Cos(part * MathF.Tau / around * 5);
}
