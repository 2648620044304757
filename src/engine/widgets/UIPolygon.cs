namespace Engine;

/// <summary>An invisible widget that is only hit inside a polygon.</summary>
public sealed class UIPolygon : Widget
{
    /// <summary>Vertices in order around it, in pixels from the top left corner.</summary>
    public Vector2[] polygon { get; set; } = [];

    public UIPolygon() => Hit = IsInside;

    bool IsInside(Vector2 point)
    {
        bool inside = false;
        for (int i = 0, last = polygon.Length - 1; i < polygon.Length; last = i++)
        {
            Vector2 a = polygon[i], b = polygon[last];
            if (a.Y > point.Y != b.Y > point.Y && point.X < (b.X - a.X) * (point.Y - a.Y) / (b.Y - a.Y) + a.X) inside = !inside;
        }
        return inside;
    }
}
