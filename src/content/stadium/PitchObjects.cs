using System.Numerics;
using Engine;

namespace Content;

/// <summary>The objects on and around the pitch: ball, advertising boards and benches, and the land behind the stands.</summary>
static class PitchObjects
{
    /// <summary>The large pitch, and one for small-sided matches in the middle of the same ground.</summary>
    static readonly Pitch[] pitches =
    [
        new("", 53, 33, 16, 20, 5.5f, 9.2f, 11, 9.15f, 3.707f, 2.5f), new("_small", 30, 20, 10, 10, 3.5f, 5, 8, 6, 2.5f, 2.2f),
    ];

    public static void Write(string folder, StrokeFont letters, string content)
    {
        foreach (Pitch pitch in pitches)
        {
            PitchGround.Write(folder, pitch);
            Goals.Write(folder, pitch);
        }
        WriteLand(folder);
        foreach (var (size, rings, parts) in new[] { ("", 18, 28), ("_far", 9, 14), ("_shadow", 7, 12) })
            WriteBall(Path.Combine(folder, "ball" + size), rings, parts);
        WriteBoards(folder);
        WriteBenches(folder);
        WriteSpot(folder);
        PitchTextures.Write(folder, letters, content);
    }

    static void WriteLand(string folder)
    {
        MeshBuilder land = new() { Color = MeshBuilder.Rgb("6c7568") };
        // Around the pitch, not under it: the GPU would still process the hidden ground.
        const float far = 400, ground = -0.1f;
        Vector2 hole = PitchGround.Half - Vector2.One;
        Ground(-far, -far, far, -hole.Y);
        Ground(-far, -hole.Y, -hole.X, hole.Y);
        Ground(hole.X, -hole.Y, far, hole.Y);
        Ground(-far, hole.Y, far, far);
        void Ground(float x0, float z0, float x1, float z1) =>
            land.AddQuad(new(x0, ground, z0), new(x0, ground, z1), new(x1, ground, z1), new(x1, ground, z0));
        // Flat silhouettes of trees and houses behind the stands.
        Random random = new(7);
        for (int i = 0; i < 260; i++)
        {
            float angle = i * MathF.Tau / 260, away = 190 + 60 * random.NextSingle(), height = 8 + 12 * random.NextSingle(),
                width = 6 + 7 * random.NextSingle();
            Vector3 at = new(MathF.Sin(angle) * away, 0, MathF.Cos(angle) * away),
                along = new(MathF.Cos(angle) * width, 0, -MathF.Sin(angle) * width), top = new(0, height, 0);
            bool house = random.Next(5) == 0;
            land.Color = MeshBuilder.Rgb(house ? "8d8a86" : "4c6a45") * (0.8f + 0.3f * random.NextSingle());
            land.Color = land.Color with { W = 1 };
            // Trees are narrow at the top, like firs.
            Vector3 crown = along * (house ? 1 : 0.15f);
            land.AddQuad(at - along, at - crown + top, at + crown + top, at + along);
        }
        land.Write(Path.Combine(folder, "land"));
    }

    static void WriteBall(string file, int rings, int parts)
    {
        MeshBuilder ball = new();
        // The real radius of 0.11 m. The match shows the ball larger.
        ball.AddGrid(parts, rings, (part, ring) =>
        {
            float polar = ring * MathF.PI / rings, azimuth = part * MathF.Tau / parts;
            Vector3 direction =
                new(MathF.Sin(polar) * MathF.Cos(azimuth), MathF.Cos(polar), MathF.Sin(polar) * MathF.Sin(azimuth));
            ball.AddPoint(direction * 0.11f, direction, new((float)part / parts, (float)ring / rings), Vector4.One);
        });
        ball.Write(file);
    }

    static void WriteBoards(string folder)
    {
        const float x = 63.06f, z = 40.2f, height = 1.17f, metresPerRepeat = 35;
        // A board shows 0.42 of the texture's height at a time. The game scrolls the texture by -0.22 to 0.29.
        const float top = 0.26f, bottom = 0.68f;
        (string, Vector3, Vector3)[] sides =
        [
            ("ad1_1", new(-x + 0.4f, 0, z), new(x - 0.4f, 0, z)), ("ad1_2", new(x - 0.4f, 0, -z), new(-x + 0.4f, 0, -z)),
            ("ad1_3", new(x, 0, z - 0.4f), new(x, 0, -z + 0.4f)), ("ad1_4", new(-x, 0, -z + 0.4f), new(-x, 0, z - 0.4f)),
        ];
        MeshBuilder backs = new() { Color = MeshBuilder.Rgb("22262c") };
        foreach (var (name, from, to) in sides)
        {
            MeshBuilder board = new();
            float width = Vector3.Distance(from, to);
            Vector3 up = new(0, height, 0), outward = Vector3.Normalize(new Vector3(from.X + to.X, 0, from.Z + to.Z)),
                lean = outward * 0.12f;
            int parts = 6;
            for (int i = 0; i < parts; i++)
            {
                Vector3 a = Vector3.Lerp(from, to, (float)i / parts), b = Vector3.Lerp(from, to, (i + 1f) / parts);
                board.AddQuad(a + new Vector3(0, 0.05f, 0), a + up + lean, b + up + lean, b + new Vector3(0, 0.05f, 0));
                // The texture coordinates follow below, because they run along the whole board.
            }
            Mesh mesh = board.ToMesh();
            for (int i = 0; i < mesh.Vertices.Length; i++)
                mesh.Uvs[i] =
                    new(Vector3.Distance(mesh.Vertices[i] with { Y = 0 }, from) / metresPerRepeat,
                        mesh.Vertices[i].Y > 0.5f ? top : bottom);
            MeshBuilder.Write(mesh, Path.Combine(folder, name));
            backs.AddQuad(to + outward * 0.3f, to + up + lean, from + up + lean, from + outward * 0.3f);
        }
        backs.Write(Path.Combine(folder, "boards_back"));
    }

