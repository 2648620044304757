using FloatQuaternion = System.Numerics.Quaternion;

namespace Vela;

/// <summary>Rotation as a quaternion of `SFix` numbers, for matrices and `FixTransformNode`. Everything else uses
/// `FixQuaternion`.</summary>
public readonly struct SFixQuaternion : IEquatable<SFixQuaternion>
{
    /// <summary>1/10000: shorter lengths count as zero.</summary>
    static SFix Epsilon => SFix.FromRaw(6);
    /// <summary>0.4999: gimbal lock threshold for sin(pitch) / 2.</summary>
    static SFix GimbalLockThreshold => SFix.FromRaw(32761);

    public readonly SFix x;
    public readonly SFix y;
    public readonly SFix z;
    public readonly SFix w;

    public static SFixQuaternion identity => new(0, 0, 0, 1);

    public SFixQuaternion(SFix x, SFix y, SFix z, SFix w)
    {
        this.x = x;
        this.y = y;
        this.z = z;
        this.w = w;
    }

    /// <summary>Copies the components: unlike `FixQuaternion`, without converting between coordinate systems.</summary>
    public SFixQuaternion(FloatQuaternion q) : this(q.X, q.Y, q.Z, q.W) { }

    /// <summary>Returns the rotation by `angle` (in radians) about a unit axis.</summary>
    public static SFixQuaternion AngleAxis(SFix angle, SVector3 axis)
    {
        SFix half = angle / 2;
        SFix sin = SFix.Sin(half);
        return new(sin * axis.x, sin * axis.y, sin * axis.z, SFix.Cos(half));
    }

    public static SFixQuaternion FromEulerAngles(SFix first, SFix second, SFix third)
    {
        SFix c1 = SFix.Cos(first / 2), s1 = SFix.Sin(first / 2);
        SFix c2 = SFix.Cos(second / 2), s2 = SFix.Sin(second / 2);
        SFix c3 = SFix.Cos(third / 2), s3 = SFix.Sin(third / 2);
        return new(
            c2 * c3 * s1 + s2 * s3 * c1,
            s2 * c3 * c1 + c2 * s3 * s1,
            c2 * s3 * c1 - s2 * c3 * s1,
            c2 * c3 * c1 - s2 * s3 * s1);
    }

    /// <summary>Combines two rotations: first `b`, then `a`.</summary>
    public static SFixQuaternion operator *(SFixQuaternion a, SFixQuaternion b) => new(
        a.w * b.x + a.x * b.w + a.y * b.z - a.z * b.y,
        a.w * b.y + a.y * b.w + a.z * b.x - a.x * b.z,
        a.w * b.z + a.z * b.w + a.x * b.y - a.y * b.x,
        a.w * b.w - a.x * b.x - a.y * b.y - a.z * b.z);

    /// <summary>Rotates the vector.</summary>
    public static SVector3 operator *(SFixQuaternion q, SVector3 v)
    {
        var axis = new SVector3(q.x, q.y, q.z);
        SVector3 cross = axis.Cross(v);
        SVector3 doubleCross = axis.Cross(cross);
        return v + cross * (q.w * 2) + doubleCross * SFix.kTwo;
    }

    public static SFixQuaternion operator *(SFixQuaternion q, SFix s) => new(q.x * s, q.y * s, q.z * s, q.w * s);

    public static SFixQuaternion operator -(SFixQuaternion q) => new(-q.x, -q.y, -q.z, -q.w);

    SFix SquaredLength() => x * x + y * y + z * z + w * w;

    public SFix Magnitude()
    {
        SFix length = SFix.Sqrt(SquaredLength());
        return length < Epsilon ? default : length;
    }

    /// <summary>Returns the opposite rotation. Only valid for unit quaternions.</summary>
    public SFixQuaternion Inverse()
    {
        SFix length = Magnitude();
        return length.rawValue == 0 ? identity : new SFixQuaternion(-x, -y, -z, w) * (SFix.kOne / length);
    }

    public SFixQuaternion Normalized()
    {
        SFix square = SquaredLength();
        if (square < Epsilon)
            return identity;
        // For squares close to 1, 2 / (1 + square) is accurate enough, and saves the square root.
        if (SFix.Abs(SFix.kOne - square) < Epsilon)
            return this * (SFix.kTwo / (SFix.kOne + square));
        return this * (SFix.kOne / SFix.Sqrt(square));
    }

    public void ToAngleAxis(out SFix angle, out SVector3 axis)
    {
        angle = SFix.Acos(w) * 2;
        SFix sin = SFix.Sqrt(SFix.kOne - w * w);
        axis = new(x, y, z);
        if (sin >= Epsilon)
            axis /= sin;
    }

    /// <summary>Returns the same rotation with its angle multiplied by `t`.</summary>
    public SFixQuaternion ScaleAngle(SFix t)
    {
        ToAngleAxis(out SFix angle, out SVector3 axis);
        if (angle > SFix.kPi)
            angle -= SFix.kPiTimes2;
        return AngleAxis(angle * t % SFix.kPiTimes2, axis).Normalized();
    }

    internal SFixMatrix3 ToRotationMatrix()
    {
        SFix xx = x * x, xy = x * y, xz = x * z, xw = x * w;
        SFix yy = y * y, yz = y * z, yw = y * w, zz = z * z, zw = z * w;
        return new(
            SFix.kOne - (yy + zz) * 2, (xy - zw) * 2, (xz + yw) * 2,
            (xy + zw) * 2, SFix.kOne - (xx + zz) * 2, (yz - xw) * 2,
            (xz - yw) * 2, (yz + xw) * 2, SFix.kOne - (xx + yy) * 2);
    }

    /// <summary>Splits the rotation into three angles in radians, as `ToEulerAnglesFix` does. Only for the screen: uses
    /// floating-point trigonometry, which differs between machines.</summary>
#pragma warning disable RS0030 // For the screen.
    public void ToEulerAngles(out float first, out float second, out float third)
    {
        SFix pitch = x * z + y * w;
        if ((float)pitch is > 0.49999f or < -0.49999f)
        {
            int side = pitch.rawValue > 0 ? 1 : -1;
            first = 0;
            second = side * (MathF.PI / 2);
            third = side * 2 * MathF.Atan2((float)x, (float)y);
            return;
        }
        first = MathF.Atan2((float)(x * 2 * w - z * 2 * y), (float)(SFix.kOne - x * x * 2 - y * y * 2));
        second = MathF.Asin((float)(x * 2 * z + y * 2 * w));
        third = MathF.Atan2((float)(z * 2 * w - x * 2 * y), (float)(SFix.kOne - z * z * 2 - y * y * 2));
    }
#pragma warning restore RS0030

    /// <summary>Splits the rotation into one about z by `third`, then about y by `second`, then about x by `first`, in radians.
    /// The result is identical on every machine.</summary>
    public void ToEulerAnglesFix(out SFix first, out SFix second, out SFix third)
    {
        SFix pitch = x * z + y * w;
        if (pitch > GimbalLockThreshold || pitch < -GimbalLockThreshold)
        {
            int side = pitch.rawValue > 0 ? 1 : -1;
            first = default;
            second = SFix.kPiOver2 * side;
            third = SFix.Atan2(x, y) * (2 * side);
            return;
        }
        first = SFix.Atan2(x * 2 * w - z * 2 * y, SFix.kOne - x * x * 2 - y * y * 2);
        second = SFix.Asin(x * 2 * z + y * 2 * w);
        third = SFix.Atan2(z * 2 * w - x * 2 * y, SFix.kOne - z * z * 2 - y * y * 2);
    }

    public static bool operator ==(SFixQuaternion a, SFixQuaternion b) => a.x == b.x && a.y == b.y && a.z == b.z && a.w == b.w;
    public static bool operator !=(SFixQuaternion a, SFixQuaternion b) => !(a == b);
    public bool Equals(SFixQuaternion other) => this == other;
    public override bool Equals(object? other) => other is SFixQuaternion q && this == q;
    public override int GetHashCode() => new SVector3(x, y, z).GetHashCode() ^ w.GetHashCode();

    public override string ToString() => $"{x} {y} {z}";
}
