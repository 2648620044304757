namespace Simulation;

public partial class HumanoidBase
{
    /// <summary>Returns the horizontal velocity on a path with one point per 10 ms, averaged over `window` points to each
    /// side.</summary>
    internal static FixVector3 GetPathVelocity(List<FixVector3> points, int index, int window)
    {
        int count = points.Count;
        if (count < 2) return default;
        if (index == count - 1) return StepVelocity(points, count - 1);
        if (index == 0) return StepVelocity(points, 1);
        FixVector3 sum = default;
        int terms = 0;
        for (int i = Math.Max(index - window, 1); i <= index + window && i < count; i++)
        {
            sum += StepVelocity(points, i);
            terms++;
        }
        return terms == 1 ? sum : sum / terms;
    }

    /// <summary>Returns the horizontal velocity on a path, interpolated between two points; `time` in ms.</summary>
    public static FixVector3 SamplePathAtTime(List<FixVector3> points, SFix time)
    {
        int frame = (int)(time / 10);
        FixVector3 before = GetPathVelocity(points, frame, 1);
        if (time == (points.Count - 1) * 10 || time == 0) return before;
        return before + (GetPathVelocity(points, frame + 1, 1) - before) * ((time - frame * 10) / 10);
    }

    /// <summary>Returns the velocity of the clip as it was authored, in pitch coordinates. The body itself moves with
    /// `GetVelocity`.</summary>
    public FixVector3 GetClipVelocity()
    {
        if (currentAnim.positions.Count == 0) return motion.velocity;
        List<FixVector3> points = currentAnim.anim.GetClipPoints();
        FixVector3 velocity = currentAnim.timeScaled
            ? SamplePathAtTime(points, currentAnim.time)
            : GetPathVelocity(points, currentAnim.frame, 1);
        return velocity.RotateXYRaw(ToRawAngle(clipStartHeading));
    }

    static FixVector3 StepVelocity(List<FixVector3> points, int index) => (points[index] - points[index - 1]).FlattenZ() * 100;

    /// <summary>Returns the final velocity on a path with one point per 10 ms.</summary>
    internal virtual FixVector3 GetEndVelocity(List<FixVector3> points) =>
        points.Count < 2 ? default : (points[^1] - points[^2]) * 100;

    /// <summary>Converts radians to 1/10000 radians.</summary>
    internal static long ToRawAngle(SFix angle) => angle.rawValue * 10000 / SFix.kOneRaw;
}