    static void WriteBenches(string folder)
    {
        MeshBuilder all = new();
        // Both benches, with plastic roofs. They are behind the boards: closer to the pitch, they would block the camera's view.
        foreach (int side in (int[])[-1, 1])
        {
            float from = side * 13 - 5, to = side * 13 + 5, z = -41.9f;
            all.Color = MeshBuilder.Rgb("39424e");
            all.AddBox(new(from, 0, z - 1.5f), new(to, 0.02f, z));
            all.Color = MeshBuilder.Rgb(side < 0 ? "9a2a30" : "2b3f66");
            // One seat for each substitute.
            for (int i = 0; i < 10; i++)
            {
                float x = side * 13 - 4.5f + i * 0.97f;
                all.AddBox(new(x, 0.42f, z - 1.2f), new(x + 0.6f, 0.5f, z - 0.7f));
                all.AddBox(new(x, 0.5f, z - 1.25f), new(x + 0.6f, 1.15f, z - 1.17f));
            }
            AddShelter(all, from, to, z);
        }
        all.Write(Path.Combine(folder, "things"));
    }

    /// <summary>Adds the roof of a bench: panes between white ribs, which rise behind the bench and bend over it. The higher a
    /// pane is, the more sky it reflects.</summary>
    static void AddShelter(MeshBuilder all, float from, float to, float z)
    {
        const int bays = 5;
        const float knees = -0.45f;
        Vector2[] bend =
            [new(-1.5f, 0), new(-1.6f, 1.1f), new(-1.5f, 1.62f), new(-1.2f, 1.95f), new(-0.75f, 2.13f), new(-0.15f, 2.2f)];
        string[] panes = ["35424e", "4a5a68", "6d8090", "93a5b3", "a9b9c5"];
        for (int i = 0; i < panes.Length; i++)
        {
            Vector2 low = bend[i], high = bend[i + 1], lowRib = InFrontOf(low), highRib = InFrontOf(high);
            all.Color = MeshBuilder.Rgb(panes[i]);
            AddBothSides(At(from, low), At(from, high), At(to, high), At(to, low));
            // The panes at both ends reach as far as the knees of the substitutes.
            foreach (float x in (float[])[from, to])
                AddBothSides(At(x, low), At(x, high), At(x, high with { X = MathF.Max(high.X, knees) }),
                    At(x, low with { X = knees }));
            all.Color = MeshBuilder.Rgb("dfe4e8");
            for (int rib = 0; rib <= bays; rib++)
            {
                float x = from + (to - from) * rib / bays;
                AddBothSides(At(x - 0.04f, lowRib), At(x - 0.04f, highRib), At(x + 0.04f, highRib), At(x + 0.04f, lowRib));
            }
        }
        all.Color = MeshBuilder.Rgb("dfe4e8");
        all.AddBox(new(from - 0.05f, 2.14f, z - 0.2f), new(to + 0.05f, 2.23f, z - 0.1f));

        Vector3 At(float x, Vector2 p) => new(x, p.Y, z + p.X);
        // Ribs are outside of the panes.
        static Vector2 InFrontOf(Vector2 pane) => pane + Vector2.Normalize(pane - new Vector2(-0.5f, 1)) * 0.02f;
        void AddBothSides(Vector3 a, Vector3 b, Vector3 c, Vector3 d)
        {
            all.AddQuad(a, b, c, d);
            all.AddQuad(d, c, b, a);
        }
    }

    /// <summary>Writes a flat quad on the ground, one metre wide, for markings.</summary>
    static void WriteSpot(string folder)
    {
        MeshBuilder spot = new();
        spot.AddQuad(new(-0.5f, 0, -0.5f), new(-0.5f, 0, 0.5f), new(0.5f, 0, 0.5f), new(0.5f, 0, -0.5f), new(0, 0), new(1, 1));
        spot.Write(Path.Combine(folder, "spot"));
    }
}
