/*
 * Builds the trophy as one mesh in metres, with its lighting baked into the colours of the points.
 * `Write` turns the angular foot and the smoothed cup around the vertical axis with `AddRevolved`,
 * then bends a tube along the smoothed handle outline on both sides. Outlines are pairs of radius
 * and height whose order decides which way the surface faces. `GetGoldColour` derives the colour
 * of cup and handles from the normal alone, so highlights stay fixed to the trophy when the camera
 * moves.
 */
using System.Numerics;

namespace Content;

/// <summary>The trophy that a captain lifts after winning a title: a solid of revolution with two handles.</summary>
static class Trophy
{
    const int segments = 56;
    static readonly Vector4 wood = MeshBuilder.Rgb("20160f"), dark = MeshBuilder.Rgb("6a4010"), gold = MeshBuilder.Rgb("f6c44e"),
        bright = MeshBuilder.Rgb("fff0bc");

    /// <summary>The outline from the foot to the rim: radius and height in metres.</summary>
    static readonly (float Radius, float Height)[] foot = [(0, 0), (0.075f, 0), (0.075f, 0.05f), (0.06f, 0.06f)],
        cup =
        [
            (0.055f, 0.06f), (0.03f, 0.085f), (0.016f, 0.12f), (0.03f, 0.14f), (0.016f, 0.16f), (0.05f, 0.19f), (0.085f, 0.24f),
            (0.1f, 0.3f), (0.104f, 0.36f), (0.116f, 0.385f), (0.104f, 0.385f), (0.07f, 0.25f), (0, 0.22f),
        ],
        handle = [(0.1f, 0.35f), (0.145f, 0.365f), (0.168f, 0.33f), (0.155f, 0.28f), (0.115f, 0.245f), (0.08f, 0.225f)];

    public static void Write(string folder)
    {
        MeshBuilder mesh = new();
        AddRevolved(mesh, foot, false, _ => wood);
        AddRevolved(mesh, Smooth(cup), true, GetGoldColour);
        foreach (int side in (int[])[-1, 1]) AddHandle(mesh, Smooth(handle), side);
        mesh.Write(Path.Combine(folder, "trophy"));
    }

    /// <summary>Smooths an outline with a Catmull-Rom spline.</summary>
    static (float Half, float High)[] Smooth((float Half, float High)[] points)
    {
        // Each span between two points becomes 4 steps, and the last point is added at the end:
        // the 13 points of `cup` become 49, the 6 of `handle` 21.
        const int steps = 4;
        List<(float, float)> all = [];
        for (int i = 0; i + 1 < points.Length; i++)
            for (int step = 0; step < steps; step++)
            {
                Vector2 a = P(i - 1), b = P(i), c = P(i + 1), d = P(i + 2);
                float t = (float)step / steps;
                // At t = 0 this is exactly `b`, so the curve passes through the given points. t
                // stops at 0.75, because the next span supplies its own start.
                Vector2 at = b + 0.5f * t * (c - a + t * (2 * a - 5 * b + 4 * c - d + t * (3 * (b - c) + d - a)));
                // A spline can overshoot its points; a negative radius would push the surface
                // through the axis to the other side.
                all.Add((MathF.Max(0, at.X), at.Y));
            }
        return [.. all, points[^1]];

        // Repeats the end points, since the first and last spans lack a neighbour on one side.
        Vector2 P(int i) => points[Math.Clamp(i, 0, points.Length - 1)] is var (half, high) ? new(half, high) : default;
    }

