namespace Game;

/// <summary>`./play rectangle`: is a point inside the strip of pitch between two men? Two ways to find out, side by side; they
/// differ on the edge. The white ball and both ends can be dragged.</summary>
public sealed class PointInMatrixTestA : Component
{
    const float reach = 1;
    static readonly SFix halfWidth = SFix.kDotFive;
    static readonly Color chalk = new(1, 0.92f, 0.02f, 1);

    readonly FixVector3[] matrix = new FixVector3[4];
    readonly Line[] sides = new Line[4];
    readonly Node[] markers = new Node[3];
    Camera camera = null!;
    Text verdicts = null!;
    Node? held;

    Node Org => markers[0];
    Node PlayerA => markers[1];
    Node PlayerB => markers[2];

    public bool inMatrix { get; private set; }
    public bool inMatrixFvec { get; private set; }

    public static int Run(string[] arguments)
    {
        if (!PlayCommand.OpenWindow((1280, 720))) return 1;
        PointInMatrixTestA test = new Node("rectangle").Add<PointInMatrixTestA>();
        if (arguments is ["--picture", var file]) test.After(0.5f, () => App.SavePicture(file, _ => App.Quit()));
        App.Run();
        return 0;
    }

    protected override void OnCreate()
    {
        new Node("sun") { Angles = new(47, 38, 0) }.Add<Light>();
        Model ground = Thing("pitch", "Scene/pitch", new() { Shader = "Pitch", Texture = Assets.Load<Texture>("Scene/grass") })
            .Need<Model>();
        Color[] colours = [Color.One, new(0.9f, 0.15f, 0.15f, 1), new(0.2f, 0.4f, 1, 1)];
        for (int i = 0; i < markers.Length; i++)
        {
            markers[i] = Thing(i == 0 ? "Org" : i == 1 ? "PlayerA" : "PlayerB", "Scene/ball",
                new() { Shader = "Plain", Color = colours[i] });
            markers[i].Scale = new(2);
        }
        (Org.Position, PlayerA.Position, PlayerB.Position) = (new(0.5f, 0, 0.2f), new(-3, 0, -1), new(3, 0, 1));
        for (int i = 0; i < sides.Length; i++)
            sides[i] = new Node("side", Node)
                .Add<Line>(side =>
                    (side.Material, side.Width, side.Flat) =
                        (new() { Shader = "Plain", Color = chalk, TwoSided = true }, 0.05f, true));
        camera = new Node("camera") { Position = new(0, 20, -20), Angles = new(45, 0, 0) }.Add<Camera>(x => x.Height = 10);
        camera.Node.Add<FollowPlayer>(x => (x.target, x.bgBounds) = (Org, ground));
        Node canvas = new("canvas");
        canvas.Add<Canvas>();
        verdicts =
            new Node("verdicts", canvas).Add<Text>(x => (x.At, x.Size, x.Align) = (new(10, 120), new(960, 100), Align.Left));
    }

    static Node Thing(string name, string mesh, Material material)
    {
        Node node = new(name);
        node.Add<Model>(model => (model.Mesh, model.Material) = (Assets.Load<Mesh>(mesh), material));
        return node;
    }

    protected override void OnUpdate()
    {
        Drag();
        FixVector3 point1 = FixVector3.FromSceneVector(PlayerA.WorldPosition),
            point2 = FixVector3.FromSceneVector(PlayerB.WorldPosition);
        Around(point1, point2, matrix);
        for (int i = 0; i < 4; i++)
            sides[i].Points = [matrix[i].ToSceneVector() + new Vector3(0, 0.03f, 0),
                matrix[(i + 1) % 4].ToSceneVector() + new Vector3(0, 0.03f, 0)];
        FixVector3 point = FixVector3.FromSceneVector(Org.WorldPosition);
        (inMatrix, inMatrixFvec) = (IsPointInMatrix(point, matrix), IsPointInMatrixFvec(point, matrix));
        verdicts.Value = $"{inMatrix}\n{inMatrixFvec}";
    }

    void Drag()
    {
        if (Input.Pointers is not [{ Held: true } pointer, ..])
        {
            held = null;
            return;
        }
        // Where it points at the grass.
        Vector3 near = camera.ToWorld(new(pointer.Screen, 1)), far = camera.ToWorld(new(pointer.Screen, 2));
        Vector3 at = near + (far - near) * (near.Y / (near.Y - far.Y));
        held ??= markers.MinBy(marker => Vector3.Distance(marker.Position, at)) is { } nearest
            && Vector3.Distance(nearest.Position, at) < reach ? nearest : null;
        if (held != null) held.Position = at;
    }

    /// <summary>The corners, around: half a metre to both sides of the way from one point to the other.</summary>
    internal static void Around(FixVector3 from, FixVector3 to, FixVector3[] corners)
    {
        SFix side = (to - from).HeadingAngle() + SFix.kDotFive * SFix.kPi;
        SFix x = halfWidth * SFix.Cos(side), y = halfWidth * SFix.Sin(side);
        corners[0] = Corner(from, -1);
        corners[1] = Corner(from, 1);
        corners[2] = Corner(to, 1);
        corners[3] = Corner(to, -1);

        FixVector3 Corner(FixVector3 end, int way) => new(Moved(end.x, x.rawValue * way), Moved(end.y, y.rawValue * way), 0);
        static long Moved(long at, long raw) => (at * 65536 + raw * 10000) / 65536;
    }

    /// <summary>On an edge counts as inside.</summary>
    public static bool IsPointInMatrix(FixVector3 point, FixVector3[] corners) =>
        // The areas of a long strip are too large to be multiplied.
        GetCross(corners[0], corners[1], point) * GetCross(corners[2], corners[3], point) >= 0
        && GetCross(corners[1], corners[2], point) * GetCross(corners[3], corners[0], point) >= 0;

    /// <summary>On which side of the line a, b a point lies: 1 left, -1 right.</summary>
    static int GetCross(FixVector3 a, FixVector3 b, FixVector3 point) =>
        Math.Sign((b.x - a.x) * (point.y - a.y) / 10000 - (b.y - a.y) * (point.x - a.x) / 10000);

    /// <summary>On an edge counts as outside.</summary>
    public static bool IsPointInMatrixFvec(FixVector3 point, FixVector3[] corners)
    {
        return Side(0, 1) * Side(2, 3) > 0 && Side(1, 2) * Side(3, 0) > 0;

        int Side(int a, int b) => Math.Sign(FixVector3.Cross(point - corners[a], corners[b] - corners[a]).z);
    }
}
