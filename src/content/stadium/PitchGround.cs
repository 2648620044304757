using System.Numerics;

namespace Content;

/// <summary>Dimensions of a pitch in metres. `Length`, `Width` and everything called `Half` are measured from the middle. `Box`
/// is the penalty area, `Area` the goal area, `Spot` the penalty spot, and `Ring` the radius of the centre circle. The shader
/// `Lines` gets the same numbers.</summary>
readonly record struct Pitch(string Name, float Length, float Width, float Box, float BoxHalf, float Area, float AreaHalf,
    float Spot, float Ring, float GoalHalf, float GoalHeight);

/// <summary>The grass with its mowing stripes, and slightly raised strips of ground around the lines.</summary>
sealed class PitchGround
{
    /// <summary>Half the length of the mown area. Its stripes run across the pitch, 18 from goal to goal.</summary>
    const float mownHalf = 53;
    /// <summary>Half the width of the strip around a line, and its height above the grass.</summary>
    const float stripHalf = 0.45f, stripHeight = 0.004f;
    // Grass that was mown towards the camera looks dark and slightly blue; mown away from it, it looks yellow.
    static readonly Vector3 light = new(1.105f, 1.075f, 0.98f), dark = new(0.865f, 0.92f, 0.935f);
    static readonly Vector3 grass = new(0.283f, 0.412f, 0.168f), apron = new(0.16f, 0.3f, 0.17f);

    /// <summary>Coordinates in metres at which the ground is divided into pieces. There are only a few, because the ground is
    /// drawn again for every shadow.</summary>
    static readonly float[]
        acrossCuts = [-72, -57.5f, .. Enumerable.Range(0, 19).Select(i => -mownHalf + i * mownHalf / 9), 57.5f, 72],
        alongCuts = [-50, -37.5f, -20, -9, 0, 9, 20, 37.5f, 50];

    /// <summary>Half the size of the whole grass, including what surrounds the pitch.</summary>
    public static Vector2 Half => new(acrossCuts[^1], alongCuts[^1]);

    readonly Pitch pitch;

    PitchGround(Pitch pitch) => this.pitch = pitch;

    public static void Write(string folder, Pitch pitch)
    {
        PitchGround ground = new(pitch);
        ground.Grass().Write(Path.Combine(folder, "pitch" + pitch.Name));
        ground.Lines().Write(Path.Combine(folder, "lines" + pitch.Name));
    }

    MeshBuilder Grass()
    {
        MeshBuilder all = new();
        for (int x = 0; x + 1 < acrossCuts.Length; x++)
            for (int z = 0; z + 1 < alongCuts.Length; z++)
            {
                bool outside = x == 0 || x == acrossCuts.Length - 2 || z == 0 || z == alongCuts.Length - 2;
                Vector3 colour = outside ? apron : grass * (x % 2 == 0 ? light : dark);
                AddPiece(all, colour, acrossCuts[x], alongCuts[z], acrossCuts[x + 1], alongCuts[z + 1], 0, outside);
            }
        return all;
    }

    MeshBuilder Lines()
    {
        MeshBuilder lines = new();
        var (_, length, width, _, boxHalf, _, areaHalf, _, ring, _, _) = pitch;
        float box = length - pitch.Box, small = length - pitch.Area, spot = length - pitch.Spot, goalmouth = width / 3;
        foreach (int side in (int[])[-1, 1])
        {
            AddStrip(lines, -length - stripHalf, side * width, length + stripHalf, side * width);
            AddStrip(lines, side * length, -width, side * length, -goalmouth);
            AddStrip(lines, side * length, -goalmouth, side * length, goalmouth, 4);
            AddStrip(lines, side * length, goalmouth, side * length, width);
            AddStrip(lines, side * box, -boxHalf - stripHalf, side * box, boxHalf + stripHalf);
            AddStrip(lines, side * small, -areaHalf - stripHalf, side * small, areaHalf + stripHalf, 4);
            foreach (int z in (int[])[-1, 1])
            {
                AddStrip(lines, MathF.Min(side * box, side * length), z * boxHalf,
                    MathF.Max(side * box, side * length), z * boxHalf);
                AddStrip(lines, MathF.Min(side * small, side * length), z * areaHalf,
                    MathF.Max(side * small, side * length), z * areaHalf);
                // The corner arc.
                const float arc = 0.75f;
                AddPiece(lines, grass, side * (length - arc) - arc, z * (width - arc) - arc, side * (length - arc) + arc,
                    z * (width - arc) + arc, stripHeight);
            }
            float half = MathF.Acos((pitch.Box - pitch.Spot) / ring) + 0.05f, back = side > 0 ? MathF.PI : 0;
            AddRing(lines, new(side * spot, 0), ring, back - half, back + half, 10);
            AddPiece(lines, grass, side * spot - stripHalf, -stripHalf, side * spot + stripHalf, stripHalf, stripHeight);
        }
        AddStrip(lines, 0, -width, 0, width, 6);
        AddRing(lines, default, ring, 0, MathF.Tau, 32);
        return lines;
    }

