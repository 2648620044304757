namespace Game;

/// Simple shapes on panels, for scripts: points count in pixels from the picture's own corner.
public static class Drawing
{
    const float side = 0.8660254f;

    static readonly Vector2[] corners = [new(0, -1), new(side, -0.5f), new(side, 0.5f), new(0, 1), new(-side, 0.5f), new(-side, -0.5f)];

    /// Six values as a web, in the pictures "n1" to "n6" of a widget.
    public static void RadarChart(Widget parent, float size, float[] values, Color middle, Color edge)
    {
        for (int i = 0; i < 6; i++)
            Triangle(parent, default, corners[i] * size * values[i], corners[(i + 1) % 6] * size * values[(i + 1) % 6], middle, edge, edge, i + 1);
    }

    public static void Triangle(Widget parent, Vector2 a, Vector2 b, Vector2 c, Color colorA, Color colorB, Color colorC, int index) =>
        parent.Node.Need<Image>("n" + index).Shape = [(a, colorA), (b, colorB), (c, colorC)];

    /// `distances` shorten or lengthen the way to each corner.
    public static void RegularPolygon(Image shape, int sides, float radius, float lineSize, Color line, Color fill, float rotation = 0, float[]? distances = null)
    {
        shape.Shape = [.. Enumerable.Range(0, sides).Select(i =>
        {
            float angle = rotation * MathF.PI / 180 + i * MathF.Tau / sides, far = radius * (distances is { } all && i < all.Length ? all[i] : 1);
            return (new Vector2(MathF.Sin(angle), -MathF.Cos(angle)) * far, fill);
        })];
        (shape.Rim, shape.RimColor) = (lineSize, line);
    }

    /// With round ends.
    public static void Line(Image graph, Vector2 from, Vector2 to, float width)
    {
        const int steps = 6;
        float way = MathF.Atan2(to.Y - from.Y, to.X - from.X);
        graph.Shape = [.. Enumerable.Range(0, 2 * steps + 2).Select(i =>
        {
            float angle = way + MathF.PI / 2 + (i > steps ? i - 1 : i) * MathF.PI / steps;
            return ((i > steps ? to : from) + new Vector2(MathF.Cos(angle), MathF.Sin(angle)) * (width / 2), Color.One);
        })];
    }
}
