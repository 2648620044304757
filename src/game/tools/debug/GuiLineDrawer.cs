namespace Game;

/// <summary>Draws lines over the panels. Each lasts for one tick, so permanent lines are drawn in every update.</summary>
public sealed class GuiLineDrawer : Component
{
    const float minLength = 0.01f;

    readonly List<Image> strokes = [];
    int strokeCount;

    /// <summary>Updates before all components that draw lines.</summary>
    public override int Order => -1000;

    protected override void OnCreate() => Node.Add<Widget>().Touchable = false;

    protected override void OnUpdate()
    {
        foreach (Image stroke in strokes) stroke.Visible = false;
        strokeCount = 0;
    }

    /// <summary>Draws a line. With anti-aliasing, it fades out over its own width on both sides.</summary>
    public void DrawLine(Vector2 a, Vector2 b, Color color, float width, bool antiAlias)
    {
        if (Vector2.Distance(a, b) <= minLength) return;
        Vector2 along = Vector2.Normalize(b - a), side = new Vector2(-along.Y, along.X) * (width / 2);
        Color none = color with { W = 0 };
        Stroke(a, b, -side, side, color, color);
        if (!antiAlias) return;
        Stroke(a, b, side, side * 3, color, none);
        Stroke(a, b, -side, side * -3, color, none);
    }

    public void DrawCubicCurve(Vector2 start, Vector2 startControl, Vector2 end, Vector2 endControl, Color color, float width,
        bool antiAlias, int segments)
    {
        Vector2 previous = start;
        for (int i = 1; i <= segments; i++)
        {
            Vector2 next = EvaluateCubic(start, startControl, end, endControl, (float)i / segments);
            DrawLine(previous, next, color, width, antiAlias);
            previous = next;
        }
    }

    /// <summary>Draws a horizontal or vertical line, one pixel thick.</summary>
    public void DrawAxisLine(Vector2 a, Vector2 b, Color color)
    {
        if (a.Y == b.Y) Stroke(a, b with { Y = a.Y }, default, new(0, 1), color, color);
        else Stroke(a, b with { X = a.X }, default, new(1, 0), color, color);
    }

    internal static Vector2 EvaluateCubic(Vector2 start, Vector2 startControl, Vector2 end, Vector2 endControl, float t)
    {
        float r = 1 - t;
        return r * r * r * start + 3 * r * r * t * startControl + 3 * r * t * t * endControl + t * t * t * end;
    }

    void Stroke(Vector2 a, Vector2 b, Vector2 from, Vector2 to, Color inner, Color outer)
    {
        if (strokeCount == strokes.Count) strokes.Add(new Node("stroke", Node).Add<Image>(image => image.Touchable = false));
        Image stroke = strokes[strokeCount++];
        stroke.Visible = true;
        stroke.Shape = [(a + from, inner), (b + from, inner), (b + to, outer), (a + to, outer)];
    }
}
