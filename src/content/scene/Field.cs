using System.Numerics;
using Engine;
using SkiaSharp;

namespace Content;

/// What stands on and around the pitch: ball, goals and nets, flags, boards, benches.
static class Field
{
    /// Half of what is mown, and what goals are made of.
    const float turf = 53, goalDepth = 2.24f, post = 0.07f;

    /// In metres, half of what lies on both sides of the middle. The shader "Lines" is told the same.
    readonly record struct Pitch(string Name, float Length, float Width, float Box, float BoxHalf, float Area, float AreaHalf,
        float Spot, float Ring, float GoalHalf, float GoalHeight);

    /// The second for a few men a side, in the middle of the same ground.
    static readonly Pitch[] pitches =
    [
        new("", 53, 33, 16, 20, 5.5f, 9.2f, 11, 9.15f, 3.707f, 2.5f), new("_small", 30, 20, 10, 10, 3.5f, 5, 8, 6, 2.5f, 2.2f),
    ];

    public static void Write(string folder, Letters letters, string content)
    {
        foreach (Pitch pitch in pitches)
        {
            Ground(folder, pitch);
            Goals(folder, pitch);
        }
        Land(folder);
        Ball(folder);
        Boards(folder);
        Things(folder);
        Spot(folder);
        Pictures(folder, letters, content);
    }