    /// <summary>Rotates an outline around the vertical axis. `isSmooth`: without visible edges between the heights.</summary>
    static void AddRevolved(MeshBuilder mesh, (float Half, float High)[] shape, bool isSmooth, Func<Vector3, Vector4> colour)
    {
        Vector2 Outward(int from, int to)
        {
            var (low, high) = (shape[Math.Max(from, 0)], shape[Math.Min(to, shape.Length - 1)]);
            // The edge turned by a right angle. A rising edge faces away from the axis, a falling
            // one towards it, as inside the bowl: from (0.104, 0.385) to (0.07, 0.25), the radial
            // part is negative. The two points must differ, as a zero vector has no direction.
            return Vector2.Normalize(new(high.High - low.High, low.Half - high.Half));
        }
        for (int i = 1; i < shape.Length; i++)
        {
            // For a smooth shape, the normal at a point comes from its two neighbours. Adjoining
            // bands thus compute the same normal where they meet, which hides the edge. Otherwise
            // both ends take the normal of their own band.
            Vector2 low = isSmooth ? Outward(i - 2, i) : Outward(i - 1, i), high = isSmooth ? Outward(i - 1, i + 1) : low;
            int last = 0;
            // Runs to `segments` inclusive: the last pair of points repeats the first to close the
            // ring.
            for (int part = 0; part <= segments; part++)
            {
                (float sin, float cos) = MathF.SinCos(part * MathF.Tau / segments);
                int Point((float Half, float High) at, Vector2 outward)
                {
                    Vector3 normal = new(outward.X * cos, outward.Y, outward.X * sin);
                    return mesh.AddPoint(new(at.Half * cos, at.High, at.Half * sin), normal, new(0, 1), colour(normal));
                }
                int a = Point(shape[i - 1], low), b = Point(shape[i], high);
                if (part > 0)
                {
                    // `last + 1` is the upper point of the previous pair, so the lower point must
                    // be added right before the upper one.
                    mesh.AddTriangle(last, last + 1, a);
                    mesh.AddTriangle(last + 1, b, a);
                }
                last = a;
            }
        }
    }

    /// <summary>Adds a curved handle, thickest in the middle.</summary>
    static void AddHandle(MeshBuilder mesh, (float Half, float High)[] bow, int side)
    {
        const int sides = 12;
        for (int i = 0; i < bow.Length; i++)
        {
            var (from, to) = (bow[Math.Max(i - 1, 0)], bow[Math.Min(i + 1, bow.Length - 1)]);
            Vector3 across = Vector3.Normalize(new(side * (to.High - from.High), from.Half - to.Half, 0));
            // The tube's radius grows from 6.5 mm at the ends to 10 mm in the middle.
            float thick = 0.0065f + 0.0035f * MathF.Sin(i * MathF.PI / (bow.Length - 1));
            for (int part = 0; part <= sides; part++)
            {
                (float sin, float cos) = MathF.SinCos(part * MathF.Tau / sides * side);
                Vector3 normal = across * cos + Vector3.UnitZ * sin;
                int at = mesh.AddPoint(new Vector3(side * bow[i].Half, bow[i].High, 0) + normal * thick, normal, new(0, 1),
                    GetGoldColour(normal));
                if (part == 0 || i == 0) continue;
                // A ring has `sides + 1` = 13 points, so this is the same place on the previous
                // ring.
                int before = at - sides - 1;
                mesh.AddTriangle(before - 1, at - 1, at);
                mesh.AddTriangle(before - 1, at, before);
            }
        }
    }

    /// <summary>Returns the colour of polished gold, which reflects two lamps, the sky above, and the dark stands.</summary>
    static Vector4 GetGoldColour(Vector3 normal)
    {
        // Assumes a view along the z axis. A normal and its opposite give the same reflection, so
        // front and back are coloured alike.
        Vector3 reflection = Vector3.Reflect(Vector3.UnitZ, normal);
        float angle = MathF.Atan2(reflection.X, -reflection.Z);
        float Lamp(float at, float width) => MathF.Exp(-(angle - at) * (angle - at) / (width * width));
        float light = 0.4f + 0.42f * Solids.SmoothStep(-0.15f, 0.75f, reflection.Y) + 1.15f * Lamp(-0.75f, 0.42f)
            + 0.7f * Lamp(1.5f, 0.3f);
        // Light from 0 to 1 blends `dark` into `gold`, and the excess blends `gold` into `bright`:
        // 1.5 is halfway between those two. The limit matters because the first lamp alone can add
        // 1.15.
        Vector4 colour = light < 1 ? Vector4.Lerp(dark, gold, light) : Vector4.Lerp(gold, bright, MathF.Min(light - 1, 1));
        return colour with { W = 1 };
    }
}
