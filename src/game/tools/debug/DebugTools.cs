namespace Game;

/// <summary>Draws dots, lines and circles on the pitch for debugging, for example `DebugTools.Instance.SetRedPosition(..)`. Takes
/// positions in scene or match coordinates.</summary>
public sealed class DebugTools : Component
{
    const int corners = 100;
    const float lineWidth = 0.1f, lift = 0.03f;
    static readonly Color red = new(1, 0, 0, 1), blue = new(0, 0, 1, 1), green = new(0, 1, 0, 1), white = Color.One,
        cyan = new(0, 1, 1, 1), yellow = new(1, 0.92156863f, 0.015686275f, 1);

    static DebugTools? instance;
    public static DebugTools Instance => instance = instance.Alive() ?? new Node("DebugTools", App.Scene).Add<DebugTools>();

    readonly Dictionary<(string, Color), Node> marks = [];

    public void SetRedPosition(Vector3 position, float scale) => Dot(red, position, scale);
    public void SetBluePosition(Vector3 position, float scale) => Dot(blue, position, scale);
    public void SetGreenPosition(Vector3 position, float scale) => Dot(green, position, scale);
    public void SetYellowPosition(Vector3 position, float scale) => Dot(yellow, position, scale);
    public void SetCyanPosition(Vector3 position, float scale) => Dot(cyan, position, scale);
    public void SetWhitePosition(Vector3 position, float scale) => Dot(white, position, scale);

    public void SetRedPosition(SVector3 position, float scale) => Dot(red, position.RevertToVec3(), scale);
    public void SetBluePosition(SVector3 position, float scale) => Dot(blue, position.RevertToVec3(), scale);
    public void SetGreenPosition(SVector3 position, float scale) => Dot(green, position.RevertToVec3(), scale);
    public void SetYellowPosition(SVector3 position, float scale) => Dot(yellow, position.RevertToVec3(), scale);
    public void SetCyanPosition(SVector3 position, float scale) => Dot(cyan, position.RevertToVec3(), scale);
    public void SetWhitePosition(SVector3 position, float scale) => Dot(white, position.RevertToVec3(), scale);
    public void SetWhitePosition(FixVector3 position, float scale) => Dot(white, position.ToSceneVector(), scale);

    public void SetBlueScale(float scale) => Mark("dot", blue).Scale = new(scale);

    public void DrawRedLine(FixVector3 from, FixVector3 to) => Line(red, from, to);
    public void DrawBlueLine(FixVector3 from, FixVector3 to) => Line(blue, from, to);
    public void DrawWhiteLine(FixVector3 from, FixVector3 to) => Line(white, from, to);
    public void DrawCyanLine(FixVector3 from, FixVector3 to) => Line(cyan, from, to);
    public void DrawYellowLine(FixVector3 from, FixVector3 to) => Line(yellow, from, to);

    public void DrawRedCircle(FixVector3 centre, long radius) => Circle(red, centre, radius);
    public void DrawBlueCircle(FixVector3 centre, long radius) => Circle(blue, centre, radius);
    public void ClearRedCircle() => Mark("circle", red).Active = false;
    public void ClearBlueCircle() => Mark("circle", blue).Active = false;

    public void ExclusiveDrawRedCircle(FixVector3 centre, long radius)
    {
        ClearBlueCircle();
        DrawRedCircle(centre, radius);
    }

    public void ExclusiveDrawBlueCircle(FixVector3 centre, long radius)
    {
        ClearRedCircle();
        DrawBlueCircle(centre, radius);
    }

    /// <summary>Returns the dot, line or circle of this colour, which is created when it is first used.</summary>
    Node Mark(string kind, Color color)
    {
        if (marks.TryGetValue((kind, color), out Node? mark)) return mark;
        marks[(kind, color)] = mark = new(kind, Node);
        if (kind != "dot") mark.Add<Band>(band => (band.Color, band.Width) = (color, lineWidth));
        else
            mark.Add<Model>(model => (model.Mesh, model.Material) =
                (Assets.Load<Mesh>("Scene/ball"), new() { Shader = "Plain", Color = color }));
        return mark;
    }

    void Dot(Color color, Vector3 position, float scale)
    {
        Node dot = Mark("dot", color);
        (dot.Position, dot.Scale) = (position, new(scale));
    }

    void Line(Color color, FixVector3 from, FixVector3 to) =>
        Mark("line", color).Require<Band>().Points = [Above(from), Above(to)];

    void Circle(Color color, FixVector3 centre, long radius)
    {
        Node circle = Mark("circle", color);
        circle.Active = true;
        Vector3 middle = Above(centre);
        Vector3[] points = new Vector3[corners + 1];
        for (int i = 0; i <= corners; i++)
        {
            var (sin, cos) = MathF.SinCos(i * MathF.Tau / corners);
            points[i] = middle + new Vector3(cos, 0, sin) * (radius / 10000f);
        }
        circle.Require<Band>().Points = points;
    }

    /// <summary>Converts a position to the scene, slightly above the grass, to avoid flickering (z-fighting).</summary>
    static Vector3 Above(FixVector3 point) => point.ToSceneVector() + new Vector3(0, lift, 0);

    protected override void OnDestroy()
    {
        if (instance == this) instance = null;
    }
}