    static void Ground(string folder, Pitch pitch)
    {
        // Few pieces: the ground is drawn again under every shadow. Stripes run across the pitch, 18 from goal to goal.
        Builder all = new(), lines = new();
        float[] acrossCuts = [-72, -57.5f, .. Enumerable.Range(0, 19).Select(i => -turf + i * turf / 9), 57.5f, 72],
            alongCuts = [-50, -37.5f, -20, -9, 0, 9, 20, 37.5f, 50];
        Vector3 grass = new(0.283f, 0.412f, 0.168f);
        for (int x = 0; x + 1 < acrossCuts.Length; x++)
            for (int z = 0; z + 1 < alongCuts.Length; z++)
            {
                bool apron = x == 0 || x == acrossCuts.Length - 2 || z == 0 || z == alongCuts.Length - 2;
                Vector3 colour = apron ? new(0.16f, 0.3f, 0.17f) : grass * (x % 2 == 0 ? 1.07f : 0.92f);
                Piece(all, colour, acrossCuts[x], alongCuts[z], acrossCuts[x + 1], alongCuts[z + 1], 0, apron);
            }
        all.Write(Path.Combine(folder, "pitch" + pitch.Name));

        void Piece(Builder to, Vector3 colour, float x0, float z0, float x1, float z1, float high, bool plain = false) =>
            Four(to, colour, new(x0, z0), new(x0, z1), new(x1, z1), new(x1, z0), high, plain);
        void Four(Builder to, Vector3 colour, Vector2 a, Vector2 b, Vector2 c, Vector2 d, float high, bool plain = false)
        {
            int first = -1;
            foreach (Vector2 at in (Vector2[])[a, b, c, d])
            {
                int made = to.Point(new(at.X, high, at.Y), Vector3.UnitY, default, new(colour, plain ? 0 : Tired(at)));
                if (first < 0) first = made;
            }
            to.Triangle(first, first + 1, first + 2);
            to.Triangle(first, first + 2, first + 3);
        }
        // Before the goals and at the middle; between the cuts as the card mixes it.
        float Tired(Vector2 at)
        {
            int x = Math.Clamp(Array.FindLastIndex(acrossCuts, cut => cut <= at.X), 0, acrossCuts.Length - 2),
                z = Math.Clamp(Array.FindLastIndex(alongCuts, cut => cut <= at.Y), 0, alongCuts.Length - 2);
            float tx = (at.X - acrossCuts[x]) / (acrossCuts[x + 1] - acrossCuts[x]),
                tz = (at.Y - alongCuts[z]) / (alongCuts[z + 1] - alongCuts[z]);
            float Knot(int i, int k) => Worn(MathF.Abs(acrossCuts[x + i]), MathF.Abs(alongCuts[z + k]));
            return (Knot(0, 0) * (1 - tx) + Knot(1, 0) * tx) * (1 - tz) + (Knot(0, 1) * (1 - tx) + Knot(1, 1) * tx) * tz;
        }
        float Worn(float x, float z) => x > pitch.Length - 7 && x < pitch.Length + 1 && z < 1 ? 0.9f
            : x > pitch.Length - 13 && x < pitch.Length - 7 && z < 1 ? 0.2f
            : x < 1 && z < 1 ? 0.42f : z < 10 ? 0.2f : z < 21 ? 0.13f : 0.05f;

        // A strip of ground around each line, a hair above the rest.
        const float near = 0.45f, above = 0.004f;
        var (_, length, width, _, boxHalf, _, areaHalf, _, ring, _, _) = pitch;
        float box = length - pitch.Box, small = length - pitch.Area, spot = length - pitch.Spot, goalmouth = width / 3;
        void Strip(float x0, float z0, float x1, float z1, int parts = 1)
        {
            for (int i = 0; i < parts; i++)
            {
                float a = (float)i / parts, b = (i + 1f) / parts;
                if (x0 == x1) Piece(lines, grass, x0 - near, z0 + (z1 - z0) * a, x0 + near, z0 + (z1 - z0) * b, above);
                else Piece(lines, grass, x0 + (x1 - x0) * a, z0 - near, x0 + (x1 - x0) * b, z0 + near, above);
            }
        }
        void Ring(Vector2 middle, float radius, float from, float to, int parts)
        {
            for (int i = 0; i < parts; i++)
            {
                float a = from + (to - from) * i / parts, b = from + (to - from) * (i + 1) / parts;
                Vector2 At(float angle, float far) => middle + new Vector2(MathF.Cos(angle), MathF.Sin(angle)) * (radius + far);
                Four(lines, grass, At(a, -near), At(b, -near), At(b, near), At(a, near), above);
            }
        }
        foreach (int side in (int[])[-1, 1])
        {
            Strip(-length - near, side * width, length + near, side * width);
            Strip(side * length, -width, side * length, -goalmouth);
            Strip(side * length, -goalmouth, side * length, goalmouth, 4);
            Strip(side * length, goalmouth, side * length, width);
            Strip(side * box, -boxHalf - near, side * box, boxHalf + near);
            Strip(side * small, -areaHalf - near, side * small, areaHalf + near, 4);
            foreach (int z in (int[])[-1, 1])
            {
                Strip(MathF.Min(side * box, side * length), z * boxHalf, MathF.Max(side * box, side * length), z * boxHalf);
                Strip(MathF.Min(side * small, side * length), z * areaHalf, MathF.Max(side * small, side * length), z * areaHalf);
                Piece(lines, grass, side * (length - 0.75f) - 0.75f, z * (width - 0.75f) - 0.75f, side * (length - 0.75f) + 0.75f,
                    z * (width - 0.75f) + 0.75f, above);
            }
            float half = MathF.Acos((pitch.Box - pitch.Spot) / ring) + 0.05f, back = side > 0 ? MathF.PI : 0;
            Ring(new(side * spot, 0), ring, back - half, back + half, 10);
            Piece(lines, grass, side * spot - near, -near, side * spot + near, near, above);
        }
        Strip(0, -width, 0, width, 6);
        Ring(default, ring, 0, MathF.Tau, 32);
        lines.Write(Path.Combine(folder, "lines" + pitch.Name));
    }

    static void Land(string folder)
    {
        Builder land = new() { Colour = Builder.Rgb("6c7568") };
        land.Quad(new(-400, -0.1f, -400), new(-400, -0.1f, 400), new(400, -0.1f, 400), new(400, -0.1f, -400));
        // Trees and houses behind the stands.
        Random random = new(7);
        for (int i = 0; i < 260; i++)
        {
            float angle = i * MathF.Tau / 260, far = 190 + 60 * random.NextSingle(), high = 8 + 12 * random.NextSingle(),
                wide = 5 + 6 * random.NextSingle();
            Vector3 at = new(MathF.Sin(angle) * far, 0, MathF.Cos(angle) * far);
            land.Colour = random.Next(5) == 0 ? Builder.Rgb("8d8a86") * (0.8f + 0.3f * random.NextSingle())
                : Builder.Rgb("4c6a45") * (0.8f + 0.3f * random.NextSingle());
            land.Colour = land.Colour with { W = 1 };
            land.Box(at - new Vector3(wide, 0.1f, wide), at + new Vector3(wide, high, wide), null);
        }
        land.Write(Path.Combine(folder, "land"));
    }

