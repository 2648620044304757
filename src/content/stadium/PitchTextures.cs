using System.Numerics;
using SkiaSharp;

namespace Content;

/// <summary>Textures of the pitch and the objects around it.</summary>
static class PitchTextures
{
    public static void Write(string folder, StrokeFont letters, string content)
    {
        WriteGrassTexture(Path.Combine(folder, "grass"));
        WriteCloudTexture(Path.Combine(folder, "clouds"));
        WriteBallTexture(Path.Combine(folder, "ball"));
        Images.Write(Path.Combine(folder, "net"), 128, 128, canvas =>
        {
            using SKPaint thread = new() { Color = SKColors.White, StrokeWidth = 9, IsAntialias = true };
            canvas.DrawLine(64, 0, 64, 128, thread);
            canvas.DrawLine(0, 64, 128, 64, thread);
        });
        string[][] adverts = [.. ContentFiles.ReadWords(Path.Combine(content, "scene", "adverts.txt"))];
        WriteAdverts("adverts", 2, 0);
        // For boards that stop at each quarter of the texture: the advert has to be in the middle of the visible part.
        WriteAdverts("boards", 4, 56);

        void WriteAdverts(string name, int rows, float offset) =>
            Images.Write(Path.Combine(folder, name), 2048, rows * 128, canvas =>
        {
            int across = adverts.Length / 2;
            float width = 2048f / across;
            for (int i = 0; i < across * rows; i++)
            {
                // Each advert appears several times. Shift it from row to row, so that it gets different neighbours.
                int row = i / across, column = (i + row / 2 * 2) % across;
                string[] advert = adverts[i % (across * 2)];
                float x = column * width, y = row * 128 + offset;
                DrawAdvert(canvas, advert, x, y, width, i % 3 == 1);
                // The part that does not fit at the bottom continues at the top.
                if (y + 128 > rows * 128) DrawAdvert(canvas, advert, x, y - rows * 128, width, i % 3 == 1);
            }
        });

        void DrawAdvert(SKCanvas canvas, string[] advert, float x, float y, float width, bool isSlanted)
        {
            using SKPaint ground = new() { Color = SKColor.Parse(advert[0]) }, edge = new() { Color = new(0, 0, 0, 60) };
            canvas.DrawRect(x, y, width, 128, ground);
            canvas.DrawRect(x, y, 2, 128, edge);
            string text = string.Join(' ', advert[2..]);
            canvas.Save();
            // Boards stretch the texture horizontally, so the letters have to be narrower.
            float height = MathF.Min(62, width * 0.86f / letters.Width(text, 1) / 0.63f);
            canvas.Translate(x + width / 2, y + 64);
            canvas.Scale(0.63f, 1);
            letters.Draw(canvas, text, 0, 0, height, SKColor.Parse(advert[1]), 1.35f, isSlanted);
            canvas.Restore();
        }
    }

    /// <summary>Smooth noise that can be tiled, with `cells` waves across.</summary>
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

    /// <summary>Writes the texture of the grass. Red: blades. Green: tufts and patches. Blue: yellowish areas.</summary>
    static void WriteGrassTexture(string file)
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
        Images.Paint(file, size, size, (x, y) =>
        {
            int i = y * size + x;
            return new(blades[i] * 0.7f + e[i] * 0.3f, a[i] * 0.3f + b[i] * 0.3f + c[i] * 0.25f + e[i] * 0.15f,
                d[i] * 0.6f + c[i] * 0.4f);
        });
    }

    static void WriteCloudTexture(string file)
    {
        const int size = 256;
        float[][] all = [Noise(size, 3, 21), Noise(size, 7, 22), Noise(size, 15, 23), Noise(size, 33, 24)];
        Images.Paint(file, size, size, (x, y) =>
        {
            int i = y * size + x;
            return new(all[0][i] * 0.5f + all[1][i] * 0.27f + all[2][i] * 0.15f + all[3][i] * 0.08f);
        });
    }

    /// <summary>Writes the texture of the ball: twelve black pentagons and twenty white hexagons, with seams.</summary>
    static void WriteBallTexture(string file)
    {
        const float golden = 1.618034f;
        List<Vector3> pentagons = [];
        foreach (int a in (int[])[-1, 1])
            foreach (int b in (int[])[-1, 1])
                pentagons.AddRange(
                    [Vector3.Normalize(new(0, a, b * golden)), Vector3.Normalize(new(a, b * golden, 0)),
                        Vector3.Normalize(new(b * golden, 0, a))]);
        // The centre of each hexagon lies between three pentagons.
        List<Vector3> hexagons = [];
        for (int i = 0; i < 12; i++)
            for (int j = i + 1; j < 12; j++)
                for (int k = j + 1; k < 12; k++)
                    if (Vector3.Dot(pentagons[i], pentagons[j]) > 0.4f && Vector3.Dot(pentagons[j], pentagons[k]) > 0.4f
                        && Vector3.Dot(pentagons[i], pentagons[k]) > 0.4f)
                        hexagons.Add(Vector3.Normalize(pentagons[i] + pentagons[j] + pentagons[k]));
        const int size = 512;
        Images.Paint(file, size, size, (x, y) =>
        {
            float up = (y + 0.5f) * MathF.PI / size, round = (x + 0.5f) * MathF.Tau / size;
            Vector3 direction = new(MathF.Sin(up) * MathF.Cos(round), MathF.Cos(up), MathF.Sin(up) * MathF.Sin(round));
            // Panels meet where the centres of a pentagon and a hexagon are equally near, allowing for their different sizes.
            float first = -1, second = -1;
            bool dark = false;
            foreach (Vector3 five in pentagons) Take(Vector3.Dot(direction, five) - 0.0208f, true);
            foreach (Vector3 six in hexagons) Take(Vector3.Dot(direction, six), false);
            void Take(float near, bool isDark)
            {
                if (near > first) { second = first; first = near; dark = isDark; }
                else if (near > second) second = near;
            }
            float seam = Math.Clamp((first - second) * 45, 0, 1) * 0.35f + 0.65f;
            return seam * (dark ? new Vector3(0.1f, 0.12f, 0.2f) : new Vector3(0.95f, 0.95f, 0.93f));
        });
    }
}
