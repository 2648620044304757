using System.Numerics;

namespace Content;

/// <summary>The stadium around the pitch, from scene/stadium.txt: tiers with their spectators, roofs and floodlights. The camera
/// looks from above the near side (z below 0), so nothing there may rise into its view.</summary>
sealed class Stadium
{
    /// <summary>Front edge of the first row: a rectangle with cut corners, clockwise when seen from above.</summary>
    static readonly Vector2[] outline =
    [
        new(-62.5f, 45), new(62.5f, 45), new(68, 39.5f), new(68, -39.5f), new(62.5f, -45), new(-62.5f, -45), new(-68, -39.5f),
        new(-68, 39.5f),
    ];
    static readonly string[] sideNames = ["far", "corner", "right", "nearcorner", "near", "nearcorner", "left", "corner"];

    /// <summary>One mesh for each side, so that sides outside of the camera's view are not drawn.</summary>
    readonly MeshBuilder[] stands = [.. sideNames.Select(_ => new MeshBuilder())];
    /// <summary>The mesh that is being built.</summary>
    MeshBuilder current = new();
    readonly Crowd crowd = new();
    readonly FanBanners banners = new();

    static Vector2 Corner(int i, float outward)
    {
        Vector2 before = outline[(i + 7) % 8], at = outline[i % 8], after = outline[(i + 1) % 8];
        Vector2 a = Vector2.Normalize(at - before), b = Vector2.Normalize(after - at), na = new(-a.Y, a.X), nb = new(-b.Y, b.X),
            middle = Vector2.Normalize(na + nb);
        return at + middle * (outward / Vector2.Dot(middle, na));
    }

    public static Vector3 Up(Vector2 p, float y) => new(p.X, y, p.Y);

    public static void Write(string content, string folder, StrokeFont letters)
    {
        Stadium stadium = new();
        foreach (string[] line in ContentFiles.ReadWords(Path.Combine(content, "scene", "stadium.txt"))) stadium.Build(line);
        stadium.AddMasts();
        for (int edge = 0; edge < sideNames.Length; edge++)
            stadium.stands[edge].Write(Path.Combine(folder, $"stand_{edge + 1}"));
        File.WriteAllLines(Path.Combine(folder, "stands.txt"), ["stands", .. Enumerable.Range(1, sideNames.Length).Select(i =>
            $"  stand_{i}  layer=1  Model mesh=Scene/stand_{i} material=Stand material.queue=6")]);
        stadium.crowd.Write(folder);
        stadium.banners.Write(folder, letters);
        FanBanners.WriteTifo(Path.Combine(folder, "tifo"));
    }

    /// <summary>Builds what a line of stadium.txt describes, on each of the sides that it names.</summary>
    void Build(string[] line)
    {
        float N(int i) => Number.ParseFloat(line[i]);
        string[] sides = line[1].Split(',');
        if (sides.FirstOrDefault(side => !sideNames.Contains(side)) is string unknown)
            throw new ContentException($"scene/stadium.txt: the side {unknown} is unknown");
        if (line[0] is "banner" or "cloth")
        {
            int edge = Array.IndexOf(sideNames, line[1]);
            // Banners hang on the front of the upper stand, or on the wall in front of the first row.
            var (outward, top, height) = line[0] == "banner" ? (14.3f, 13.1f, 1.6f) : (-0.08f, 1.97f, 0.98f);
            banners.Add(line, Corner(edge, outward), Corner(edge + 1, outward), top, height);
            return;
        }
        for (int edge = 0; edge < 8; edge++)
        {
            if (!sides.Contains(sideNames[edge])) continue;
            current = stands[edge];
            switch (line[0])
            {
                case "tier": AddTier(edge, N(2), N(3), (int)N(4), N(5), N(6), MeshBuilder.Rgb(line[7])); break;
                case "wall": AddWall(edge, N(2), N(3), N(4), MeshBuilder.Rgb(line[5], line.Length > 6 ? N(6) : 1)); break;
                case "windows": AddWindows(edge, N(2), N(3), N(4), MeshBuilder.Rgb(line[5], N(6))); break;
                case "roof": AddRoof(edge, N(2), N(3), N(4), N(5)); break;
                default: throw new ContentException($"scene/stadium.txt: the word {line[0]} is unknown");
            }
        }
    }