    void AddStrip(MeshBuilder lines, float x0, float z0, float x1, float z1, int parts = 1)
    {
        for (int i = 0; i < parts; i++)
        {
            float a = (float)i / parts, b = (i + 1f) / parts;
            if (x0 == x1)
                AddPiece(lines, grass, x0 - stripHalf, z0 + (z1 - z0) * a, x0 + stripHalf, z0 + (z1 - z0) * b, stripHeight);
            else AddPiece(lines, grass, x0 + (x1 - x0) * a, z0 - stripHalf, x0 + (x1 - x0) * b, z0 + stripHalf, stripHeight);
        }
    }

    void AddRing(MeshBuilder lines, Vector2 middle, float radius, float from, float to, int parts)
    {
        Vector2 At(float angle, float far) => middle + new Vector2(MathF.Cos(angle), MathF.Sin(angle)) * (radius + far);
        for (int i = 0; i < parts; i++)
        {
            float a = from + (to - from) * i / parts, b = from + (to - from) * (i + 1) / parts;
            AddQuad(lines, grass, At(a, -stripHalf), At(b, -stripHalf), At(b, stripHalf), At(a, stripHalf), stripHeight);
        }
    }

    void AddPiece(MeshBuilder to, Vector3 colour, float x0, float z0, float x1, float z1, float height, bool plain = false) =>
        AddQuad(to, colour, new(x0, z0), new(x0, z1), new(x1, z1), new(x1, z0), height, plain);

    void AddQuad(MeshBuilder to, Vector3 colour, Vector2 a, Vector2 b, Vector2 c, Vector2 d, float height, bool plain = false)
    {
        int first = -1;
        foreach (Vector2 at in (Vector2[])[a, b, c, d])
        {
            int index = to.AddPoint(new(at.X, height, at.Y), Vector3.UnitY, default, new(colour, plain ? 0 : WearAt(at)));
            if (first < 0) first = index;
        }
        to.AddTriangle(first, first + 1, first + 2);
        to.AddTriangle(first, first + 2, first + 3);
    }

    /// <summary>Returns how worn the grass is at a point, from 0 to 1. Interpolates between the corners of the pieces of grass,
    /// as the GPU does.</summary>
    float WearAt(Vector2 at)
    {
        int x = Math.Clamp(Array.FindLastIndex(acrossCuts, cut => cut <= at.X), 0, acrossCuts.Length - 2),
            z = Math.Clamp(Array.FindLastIndex(alongCuts, cut => cut <= at.Y), 0, alongCuts.Length - 2);
        float tx = (at.X - acrossCuts[x]) / (acrossCuts[x + 1] - acrossCuts[x]),
            tz = (at.Y - alongCuts[z]) / (alongCuts[z + 1] - alongCuts[z]);
        float Knot(int i, int k) => Wear(MathF.Abs(acrossCuts[x + i]), MathF.Abs(alongCuts[z + k]));
        return (Knot(0, 0) * (1 - tx) + Knot(1, 0) * tx) * (1 - tz) + (Knot(0, 1) * (1 - tx) + Knot(1, 1) * tx) * tz;
    }

    /// <summary>Returns how worn the grass is, from 0 to 1: most in front of the goals and around the centre spot.</summary>
    float Wear(float x, float z) => x > pitch.Length - 7 && x < pitch.Length + 1 && z < 1 ? 0.9f
        : x > pitch.Length - 13 && x < pitch.Length - 7 && z < 1 ? 0.2f
        : x < 1 && z < 1 ? 0.42f : z < 10 ? 0.2f : z < 21 ? 0.13f : 0.05f;
}
