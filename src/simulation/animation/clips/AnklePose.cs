namespace Simulation;

/// <summary>Both ankles at one frame of a clip, with the root held in place. Velocities per 15 ms.</summary>
public readonly record struct AnklePose(FixVector3 Left, FixVector3 Right, FixVector3 LeftVelocity, FixVector3 RightVelocity)
{
    public static AnklePose[] Of(AnimClip clip, Rig rig)
    {
        // A body may run past the end of its clip before it starts the next.
        int count = clip.GetFrameCount() + 3, last = clip.EffectiveFrameCount;
        var left = new FixVector3[count + 1];
        var right = new FixVector3[count + 1];
        for (int frame = 0; frame < left.Length; frame++)
        {
            left[frame] = BallBodyContact.GetAnklePosition(rig, true, clip, frame);
            right[frame] = BallBodyContact.GetAnklePosition(rig, false, clip, frame);
        }
        var poses = new AnklePose[count];
        for (int frame = 0; frame < poses.Length; frame++)
        {
            // At the ends of the clip over the last two frames that it has.
            int middle = frame == 0 ? 1 : frame == last ? last - 1 : frame;
            poses[frame] = new(left[frame], right[frame],
                (left[middle + 1] - left[middle - 1]) / 3, (right[middle + 1] - right[middle - 1]) / 3);
        }
        return poses;
    }

    /// <summary>How much the two differ, as a square.</summary>
    public long DistanceTo(in AnklePose other) =>
        ((Left - other.Left).SqrMagnitude() + (Right - other.Right).SqrMagnitude()) / 2
        + ((LeftVelocity - other.LeftVelocity).SqrMagnitude() + (RightVelocity - other.RightVelocity).SqrMagnitude()) / 2;
}