    /// With the flags at the corners.
    static void Goals(string folder, Pitch pitch)
    {
        var (name, length, width, _, _, _, _, _, _, goalHalf, goalHeight) = pitch;
        Builder frame = new() { Colour = Builder.Rgb("f4f5f6") };
        foreach (int side in (int[])[-1, 1])
        {
            float x = side * length, back = side * (length + goalDepth);
            frame.Colour = Builder.Rgb("f4f5f6");
            foreach (int z in (int[])[-1, 1])
            {
                frame.Bar(new(x, 0, z * goalHalf), new(x, goalHeight + post, z * goalHalf), post, 10);
                frame.Colour = Builder.Rgb("aab0b8");
                frame.Bar(new(back, 0, z * (goalHalf + 0.02f)), new(back, goalHeight - 0.25f, z * (goalHalf + 0.02f)), 0.03f, 6);
                frame.Bar(new(back, 0.03f, z * goalHalf), new(x, 0.03f, z * goalHalf), 0.03f, 6);
                frame.Colour = Builder.Rgb("f4f5f6");
            }
            frame.Bar(new(x, goalHeight, -goalHalf - post), new(x, goalHeight, goalHalf + post), post, 10);
            frame.Colour = Builder.Rgb("aab0b8");
            frame.Bar(new(back, 0.03f, -goalHalf), new(back, 0.03f, goalHalf), 0.03f, 6);
            Net(side, pitch).Write(Path.Combine(folder, (side < 0 ? "net_right" : "net_left") + name));
        }
        foreach (int x in (int[])[-1, 1])
            foreach (int z in (int[])[-1, 1])
            {
                frame.Colour = Builder.Rgb("f0f0ea");
                Vector3 foot = new(x * length, 0, z * width);
                frame.Bar(foot, foot + new Vector3(0, 1.5f, 0), 0.025f, 6);
                frame.Colour = Builder.Rgb("e8502a");
                Vector3 top = foot + new Vector3(0.02f, 1.5f, 0);
                frame.Quad(top, top + new Vector3(0.42f, -0.05f, 0.05f), top + new Vector3(0.4f, -0.33f, 0.08f),
                    top + new Vector3(0, -0.32f, 0));
                frame.Quad(top + new Vector3(0, -0.32f, 0), top + new Vector3(0.4f, -0.33f, 0.08f),
                    top + new Vector3(0.42f, -0.05f, 0.05f), top);
            }
        frame.Write(Path.Combine(folder, "goals" + name));
    }

    /// Every knot may be moved by the ball. Its cells are 12 cm wide: the picture repeats.
    static Builder Net(int side, Pitch pitch)
    {
        var (_, length, _, _, _, _, _, _, _, goalHalf, goalHeight) = pitch;
        Builder net = new();
        const float knot = 0.25f, cell = 0.12f;
        float x0 = length, x1 = length + goalDepth;
        void Sheet(Func<float, float, Vector3> at, float wide, float high)
        {
            int nx = (int)MathF.Round(wide / knot), ny = (int)MathF.Round(high / knot), first = -1;
            for (int y = 0; y <= ny; y++)
                for (int x = 0; x <= nx; x++)
                {
                    float u = (float)x / nx, v = (float)y / ny;
                    Vector3 p = at(u, v), normal = Vector3.Normalize(Vector3.Cross(at(u + 0.01f, v) - p, at(u, v + 0.01f) - p));
                    int made = net.Point(p with { X = p.X * side }, normal, new Vector2(u * wide, v * high) / cell, Vector4.One);
                    if (first < 0) first = made;
                }
            for (int y = 0; y < ny; y++)
                for (int x = 0; x < nx; x++)
                {
                    int a = first + y * (nx + 1) + x;
                    net.Triangle(a, a + 1, a + nx + 2);
                    net.Triangle(a, a + nx + 2, a + nx + 1);
                }
        }
        // It hangs a little between the bars that hold it.
        float Sag(float u, float v) => 0.16f * MathF.Sin(u * MathF.PI) * MathF.Sin(v * MathF.PI);
        float roof = goalHeight - 0.25f;
        Sheet((u, v) => new(x1 - Sag(u, v) * 0.8f, (1 - v) * roof, (u * 2 - 1) * goalHalf), goalHalf * 2, roof);
        Sheet((u, v) => new(x0 + v * (x1 - x0), goalHeight + (roof - goalHeight) * v - Sag(u, v), (u * 2 - 1) * goalHalf),
            goalHalf * 2, goalDepth);
        foreach (int z in (int[])[-1, 1])
            Sheet((u, v) => new(x0 + u * (x1 - x0), (1 - v) * (goalHeight + (roof - goalHeight) * u),
                z * (goalHalf - Sag(u, v) * 0.5f)), goalDepth, goalHeight);
        return net;
    }

