using Simulation;

namespace Game;

/// <summary>`./play rectangle`: tests whether a point is inside the strip of pitch between two players (the "matrix"), with two
/// algorithms that differ on the edge. The white ball and both ends can be dragged. `--at SECONDS` takes the positions from a
/// match: the ball carrier, his nearest teammate ahead of him, and the opponent nearest to the line between them.</summary>
public sealed class PointInMatrixTestA : Component
{
    const float grabDistance = 1;
    /// <summary>How far ahead of the ball carrier a teammate has to be: 5 m, as nobody passes to a player beside him.</summary>
    const long minDistanceAhead = 50000;
    static readonly SFix halfWidth = SFix.kDotFive;
    static readonly Color chalk = new(1, 0.92f, 0.02f, 1);

    readonly FixVector3[] matrix = new FixVector3[4];
    readonly Band[] sides = new Band[4];
    readonly Node[] markers = new Node[3], corners = new Node[4];
    Camera camera = null!;
    Text verdicts = null!;
    Node? draggedMarker;
    FixVector3 point, point1, point2;
    bool pointsPreset;

    Node Org => markers[0];
    Node PlayerA => markers[1];
    Node PlayerB => markers[2];

    /// <summary>The instance that was created last.</summary>
    public static PointInMatrixTestA? Instance { get; private set; }

    public bool inMatrix { get; private set; }
    public bool inMatrixFvec { get; private set; }

    public static int Run(string[] arguments)
    {
        CommandLine given = new("rectangle", arguments);
        string? picture = given.Text("--picture");
        MatchSetup setup = new() { UserSide = -1, Seed = given.Number("--seed", 1u) };
        double from = given.Number("--at", 0.0);
        if (!given.IsValid()) return 2;
        if (!PlayCommand.OpenWindow()) return 1;
        PointInMatrixTestA test = new Node("rectangle").Add<PointInMatrixTestA>();
        if (from > 0) test.TakePositions(setup, from);
        if (picture != null) test.After(1, () => App.SaveScreenshot(picture, _ => App.Quit()));
        App.Run();
        return 0;
    }

    /// <summary>Takes the positions from the first possible pass after this time.</summary>
    void TakePositions(MatchSetup setup, double from)
    {
        MatchSimulation match = setup.CreateMatch();
        MatchRunner runner = new(match, null) { HasPanels = false };
        while (!match.IsGameOver())
        {
            runner.Tick();
            if (match.GetMatchTimeMs() < from * 1000 || match.GetPossessionPlayer() is not { } passer) continue;
            FixVector3 start = passer.GetPosition().FlattenZ();
            int direction = passer.GetTeam().GetAttackDirection();
            FixVector3[] before =
                [.. GetPositions(passer.GetTeamIndex()).Where(place => (place.x - start.x) * direction > minDistanceAhead)];
            if (before.Length == 0) continue;
            FixVector3 end = before.MinBy(place => GetDistance(place, start));
            FixVector3 middle = new((start.x + end.x) / 2, (start.y + end.y) / 2, 0);
            FixVector3 between = GetPositions(1 - passer.GetTeamIndex()).MinBy(place => GetDistance(place, middle));
            SetPosition(between, start, end);
            // Zoom out until all three positions are visible.
            float larger = MathF.Max(1, MathF.Max(GetDistance(between, start), GetDistance(between, end)) / 5);
            camera.Height *= larger;
            foreach (Node mark in markers.Concat(corners)) mark.Scale *= larger / 2;
            foreach (Band side in sides) side.Width *= larger / 2;
            return;
        }

        IEnumerable<FixVector3> GetPositions(int side) => match.GetTeam(side)!.GetPlayers().Where(player => player.IsOnPitch())
            .Select(player => player.GetPosition().FlattenZ());
        static float GetDistance(FixVector3 a, FixVector3 b) => Vector3.Distance(a.ToSceneVector(), b.ToSceneVector());
    }

    /// <summary>Uses these points instead of the markers' positions, until a marker is dragged.</summary>
    public void SetPosition(FixVector3 point, FixVector3 point1, FixVector3 point2)
    {
        pointsPreset = true;
        (this.point, this.point1, this.point2) = (point, point1, point2);
        (Org.Position, PlayerA.Position, PlayerB.Position) =
            (point.ToSceneVector(), point1.ToSceneVector(), point2.ToSceneVector());
    }

    void ReadMarkers() => (point, point1, point2) = (FixVector3.FromSceneVector(Org.WorldPosition),
        FixVector3.FromSceneVector(PlayerA.WorldPosition), FixVector3.FromSceneVector(PlayerB.WorldPosition));

    protected override void OnDestroy()
    {
        if (Instance == this) Instance = null;
    }

