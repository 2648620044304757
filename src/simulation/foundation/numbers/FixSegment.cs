namespace Simulation;

/// <summary>A line from one point to another, with what the match asks about it on the ground. Lengths count the height too.
/// Whoever asks in a step keeps one and sets its points anew.</summary>
public sealed class FixSegment : ResettableItem
{
    /// <summary>Lines whose cross product stays below this count as parallel.</summary>
    const long Parallel = 10000;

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

    FixVector3 Way => points[1] - points[0];

    public long GetLength() => Way.Magnitude();

    /// <summary>Where the foot of q lies: 0 at the first point, 1 at the second, less or more outside.</summary>
    public SFix ProjectionParameter(FixVector3 q)
    {
        FixVector3 way = Way;
        if (way == default)
            return default;
        long length = way.Magnitude();
        FixVector3 toPoint = q - points[0];
        long along = SFixMath.Div(way.x * toPoint.x + way.y * toPoint.y, length);
        return SFix.FromRaw(SFixMath.Div(along << SFix.kFractionBits, length));
    }

    /// <summary>From q to the endless line; t tells where its foot lies.</summary>
    public long DistanceToPoint(FixVector3 q, out SFix t)
    {
        t = ProjectionParameter(q);
        FixVector3 way = Way;
        var foot = new FixVector3(Along(points[0].x, way.x, t), Along(points[0].y, way.y, t), 0);
        return (foot - q).Magnitude();
    }

    static long Along(long start, long way, SFix t) => (start * SFix.kOneRaw + t.rawValue * way) / SFix.kOneRaw;

    public bool IsLeftOf(FixVector3 q)
    {
        FixVector3 way = Way;
        return way.x * (q.y - points[0].y) - way.y * (q.x - points[0].x) > 0;
    }

    public FixVector3 IntersectLines(FixSegment other)
    {
        SFix t = default;
        return IntersectLines(other, ref t);
    }

    /// <summary>Where the two endless lines cross; t tells where on this one. Parallel lines give the first point and leave
    /// t.</summary>
    public FixVector3 IntersectLines(FixSegment other, ref SFix t)
    {
        FixVector3 way = Way;
        FixVector3 otherWay = other.Way;
        long cross = way.x * otherWay.y - otherWay.x * way.y;
        if (cross is > -Parallel and < Parallel)
            return points[0];
        FixVector3 between = points[0] - other.points[0];
        long part = SFixMath.Div(between.y * otherWay.x - otherWay.y * between.x, cross / 10000);
        t = SFix.FromRaw((part << SFix.kFractionBits) / 10000);
        return points[0] + way * t;
    }
}
