namespace Game;

/// Lines over the panels. Each stays for one tick: who wants it to last draws it in every update.
public sealed class GuiLineDrawer : Component
{
    readonly List<Image> strokes = [];
    int used;

    /// Before all who draw.
    public override int Order => -1000;

    protected override void OnCreate() => Node.Add<Widget>().Touchable = false;

    protected override void OnUpdate()
    {
        foreach (Image stroke in strokes) stroke.Visible = false;
        used = 0;
    }

    /// Level or upright, one pixel thick.
    public void DrawAxisLine(Vector2 a, Vector2 b, Color color)
    {
        if (a.Y == b.Y) Stroke(a, b with { Y = a.Y }, default, new(0, 1), color, color);
        else Stroke(a, b with { X = a.X }, default, new(1, 0), color, color);
    }

    void Stroke(Vector2 a, Vector2 b, Vector2 from, Vector2 to, Color inner, Color outer)
    {
        if (used == strokes.Count) strokes.Add(new Node("stroke", Node).Add<Image>(image => image.Touchable = false));
        Image stroke = strokes[used++];
        stroke.Visible = true;
        stroke.Shape = [(a + from, inner), (b + from, inner), (b + to, outer), (a + to, outer)];
    }
}
