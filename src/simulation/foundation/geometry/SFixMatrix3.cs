/*
 * Does the 3 x 3 arithmetic behind `SFixMatrix`, where a translation has no place.
 * `SFixQuaternion` supplies rotations in this form, `SetTRS` multiplies them by a scale matrix,
 * and the point transform of `SFixMatrix` extracts this part again to apply it.
 */
namespace Vela;

/// <summary>The rotation and scale of an `SFixMatrix`.</summary>
readonly struct SFixMatrix3
{
    public readonly SFix m00, m01, m02;
    public readonly SFix m10, m11, m12;
    public readonly SFix m20, m21, m22;

    public static SFixMatrix3 zero => default;
    public static SFixMatrix3 identity => new(1, 0, 0, 0, 1, 0, 0, 0, 1);

    public SFixMatrix3(SFix m00, SFix m01, SFix m02, SFix m10, SFix m11, SFix m12, SFix m20, SFix m21, SFix m22)
    {
        (this.m00, this.m01, this.m02) = (m00, m01, m02);
        (this.m10, this.m11, this.m12) = (m10, m11, m12);
        (this.m20, this.m21, this.m22) = (m20, m21, m22);
    }

    /// <summary>
    /// Drops the last column and the bottom row, so a vector multiplied by the result is turned and
    /// scaled but not moved.
    /// </summary>
    public SFixMatrix3(in SFixMatrix m) : this(m.m00, m.m01, m.m02, m.m10, m.m11, m.m12, m.m20, m.m21, m.m22) { }

    /// <summary>Indexed row by row.</summary>
    public SFix this[int position] => position switch
    {
        0 => m00,
        1 => m01,
        2 => m02,
        3 => m10,
        4 => m11,
        5 => m12,
        6 => m20,
        7 => m21,
        8 => m22,
        _ => throw new IndexOutOfRangeException("The index into a 3 x 3 matrix must be from 0 to 8."),
    };

    /// <summary>
    /// As with the 4 x 4 product, `b` acts first on a column vector.
    /// </summary>
    public static SFixMatrix3 operator *(in SFixMatrix3 a, in SFixMatrix3 b) => new(
        a.m00 * b.m00 + a.m01 * b.m10 + a.m02 * b.m20,
        a.m00 * b.m01 + a.m01 * b.m11 + a.m02 * b.m21,
        a.m00 * b.m02 + a.m01 * b.m12 + a.m02 * b.m22,
        a.m10 * b.m00 + a.m11 * b.m10 + a.m12 * b.m20,
        a.m10 * b.m01 + a.m11 * b.m11 + a.m12 * b.m21,
        a.m10 * b.m02 + a.m11 * b.m12 + a.m12 * b.m22,
        a.m20 * b.m00 + a.m21 * b.m10 + a.m22 * b.m20,
        a.m20 * b.m01 + a.m21 * b.m11 + a.m22 * b.m21,
        a.m20 * b.m02 + a.m21 * b.m12 + a.m22 * b.m22);

    /// <summary>
    /// Each result component is a matrix row times the column vector. With the rows (0, -1, 0), (1,
    /// 0, 0), (0, 0, 1), a quarter turn about z, (1, 0, 0) becomes (0, 1, 0); with the operands
    /// swapped it becomes (0, -1, 0).
    /// </summary>
    public static SVector3 operator *(in SFixMatrix3 m, SVector3 v) => new(
        m.m00 * v.x + m.m01 * v.y + m.m02 * v.z,
        m.m10 * v.x + m.m11 * v.y + m.m12 * v.z,
        m.m20 * v.x + m.m21 * v.y + m.m22 * v.z);

    /// <summary>Multiplies a row vector by the matrix. A rotation matrix then rotates the other way than with m * v.</summary>
    public static SVector3 operator *(SVector3 v, in SFixMatrix3 m) => new(
        v.x * m.m00 + v.y * m.m10 + v.z * m.m20,
        v.x * m.m01 + v.y * m.m11 + v.z * m.m21,
        v.x * m.m02 + v.y * m.m12 + v.z * m.m22);
}
