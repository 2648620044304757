using Simulation;

namespace Game;

/// <summary>A view of the match camera. Each keeps its own state between two uses.</summary>
abstract class CameraView(CameraFollow camera)
{
    /// <summary>Position and rotation that the camera eases towards.</summary>
    protected Vector3 targetPosition;
    protected Quaternion targetRotation = Quaternion.Identity;
    /// <summary>Sign of x of the goal that the camera faces, or behind which it stands.</summary>
    protected int sideSign = 1;

    protected CameraFollow Camera => camera;
    protected Node Node => camera.Node;
    protected float Fov { get => camera.Fov; set => camera.Fov = value; }
    protected float GoalLine => camera.GoalLine;

    /// <summary>Moves the camera to where this view begins. Returns false if there is no player to look at.</summary>
    public abstract bool Begin(MatchSimulation match);

    /// <summary>Moves the camera, once per frame. `delta`: seconds since the last frame, or more after a cut.</summary>
    public virtual void Follow(MatchSimulation match, float delta) { }

    protected void ApplyView(float fov)
    {
        Node.Rotation = targetRotation;
        Node.Position = targetPosition;
        Fov = fov;
    }

    protected void MoveTowardsTarget(float t)
    {
        Node.Rotation = Maths.Slerp(Node.Rotation, targetRotation, t);
        Node.Position = Maths.Lerp(Node.Position, targetPosition, t);
    }

    protected Quaternion Look(Vector3 from, Vector3 point, float pitch)
    {
        Vector3 back = Unit(targetPosition - point);
        float yaw = Degrees(MathF.Acos(Math.Clamp(-back.Z, -1, 1)));
        return Euler(pitch, point.X > from.X ? yaw : -yaw);
    }

    internal static Vector3 Flat(Vector3 v) => v with { Y = 0 };
    internal static float Degrees(float radians) => radians * 57.29578f;
    internal static Quaternion Euler(float pitch, float yaw) => Maths.FromAngles(new(pitch, yaw, 0));
    protected static Vector3 Unit(Vector3 v) => v.LengthSquared() < 1e-10f ? default : Vector3.Normalize(v);

    /// <summary>Returns the position of `v` between two points as a fraction from 0 to 1, rounded to whole metres.</summary>
    protected static float GetFraction(float v, int from, int to) =>
        (Math.Clamp((int)v, from, to) - from) * 10000 / (to - from) / 10000f;

    protected Vector3? GetGroundPosition(MatchPlayer? player) => camera.GetGroundPosition(player);
}
