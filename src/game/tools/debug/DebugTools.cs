/*
 * Keeps one reusable mark for each pair of kind and colour, so drawing again in the same colour
 * moves the earlier mark instead of adding another. The public methods only choose a colour and
 * convert coordinates, then pass on to PlaceDot, PlaceLine or PlaceCircle, which get their node
 * from GetMark. The marks are children of this component's node, which is created in the current
 * scene on first use. Lines and circles are lifted slightly above the grass, but dots are placed
 * exactly where the caller says.
 */
namespace Game;

/// <summary>Draws dots, lines and circles on the pitch for debugging, for example `DebugTools.Instance.SetRedPosition(..)`. Takes
/// positions in scene or match coordinates.</summary>
public sealed class DebugTools : Component
{
    /// <summary>
    /// Number of straight pieces that make up a circle, 3.6 degrees each.
    /// </summary>
    const int circleCorners = 100;
    const float lineWidth = 0.1f, heightAboveGrass = 0.03f;
    static readonly Color red = new(1, 0, 0, 1), blue = new(0, 0, 1, 1), green = new(0, 1, 0, 1), white = Color.One,
        cyan = new(0, 1, 1, 1), yellow = new(1, 0.92156863f, 0.015686275f, 1);

    static DebugTools? instance;
    /// <summary>
    /// Checks on each access that the stored instance still lives, and otherwise makes a new one
    /// with no marks. Callers should therefore read this property each time rather than keep its
    /// result.
    /// </summary>
    public static DebugTools Instance => instance = instance.Alive() ?? new Node("DebugTools", App.Scene).Add<DebugTools>();

    /// <summary>
    /// The kind is part of the key, so a dot, a line and a circle of the same colour can be shown
    /// together.
    /// </summary>
    readonly Dictionary<(string, Color), Node> marks = [];

    public void SetRedPosition(Vector3 position, float scale) => PlaceDot(red, position, scale);
    public void SetBluePosition(Vector3 position, float scale) => PlaceDot(blue, position, scale);
    public void SetGreenPosition(Vector3 position, float scale) => PlaceDot(green, position, scale);
    public void SetYellowPosition(Vector3 position, float scale) => PlaceDot(yellow, position, scale);
    public void SetCyanPosition(Vector3 position, float scale) => PlaceDot(cyan, position, scale);
    public void SetWhitePosition(Vector3 position, float scale) => PlaceDot(white, position, scale);

    /// <summary>
    /// The overloads for match coordinates convert first, so that all dots are placed in scene
    /// coordinates.
    /// </summary>
    public void SetRedPosition(SVector3 position, float scale) => PlaceDot(red, position.RevertToVec3(), scale);
    public void SetBluePosition(SVector3 position, float scale) => PlaceDot(blue, position.RevertToVec3(), scale);
    public void SetGreenPosition(SVector3 position, float scale) => PlaceDot(green, position.RevertToVec3(), scale);
    public void SetYellowPosition(SVector3 position, float scale) => PlaceDot(yellow, position.RevertToVec3(), scale);
    public void SetCyanPosition(SVector3 position, float scale) => PlaceDot(cyan, position.RevertToVec3(), scale);
    public void SetWhitePosition(SVector3 position, float scale) => PlaceDot(white, position.RevertToVec3(), scale);
    public void SetWhitePosition(FixVector3 position, float scale) => PlaceDot(white, position.ToSceneVector(), scale);

    /// <summary>
    /// Changes only the size and leaves the dot where it is. If there is no blue dot yet, this
    /// creates one.
    /// </summary>
    public void SetBlueScale(float scale) => GetMark("dot", blue).Scale = new(scale);

    public void DrawRedLine(FixVector3 from, FixVector3 to) => PlaceLine(red, from, to);
    public void DrawBlueLine(FixVector3 from, FixVector3 to) => PlaceLine(blue, from, to);
    public void DrawWhiteLine(FixVector3 from, FixVector3 to) => PlaceLine(white, from, to);
    public void DrawCyanLine(FixVector3 from, FixVector3 to) => PlaceLine(cyan, from, to);
    public void DrawYellowLine(FixVector3 from, FixVector3 to) => PlaceLine(yellow, from, to);

    public void DrawRedCircle(FixVector3 centre, long radius) => PlaceCircle(red, centre, radius);
    public void DrawBlueCircle(FixVector3 centre, long radius) => PlaceCircle(blue, centre, radius);
    /// <summary>
    /// Hides the circle but keeps its node for the next drawing. Clearing before anything was drawn
    /// is allowed, as GetMark then creates the circle, which is hidden at once.
    /// </summary>
    public void ClearRedCircle() => GetMark("circle", red).Active = false;
    public void ClearBlueCircle() => GetMark("circle", blue).Active = false;

    /// <summary>
    /// Shows the red circle alone by hiding the blue one. Lines, dots and circles of other colours
    /// stay.
    /// </summary>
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
    Node GetMark(string kind, Color color)
    {
        if (marks.TryGetValue((kind, color), out Node? mark)) return mark;
        marks[(kind, color)] = mark = new(kind, Node);
        // Any kind but "dot" gets a Band, which PlaceLine and PlaceCircle require. A new kind that
        // is not made of points needs a branch of its own.
        if (kind != "dot") mark.Add<Band>(band => (band.Color, band.Width) = (color, lineWidth));
        else
            mark.Add<Model>(model => (model.Mesh, model.Material) =
                (Assets.Load<Mesh>("Scene/ball"), new() { Shader = "Plain", Color = color }));
        return mark;
    }

    void PlaceDot(Color color, Vector3 position, float scale)
    {
        Node dot = GetMark("dot", color);
        (dot.Position, dot.Scale) = (position, new(scale));
    }

    void PlaceLine(Color color, FixVector3 from, FixVector3 to) =>
        GetMark("line", color).Require<Band>().Points = [ToPositionAboveGrass(from), ToPositionAboveGrass(to)];

    void PlaceCircle(Color color, FixVector3 centre, long radius)
    {
        Node circle = GetMark("circle", color);
        // The circle may have been hidden by one of the Clear methods, and new points alone would
        // not show it again.
        circle.Active = true;
        Vector3 middle = ToPositionAboveGrass(centre);
        // One point more than there are pieces: the last lies at a full turn, on the first, and
        // closes the ring.
        Vector3[] points = new Vector3[circleCorners + 1];
        for (int i = 0; i <= circleCorners; i++)
        {
            var (sin, cos) = MathF.SinCos(i * MathF.Tau / circleCorners);
            // The radius comes in match units, 10000 to one scene unit, so 50000 gives 5. The ring
            // lies flat: point 0 is on the x axis, and point 25, a quarter turn on, is on the z
            // axis.
            points[i] = middle + new Vector3(cos, 0, sin) * (radius / 10000f);
        }
        circle.Require<Band>().Points = points;
    }

    /// <summary>Converts a position to the scene, slightly above the grass, to avoid flickering (z-fighting).</summary>
    static Vector3 ToPositionAboveGrass(FixVector3 point) => point.ToSceneVector() + new Vector3(0, heightAboveGrass, 0);

    protected override void OnDestroy()
    {
        // A newer instance may already have taken this place, and the end of an old one must not
        // clear it.
        if (instance == this) instance = null;
    }
}
