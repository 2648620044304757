namespace Game;

/// <summary>Turns an effect in the direction in which its player runs, in play and in replays.</summary>
public sealed class RunDirectionFollower : Component
{
    /// <summary>Speed in m/s below which the direction is kept.</summary>
    const float minSpeed = 0.8f;
    Vector3 last;

    public override int Order => 41;

    protected override void OnEnable() => last = Node.WorldPosition;

    protected override void OnLateUpdate()
    {
        Vector3 now = Node.WorldPosition, motion = now - last;
        last = now;
        if (motion.Length() < minSpeed * App.Delta) return;
        Node.WorldRotation = Quaternion.CreateFromAxisAngle(Vector3.UnitY, -MathF.Atan2(motion.Z, motion.X));
    }
}
