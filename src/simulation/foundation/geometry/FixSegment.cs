namespace Simulation;

/// <summary>A line segment with queries on the ground plane, which ignore heights except in lengths and distances. Callers reuse
/// one instance and set its points before each query.</summary>
public sealed class FixSegment : ResettableItem
{
    /// <summary>Lines count as parallel if the absolute cross product of their directions is below this.</summary>
    const long ParallelTolerance = 10000;

    readonly FixVector3[] points = new FixVector3[2];

    public FixSegment() { }

    public FixSegment(FixVector3 a, FixVector3 b)
    {
        points[0] = a;
        points[1] = b;
    }

    public override void Reset()
    {
        base.Reset();
        points[0] = points[1] = default;
    }

    public FixVector3 GetPoint(int index) => points[index];
    public void SetPoint(int index, FixVector3 value) => points[index] = value;

    FixVector3 Direction => points[1] - points[0];

    public long GetLength() => Direction.Magnitude();

    /// <summary>Returns where q projects onto the line: 0 at the first point, 1 at the second, below 0 or above 1 outside the
    /// segment.</summary>
    public SFix ProjectionParameter(FixVector3 q)
    {
        FixVector3 direction = Direction;
        if (direction == default)
            return default;
        long length = direction.Magnitude();
        FixVector3 toPoint = q - points[0];
        long along = SFixMath.Div(direction.x * toPoint.x + direction.y * toPoint.y, length);
        return SFix.FromRaw(SFixMath.Div(along << SFix.kFractionBits, length));
    }

    /// <summary>Returns the distance from q to the infinite line. `t`: see `ProjectionParameter`.</summary>
    public long DistanceToPoint(FixVector3 q, out SFix t)
    {
        t = ProjectionParameter(q);
        FixVector3 direction = Direction;
        var foot = new FixVector3(PointAt(points[0].x, direction.x, t), PointAt(points[0].y, direction.y, t), 0);
        return (foot - q).Magnitude();
    }

    static long PointAt(long start, long direction, SFix t) => (start * SFix.kOneRaw + t.rawValue * direction) / SFix.kOneRaw;

    public bool IsLeftOf(FixVector3 q)
    {
        FixVector3 direction = Direction;
        return direction.x * (q.y - points[0].y) - direction.y * (q.x - points[0].x) > 0;
    }

    public FixVector3 IntersectLines(FixSegment other)
    {
        SFix t = default;
        return IntersectLines(other, ref t);
    }

    /// <summary>Returns the intersection of the two infinite lines. `t`: where it lies on this line, see `ProjectionParameter`.
    /// If the lines are parallel, returns the first point and leaves `t` unchanged.</summary>
    public FixVector3 IntersectLines(FixSegment other, ref SFix t)
    {
        FixVector3 direction = Direction;
        FixVector3 otherDirection = other.Direction;
        long cross = direction.x * otherDirection.y - otherDirection.x * direction.y;
        if (cross is > -ParallelTolerance and < ParallelTolerance)
            return points[0];
        FixVector3 between = points[0] - other.points[0];
        long part = SFixMath.Div(between.y * otherDirection.x - otherDirection.y * between.x, cross / 10000);
        t = SFix.FromRaw((part << SFix.kFractionBits) / 10000);
        return points[0] + direction * t;
    }
}
