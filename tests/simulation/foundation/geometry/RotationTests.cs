/*
 * Checks rotations in both number formats, FixQuaternion with 10000 as one and SFixQuaternion with
 * 65536 as one, together with the matrices and transform nodes that use them. Fixed expectations
 * sit in the Results table; the remaining tests cover Euler angles, float conversion, the order of
 * scaling, rotation and translation, and the cached positions of nodes. Many expected values
 * differ slightly from the ideal ones, because the integer rounding itself is part of what is
 * pinned.
 */
namespace Simulation.Tests;

public class RotationTests
{
    /// <summary>
    /// A quarter turn about z: sine and cosine of 45 degrees in 10000ths. Cutting them to 7071
    /// leaves the length a little below one, so two quarter turns give 2 * 7071 * 7071 / 10000 =
    /// 9999 instead of 10000.
    /// </summary>
    static readonly FixQuaternion QuarterLeft = new(0, 0, 7071, 7071);

    /// <summary>
    /// Zero quaternions become the identity when normalised or inverted, but division by zero gives
    /// all zeros, which is not a rotation. Halving -3 gives -1, not -2.
    /// </summary>
    public static TheoryData<string, FixQuaternion, FixQuaternion> Results => new()
    {
        { "half a turn", new(0, 0, 9999, 0), QuarterLeft * QuarterLeft },
        { "normalised zero is the identity", FixQuaternion.identity, default(FixQuaternion).Normalized() },
        { "normalised", new(5000, 5000, 5000, 5000), new FixQuaternion(1, 1, 1, 1).Normalized() },
        { "normalised 3 and 4", new(6000, 0, 0, 8000), new FixQuaternion(3, 0, 0, 4).Normalized() },
        { "inverse", new(0, 0, -7071, 7071), QuarterLeft.Inverse() },
        { "inverse of zero", FixQuaternion.identity, default(FixQuaternion).Inverse() },
        { "half-way between rotations", new(0, 0, 3826, 9238), FixQuaternion.identity.LerpNormalized(5000, QuarterLeft) },
        { "between equal rotations", FixQuaternion.identity, FixQuaternion.identity.Slerp(SFix.kHalf, FixQuaternion.identity) },
        { "divided by zero", default, QuarterLeft / 0 },
        { "halves round toward zero", new(-1, 1, 0, 0), new FixQuaternion(-3, 3, 0, 0) * SFix.kHalf },
    };

    /// <summary>
    /// The name is part of both tuples, so a failure shows which row it came from.
    /// </summary>
    [Theory]
    [MemberData(nameof(Results), DisableDiscoveryEnumeration = true)]
    public void GivesTheExpectedResult(string what, FixQuaternion expected, FixQuaternion result) =>
        Assert.Equal((what, expected), (what, result));

    [Fact]
    public void RotatesVectors()
    {
        // The ideal result is (0, 10000, 0). The small differences come from the shortened 7071
        // and from integer division.
        Assert.Equal(new FixVector3(2, 9999, 0), QuarterLeft * FixVector3.UnitX);
        Assert.Equal(FixVector3.UnitZ, QuarterLeft * FixVector3.UnitZ);
    }

    [Fact]
    public void EulerAnglesWorkInGimbalLock()
    {
        // Here 2 * 7071 * 7072 is slightly more than one squared, and the arcsine throws above
        // one, so the conversion has to limit it. The second angle is then a quarter turn, 102943
        // / 65536, and the first is 0.
        new FixQuaternion(0, 7071, 0, 7072).ToEulerAngles(out SFix a, out SFix b, out _);
        Assert.Equal((0, 102943), (a.rawValue, b.rawValue));
        // 46341 is rounded up from the root of one half, so this sine also exceeds one slightly.
        SFix half = SFix.FromRaw(46341);
        new SFixQuaternion(0, half, 0, half).ToEulerAngles(out float first, out float second, out _);
        Assert.Equal((0, MathF.PI / 2), (first, second));
    }

    [Fact]
    public void FloatRotationsSurviveTheConversionAndBack()
    {
        var authored = new System.Numerics.Quaternion(0.5f, -0.5f, 0.5f, 0.5f);
        // The signs come back reversed. A quaternion and its negative describe the same rotation,
        // so nothing is lost, but components must not be compared directly.
        Assert.Equal(-authored, FixQuaternion.FromFloatQuaternion(authored).ToFloatQuaternion());
    }

    [Fact]
    public void MatricesScaleThenRotateThenTranslate()
    {
        SFixQuaternion left = SFixQuaternion.AngleAxis(SFix.kPiOver2, SVector3.SV001);
        SFixMatrix bone = SFixMatrix.SetTRS(new SVector3(10, 0, 0), new SVector3(2, 1, 1), left);
        SVector3 point = SVector3.SV100 * bone;
        // Scaling takes (1, 0, 0) to (2, 0, 0), the turn to (0, 2, 0) and the translation to (10,
        // 2, 0). Turning before scaling would end at (10, 1, 0). The tolerance of 400 raw units is
        // about 0.006.
        Assert.InRange((point - new SVector3(10, 2, 0)).GetLength().rawValue, 0, 400);
        Assert.Equal((0, 0, 0, 1), ((int)bone.m30, (int)bone.m31, (int)bone.m32, (int)bone.m33));

        SFixMatrix identity = SFixMatrix.SetTRS(default, SVector3.SVOne, SFixQuaternion.identity);
        Assert.True(bone * identity == bone && identity * bone == bone);
        Assert.Throws<IndexOutOfRangeException>(() => SFixMatrix3.identity[9]);

        // Row vectors are rotated the other way.
        Assert.InRange((SVector3.SV010 * left.ToRotationMatrix() - SVector3.SV100).GetLength().rawValue, 0, 400);
    }

    [Fact]
    public void NodesKeepTheirParentsOldPositionUntilMarkedDirty()
    {
        var parent = new FixTransformNode("hip");
        parent.SetLocalPosition(new SVector3(10, 0, 0), false);
        parent.SetLocalScale(new SVector3(2));
        var child = new FixTransformNode("knee");
        child.SetParent(parent);
        child.SetLocalPosition(SVector3.SV100, false);
        parent.SetLocalPosition(default, false);
        // 10 + 2 * 1 = 12. The parent has already moved to zero when the child is first read, yet
        // its former position still counts.
        Assert.Equal(new SVector3(12, 0, 0), child.GetWorldPosition());

        child.SetLocalPosition(default, false);
        Assert.Equal(new SVector3(12, 0, 0), child.GetWorldPosition());
        child.MarkDirty();
        // Marking the child takes up its own new offset of 0. The parent was not marked, so it
        // still contributes its old 10 and the result is not 0.
        Assert.Equal(new SVector3(10, 0, 0), child.GetWorldPosition());
    }
}
