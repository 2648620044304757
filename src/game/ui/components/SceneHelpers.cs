namespace Game;

// Small components for use in layouts.

/// <summary>Rotates around the vertical axis.</summary>
public sealed class AutoRotation : Component
{
    public float angle { get; set; }
    /// <summary>Degrees per second.</summary>
    public float speed { get; set; } = 180;

    protected override void OnUpdate()
    {
        if (angle >= 360) angle = 0;
        angle += speed * App.Delta;
        Node.WorldRotation = Maths.FromAngles(new(0, angle, 0));
    }
}

/// <summary>Marks a node in a layout as a film. The `Film` component beside it does the playback.</summary>
public sealed class MoviePlay : Component;

/// <summary>An advertising board with four images in one texture, one above the other. Shows each for a while, then scrolls to
/// the next.</summary>
public sealed class BannerControl : Component
{
    const int imageCount = 4;
    const float imageHeight = 1f / imageCount, speed = 0.1f, minStayTime = 0.1f, defaultStayTime = 10;

    float stayElapsed;

    /// <summary>Seconds that each image stays, and seconds before the first one starts to count.</summary>
    public float stayTime { get; set; }
    public float waitPeriod { get; set; }
    /// <summary>The image that it scrolls to next, and the texture offset now.</summary>
    public int currentPart { get; set; } = 1;
    public float currentOffset { get; set; }

    protected override void OnEnable()
    {
        if (stayTime < minStayTime) stayTime = defaultStayTime;
        Run(WaitThenCycle());
    }

    IEnumerator<Wait> WaitThenCycle()
    {
        yield return waitPeriod;
        Run(CycleParts());
    }

    IEnumerator<Wait> CycleParts()
    {
        while (true)
        {
            if (++stayElapsed >= stayTime)
            {
                yield return Run(ScrollToPart());
                (currentPart, stayElapsed) = (currentPart + 1, 0);
                if (currentPart > imageCount)
                {
                    // The texture repeats, so this jump is invisible.
                    Show(0);
                    currentPart = 1;
                }
            }
            yield return 1;
        }
    }

    IEnumerator<Wait> ScrollToPart()
    {
        float target = currentPart * imageHeight;
        while (currentOffset < target)
        {
            Show(MathF.Min(target, currentOffset + speed * App.Delta));
            yield return Wait.NextTick;
        }
    }

    void Show(float offset)
    {
        currentOffset = offset;
        if (Find<Model>() is { } board) board.Material.Offset = new(0, offset);
    }
}

/// <summary>A camera that stays behind and above its target, and follows its turns smoothly.</summary>
public sealed class SmoothFollowCamera : Component
{
    public Node? target { get; set; }
    public float distance { get; set; } = 10;
    public float height { get; set; } = 5;
    /// <summary>Fraction of the remaining difference covered per second.</summary>
    public float heightDamping { get; set; } = 2;
    public float rotationDamping { get; set; } = 3;

    protected override void OnLateUpdate()
    {
        if (target.Alive() is not { } followed) return;
        Vector3 goal = followed.WorldPosition;
        float yaw = Maths.LerpAngle(Node.WorldAngles.Y, followed.WorldAngles.Y, rotationDamping * App.Delta);
        float newHeight = Maths.Lerp(Node.WorldPosition.Y, goal.Y + height, heightDamping * App.Delta);
        Vector3 behind = Vector3.Transform(Vector3.UnitZ, Maths.FromAngles(new(0, yaw, 0))) * distance;
        Node.WorldPosition = (goal - behind) with { Y = newHeight };
        Node.WorldRotation = Maths.Look(goal - Node.WorldPosition);
    }
}

/// <summary>Copies field of view and drawn area from another camera.</summary>
public sealed class SyncTargetParam : Component
{
    Camera? ownCamera;

    public Camera? srcCamera { get; set; }

    protected override void OnStart() => ownCamera = Find<Camera>();

    /// <summary>Runs after everything that changes the source camera.</summary>
    public override int Order => 1000;

    protected override void OnLateUpdate()
    {
        if (ownCamera.Alive() is { } own && srcCamera.Alive() is { } source)
            (own.Fov, own.RenderedArea) = (source.Fov, source.RenderedArea);
    }
}

/// <summary>Keeps its node at this height above the pitch, whatever moves it.</summary>
public sealed class KeepHeight : Component
{
    public float height { get; set; } = 0.05f;

    protected override void OnLateUpdate() => Node.WorldPosition = Node.WorldPosition with { Y = height };
}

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
