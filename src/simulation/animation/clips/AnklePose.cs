namespace Simulation;

/// <summary>Both ankles at one frame of a clip, without the movement of the root. Velocities are distances covered in two thirds
/// of a frame, which is 6.7 ms.</summary>
readonly record struct AnklePose(FixVector3 LeftAnklePosition, FixVector3 RightAnklePosition, FixVector3 LeftAnkleVelocity,
    FixVector3 RightAnkleVelocity)
{
    /// <summary>Returns the mean squared difference of the ankles' positions, plus that of their velocities.</summary>
    public long DistanceTo(in AnklePose other) =>
        ((LeftAnklePosition - other.LeftAnklePosition).SqrMagnitude()
            + (RightAnklePosition - other.RightAnklePosition).SqrMagnitude()) / 2
        + ((LeftAnkleVelocity - other.LeftAnkleVelocity).SqrMagnitude()
            + (RightAnkleVelocity - other.RightAnkleVelocity).SqrMagnitude()) / 2;
}
