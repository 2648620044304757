namespace Game;

/// <summary>A camera that stays behind and above its target, and follows its turns smoothly.</summary>
public sealed class SmoothFollowCamera : Component
{
    public Node? target { get; set; }
    public float distance { get; set; } = 10;
    public float height { get; set; } = 5;
    /// <summary>Smoothing rates per second: each tick covers `rate * App.Delta` of the remaining difference.</summary>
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
