using Simulation;

namespace Vela;

/// <summary>Triangle for collision tests. Two of them fill the goal mouth, to detect when the ball crosses it.</summary>
sealed class FixTriangle
{
    const long One = 10000;

    readonly FixVector3[] vertices = new FixVector3[3];
    FixVector3 normal;

    public void SetVertex(int index, FixVector3 point) => vertices[index] = point;
    public void SetNormal(FixVector3 value) => normal = value;

    /// <summary>Whether the segment crosses the triangle, whose border counts as inside. The segment's start point is excluded
    /// and its end point included, so that a ball that stops on the plane crosses it exactly once. `hit`: where the segment meets
    /// the plane, if it does.</summary>
    public bool IntersectSegment(FixSegment segment, out FixVector3 hit)
    {
        hit = default;
        FixVector3 start = segment.GetPoint(0);
        FixVector3 direction = segment.GetPoint(1) - start;
        long speed = FixVector3.Dot(normal, direction);
        if (speed == 0)
            return false;
        SFix t = SFix.FromInt(-FixVector3.Dot(normal, start - vertices[0])) / speed;
        if (t <= SFix.kZero || t > SFix.kOne)
            return false;
        hit = start + direction * t;

        FixVector3 edge1 = vertices[1] - vertices[0];
        FixVector3 edge2 = vertices[2] - vertices[0];
        FixVector3 inside = hit - vertices[0];
        long uu = FixVector3.Dot(edge1, edge1);
        long uv = FixVector3.Dot(edge1, edge2);
        long vv = FixVector3.Dot(edge2, edge2);
        long ru = FixVector3.Dot(inside, edge1);
        long rv = FixVector3.Dot(inside, edge2);
        long divisor = (uv * uv - uu * vv) / One;
        long weight1 = SFixMath.Div(rv * uv - ru * vv, divisor);
        long weight2 = SFixMath.Div(ru * uv - rv * uu, divisor);
        return weight1 is >= 0 and <= One && weight2 >= 0 && weight1 + weight2 <= One;
    }
}