    void AddTier(int edge, float outward, float height, int rows, float depth, float rise, Vector4 seat)
    {
        Vector4 concrete = MeshBuilder.Rgb("7d8288"), dark = MeshBuilder.Rgb("5a5e66");
        crowd.BeginTier(Vector2.Distance(Corner(edge, outward), Corner(edge + 1, outward)), rows);
        // The front wall.
        current.Color = dark;
        current.Openness = 0.9f;
        AddStrip(edge, outward, height - 1.3f, outward, height + 0.75f);
        current.Color = MeshBuilder.Rgb("c9ccd0");
        AddStrip(edge, outward, height + 0.75f, outward + 0.12f, height + 0.75f);
        if (outward == 0) AddPanels(edge, height);
        for (int row = 0; row < rows; row++)
        {
            float near = outward + row * depth, y = height + row * rise;
            // The stand gets darker towards the back, under the roof.
            current.Openness = 0.95f - 0.35f * row / rows;
            current.Color = concrete;
            AddStrip(edge, near, y, near + depth, y);
            current.Color = seat;
            AddSeats(edge, near + depth * 0.62f, y + 0.02f, near + depth * 0.7f, y + 0.42f);
            current.Color = dark;
            AddStrip(edge, near + depth, y, near + depth, y + rise);
            float seats = near + depth * 0.5f;
            crowd.AddRow(edge, Corner(edge, seats), Corner(edge + 1, seats), y, row, 1.02f - 0.4f * row / rows);
        }
    }

    /// <summary>Metres from one flight of stairs to the next, and half the width of one.</summary>
    const float betweenStairs = 18, stairsHalf = 0.75f;

    /// <summary>Whether there are stairs instead of seats, at a distance from the middle of a stand.</summary>
    public static bool IsOnStairs(float middle) =>
        MathF.Abs(middle - MathF.Round(middle / betweenStairs) * betweenStairs) < stairsHalf;

    /// <summary>Adds the backs of a row of seats, interrupted by the stairs.</summary>
    void AddSeats(int edge, float outwardA, float yA, float outwardB, float yB)
    {
        Vector2 left = Corner(edge, outwardA), right = Corner(edge + 1, outwardA), along = Vector2.Normalize(right - left),
            back = new Vector2(-along.Y, along.X) * (outwardB - outwardA);
        float half = Vector2.Distance(left, right) / 2;
        for (float stairs = -MathF.Floor(half / betweenStairs + 1) * betweenStairs; stairs < half; stairs += betweenStairs)
        {
            float from = MathF.Max(-half, stairs + stairsHalf), to = MathF.Min(half, stairs + betweenStairs - stairsHalf);
            if (from >= to) continue;
            Vector2 a = left + along * (half + from), b = left + along * (half + to);
            current.AddQuad(Up(a, yA), Up(a + back, yB), Up(b + back, yB), Up(b, yA));
        }
    }

    /// <summary>Adds the panels of the wall in front of the first row, below a band in the club's colour.</summary>
    void AddPanels(int edge, float height)
    {
        const float before = -0.02f, width = 2.6f, joint = 0.035f;
        current.Color = MeshBuilder.Rgb("b81e2a");
        AddStrip(edge, before, height + 0.52f, before, height + 0.67f);
        current.Color = MeshBuilder.Rgb("3d4148");
        Vector2 from = Corner(edge, before), to = Corner(edge + 1, before),
            along = Vector2.Normalize(to - from);
        int panels = (int)(Vector2.Distance(from, to) / width);
        for (int i = 1; i < panels; i++)
        {
            Vector2 left = Vector2.Lerp(from, to, (float)i / panels), right = left + along * joint;
            current.AddQuad(Up(left, height - 1.3f), Up(left, height + 0.52f), Up(right, height + 0.52f),
                Up(right, height - 1.3f));
        }
    }

    /// <summary>Adds a strip along one side of the stadium. Its front faces the pitch or the sky.</summary>
    void AddStrip(int edge, float outwardA, float yA, float outwardB, float yB)
    {
        Vector3 a = Up(Corner(edge, outwardA), yA), b = Up(Corner(edge + 1, outwardA), yA),
            c = Up(Corner(edge + 1, outwardB), yB), d = Up(Corner(edge, outwardB), yB);
        current.AddQuad(a, d, c, b);
    }

    void AddWall(int edge, float outward, float low, float high, Vector4 colour)
    {
        current.Color = colour;
        current.Openness = 0.75f;
        AddStrip(edge, outward, low, outward, high);
    }

