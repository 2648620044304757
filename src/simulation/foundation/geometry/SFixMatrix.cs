/*
 * Builds, combines and compares 4 x 4 fixed-point transforms. `SetTRS` multiplies rotation and
 * scale as an `SFixMatrix3`, puts the result in the upper left and the position beside it.
 * Matrices are then chained with `*`, and a point is transformed by the 3 x 3 part before the last
 * column is added. The point product ignores the bottom row, so it is only right for matrices
 * whose bottom row is 0, 0, 0, 1.
 */
namespace Vela;

/// <summary>Transform of a bone: position (the last column), rotation and scale. Points are column vectors.</summary>
public readonly struct SFixMatrix : IEquatable<SFixMatrix>
{
    public readonly SFix m00, m01, m02, m03;
    public readonly SFix m10, m11, m12, m13;
    public readonly SFix m20, m21, m22, m23;
    public readonly SFix m30, m31, m32, m33;

    /// <summary>
    /// Not the identity: `m33` is 0 too, and every point multiplied by it lands on the origin.
    /// </summary>
    public static SFixMatrix zero => default;

    public SFixMatrix(
        SFix m00, SFix m01, SFix m02, SFix m03,
        SFix m10, SFix m11, SFix m12, SFix m13,
        SFix m20, SFix m21, SFix m22, SFix m23,
        SFix m30, SFix m31, SFix m32, SFix m33)
    {
        (this.m00, this.m01, this.m02, this.m03) = (m00, m01, m02, m03);
        (this.m10, this.m11, this.m12, this.m13) = (m10, m11, m12, m13);
        (this.m20, this.m21, this.m22, this.m23) = (m20, m21, m22, m23);
        (this.m30, this.m31, this.m32, this.m33) = (m30, m31, m32, m33);
    }

    /// <summary>Returns a transform that applies the scale first, then the rotation, then the translation.</summary>
    public static SFixMatrix SetTRS(SVector3 position, SVector3 scale, SFixQuaternion rotation)
    {
        // The scale stands on the right, so it acts along the bone's own axes before the rotation
        // turns them. With scale 2, no rotation and position (5, 0, 0), the point (1, 0, 0) goes
        // to (7, 0, 0).
        SFixMatrix3 b = rotation.ToRotationMatrix() * scale.ConstructMatrix(SFixMatrix3.zero);
        return new(
            b.m00, b.m01, b.m02, position.x,
            b.m10, b.m11, b.m12, position.y,
            b.m20, b.m21, b.m22, position.z,
            0, 0, 0, 1);
    }

    /// <summary>
    /// The result applies `b` first, then `a`, so swapping the operands changes it. If both bottom
    /// rows are 0, 0, 0, 1, the result's is too. Each `SFix` product is rounded, so grouping a
    /// chain differently can change the last bits.
    /// </summary>
    public static SFixMatrix operator *(in SFixMatrix a, in SFixMatrix b) => new(
        a.m00 * b.m00 + a.m01 * b.m10 + a.m02 * b.m20 + a.m03 * b.m30,
        a.m00 * b.m01 + a.m01 * b.m11 + a.m02 * b.m21 + a.m03 * b.m31,
        a.m00 * b.m02 + a.m01 * b.m12 + a.m02 * b.m22 + a.m03 * b.m32,
        a.m00 * b.m03 + a.m01 * b.m13 + a.m02 * b.m23 + a.m03 * b.m33,
        a.m10 * b.m00 + a.m11 * b.m10 + a.m12 * b.m20 + a.m13 * b.m30,
        a.m10 * b.m01 + a.m11 * b.m11 + a.m12 * b.m21 + a.m13 * b.m31,
        a.m10 * b.m02 + a.m11 * b.m12 + a.m12 * b.m22 + a.m13 * b.m32,
        a.m10 * b.m03 + a.m11 * b.m13 + a.m12 * b.m23 + a.m13 * b.m33,
        a.m20 * b.m00 + a.m21 * b.m10 + a.m22 * b.m20 + a.m23 * b.m30,
        a.m20 * b.m01 + a.m21 * b.m11 + a.m22 * b.m21 + a.m23 * b.m31,
        a.m20 * b.m02 + a.m21 * b.m12 + a.m22 * b.m22 + a.m23 * b.m32,
        a.m20 * b.m03 + a.m21 * b.m13 + a.m22 * b.m23 + a.m23 * b.m33,
        a.m30 * b.m00 + a.m31 * b.m10 + a.m32 * b.m20 + a.m33 * b.m30,
        a.m30 * b.m01 + a.m31 * b.m11 + a.m32 * b.m21 + a.m33 * b.m31,
        a.m30 * b.m02 + a.m31 * b.m12 + a.m32 * b.m22 + a.m33 * b.m32,
        a.m30 * b.m03 + a.m31 * b.m13 + a.m32 * b.m23 + a.m33 * b.m33);

    /// <summary>Transforms the point, which counts as a column vector despite the order of the operands.</summary>
    public static SVector3 operator *(SVector3 point, in SFixMatrix m) =>
        new SFixMatrix3(m) * point + new SVector3(m.m03, m.m13, m.m23);

    /// <summary>
    /// Compares exactly, without tolerance: two matrices that reach the same transform by different
    /// steps can differ through rounding.
    /// </summary>
    public static bool operator ==(in SFixMatrix a, in SFixMatrix b) =>
        a.m00 == b.m00 && a.m01 == b.m01 && a.m02 == b.m02 && a.m03 == b.m03
        && a.m10 == b.m10 && a.m11 == b.m11 && a.m12 == b.m12 && a.m13 == b.m13
        && a.m20 == b.m20 && a.m21 == b.m21 && a.m22 == b.m22 && a.m23 == b.m23
        && a.m30 == b.m30 && a.m31 == b.m31 && a.m32 == b.m32 && a.m33 == b.m33;

    public static bool operator !=(in SFixMatrix a, in SFixMatrix b) => !(a == b);
    public bool Equals(SFixMatrix other) => this == other;
    public override bool Equals(object? other) => other is SFixMatrix matrix && this == matrix;
    /// <summary>
    /// Uses just the position and `m00`. Equal matrices still get equal hashes, while those that
    /// differ only in other elements collide.
    /// </summary>
    public override int GetHashCode() => new SVector3(m03, m13, m23).GetHashCode() ^ m00.GetHashCode();
}
