using System.Numerics;

namespace Content;

/// <summary>The part of a kit's texture that shows one piece of clothing, and the metres of cloth that it covers.</summary>
readonly record struct KitPatch(float Left, float Top, float Right, float Bottom, float X0, float Y0, float X1, float Y1)
{
    public Vector2 Uv(float x, float y) => new(
        Math.Clamp(Left + (Right - Left) * (x - X0) / (X1 - X0), Left + 0.002f, Right - 0.002f),
        Math.Clamp(Top + (Bottom - Top) * (y - Y0) / (Y1 - Y0), Top + 0.002f, Bottom - 0.002f));
}

static class KitMap
{
    public const int Front = 0, Back = 1, Sleeve = 2, Shorts = 3, Sock = 4, Boot = 5, Glove = 6, Inside = 7;

    public static readonly KitPatch[] Patches =
    [
        // Heights are above the ground. Front and back are seen from outside.
        new(0, 0, 0.5f, 0.5f, -0.25f, 1.57f, 0.25f, 0.82f),
        new(0.5f, 0, 1, 0.5f, -0.25f, 1.57f, 0.25f, 0.82f),
        // Distances from the shoulder down. The outer side is on the right.
        new(0, 0.5f, 0.25f, 0.8f, -0.11f, 0.02f, 0.11f, 0.58f),
        // From the middle of the body outwards.
        new(0.25f, 0.5f, 0.5f, 0.8f, 0, 1.06f, 0.27f, 0.52f),
        new(0.5f, 0.5f, 0.65f, 0.9f, -0.08f, 0, 0.08f, -0.42f),
        new(0.65f, 0.5f, 0.95f, 0.66f, 0.08f, 0.03f, -0.22f, -0.09f),
        new(0, 0.82f, 0.2f, 1, -0.08f, -0.2f, 0.08f, -0.5f),
        new(0.7f, 0.7f, 0.8f, 0.8f, 0, 0, 1, 1),
    ];
}
