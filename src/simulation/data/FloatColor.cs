namespace Simulation;

/// <summary>A colour for views; the match itself never reads one.</summary>
public readonly record struct FloatColor(float r, float g, float b, float a = 1)
{
    /// <summary>From three numbers between 0 and 255, as tables and skill files hold them. Red for anything else.</summary>
    public static FloatColor ColorFromList(IReadOnlyList<int> rgb) =>
        rgb.Count == 3 ? new(rgb[0] / 255f, rgb[1] / 255f, rgb[2] / 255f) : new(1, 0, 0);
}
