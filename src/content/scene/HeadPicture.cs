using System.Numerics;
using SkiaSharp;

namespace Content;

/// <summary>Renders the front view of a head for lists in the menus. Skin and hair are two greyscale images, which the game tints
/// with each player's own colours.</summary>
static class HeadPicture
{
    const int size = 112, finer = 2, faceSize = 256;
    /// <summary>The frame is the same as that of the shirt below the head, which is 32 units wide. `scale` is in units per metre,
    /// `top` is the height of the upper edge in metres.</summary>
    const float frame = 32, scale = 76, top = 1.825f;
    const float front = -0.17f, back = 0.1f;
    static readonly Vector3 light = Vector3.Normalize(new(-0.45f, 0.55f, -0.75f));

    public static void Write(string folder, Head head, FacePicture looks)
    {
        using SKBitmap face = looks.Draw(faceSize), skin = new(size, size, SKColorType.Rgba8888, SKAlphaType.Unpremul),
            hair = new(size, size, SKColorType.Rgba8888, SKAlphaType.Unpremul);
        for (int y = 0; y < size; y++)
            for (int x = 0; x < size; x++)
            {
                // Brightness and coverage, first of the skin, then of the hair.
                Vector4 sum = default;
                for (int i = 0; i < finer * finer; i++)
                    sum += See(head, face, (x + (i % finer + 0.5f) / finer) / size, (y + (i / finer + 0.5f) / finer) / size);
                skin.SetPixel(x, y, Grey(sum.X, sum.Y));
                hair.SetPixel(x, y, Grey(sum.Z, sum.W));
            }
        Picture.Save(Path.Combine(folder, head.Name), skin);
        Picture.Save(Path.Combine(folder, head.Name + "_hair"), hair);
    }

    static SKColor Grey(float light, float cover)
    {
        byte grey = (byte)(255 * Math.Clamp(cover > 0 ? light / cover : 0, 0, 1));
        return new(grey, grey, grey, (byte)(255 * cover / (finer * finer)));
    }

    /// <summary>Finds the surface at a point of the image by ray marching. Returns brightness and coverage, first of the skin,
    /// then of the hair.</summary>
    static Vector4 See(Head head, SKBitmap picture, float across, float down)
    {
        (Solid skin, Solid hair) = head.Solids;
        float All(Vector3 p) => MathF.Min(skin(p), hair(p));
        Vector3 at = new((across - 0.5f) * frame / scale, top - down * frame / scale, front);
        for (int steps = 0; at.Z < back; steps++)
        {
            float far = All(at);
            if (far < 0.0006f || steps > 60) break;
            at.Z += MathF.Max(far * 0.8f, 0.0005f);
        }
        if (at.Z >= back || at.Y < 1.54f) return default;
        const float near = 0.001f;
        Vector3 slope = new(All(at + new Vector3(near, 0, 0)) - All(at - new Vector3(near, 0, 0)),
            All(at + new Vector3(0, near, 0)) - All(at - new Vector3(0, near, 0)),
            All(at + new Vector3(0, 0, near)) - All(at - new Vector3(0, 0, near)));
        float lit = 0.62f + 0.45f * Math.Max(0, Vector3.Dot(Vector3.Normalize(slope), light));
        if (hair(at) < skin(at)) return new(lit, 1, lit, 1);
        Vector2 uv = head.FaceUv(at);
        SKColor there = picture.GetPixel((int)(uv.X * faceSize), Math.Clamp((int)(uv.Y * faceSize), 0, faceSize - 1));
        float roots = there.Green / 255f;
        return new(lit * there.Red / 255f, 1, lit * roots, roots);
    }
}
