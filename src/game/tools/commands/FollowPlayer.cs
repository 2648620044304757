namespace Game;

/// <summary>Orthographic camera that looks down at 45 degrees and follows its target, but never shows anything beyond the
/// ground.</summary>
public sealed class FollowPlayer : Component
{
    const float slope = 0.70710677f;

    Camera followCamera = null!;
    // Y starts at 0: no force pulls the camera back to its height, so any vertical speed would make it drift.
    Vector3 velocity = new(1, 0, 1);
    float bgWidth, bgDepth, depthOffset;

    public float smoothTime { get; set; } = 0.2f;
    /// <summary>The ground, whose size limits the camera's path.</summary>
    public Model? bgBounds { get; set; }
    public Node? target { get; set; }

    protected override void OnStart()
    {
        followCamera = Node.Require<Camera>();
        if (bgBounds?.Mesh is { } ground)
        {
            Vector3 size = (ground.Bounds.Max - ground.Bounds.Min) * bgBounds.Node.Scale;
            (bgWidth, bgDepth) = (size.X, size.Z);
        }
        depthOffset = -Node.WorldPosition.Y;
    }

    protected override void OnLateUpdate()
    {
        if (target.Alive() is not { } followed) return;
        Vector3 to = followed.WorldPosition, at = Node.WorldPosition;
        // `Camera.Height` spans the whole image, from top to bottom.
        float half = followCamera.Height / 2;
        Vector3 goal = new(ClampToEdge(to.X, half * App.Width / App.Height, bgWidth / 2), at.Y,
            depthOffset + ClampToEdge(to.Z, half / slope, bgDepth / 2));
        Node.WorldPosition = Maths.Damp(at, goal, ref velocity, smoothTime, App.Delta);
    }

    static float ClampToEdge(float at, float halfVisible, float edge) =>
        halfVisible + MathF.Abs(at) > edge ? (at < 0 ? -1 : 1) * (edge - halfVisible) : at;
}
