namespace Game;

/// <summary>Vapour trails behind a runner: two thin lines along the recent path of his shoulders, or one behind the joint to
/// which the effect is attached.</summary>
public sealed class WingTrails : Component
{
    const float seconds = 0.4f, width = 0.05f;

    readonly List<(Vector3 Left, Vector3 Right, double Time)> path = [];
    Band[] trails = [];
    SHumanoidInfo? rig;

    /// <summary>Whether there is only one trail, behind this joint and in the effect's colour.</summary>
    public bool Joint { get; set; }

    internal void SetColour(Color color)
    {
        if (Joint) trails[1].Color = color;
    }

    public override int Order => 42;

    protected override void OnCreate() => trails = [Make(), Make()];

    static Band Make() =>
        new Node("trail")
            .Add<Band>(band =>
                (band.Faces, band.Width, band.EndWidth, band.Alpha, band.Visible) = (true, 0.005f, width, 0.5f, false));

    /// <summary>Finds the player to whom the effect is attached now: effects are reused.</summary>
    protected override void OnEnable()
    {
        rig = null;
        for (Node? above = Node.Parent; above != null && rig == null; above = above.Parent)
            rig = above.Components.OfType<SHumanoidInfo>().FirstOrDefault();
    }

    protected override void OnDisable()
    {
        path.Clear();
        foreach (Band trail in trails) trail.Visible = false;
    }

    protected override void OnDestroy()
    {
        foreach (Band trail in trails) trail.Node.Destroy();
    }

    protected override void OnLateUpdate()
    {
        if (rig.Alive() is not { } body) return;
        Vector3 right = Joint ? Node.WorldPosition : body.GetNode(Simulation.HumanoidNode.right_shoulder)!.WorldPosition;
        path.Add((Joint ? right : body.GetNode(Simulation.HumanoidNode.left_shoulder)!.WorldPosition, right, App.Now));
        path.RemoveAll(point => App.Now - point.Time > seconds);
        trails[0].Points = [.. path.Select(point => point.Left)];
        trails[1].Points = [.. path.Select(point => point.Right)];
        foreach (Band trail in trails) trail.Visible = path.Count > 1 && !(Joint && trail == trails[0]);
    }
}
