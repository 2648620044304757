using System.Numerics;

namespace Content;

/// <summary>A part of a texture, and the area in metres that it shows. `Left`, `Top`, `Right` and `Bottom` are its edges in the
/// texture, from 0 to 1; `X0` and `Y0` belong to the top left corner, `X1` and `Y1` to the bottom right one.</summary>
readonly record struct TextureRegion(float Left, float Top, float Right, float Bottom, float X0, float Y0, float X1, float Y1)
{
    /// <summary>Converts a position in metres to texture coordinates. Positions outside of the area get those of its
    /// edge.</summary>
    public Vector2 Uv(float x, float y) => new(
        Math.Clamp(Left + (Right - Left) * (x - X0) / (X1 - X0), Left + 0.002f, Right - 0.002f),
        Math.Clamp(Top + (Bottom - Top) * (y - Y0) / (Y1 - Y0), Top + 0.002f, Bottom - 0.002f));
}
