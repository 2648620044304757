namespace Content;

/// <summary>The features of an individual face. `Apart`, `Open`, `Mouth`, `Lips` and `Brows` are relative to an average face: the
/// distance between the eyes and how far they are open, the width of the mouth, the fullness of lips and brows. `Slant` is how
/// steeply eyes and brows rise outward. `Chin` and `Forehead` are their additional heights in metres.</summary>
readonly record struct FaceTraits(float Apart, float Open, float Slant, float Mouth, float Lips, float Brows, float Chin,
    float Forehead)
{
    const int first = 7;
    /// <summary>Index of the first word after the features in a line of scene/heads.txt.</summary>
    public const int NextIndex = first + 8;

    /// <summary>Reads the features from a line of scene/heads.txt. Lines without them are for heads that are only seen from afar,
    /// which get average features.</summary>
    public static FaceTraits Of(string[] line)
    {
        if (line.Length <= first) return new(1, 1, 0, 1, 1, 1, 0, 0);
        float N(int i) => Number.ParseFloat(line[first + i]);
        return new(N(0), N(1), N(2), N(3), N(4), N(5), N(6) / 1000, N(7) / 1000);
    }

    /// <summary>How much further down a larger nose reaches, in metres.</summary>
    public static float ExtraNoseLength(float nose) => 0.012f * (nose - 1);
}
