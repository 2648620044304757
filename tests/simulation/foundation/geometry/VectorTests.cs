/*
 * Checks the two vector types: FixVector3 with whole numbers of 1/10000, and SVector3 made of SFix
 * components. The Results table holds one-line cases for FixVector3, while the other tests cover
 * signed angles, conversions between the formats and the float vectors of the scene, very short
 * vectors and the ordering operators. V and S build the operands.
 */
using Float3 = System.Numerics.Vector3;

namespace Simulation.Tests;

public class VectorTests
{
    static FixVector3 V(long x, long y, long z = 0) => new(x, y, z);
    static SVector3 S(SFix x, SFix y, SFix z = default) => new(x, y, z);

    /// <summary>
    /// The scene has y as height, so its (1.5, 2, -0.25) becomes (1.5, -0.25, 2) here. Extending a
    /// vector of length 50000 by 10000 scales it by 6/5, from (30000, 40000) to (36000, 48000).
    /// Products cut toward zero: 3 * 0.5 gives 1 and -5 * 0.5 gives -2. A direction outside the two
    /// limits is replaced by the limit itself, not by a vector of its own length.
    /// </summary>
    public static TheoryData<string, FixVector3, FixVector3> Results => new()
    {
        { "from the scene, z up", V(15000, -2500, 20000), FixVector3.FromSceneVector(new Float3(1.5f, 2, -0.25f)) },
        { "normalised", V(6000, 8000), V(30000, 40000).Normalized() },
        { "normalised zero stays zero", V(0, 0), V(0, 0).Normalized() },
        { "zero with a fallback", V(1, 2), V(0, 0).NormalizedOr(V(1, 2)) },
        { "twice as long", V(60000, 80000), V(30000, 40000).NormalizedTo(100000) },
        { "longer by a metre", V(36000, 48000), V(30000, 40000).Extend(10000) },
        { "no longer than a metre", V(6000, 8000), V(30000, 40000).ClampedMagnitude(10000) },
        { "short enough", V(3, 4), V(3, 4).ClampedMagnitude(10000) },
        { "divided by zero", V(0, 0), V(5, 6, 7) / 0 },
        { "multiplied by component", V(5000, 10000, -2), FixVector3.Scale(V(10000, 20000, -5), V(5000, 5000, 5000)) },
        { "half rounds toward zero", V(5000, -5000, 1), V(10000, -10000, 3) * SFix.kHalf },
        { "divided by a half", V(20000, -6), V(10000, -3) / SFix.kHalf },
        { "pulled towards", V(90000, 0), V(0, 0).EnforceMaximumDeviation(V(100000, 0), 10000) },
        { "quarter turn to the left", V(0, 10000, 5), V(10000, 0, 5).RotateXYRaw(15708) },
        { "inside", V(10000, 100), V(10000, 100).GetClamped2D(V(10000, 5000), V(10000, -5000)) },
        { "outside", V(10000, 5000), V(1000, 9000).GetClamped2D(V(10000, 5000), V(10000, -5000)) },
    };

    [Theory]
    [MemberData(nameof(Results), DisableDiscoveryEnumeration = true)]
    public void GivesTheExpectedResult(string what, FixVector3 expected, FixVector3 result) =>
        Assert.Equal((what, expected), (what, result));

    /// <summary>With the wrong sign, shots would go towards the other post.</summary>
    [Fact]
    public void AnglesArePositiveToTheLeft()
    {
        // The angle runs from the argument to the receiver and is positive when the receiver lies
        // to the left. 15708 is a quarter turn in 1/10000 radian.
        Assert.Equal(15708, V(0, 10000).AngleToRaw(V(10000, 0)));
        // The last argument is a tolerance: the two formats may differ by one raw unit.
        Assert.Equal(SFix.kPiOver2.rawValue, V(0, 10000).AngleTo(V(10000, 0)).rawValue, 1d);
        // Headings run from 0 up to a full turn, so straight to the right is three quarters,
        // 47124, and not -15708. In SFix the same angle is 308831.
        Assert.Equal(47124, V(0, -10000).HeadingRaw());
        Assert.Equal(SFix.kPi, V(-10000, 0).HeadingAngle());
        Assert.Equal(308831, S(0, -1).GetAngle2D().rawValue);
        Assert.Equal(SFix.kPiOver2, S(0, 1).GetAngle2D(S(1, 0)));
    }

    [Fact]
    public void VectorsConvertBetweenNumberFormats()
    {
        SVector3 small = V(1, 10000, -1).ToSVector3();
        // One unit is 65536 / 10000 = 6.55 raw units and is cut to 6. The negative one becomes -6,
        // not -7, so the cut goes toward zero.
        Assert.Equal((6, 65536, -6), (small.x.rawValue, small.y.rawValue, small.z.rawValue));
        Assert.Equal(V(15000, 0, -2500), FixVector3.FromSVector3(S(SFix.kOneAndHalf, 0, -SFix.kOneFourth)));
        Assert.Equal(new Float3(1.5f, 2, -0.25f), V(15000, -2500, 20000).ToSceneVector());
        // The constructor from a float vector also swaps y and z, unlike the one that takes three
        // numbers.
        Assert.Equal(S(SFix.kOneAndHalf, -SFix.kOneFourth, 2), new SVector3(new Float3(1.5f, 2, -0.25f)));
    }

    [Fact]
    public void TinyVectorsCountAsZero()
    {
        SVector3 tiny = S(SFix.kEpsilon, 0);
        Assert.Equal(5, S(3, 4).GetLength());
        // A vector this short has no usable direction, so the result is zero, or the fallback if
        // one is given.
        Assert.Equal(SVector3.zero, tiny.GetNormalized());
        Assert.Equal(SVector3.SV010, tiny.GetNormalized(SVector3.SV010));
        // 3 raw units squared are 9 / 65536 of a raw unit, which vanishes, so points this close
        // have distance 0.
        Assert.Equal(SFix.kZero, S(1, 1).GetDistance(S(1, 1) + SFix.FromRaw(3)));
        Assert.Equal(SVector3.SV100, SVector3.SV100.GetNormalizedMax(2));
        // The second argument counts thousandths: 500 moves half the vector.
        Assert.Equal(S(SFix.kHalf, 0), SVector3.Extrapolate(SVector3.SV100, 500));
    }

    [Fact]
    public void SortsByXThenYThenZ()
    {
        Assert.True(S(1, 5) < S(2, 0));
        Assert.True(S(1, 2, 3) > S(1, 2, 2));
        // Equal vectors are neither smaller nor greater, as a sort needs to treat them as ties.
        Assert.False(S(1, 2, 3) < S(1, 2, 3) || S(1, 2, 3) > S(1, 2, 3));
    }
}