    static void Ball(string folder)
    {
        Builder ball = new();
        const int rings = 18, parts = 28;
        // 0.11 m, as a ball is: the match shows it larger.
        for (int ring = 0; ring <= rings; ring++)
            for (int part = 0; part <= parts; part++)
            {
                float up = ring * MathF.PI / rings, round = part * MathF.Tau / parts;
                Vector3 way = new(MathF.Sin(up) * MathF.Cos(round), MathF.Cos(up), MathF.Sin(up) * MathF.Sin(round));
                ball.Point(way * 0.11f, way, new((float)part / parts, (float)ring / rings), Vector4.One);
            }
        for (int ring = 0; ring < rings; ring++)
            for (int part = 0; part < parts; part++)
            {
                int a = ring * (parts + 1) + part;
                ball.Triangle(a, a + 1, a + parts + 2);
                ball.Triangle(a, a + parts + 2, a + parts + 1);
            }
        ball.Write(Path.Combine(folder, "ball"));
    }

    static void Boards(string folder)
    {
        const float x = 63.06f, z = 40.2f, high = 1.17f, one = 35;
        // The picture shows 0.42 of its height at once; its offset goes from -0.22 to 0.29.
        const float top = 0.26f, bottom = 0.68f;
        (string, Vector3, Vector3)[] sides =
        [
            ("ad1_1", new(-x + 0.4f, 0, z), new(x - 0.4f, 0, z)), ("ad1_2", new(x - 0.4f, 0, -z), new(-x + 0.4f, 0, -z)),
            ("ad1_3", new(x, 0, z - 0.4f), new(x, 0, -z + 0.4f)), ("ad1_4", new(-x, 0, -z + 0.4f), new(-x, 0, z - 0.4f)),
        ];
        Builder backs = new() { Colour = Builder.Rgb("22262c") };
        foreach (var (name, from, to) in sides)
        {
            Builder board = new();
            float wide = Vector3.Distance(from, to);
            Vector3 up = new(0, high, 0), outward = Vector3.Normalize(new Vector3(from.X + to.X, 0, from.Z + to.Z)),
                lean = outward * 0.12f;
            int parts = 6;
            for (int i = 0; i < parts; i++)
            {
                Vector3 a = Vector3.Lerp(from, to, (float)i / parts), b = Vector3.Lerp(from, to, (i + 1f) / parts);
                board.Quad(a + new Vector3(0, 0.05f, 0), a + up + lean, b + up + lean, b + new Vector3(0, 0.05f, 0));
                // Quad spreads one corner's values: across goes along the board here.
            }
            Mesh mesh = board.Mesh();
            for (int i = 0; i < mesh.Points.Length; i++)
                mesh.Uvs[i] =
                    new(Vector3.Distance(mesh.Points[i] with { Y = 0 }, from) / one, mesh.Points[i].Y > 0.5f ? top : bottom);
            using FileStream stream = File.Create(Path.Combine(folder, name + ".mesh"));
            mesh.Write(stream);
            backs.Quad(to + outward * 0.3f, to + up + lean, from + up + lean, from + outward * 0.3f);
        }
        backs.Write(Path.Combine(folder, "boards_back"));
    }

