using System.Numerics;
using SkiaSharp;
using static Content.Stadium;

namespace Content;

/// <summary>The fans' banners on the stands: one mesh, with a texture in which they are one below the other.</summary>
sealed class FanBanners
{
    /// <summary>Maximum number of banners in the texture, and the size of each in pixels.</summary>
    const int maxBanners = 32, bannerWidth = 1024, bannerHeight = 64;

    readonly MeshBuilder mesh = new();
    readonly List<(string[] Line, float Height)> banners = [];

    /// <summary>Hangs up the banner that a line of scene/stadium.txt describes, between the corners of a stand.</summary>
    public void Add(string[] line, Vector2 from, Vector2 to, float top, float height)
    {
        float at = Number.ParseFloat(line[2]), half = Number.ParseFloat(line[3]) / 2;
        Vector2 along = Vector2.Normalize(to - from), middle = (from + to) / 2;
        // `from` and `to` are in clockwise order, seen from above. So `a` is the banner's left end, seen from the pitch.
        Vector2 a = middle + along * (at - half), b = middle + along * (at + half);
        float v = banners.Count / (float)maxBanners;
        banners.Add((line, height));
        const int folds = 8;
        for (int i = 0; i < folds; i++)
        {
            float t = (float)i / folds, u = (i + 1f) / folds;
            Vector2 p = Vector2.Lerp(a, b, t), q = Vector2.Lerp(a, b, u);
            float Slack(float x) => -0.1f * height * MathF.Sin(x * MathF.PI * 4) * MathF.Sin(x * MathF.PI * 4);
            int first =
                mesh.AddPoint(Up(p, top - height + Slack(t)), -Vector3.UnitY, new(t, v + 1f / maxBanners), Vector4.One);
            mesh.AddPoint(Up(p, top), Vector3.UnitY, new(t, v), Vector4.One);
            mesh.AddPoint(Up(q, top), Vector3.UnitY, new(u, v), Vector4.One);
            mesh.AddPoint(Up(q, top - height + Slack(u)), -Vector3.UnitY, new(u, v + 1f / maxBanners), Vector4.One);
            mesh.AddTriangle(first, first + 1, first + 2);
            mesh.AddTriangle(first, first + 2, first + 3);
        }
    }

    public void Write(string folder, StrokeFont letters)
    {
        mesh.Write(Path.Combine(folder, "banners"));
        Images.Write(Path.Combine(folder, "banners"), bannerWidth, maxBanners * bannerHeight, canvas => Draw(canvas, letters));
    }

    /// <summary>Draws the banners one below the other.</summary>
    void Draw(SKCanvas canvas, StrokeFont letters)
    {
        const float margin = 42, maxLetterHeight = 40;
        for (int i = 0; i < banners.Count; i++)
        {
            (string[] line, float height) = banners[i];
            canvas.Save();
            canvas.ClipRect(new SKRect(0, i * bannerHeight, bannerWidth, (i + 1) * bannerHeight));
            canvas.Clear(SKColor.Parse(line[4]));
            string text = string.Join(' ', line[6..]);
            // The banner has other proportions than its part of the texture, so the text is drawn stretched to look right on the
            // banner.
            float stretch = bannerWidth / (float)bannerHeight / (Number.ParseFloat(line[3]) / height);
            canvas.Translate(bannerWidth / 2, i * bannerHeight + bannerHeight / 2);
            canvas.Scale(stretch, 1);
            letters.Draw(canvas, text, 0, 0,
                MathF.Min(maxLetterHeight, (bannerWidth - 2 * margin) / stretch / letters.Width(text, 1)),
                SKColor.Parse(line[5]), 1.5f);
            canvas.Restore();
        }
    }

    /// <summary>Writes the mesh of the tifo: a large cloth over the middle of the far side, at the height of raised
    /// hands.</summary>
    public static void WriteTifo(string file)
    {
        const int across = 32, up = 12;
        const float half = 16, first = 46.4f, depth = 12.8f, hands = 3.4f, rise = 0.5f;
        MeshBuilder cloth = new();
        for (int row = 0; row <= up; row++)
            for (int column = 0; column <= across; column++)
            {
                float u = (float)column / across, back = (float)row / up;
                cloth.AddPoint(new((u * 2 - 1) * half, hands + back * depth * rise, first + back * depth), Vector3.UnitY,
                    new(u, 1 - back), Vector4.One);
            }
        for (int row = 0; row < up; row++)
            for (int column = 0; column < across; column++)
            {
                int at = row * (across + 1) + column, above = at + across + 1;
                cloth.AddTriangle(at, above, above + 1);
                cloth.AddTriangle(at, above + 1, at + 1);
            }
        cloth.Write(file);
    }
}
