/*
 * Checks segments, triangles and boxes in integer coordinates of 10000 to the metre. Expected
 * values are exact, so a change in rounding fails as surely as a wrong formula. The tests
 * concentrate on borders: points beyond the end of a segment, parallel lines, a path that ends on
 * the plane of a triangle, and boxes that only touch.
 */
namespace Simulation.Tests;

public class GeometryTests
{
    static FixVector3 V(long x, long y, long z = 0) => new(x, y, z);

    /// <summary>
    /// The foot is a fraction of the segment in 65536ths. At x = -5000 it is -32768, or -0.5, with
    /// distance 0: the line goes on beyond its ends and the fraction is not clamped.
    /// </summary>
    [Theory]
    [InlineData(5000, 3000, 0, 32768, 3000)]
    [InlineData(-5000, 0, 0, -32768, 0)]
    [InlineData(5000, 0, 2000, 32768, 2000)]
    public void MeasuresTheDistanceToALine(long x, long y, long z, long t, long distance)
    {
        var line = new FixSegment(V(0, 0), V(10000, 0));
        Assert.Equal(distance, line.DistanceToPoint(V(x, y, z), out SFix foot));
        Assert.Equal(t, foot.rawValue);
    }

    [Fact]
    public void IntersectsCrossingAndParallelLines()
    {
        var line = new FixSegment(V(0, 0), V(20000, 0));
        SFix t = default;
        Assert.Equal(V(10000, 0), line.IntersectLines(new FixSegment(V(10000, -10000), V(10000, 10000)), ref t));
        Assert.Equal(SFix.kHalf, t);
        // Parallel lines give the zero vector and leave t as it was, so the value from the call
        // before is still there. A caller cannot tell this result from a real crossing at the
        // origin by the vector alone.
        Assert.Equal(V(0, 0), line.IntersectLines(new FixSegment(V(0, 500), V(20000, 500)), ref t));
        Assert.Equal(SFix.kHalf, t);

        Assert.True(line.IsLeftOf(V(0, 1)));
        // Left is strict: a point on the line itself does not count.
        Assert.False(line.IsLeftOf(V(5, 0)) || line.IsLeftOf(V(0, -1)));
        // A segment without length has no direction to project on, and the parameter is 0 rather
        // than a division by zero.
        Assert.Equal(SFix.kZero, new FixSegment(V(1, 1), V(1, 1)).ProjectionParameter(V(5, 5)));
    }

    /// <summary>The goal mouth at +x: 7.32 m wide, 2.44 m high, with its plane slightly behind the line.</summary>
    [Theory]
    [InlineData(520000, 540000, 0, 1000, true)]
    [InlineData(520000, 540000, 36000, 24000, true)]
    [InlineData(520000, 540000, -36000, 24000, true)]
    [InlineData(540000, 520000, 10000, 10000, true)]
    [InlineData(520000, 540000, 0, 24500, false)]
    [InlineData(520000, 540000, 36700, 1000, false)]
    [InlineData(520000, 540000, -36700, 1000, false)]
    [InlineData(520000, 530500, 0, 1000, false)]
    // A ball that is exactly on the plane at the end of a step crosses it once, not never and not twice.
    [InlineData(520000, 531198, 0, 1000, true)]
    [InlineData(531198, 540000, 0, 1000, false)]
    [InlineData(531198, 531198, 0, 1000, false)]
    public void DetectsWhetherTheBallCrossesTheGoalMouth(long fromX, long toX, long y, long z, bool goal)
    {
        const long plane = 531198, post = 36600, bar = 24400;
        // Both triangles share the diagonal from the foot of the right post to the top of the left
        // one. At y = 36000 the diagonal is 24200 high, so a ball at 24000 hits the first
        // triangle; at y = -36000 the same height hits the second. Either hit is a goal.
        FixTriangle first = Mouth(V(plane, post), V(plane, -post), V(plane, post, bar));
        FixTriangle second = Mouth(V(plane, -post), V(plane, -post, bar), V(plane, post, bar));
        var path = new FixSegment(V(fromX, y, z), V(toX, y, z));
        Assert.Equal(goal, first.IntersectSegment(path, out _) || second.IntersectSegment(path, out _));

        static FixTriangle Mouth(params FixVector3[] corners)
        {
            var triangle = new FixTriangle();
            for (int i = 0; i < corners.Length; i++)
                triangle.SetVertex(i, corners[i]);
            // The normal points back towards the pitch, yet a path from behind the goal, 540000 to
            // 520000, must be found as well.
            triangle.SetNormal(FixVector3.NegUnitX);
            return triangle;
        }
    }

    [Fact]
    public void BoundsUpdateTheirCentreWhenACornerMoves()
    {
        var box = new FixBounds();
        box.SetMax(V(30000, 40000));
        // The other corner is still at zero. The radius is half the diagonal: (30000, 40000) is
        // 50000 long, hence 25000.
        Assert.Equal((25000, V(15000, 20000)), (box.GetRadius(), box.GetCenter()));
        box.SetMax(V(0, 0));
        box.SetMin(V(-3, -3, -3));
        // The centre of -3 and 0 is -1.5, which rounds toward zero to -1.
        Assert.Equal(V(-1, -1, -1), box.GetCenter());

        var other = new FixBounds();
        other.SetMax(V(5, 5, 5));
        // The boxes share just the corner at the origin, and touching is not intersecting.
        // Expand(1) moves each side out by one, to -1 and 6, so they overlap.
        Assert.False(box.Intersects(other));
        other.Expand(1);
        Assert.True(box.Intersects(other));
        Assert.Equal(V(-1, 6, 0), other.ClosestPoint(V(-9, 9, 0)));
        other.SetEmpty();
        Assert.False(box.Intersects(other) || other.Intersects(box));
    }
}