    static void Things(string folder)
    {
        Builder all = new();
        // Both benches, under a roof of plastic, behind the boards: the camera above would see nothing else.
        foreach (int side in (int[])[-1, 1])
        {
            float from = side * 13 - 5, to = side * 13 + 5, z = -41.9f;
            all.Colour = Builder.Rgb("39424e");
            all.Box(new(from, 0, z - 1.5f), new(to, 0.12f, z));
            all.Colour = Builder.Rgb(side < 0 ? "9a2a30" : "2b3f66");
            for (int i = 0; i < 14; i++)
            {
                float x = from + 0.35f + i * 0.69f;
                all.Box(new(x, 0.42f, z - 1.2f), new(x + 0.5f, 0.5f, z - 0.7f));
                all.Box(new(x, 0.5f, z - 1.25f), new(x + 0.5f, 1.1f, z - 1.17f));
            }
            all.Colour = Builder.Rgb("9fb4c2");
            all.Box(new(from, 0, z - 1.6f), new(to, 2, z - 1.5f));
            all.Box(new(from, 2, z - 1.6f), new(to, 2.08f, z - 0.25f));
            all.Box(new(from - 0.06f, 0, z - 1.6f), new(from, 2.05f, z - 0.3f));
            all.Box(new(to, 0, z - 1.6f), new(to + 0.06f, 2.05f, z - 0.3f));
        }
        all.Write(Path.Combine(folder, "things"));
    }

    /// A square on the ground, for what is painted there.
    static void Spot(string folder)
    {
        Builder spot = new();
        spot.Quad(new(-0.5f, 0, -0.5f), new(-0.5f, 0, 0.5f), new(0.5f, 0, 0.5f), new(0.5f, 0, -0.5f), new(0, 0), new(1, 1));
        spot.Write(Path.Combine(folder, "spot"));
    }

    static void Pictures(string folder, Letters letters, string content)
    {
        Grass(Path.Combine(folder, "grass"));
        Clouds(Path.Combine(folder, "clouds"));
        BallPicture(Path.Combine(folder, "ball"));
        People(Path.Combine(folder, "crowd"));
        Staff(Path.Combine(folder, "staff"));
        Picture.Write(Path.Combine(folder, "net"), 128, 128, canvas =>
        {
            using SKPaint thread = new() { Color = SKColors.White, StrokeWidth = 9, IsAntialias = true };
            canvas.DrawLine(64, 0, 64, 128, thread);
            canvas.DrawLine(0, 64, 128, 64, thread);
        });
        string[][] adverts = [.. SceneBuild.Words(Path.Combine(content, "scene", "adverts.txt"))];
        Adverts("adverts", 2, 0);
        // For boards that hold each quarter: it has to stand in the middle of what they show.
        Adverts("boards", 4, 56);

        void Adverts(string name, int rows, float lower) => Picture.Write(Path.Combine(folder, name), 2048, rows * 128, canvas =>
        {
            int across = adverts.Length / 2;
            float wide = 2048f / across;
            for (int i = 0; i < across * rows; i++)
            {
                // Those that come again stand beside others.
                int row = i / across, column = (i + row / 2 * 2) % across;
                string[] advert = adverts[i % (across * 2)];
                float x = column * wide, y = row * 128 + lower;
                Advert(canvas, advert, x, y, wide, i % 3 == 1);
                // Its lower half shows at the top.
                if (y + 128 > rows * 128) Advert(canvas, advert, x, y - rows * 128, wide, i % 3 == 1);
            }
        });

        void Advert(SKCanvas canvas, string[] advert, float x, float y, float wide, bool leans)
        {
            using SKPaint ground = new() { Color = SKColor.Parse(advert[0]) }, edge = new() { Color = new(0, 0, 0, 60) };
            canvas.DrawRect(x, y, wide, 128, ground);
            canvas.DrawRect(x, y, 2, 128, edge);
            string text = string.Join(' ', advert[2..]);
            canvas.Save();
            // Letters stand wider on the picture than on the board.
            float height = MathF.Min(62, wide * 0.86f / Letters.Width(text, 1) / 0.63f);
            canvas.Translate(x + wide / 2, y + 64);
            canvas.Scale(0.63f, 1);
            letters.Draw(canvas, text, 0, 0, height, SKColor.Parse(advert[1]), 1.35f, leans);
            canvas.Restore();
        }
    }

