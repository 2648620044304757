namespace Simulation;

/// <summary>A colour for views. The match itself never reads one.</summary>
public readonly record struct FloatColor(float r, float g, float b, float a = 1)
{
    /// <summary>Converts RGB values from 0 to 255, as in tables and skill files. Returns red unless there are exactly
    /// three.</summary>
    public static FloatColor ColorFromList(IReadOnlyList<int> rgb) =>
        rgb.Count == 3 ? new(rgb[0] / 255f, rgb[1] / 255f, rgb[2] / 255f) : new(1, 0, 0);
}