    /// <summary>Adds the windows of the rooms behind the last row. In a few of them the light is off.</summary>
    void AddWindows(int edge, float outward, float low, float high, Vector4 light)
    {
        const float width = 2.4f, frame = 0.14f;
        AddWall(edge, outward, low, high, MeshBuilder.Rgb("23272e"));
        Vector2 from = Corner(edge, outward - 0.03f), to = Corner(edge + 1, outward - 0.03f),
            along = Vector2.Normalize(to - from);
        int panes = (int)(Vector2.Distance(from, to) / width);
        float pane = Vector2.Distance(from, to) / panes;
        for (int i = 0; i < panes; i++)
        {
            bool dark = (i * 7 + edge * 3) % 11 == 0;
            current.Color = dark ? MeshBuilder.Rgb("3a3f48") : light;
            Vector2 left = from + along * (i * pane + frame / 2), right = from + along * ((i + 1) * pane - frame / 2);
            float sill = low + frame / 2, top = high - frame / 2;
            current.AddQuad(Up(left, sill), Up(left, top), Up(right, top), Up(right, sill));
        }
    }

    void AddRoof(int edge, float near, float far, float low, float high)
    {
        // The roof is white above, and darker with beams below.
        current.Openness = 1;
        current.Color = MeshBuilder.Rgb("d5d9dd");
        AddStrip(edge, near, low, far, high);
        current.Color = MeshBuilder.Rgb("e8ebee");
        AddStrip(edge, near, low - 1.1f, near, low);
        // The panels of the roof let daylight through.
        current.Openness = 0.9f;
        current.Color = MeshBuilder.Rgb("9aa1a9");
        Vector3 a = Up(Corner(edge, near), low - 1.1f), b = Up(Corner(edge + 1, near), low - 1.1f),
            c = Up(Corner(edge + 1, far), high - 1.1f), d = Up(Corner(edge, far), high - 1.1f);
        current.AddQuad(a, b, c, d);
        current.Color = MeshBuilder.Rgb("5f656d");
        int beams = Math.Max(1, (int)(Vector3.Distance(a, b) / 9));
        for (int i = 0; i <= beams; i++)
        {
            float t = (float)i / beams;
            current.AddCylinder(Vector3.Lerp(a, b, t) - Vector3.UnitY * 0.3f, Vector3.Lerp(d, c, t) - Vector3.UnitY * 0.5f, 0.22f,
                5);
        }
        // Lamps along the front edge.
        current.Color = new(1, 0.98f, 0.9f, 0.1f);
        int lamps = Math.Max(1, (int)(Vector3.Distance(a, b) / 5));
        for (int i = 0; i < lamps; i++)
        {
            Vector3 from = Vector3.Lerp(a, b, (i + 0.3f) / lamps), to = Vector3.Lerp(a, b, (i + 0.7f) / lamps),
                back = Vector3.Lerp(d, c, 0.5f) - Vector3.Lerp(a, b, 0.5f);
            back = Vector3.Normalize(back) * 0.8f;
            Vector3 drop = new(0, -0.06f, 0);
            current.AddQuad(from + drop, to + drop, to + back + drop, from + back + drop);
        }
    }

    void AddMasts()
    {
        foreach (int x in (int[])[-1, 1])
            foreach (int z in (int[])[-1, 1])
            {
                Vector3 foot = new(x * 93, 0, z * 82), top = foot with { Y = 47 };
                current = stands[(x, z) switch { (1, 1) => 1, (1, _) => 3, (_, 1) => 7, _ => 5 }];
                current.Openness = 1;
                current.Color = MeshBuilder.Rgb("9aa0a8");
                current.AddCylinder(foot, top, 0.7f, 7);
                // The lamps are in front of their mast.
                Matrix4x4 transform = Matrix4x4.CreateTranslation(0, 0, 1.9f) * Matrix4x4.CreateRotationX(0.35f)
                    * Matrix4x4.CreateRotationY(MathF.Atan2(-foot.X, -foot.Z))
                    * Matrix4x4.CreateTranslation(top);
                current.Color = MeshBuilder.Rgb("3c4148");
                current.AddBox(new(-5.5f, -3.2f, -0.4f), new(5.5f, 3.4f, 0), transform);
                current.Color = new(1, 0.99f, 0.93f, 0);
                for (int i = 0; i < 40; i++)
                {
                    Vector3 at = new(-5 + i % 8 * 1.29f, -2.8f + i / 8 * 1.22f, 0.05f);
                    Vector3 P(float dx, float dy) => Vector3.Transform(at + new Vector3(dx, dy, 0), transform);
                    current.AddQuad(P(0.95f, 0), P(0.95f, 0.9f), P(0, 0.9f), P(0, 0));
                }
            }
    }
}
