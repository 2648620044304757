namespace Engine;

/// <summary>Darkens what is behind it with two gradients, from left to right and from top to bottom. Each is a list of positions
/// and strengths in percent, in turn. Both are drawn as a single layer: on a software renderer each one costs
/// milliseconds.</summary>
public sealed class Shade : Widget
{
    /// <summary>Steps into which each slope of a gradient is divided. With these, a single layer looks nearly like two gradients
    /// drawn over each other.</summary>
    const int steps = 4;

    float[] across = [], down = [];
    (float At, float Strength)[] columns = [], rows = [];

    public float[] Across { get => across; set => columns = ToSteps(across = value); }
    public float[] Down { get => down; set => rows = ToSteps(down = value); }

    internal override void Draw(in DrawState state)
    {
        ReadOnlySpan<(float At, float Strength)> columns = this.columns.Length > 1 ? this.columns : [(0, 0), (1, 0)],
            rows = this.rows.Length > 1 ? this.rows : [(0, 0), (1, 0)];
        for (int i = 0; i + 1 < rows.Length; i++)
        {
            var (top, above) = rows[i];
            var (bottom, below) = rows[i + 1];
            bool flat = above == below;
            for (int k = 0; k + 1 < columns.Length; k++)
            {
                int first = k;
                // Where nothing changes from top to bottom, straight slopes are drawn in one piece.
                while (flat && k + 2 < columns.Length && IsStraight(columns[first], columns[k + 1], columns[k + 2])) k++;
                var (left, before) = columns[first];
                var (right, after) = columns[k + 1];
                QuadCorner topLeft = new(ToPosition(left * Size.X, top * Size.Y), default, GetShade(state, before, above)),
                    topRight = new(ToPosition(right * Size.X, top * Size.Y), default, GetShade(state, after, above)),
                    bottomRight = new(ToPosition(right * Size.X, bottom * Size.Y), default, GetShade(state, after, below)),
                    bottomLeft = new(ToPosition(left * Size.X, bottom * Size.Y), default, GetShade(state, before, below));
                // Transparent parts are skipped.
                if ((topLeft.Color | topRight.Color | bottomRight.Color | bottomLeft.Color) >> 24 == 0) continue;
                QuadBatch.Draw(null, topLeft, topRight, bottomRight, bottomLeft);
            }
        }
    }

    /// <summary>Whether the middle point is on the line between the other two.</summary>
    static bool IsStraight((float At, float Strength) from, (float At, float Strength) middle, (float At, float Strength) to) =>
        MathF.Abs((middle.Strength - from.Strength) * (to.At - from.At)
            - (to.Strength - from.Strength) * (middle.At - from.At)) < 0.0001f;

    uint GetShade(in DrawState state, float across, float down) =>
        Colors.Pack(Color with { W = Color.W * state.Alpha * (1 - (1 - across) * (1 - down)) });

    /// <summary>Divides slopes into steps. Beyond its first and last position, a gradient has no effect.</summary>
    static (float, float)[] ToSteps(float[] percents)
    {
        List<(float At, float Strength)> all = [];
        if (percents.Length >= 4 && percents[0] > 0) all.AddRange([(0, 0), (percents[0] / 100, 0)]);
        for (int i = 0; i + 1 < percents.Length; i += 2)
        {
            (float At, float Strength) next = (percents[i] / 100, percents[i + 1] / 100);
            if (i > 0 && all[^1] is var last && last.Strength != next.Strength)
                for (int step = 1; step < steps; step++)
                    all.Add((last.At + (next.At - last.At) * step / steps,
                        last.Strength + (next.Strength - last.Strength) * step / steps));
            all.Add(next);
        }
        if (all.Count > 0 && all[^1].At < 1) all.AddRange([(all[^1].At, 0), (1, 0)]);
        return [.. all];
    }
}
