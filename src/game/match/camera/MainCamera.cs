namespace Game;

/// <summary>Orbits a point one metre above the ground. Dragging with the right mouse button turns the camera, the wheel
/// zooms.</summary>
public sealed class MainCamera : Component
{
    const float nearest = 1, zoomStep = 0.5f;
    static readonly Vector3 orbitPoint = Vector3.UnitY;

    /// <summary>Degrees per pixel of mouse movement.</summary>
    public float turnSpeed { get; set; } = 0.3f;
    public float distance { get; set; } = 20;
    /// <summary>In degrees: -90 is straight down, 0 level.</summary>
    public float pitch { get; set; } = -30;
    public float minTurnAngle { get; set; } = -90;
    public float maxTurnAngle { get; set; }

    Vector2 pointer;

    protected override void OnUpdate()
    {
        Vector2 now = Input.Pointers[0].Screen, delta = now - pointer;
        pointer = now;
        distance = MathF.Max(nearest, distance - zoomStep * Input.Axis("mouse:Wheel"));
        float yaw = Node.Angles.Y;
        if (Input.Held("mouse:Right"))
        {
            yaw += delta.X * turnSpeed;
            pitch = Math.Clamp(pitch - delta.Y * turnSpeed, minTurnAngle, maxTurnAngle);
        }
        Node.Angles = new(-pitch, yaw, 0);
        Node.Position = orbitPoint - Vector3.Transform(Vector3.UnitZ, Node.Rotation) * distance;
    }
}
