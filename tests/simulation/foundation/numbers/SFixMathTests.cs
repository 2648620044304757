/*
 * Checks the integer helpers under the fixed-point types: wrapping, square root, sine and
 * interpolation. The raw functions take angles in 1/10000 radian and return 10000 for one, so
 * 5236, or 30 degrees, has the sine 5000.
 */
namespace Simulation.Tests;

public class SFixMathTests
{
    /// <summary>
    /// The period is 100, but both ends stay valid results. From above, 200 wraps to 100; from
    /// below, -100 wraps to 0.
    /// </summary>
    [Theory]
    [InlineData(-1, 99)]
    [InlineData(-100, 0)]
    [InlineData(100, 100)]
    [InlineData(101, 1)]
    [InlineData(200, 100)]
    [InlineData(250, 50)]
    public void WrapsIntoTheRangeAndKeepsItsEnds(long value, long expected) =>
        Assert.Equal(expected, SFixMath.WrapLong(0, 100, value));

    [Fact]
    public void IntegerRootsAreExactWhereDoublesAreNot()
    {
        Assert.Equal(0, SFixMath.IntSqrt(0));
        Assert.Equal(0, SFixMath.IntSqrt(-4));
        // The largest root whose square still fits into a long.
        Assert.Equal(3037000499, SFixMath.IntSqrt(long.MaxValue));
        for (long root = 1; root < 3037000499; root += 1234567)
        {
            // One below a perfect square is the hardest input: a double has 53 bits of precision,
            // so for large roots it may round up to the square and give a root that is one too
            // high.
            Assert.Equal(root - 1, SFixMath.IntSqrt(root * root - 1));
            Assert.Equal(root, SFixMath.IntSqrt(root * root));
        }
    }

    [Theory]
    [InlineData(15707, 9999)]
    [InlineData(15708, 10000)]
    [InlineData(31416, 0)]
    [InlineData(-15708, -10000)]
    [InlineData(5236, 5000)]
    [InlineData(-1, -17)]
    [InlineData(-62832, 0)]
    public void ComputesTheSineOfARawAngle(long angle, long expected) => Assert.Equal(expected, SFixMath.SinRaw(angle));

    [Fact]
    public void HelpersHandleEdgeCases()
    {
        // With the limits reversed, the lower one is tested first and wins: 5 is below 10, so the
        // result is 10.
        Assert.Equal(10, SFixMath.ClampInt(5, 10, 1));
        Assert.Equal(1, SFixMath.Sign(0));
        Assert.Equal(5000, SFixMath.InverseLerpScaled(15, 10, 20));
        // An empty range gives 0 instead of dividing by zero.
        Assert.Equal(0, SFixMath.InverseLerpScaled(15, 10, 10));
        Assert.Equal(0, SFixMath.InverseLerp(15, 10, 10).rawValue);
        Assert.Equal(31416, SFixMath.Atan2Raw(0, -10000));
        Assert.Equal(SFix.kHalf, SFixMath.SmoothRatio(SFix.kHalf));
        Assert.Equal(SFix.kOne, SFixMath.SineEaseBlend(1, 1));
    }
}
