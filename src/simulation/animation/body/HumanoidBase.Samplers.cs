namespace Simulation;

public partial class HumanoidBase
{
    /// Ground velocity of a path of one point for each 10 ms, averaged over `window` points to each side.
    public static FixVector3 GetPathVelocity(List<FixVector3> points, int index, int window)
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

    static FixVector3 StepVelocity(List<FixVector3> points, int index) => (points[index] - points[index - 1]).FlattenZ() * 100;
}
