namespace Game;

// Small things that a layout can give to its nodes.

/// <summary>Turns about the vertical axis.</summary>
public sealed class AutoRotation : Component
{
    public float angle { get; set; }
    /// <summary>Degrees a second.</summary>
    public float speed { get; set; } = 180;

    protected override void OnUpdate()
    {
        if (angle >= 360) angle = 0;
        angle += speed * App.Delta;
        Node.WorldRotation = Maths.FromAngles(new(0, angle, 0));
    }
}

/// <summary>Says in a layout that this node is a film. It plays nothing: what does stands beside it.</summary>
public sealed class MoviePlay : Component;

/// <summary>A board whose picture has four parts, one above the other: holds each for a while, then rolls on to the
/// next.</summary>
public sealed class BannerControl : Component
{
    const int parts = 4;
    const float part = 1f / parts, speed = 0.1f, shortestStay = 0.1f, usualStay = 10;

    float stayElapsed;

    /// <summary>In seconds.</summary>
    public float stayTime { get; set; }
    public float waitPeriod { get; set; }
    /// <summary>To which part it rolls next, and how far it has come.</summary>
    public int currentPart { get; set; } = 1;
    public float currentOffset { get; set; }

    protected override void OnEnable()
    {
        if (stayTime < shortestStay) stayTime = usualStay;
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
                if (currentPart > parts)
                {
                    // The picture repeats: nobody sees this jump.
                    Show(0);
                    currentPart = 1;
                }
            }
            yield return 1;
        }
    }

    IEnumerator<Wait> ScrollToPart()
    {
        float target = currentPart * part;
        while (currentOffset < target)
        {
            Show(MathF.Min(target, currentOffset + speed * App.Delta));
            yield return Wait.Frame;
        }
    }

    void Show(float offset)
    {
        currentOffset = offset;
        if (Find<Model>() is { } board) board.Material.Offset = new(0, offset);
    }
}

/// <summary>A camera that stays behind and above its target, and comes round softly when that turns.</summary>
public sealed class SmoothFollowCamera : Component
{
    public Node? target { get; set; }
    public float distance { get; set; } = 10;
    public float height { get; set; } = 5;
    /// <summary>How much of the way a second.</summary>
    public float heightDamping { get; set; } = 2;
    public float rotationDamping { get; set; } = 3;

    protected override void OnLateUpdate()
    {
        if (target.Alive() is not { } followed) return;
        Vector3 goal = followed.WorldPosition;
        float yaw = Maths.LerpAngle(Node.WorldAngles.Y, followed.WorldAngles.Y, rotationDamping * App.Delta);
        float high = Maths.Lerp(Node.WorldPosition.Y, goal.Y + height, heightDamping * App.Delta);
        Vector3 behind = Vector3.Transform(Vector3.UnitZ, Maths.FromAngles(new(0, yaw, 0))) * distance;
        Node.WorldPosition = (goal - behind) with { Y = high };
        Node.WorldRotation = Maths.Look(goal - Node.WorldPosition);
    }
}

/// <summary>Sees as wide as another camera, and as much of it.</summary>
public sealed class SyncTargetParam : Component
{
    Camera? ownCamera;

    public Camera? srcCamera { get; set; }

    protected override void OnStart() => ownCamera = Find<Camera>();

    /// <summary>After whoever moves the other one.</summary>
    public override int Order => 1000;

    protected override void OnLateUpdate()
    {
        if (ownCamera.Alive() is { } own && srcCamera.Alive() is { } source) (own.Fov, own.Drawn) = (source.Fov, source.Drawn);
    }
}

/// <summary>Whatever moves it, it stays at this height over the pitch.</summary>
public sealed class KeepHeight : Component
{
    public float height { get; set; } = 0.05f;

    protected override void OnLateUpdate() => Node.WorldPosition = Node.WorldPosition with { Y = height };
}

/// <summary>A camera without perspective that looks down at 45 degrees: follows its target, but never beyond the
/// ground.</summary>
public sealed class FollowPlayer : Component
{
    const float slope = 0.70710677f;

    Camera followCamera = null!;
    // Upwards it would rise for ever so little.
    Vector3 velocity = new(1, 0, 1);
    float bgWidth, bgDepth, depthOffset;

    public float smoothTime { get; set; } = 0.2f;
    /// <summary>The ground.</summary>
    public Model? bgBounds { get; set; }
    public Node? target { get; set; }

    protected override void OnStart()
    {
        followCamera = Node.Need<Camera>();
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
        // The camera's height is that of the whole picture.
        float half = followCamera.Height / 2;
        Vector3 goal = new(Inside(to.X, half * App.Width / App.Height, bgWidth / 2), at.Y,
            depthOffset + Inside(to.Z, half / slope, bgDepth / 2));
        Node.WorldPosition = Maths.Damp(at, goal, ref velocity, smoothTime, App.Delta);
    }

    static float Inside(float at, float seen, float edge) => seen + MathF.Abs(at) > edge ? (at < 0 ? -1 : 1) * (edge - seen) : at;
}
