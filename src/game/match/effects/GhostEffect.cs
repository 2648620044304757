namespace Game;

/// <summary>Motion trail of the ball: small copies and a pale line along its path of the last half second. Attached to the ball
/// or to one of its effects.</summary>
public sealed class GhostEffect : Component
{
    readonly record struct GhostSnapshot(Matrix4x4 Matrix, double StartTime, Material Material);

    /// <summary>Length of the line in seconds, and its width at the ball in metres.</summary>
    const float lineTime = 0.5f, lineWidth = 0.12f;
    /// <summary>Size of the copies relative to the ball: smaller, so that they cannot be mistaken for it.</summary>
    const float copySize = 0.6f;
    /// <summary>If the ball moves further than this between two frames, in metres, it was repositioned and not kicked.</summary>
    const float jumpDistance = 3;

    readonly Queue<GhostSnapshot> snapshots = [];
    readonly List<(Vector3 At, double Time)> path = [];
    Model? skinnedMesh;
    Band line = null!;
    double nextSnapshot;
    Vector3 lastPosition;

    /// <summary>Whether the trail grows behind the ball. Otherwise the existing trail fades out.</summary>
    public bool _OpenAfterImage { get; set; }
    public Color _AfterImageColor { get; set; } = Color.One;
    /// <summary>Seconds for which a copy of the ball is visible.</summary>
    public float _SurvivalTime { get; set; } = 0.5f;
    /// <summary>Seconds between two copies.</summary>
    public float _IntervalTime { get; set; } = 0.08f;
    public float _InitialAlpha { get; set; } = 0.5f;

    /// <summary>Number of visible copies.</summary>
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
        Clear();
        line.Visible = false;
    }

    void Clear()
    {
        path.Clear();
        snapshots.Clear();
    }

    protected override void OnDestroy() => line.Node.Destroy();

    protected override void OnLateUpdate()
    {
        if (skinnedMesh.Alive() == null) return;
        double now = App.Now;
        Vector3 at = Node.WorldPosition;
        if (Vector3.Distance(at, lastPosition) > jumpDistance) Clear();
        lastPosition = at;
        if (_OpenAfterImage)
        {
            path.Add((at, now));
            if (now >= nextSnapshot) TakeSnapshot(now);
        }
        // The existing trail fades out even if the ball has been stopped.
        path.RemoveAll(point => now - point.Time > lineTime);
        while (snapshots.TryPeek(out GhostSnapshot oldest) && now - oldest.StartTime > _SurvivalTime) snapshots.Dequeue();
        line.Visible = path.Count > 1;
        if (line.Visible) line.Points = [.. path.Select(point => point.At)];
        DrawSnapshots(at, now);
    }

    void TakeSnapshot(double now)
    {
        nextSnapshot = now + _IntervalTime;
        snapshots.Enqueue(new(Node.World, now, new() { Shader = "Plain", Blend = Blend.Alpha }));
    }

    void DrawSnapshots(Vector3 ball, double now)
    {
        foreach (GhostSnapshot snapshot in snapshots)
        {
            // Skip copies that the ball still covers.
            if (skinnedMesh?.Mesh is not { } mesh || Vector3.Distance(snapshot.Matrix.Translation, ball) < 0.3f) continue;
            float age = (float)(now - snapshot.StartTime) / _SurvivalTime;
            snapshot.Material.Color = _AfterImageColor with { W = _InitialAlpha * (1 - age) };
            Model.Draw(mesh, Matrix4x4.CreateScale(copySize) * snapshot.Matrix, snapshot.Material, Node.Layer);
        }
    }
}