    /// Soft hills that go on at the other side. "cells" waves across.
    static float[] Noise(int size, int cells, int seed)
    {
        Random random = new(seed);
        float[] knots = new float[cells * cells];
        for (int i = 0; i < knots.Length; i++) knots[i] = random.NextSingle();
        float[] all = new float[size * size];
        for (int y = 0; y < size; y++)
            for (int x = 0; x < size; x++)
            {
                float fx = (float)x * cells / size, fy = (float)y * cells / size;
                int ix = (int)fx, iy = (int)fy;
                float tx = fx - ix, ty = fy - iy;
                tx = tx * tx * (3 - 2 * tx);
                ty = ty * ty * (3 - 2 * ty);
                float K(int a, int b) => knots[(iy + b) % cells * cells + (ix + a) % cells];
                all[y * size + x] = (K(0, 0) * (1 - tx) + K(1, 0) * tx) * (1 - ty) + (K(0, 1) * (1 - tx) + K(1, 1) * tx) * ty;
            }
        return all;
    }

    static void Paint(string file, int size, Func<int, (float R, float G, float B)> at)
    {
        using SKBitmap bitmap = new(new SKImageInfo(size, size, SKColorType.Rgba8888, SKAlphaType.Premul));
        byte[] bytes = new byte[size * size * 4];
        for (int i = 0; i < size * size; i++)
        {
            var (r, g, b) = at(i);
            bytes[i * 4] = (byte)Math.Clamp(r * 255, 0, 255);
            bytes[i * 4 + 1] = (byte)Math.Clamp(g * 255, 0, 255);
            bytes[i * 4 + 2] = (byte)Math.Clamp(b * 255, 0, 255);
            bytes[i * 4 + 3] = 255;
        }
        System.Runtime.InteropServices.Marshal.Copy(bytes, 0, bitmap.GetPixels(), bytes.Length);
        Picture.Save(file, bitmap);
    }

    /// Red: blades, green: tufts and patches, blue: where it is yellowish.
    static void Grass(string file)
    {
        const int size = 1024;
        float[] blades = new float[size * size];
        Random random = new(3);
        for (int i = 0; i < 100000; i++)
        {
            int x = random.Next(size), y = random.Next(size), length = 4 + random.Next(9), lean = random.Next(3) - 1;
            float light = 0.25f + 0.75f * random.NextSingle();
            for (int k = 0; k < length; k++)
                blades[(y + k) % size * size + (x + lean * k / 4 + size) % size] = light * (0.6f + 0.4f * k / length);
        }
        float[] a = Noise(size, 6, 1), b = Noise(size, 17, 2), c = Noise(size, 53, 4), d = Noise(size, 9, 5),
            e = Noise(size, 143, 6);
        Paint(file, size,
            i => (blades[i] * 0.7f + e[i] * 0.3f, a[i] * 0.3f + b[i] * 0.3f + c[i] * 0.25f + e[i] * 0.15f,
                d[i] * 0.6f + c[i] * 0.4f));
    }

    static void Clouds(string file)
    {
        const int size = 256;
        float[][] all = [Noise(size, 3, 21), Noise(size, 7, 22), Noise(size, 15, 23), Noise(size, 33, 24)];
        Paint(file, size,
            i => { float v = all[0][i] * 0.5f + all[1][i] * 0.27f + all[2][i] * 0.15f + all[3][i] * 0.08f; return (v, v, v); });
    }

