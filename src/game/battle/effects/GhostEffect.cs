namespace Game;

/// <summary>Where the ball was a moment ago: small copies of it, and one pale line along its last half second. It sits on the
/// ball or on an effect that hangs there.</summary>
public sealed class GhostEffect : Component
{
    readonly record struct GhostSnapshot(Matrix4x4 Matrix, double StartTime, Material Material);

    /// <summary>Seconds that the line goes back, and how broad it is behind the ball.</summary>
    const float lineTime = 0.5f, lineWidth = 0.12f;
    /// <summary>Copies are smaller than the ball, or nobody knows which one it is.</summary>
    const float copySize = 0.6f;
    /// <summary>No ball flies so many metres from one picture to the next: it was put somewhere else.</summary>
    const float leap = 3;

    readonly Queue<GhostSnapshot> snapshots = [];
    readonly List<(Vector3 At, double Time)> way = [];
    Model? skinnedMesh;
    Band line = null!;
    double nextSnapshot;
    Vector3 last;

    /// <summary>It is at work.</summary>
    public bool _OpenAfterImage { get; set; }
    public Color _AfterImageColor { get; set; } = Color.One;
    public float _SurvivalTime { get; set; } = 0.5f;
    public float _IntervalTime { get; set; } = 0.08f;
    public float _InitialAlpha { get; set; } = 0.5f;

    /// <summary>Copies that are seen now.</summary>
    public int Count => snapshots.Count;

    public override int Order => 42;

    protected override void OnCreate()
    {
        line = new Node("trail")
            .Add<Band>(band => (band.Faces, band.EndWidth, band.Width, band.Alpha) = (true, lineWidth, 0.01f, 0.55f));
    }

    protected override void OnEnable() => skinnedMesh = Node.Find<Model>() ?? Node.Parent?.Find<Model>();

    protected override void OnDisable()
    {
        Forget();
        line.Visible = false;
    }

    void Forget()
    {
        way.Clear();
        snapshots.Clear();
    }

    protected override void OnDestroy() => line.Node.Destroy();

    protected override void OnLateUpdate()
    {
        if (skinnedMesh.Alive() == null) return;
        double now = App.Now;
        Vector3 at = Node.WorldPosition;
        if (Vector3.Distance(at, last) > leap) Forget();
        last = at;
        if (_OpenAfterImage)
        {
            way.Add((at, now));
            if (now >= nextSnapshot) TakeSnapshot(now);
        }
        // What is there fades to its end, also after the ball has been stopped.
        way.RemoveAll(one => now - one.Time > lineTime);
        while (snapshots.TryPeek(out GhostSnapshot oldest) && now - oldest.StartTime > _SurvivalTime) snapshots.Dequeue();
        line.Visible = way.Count > 1;
        if (line.Visible) line.Points = [.. way.Select(one => one.At)];
        DrawSnapshots(at, now);
    }

    void TakeSnapshot(double now)
    {
        nextSnapshot = now + _IntervalTime;
        snapshots.Enqueue(new(Node.World, now, new() { Shader = "Plain", Blend = Blend.Alpha }));
    }

    void DrawSnapshots(Vector3 ball, double now)
    {
        foreach (GhostSnapshot one in snapshots)
        {
            // One that the ball still covers is not seen.
            if (skinnedMesh?.Mesh is not { } mesh || Vector3.Distance(one.Matrix.Translation, ball) < 0.3f) continue;
            one.Material.Color = _AfterImageColor with { W = _InitialAlpha * (1 - (float)(now - one.StartTime) / _SurvivalTime) };
            Model.Draw(mesh, Matrix4x4.CreateScale(copySize) * one.Matrix, one.Material, Node.Layer);
        }
    }
}
