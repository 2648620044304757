using System.Globalization;

namespace Content;

/// <summary>What makes a face somebody's own, in parts of the usual: how far apart and how open his eyes are, how wide his mouth,
/// how full lips and brows. Slant: how much eyes and brows rise outward, in parts of the way. Chin and Forehead: metres that they
/// are longer.</summary>
readonly record struct Traits(float Apart, float Open, float Slant, float Mouth, float Lips, float Brows, float Chin,
    float Forehead)
{
    const int first = 7;
    /// <summary>The word after them in a line of scene/heads.txt.</summary>
    public const int End = first + 8;

    /// <summary>Who is only seen from afar has none.</summary>
    public static Traits Of(string[] line)
    {
        if (line.Length <= first) return new(1, 1, 0, 1, 1, 1, 0, 0);
        float N(int i) => float.Parse(line[first + i], CultureInfo.InvariantCulture);
        return new(N(0), N(1), N(2), N(3), N(4), N(5), N(6) / 1000, N(7) / 1000);
    }

    /// <summary>A strong nose reaches further down, in metres.</summary>
    public static float Longer(float nose) => 0.012f * (nose - 1);
}