    /// Twelve dark five-sided panels among twenty white ones, with seams.
    static void BallPicture(string file)
    {
        const float golden = 1.618034f;
        List<Vector3> fives = [];
        foreach (int a in (int[])[-1, 1])
            foreach (int b in (int[])[-1, 1])
                fives.AddRange(
                    [Vector3.Normalize(new(0, a, b * golden)), Vector3.Normalize(new(a, b * golden, 0)),
                        Vector3.Normalize(new(b * golden, 0, a))]);
        // The middles of the white ones lie between three dark ones.
        List<Vector3> sixes = [];
        for (int i = 0; i < 12; i++)
            for (int j = i + 1; j < 12; j++)
                for (int k = j + 1; k < 12; k++)
                    if (Vector3.Dot(fives[i], fives[j]) > 0.4f && Vector3.Dot(fives[j], fives[k]) > 0.4f
                        && Vector3.Dot(fives[i], fives[k]) > 0.4f)
                        sixes.Add(Vector3.Normalize(fives[i] + fives[j] + fives[k]));
        const int size = 512;
        Paint(file, size, i =>
        {
            float up = (i / size + 0.5f) * MathF.PI / size, round = (i % size + 0.5f) * MathF.Tau / size;
            Vector3 way = new(MathF.Sin(up) * MathF.Cos(round), MathF.Cos(up), MathF.Sin(up) * MathF.Sin(round));
            // Borders lie where a dark panel's middle is as near as a white one's, weighed by their sizes.
            float first = -1, second = -1;
            bool dark = false;
            foreach (Vector3 five in fives) Take(Vector3.Dot(way, five) - 0.0208f, true);
            foreach (Vector3 six in sixes) Take(Vector3.Dot(way, six), false);
            void Take(float near, bool isDark)
            {
                if (near > first) { second = first; first = near; dark = isDark; }
                else if (near > second) second = near;
            }
            float seam = Math.Clamp((first - second) * 45, 0, 1) * 0.35f + 0.65f;
            return dark ? (0.1f * seam, 0.12f * seam, 0.2f * seam) : (0.95f * seam, 0.95f * seam, 0.93f * seam);
        });
    }

    /// Those who work beside the pitch, in the same colours as spectators: from before, from behind, and seated
    /// with a camera.
    static void Staff(string file) => Picture.Write(file, 512, 256, canvas =>
    {
        canvas.Scale(2);
        for (int i = 0; i < 4; i++)
        {
            bool behind = i is 1 or 2, sits = i == 3;
            canvas.Save();
            canvas.Translate(i * 64, sits ? 44 : 0);
            SKPaint Fill(byte light, byte cloth, byte hair) => new() { Color = Part(light, cloth, hair), IsAntialias = true };
            SKPaint Line(byte light, byte cloth, float width, byte hair = 0) =>
                new()
                {
                    Color = Part(light, cloth, hair), IsAntialias = true, Style = SKPaintStyle.Stroke, StrokeWidth = width,
                    StrokeCap = SKStrokeCap.Round,
                };
            using SKPaint cloth = Fill(225, 255, 0), skin = Fill(240, 0, 0), neck = Fill(185, 0, 0), hair = Fill(255, 0, 255),
                shoe = Fill(40, 0, 0),
                leg = Line(70, 255, 9), arm = Line(185, 255, 7), seam = Line(150, 255, 1.2f), glass = Fill(60, 0, 255),
                trousers = Line(150, 0, 8, 255), forearm = Line(215, 0, 5), camera = Fill(45, 0, 255), lens = Fill(20, 0, 255);
            if (sits)
            {
                // On a low stool, his knees apart.
                canvas.DrawRect(25, 58, 14, 20, camera);
                canvas.DrawLine(28, 56, 18, 60, trousers);
                canvas.DrawLine(36, 56, 46, 60, trousers);
                canvas.DrawLine(18, 60, 19, 76, trousers);
                canvas.DrawLine(46, 60, 45, 76, trousers);
                canvas.DrawOval(18, 80, 5, 2.5f, shoe);
                canvas.DrawOval(46, 80, 5, 2.5f, shoe);
            }
            else
            {
                float apart = i == 2 ? 6 : 3;
                canvas.DrawLine(28, 64, 29 - apart, 118, leg);
                canvas.DrawLine(36, 64, 35 + apart, 118, leg);
                canvas.DrawOval(28 - apart, 123, 6, 3.5f, shoe);
                canvas.DrawOval(36 + apart, 123, 6, 3.5f, shoe);
            }
            canvas.DrawRect(29, 17, 6, 8, neck);
            canvas.DrawRoundRect(20.5f, 22, 23, sits ? 36 : 43, 8, 7, cloth);
            if (!sits) canvas.DrawLine(32, 26, 32, 62, seam);
            canvas.DrawOval(32, 12, 6.6f, 8.6f, behind ? hair : skin);
            if (!behind) canvas.DrawOval(32, 6.5f, 7.2f, 4.6f, hair);
            if (sits)
            {
                // Both hands at the camera, ready under his chin.
                canvas.DrawLine(23, 28, 18, 38, arm);
                canvas.DrawLine(41, 28, 46, 38, arm);
                canvas.DrawLine(18, 41, 27, 33, forearm);
                canvas.DrawLine(46, 41, 37, 33, forearm);
                canvas.DrawRoundRect(25, 25, 14, 9, 2, 2, camera);
                canvas.DrawCircle(32, 30, 4.6f, lens);
                canvas.DrawCircle(32, 30, 2.4f, glass);
            }
            else if (i == 2)
            {
                canvas.DrawLine(22, 28, 12, 44, arm);
                canvas.DrawLine(12, 44, 21, 57, arm);
                canvas.DrawLine(42, 28, 52, 44, arm);
                canvas.DrawLine(52, 44, 43, 57, arm);
            }
            else
            {
                canvas.DrawLine(22, 28, 18, 60, arm);
                canvas.DrawLine(42, 28, 46, 60, arm);
                canvas.DrawCircle(18, 65, 3.2f, skin);
                canvas.DrawCircle(46, 65, 3.2f, skin);
            }
            canvas.Restore();
        }
    });

