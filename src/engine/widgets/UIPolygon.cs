namespace Engine;

/// <summary>An invisible widget that is only hit inside a polygon.</summary>
public sealed class UIPolygon : Widget
{
    /// <summary>Vertices of the polygon in order, in pixels from the top left corner of the widget.</summary>
    public Vector2[] polygon { get; set; } = [];

    public UIPolygon() => Hit = IsInside;

    /// <summary>Whether a point is inside the polygon: then a line from it to the right crosses an odd number of edges.</summary>
    bool IsInside(Vector2 point)
    {
        bool inside = false;
        for (int i = 0, last = polygon.Length - 1; i < polygon.Length; last = i++)
        {
            Vector2 start = polygon[i], end = polygon[last];
            if (start.Y > point.Y == end.Y > point.Y) continue;
            float crossing = (end.X - start.X) * (point.Y - start.Y) / (end.Y - start.Y) + start.X;
            if (point.X < crossing) inside = !inside;
        }
        return inside;
    }
}