    protected override void OnCreate()
    {
        Instance = this;
        new Node("sun") { Angles = new(47, 38, 0) }.Add<Light>();
        Material grass = new() { Shader = "Pitch", Texture = Assets.Load<Texture>("Scene/grass") };
        Model ground = MakeModel("pitch", "Scene/pitch", grass).Require<Model>();
        Color[] colours = [Color.One, new(0.9f, 0.15f, 0.15f, 1), new(0.2f, 0.4f, 1, 1)];
        for (int i = 0; i < markers.Length; i++)
        {
            markers[i] = MakeModel(i == 0 ? "Org" : i == 1 ? "PlayerA" : "PlayerB", "Scene/ball",
                new() { Shader = "Plain", Color = colours[i] });
            markers[i].Scale = new(2);
        }
        (Org.Position, PlayerA.Position, PlayerB.Position) = (new(0.5f, 0, 0.2f), new(-3, 0, -1), new(3, 0, 1));
        for (int i = 0; i < corners.Length; i++)
        {
            corners[i] = MakeModel("Matrix" + (char)('A' + i), "Scene/ball", new() { Shader = "Plain", Color = chalk });
            corners[i].Scale = new(0.8f);
        }
        for (int i = 0; i < sides.Length; i++)
            sides[i] = new Node("side", Node).Add<Band>(side => (side.Color, side.Width) = (chalk, 0.05f));
        camera = new Node("camera") { Position = new(0, 20, -20), Angles = new(45, 0, 0) }.Add<Camera>(x => x.Height = 10);
        camera.Node.Add<FollowPlayer>(x => (x.target, x.bgBounds) = (Org, ground));
        Node canvas = new("canvas");
        canvas.Add<Canvas>();
        verdicts =
            new Node("verdicts", canvas).Add<Text>(x => (x.At, x.Size, x.Align) = (new(10, 120), new(960, 100), Align.Left));
    }

    static Node MakeModel(string name, string mesh, Material material)
    {
        Node node = new(name);
        node.Add<Model>(model => (model.Mesh, model.Material) = (Assets.Load<Mesh>(mesh), material));
        return node;
    }

    protected override void OnUpdate()
    {
        Drag();
        if (!pointsPreset) ReadMarkers();
        GetCorners(point1, point2, matrix);
        for (int i = 0; i < 4; i++) corners[i].Position = matrix[i].ToSceneVector() + new Vector3(0, 0.03f, 0);
        for (int i = 0; i < 4; i++) sides[i].Points = [corners[i].Position, corners[(i + 1) % 4].Position];
        (inMatrix, inMatrixFvec) = (IsPointInMatrix(point, matrix), IsPointInMatrixFvec(point, matrix));
        verdicts.Value = $"{inMatrix}\n{inMatrixFvec}";
    }

    void Drag()
    {
        if (Input.Pointers is not [{ Held: true } pointer, ..])
        {
            draggedMarker = null;
            return;
        }
        // The point on the grass below the pointer.
        Vector3 near = camera.ToWorld(new(pointer.Screen, 1)), far = camera.ToWorld(new(pointer.Screen, 2));
        Vector3 at = near + (far - near) * (near.Y / (near.Y - far.Y));
        draggedMarker ??= markers.MinBy(marker => Vector3.Distance(marker.Position, at)) is { } nearest
            && Vector3.Distance(nearest.Position, at) < grabDistance ? nearest : null;
        if (draggedMarker == null) return;
        draggedMarker.Position = at;
        ReadMarkers();
    }

    /// <summary>Computes the corners of the strip in order: half a metre to both sides of the line between the points.</summary>
    internal static void GetCorners(FixVector3 from, FixVector3 to, FixVector3[] corners)
    {
        SFix side = (to - from).HeadingAngle() + SFix.kDotFive * SFix.kPi;
        SFix x = halfWidth * SFix.Cos(side), y = halfWidth * SFix.Sin(side);
        corners[0] = Corner(from, -1);
        corners[1] = Corner(from, 1);
        corners[2] = Corner(to, 1);
        corners[3] = Corner(to, -1);

        FixVector3 Corner(FixVector3 end, int sign) => new(Moved(end.x, x.rawValue * sign), Moved(end.y, y.rawValue * sign), 0);
        static long Moved(long at, long raw) => (at * 65536 + raw * 10000) / 65536;
    }

    /// <summary>Whether a point is inside the strip. Points on an edge are inside.</summary>
    public static bool IsPointInMatrix(FixVector3 point, FixVector3[] corners) =>
        // Only the signs are multiplied: the areas of a long strip would overflow.
        GetCross(corners[0], corners[1], point) * GetCross(corners[2], corners[3], point) >= 0
        && GetCross(corners[1], corners[2], point) * GetCross(corners[3], corners[0], point) >= 0;

    /// <summary>Returns the side of the line from a to b on which a point lies: 1 left, -1 right, 0 on the line.</summary>
    static int GetCross(FixVector3 a, FixVector3 b, FixVector3 point) =>
        Math.Sign((b.x - a.x) * (point.y - a.y) / 10000 - (b.y - a.y) * (point.x - a.x) / 10000);

    /// <summary>Whether a point is inside the strip. Points on an edge are outside.</summary>
    public static bool IsPointInMatrixFvec(FixVector3 point, FixVector3[] corners)
    {
        return Side(0, 1) * Side(2, 3) > 0 && Side(1, 2) * Side(3, 0) > 0;

        int Side(int a, int b) => Math.Sign(FixVector3.Cross(point - corners[a], corners[b] - corners[a]).z);
    }
}