    /// How much light comes from skin, from cloth and from hair: red, green and blue.
    static SKColor Part(int light, int cloth, int hair) => new((byte)(light * (255 - cloth) * (255 - hair) / 65025),
        (byte)(light * cloth * (255 - hair) / 65025), (byte)(light * hair / 255));

    /// Sixteen people.
    static void People(string file) => Picture.Write(file, 512, 256, canvas =>
    {
        Random random = new(12);
        for (int i = 0; i < 16; i++)
        {
            canvas.Save();
            canvas.Translate(i % 8 * 64, i / 8 * 128);
            canvas.ClipRect(new SKRect(1, 1, 63, 128));
            float head = 30 + random.Next(-3, 4), high = 19 + random.Next(0, 5);
            SKPaint Fill(byte light, byte cloth, byte hair) => new() { Color = Part(light, cloth, hair), IsAntialias = true };
            using SKPaint cloth = Fill(225, 255, 0), shade = Fill(165, 255, 0), legs = Fill(70, 255, 0), skin = Fill(240, 0, 0),
                dark = Fill(185, 0, 0), hair = Fill(255, 0, 255);
            canvas.DrawRoundRect(15, 82, 33, 60, 8, 8, legs);
            canvas.DrawRoundRect(13, high + 17, 37, 62, 13, 13, cloth);
            canvas.DrawRoundRect(13, high + 52, 37, 27, 9, 9, shade);
            // Arms: at rest, clapping, or in the air.
            using SKPaint arm = new()
            {
                Color = Part(200, 255, 0), IsAntialias = true, Style = SKPaintStyle.Stroke, StrokeWidth = 9,
                StrokeCap = SKStrokeCap.Round,
            };
            int pose = i % 4;
            if (pose == 3)
            {
                canvas.DrawLine(17, high + 26, 9, high + 4, arm);
                canvas.DrawLine(46, high + 26, 54, high + 3, arm);
                canvas.DrawCircle(8, high - 3, 4.5f, skin);
                canvas.DrawCircle(55, high - 4, 4.5f, skin);
                // A scarf between both hands.
                if (i is 7 or 11) canvas.DrawRect(8, high - 9, 47, 9, cloth);
            }
            else if (pose == 1)
            {
                canvas.DrawLine(16, high + 28, 24, high + 46, arm);
                canvas.DrawLine(47, high + 28, 38, high + 46, arm);
                canvas.DrawCircle(31, high + 45, 5.5f, skin);
            }
            else
            {
                canvas.DrawLine(15, high + 28, 13, high + 56, arm);
                canvas.DrawLine(48, high + 28, 50, high + 56, arm);
                canvas.DrawCircle(14, high + 62, 4.5f, dark);
                canvas.DrawCircle(49, high + 62, 4.5f, dark);
            }
            canvas.DrawRect(head - 4, high + 8, 9, 12, dark);
            canvas.DrawOval(head, high, 9.5f, 12, skin);
            canvas.DrawOval(head, high - 5.5f, 10, 8, hair);
            if (i % 3 == 0) canvas.DrawRoundRect(head - 11, high - 8, 22, 18, 8, 8, hair);
            if (i % 3 == 0) canvas.DrawOval(head, high + 2, 7.5f, 9, skin);
            if (i % 5 == 2) { canvas.DrawRect(10, high + 16, 43, 7, shade); }
            canvas.Restore();
        }
    });
}
