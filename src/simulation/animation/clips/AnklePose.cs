namespace Simulation;

/// <summary>Both ankles at one frame of a clip, with the root held in place. Velocities per 15 ms.</summary>
public readonly record struct AnklePose(FixVector3 Left, FixVector3 Right, FixVector3 LeftVelocity, FixVector3 RightVelocity)
{
    /// <summary>How much the two differ, as a square.</summary>
    public long DistanceTo(in AnklePose other) =>
        ((Left - other.Left).SqrMagnitude() + (Right - other.Right).SqrMagnitude()) / 2
        + ((LeftVelocity - other.LeftVelocity).SqrMagnitude() + (RightVelocity - other.RightVelocity).SqrMagnitude()) / 2;
}
