using System.Numerics;
using SkiaSharp;

namespace Content;

/// <summary>Renders the front view of a head for lists in the menus. Skin and hair are two greyscale images, which the game tints
/// with each player's own colours.</summary>
static class HeadPortrait
{
    const int size = 112, samplesPerAxis = 2, faceSize = 256;
    /// <summary>The frame is the same as that of the shirt below the head, which is 32 units wide. `scale` is in units per metre,
    /// `top` is the height of the upper edge in metres.</summary>
    const float frame = 32, scale = 76, top = 1.825f;
    const float front = -0.17f, back = 0.1f;
    static readonly Vector3 light = Vector3.Normalize(new(-0.45f, 0.55f, -0.75f));

    public static void Write(string folder, Head head, FaceTexture faceTexture)
    {
        using SKBitmap face = faceTexture.Draw(faceSize), skin = new(size, size, SKColorType.Rgba8888, SKAlphaType.Unpremul),
            hair = new(size, size, SKColorType.Rgba8888, SKAlphaType.Unpremul);
        for (int y = 0; y < size; y++)
            for (int x = 0; x < size; x++)
            {
                // Brightness and coverage, first of the skin, then of the hair.
                Vector4 sum = default;
                for (int i = 0; i < samplesPerAxis * samplesPerAxis; i++)
                    sum += Render(head, face, (x + (i % samplesPerAxis + 0.5f) / samplesPerAxis) / size,
                        (y + (i / samplesPerAxis + 0.5f) / samplesPerAxis) / size);
                skin.SetPixel(x, y, Grey(sum.X, sum.Y));
                hair.SetPixel(x, y, Grey(sum.Z, sum.W));
            }
        Images.Save(Path.Combine(folder, head.Name), skin);
        Images.Save(Path.Combine(folder, head.Name + "_hair"), hair);
    }

    static SKColor Grey(float light, float coverage)
    {
        byte grey = (byte)(255 * Math.Clamp(coverage > 0 ? light / coverage : 0, 0, 1));
        return new(grey, grey, grey, (byte)(255 * coverage / (samplesPerAxis * samplesPerAxis)));
    }

    /// <summary>Finds the surface at a point of the image by ray marching. Returns brightness and coverage, first of the skin,
    /// then of the hair.</summary>
    static Vector4 Render(Head head, SKBitmap face, float across, float down)
    {
        (Solid skin, Solid hair) = head.Solids;
        float All(Vector3 p) => MathF.Min(skin(p), hair(p));
        Vector3 at = new((across - 0.5f) * frame / scale, top - down * frame / scale, front);
        for (int steps = 0; at.Z < back; steps++)
        {
            float distance = All(at);
            if (distance < 0.0006f || steps > 60) break;
            at.Z += MathF.Max(distance * 0.8f, 0.0005f);
        }
        if (at.Z >= back || at.Y < 1.54f) return default;
        float brightness = 0.62f + 0.45f * Math.Max(0, Vector3.Dot(Solids.Normal(All, at, 0.001f), light));
        if (hair(at) < skin(at)) return new(brightness, 1, brightness, 1);
        Vector2 uv = head.FaceUv(at);
        SKColor texel = face.GetPixel((int)(uv.X * faceSize), Math.Clamp((int)(uv.Y * faceSize), 0, faceSize - 1));
        float roots = texel.Green / 255f;
        return new(brightness * texel.Red / 255f, 1, brightness * roots, roots);
    }
}
