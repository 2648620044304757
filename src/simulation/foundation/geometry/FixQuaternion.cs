using System.Globalization;
using FloatQuaternion = System.Numerics.Quaternion;

namespace Vela;

/// <summary>The match's standard type for rotations: a quaternion in fixed point, where 10000 is 1.0. z is up, as in
/// `FixVector3`. The quaternion's length must stay close to 1, or products of components overflow 32 bits.</summary>
public readonly struct FixQuaternion : IEquatable<FixQuaternion>
{
    const int One = 10000;
    const int OneSquared = One * One;
    /// <summary>Gimbal lock threshold for sin(pitch) / 2: beyond it, two of the three Euler angles turn about the same
    /// axis.</summary>
    const int GimbalLockThreshold = 49999000;

    public readonly int x;
    public readonly int y;
    public readonly int z;
    public readonly int w;

    public static FixQuaternion identity => new(0, 0, 0, One);

    /// <summary>Whether this is the identity. Rounding may leave `w` one unit short.</summary>
    public bool IsIdentity => (x | y | z) == 0 && w is One or One - 1;

    public FixQuaternion(int x, int y, int z, int w)
    {
        this.x = x;
        this.y = y;
        this.z = z;
        this.w = w;
    }

    public static FixQuaternion FromArray(int[] values) => new(values[0], values[1], values[2], values[3]);

    /// <summary>Converts from scene coordinates, which have y up and the opposite handedness.</summary>
    public static FixQuaternion FromFloatQuaternion(FloatQuaternion q) =>
        new((int)(q.X * 10000f), (int)(q.Z * 10000f), (int)(q.Y * 10000f), (int)(q.W * -10000f));

    /// <summary>Converts to scene coordinates.</summary>
    public FloatQuaternion ToFloatQuaternion() => new(-x / 10000f, -z / 10000f, -y / 10000f, w / 10000f);

    public static FixQuaternion FromSFix(SFix x, SFix y, SFix z, SFix w) =>
        new((int)(x * One), (int)(y * One), (int)(z * One), (int)(w * One));

    public SFixQuaternion ToSFixQuaternion() => new(Fraction(x), Fraction(y), Fraction(z), Fraction(w));

    static SFix Fraction(int value) => new(value, One);

    /// <summary>Returns the rotation by `angle` (in radians) about a unit axis.</summary>
    public static FixQuaternion SetAngleAxis(SFix angle, SVector3 axis)
    {
        SFix half = angle * SFix.kHalf;
        SFix sin = SFix.Sin(half);
        return FromSFix(sin * axis.x, sin * axis.y, sin * axis.z, SFix.Cos(half));
    }

    /// <summary>Returns a rotation by `a` about x, then by `c` about z, then by `b` about y, in radians. `ToEulerAngles` uses
    /// another order.</summary>
    public static FixQuaternion FromEulerAngles(SFix a, SFix b, SFix c)
    {
        SFix cosB = SFix.Cos(b / 2), sinB = SFix.Sin(b / 2);
        SFix cosC = SFix.Cos(c / 2), sinC = SFix.Sin(c / 2);
        SFix cosA = SFix.Cos(a / 2), sinA = SFix.Sin(a / 2);
        SFix cosBoth = cosB * cosC;
        SFix sinBoth = sinB * sinC;
        return FromSFix(
            cosBoth * sinA + sinBoth * cosA,
            sinB * cosC * cosA + cosB * sinC * sinA,
            cosB * sinC * cosA - sinB * cosC * sinA,
            cosBoth * cosA - sinBoth * sinA);
    }

    /// <summary>Combines two rotations: first `b`, then `a`.</summary>
    public static FixQuaternion operator *(FixQuaternion a, FixQuaternion b) => new(
        (a.x * b.w + a.w * b.x + a.y * b.z - a.z * b.y) / One,
        (a.y * b.w + a.w * b.y + a.z * b.x - a.x * b.z) / One,
        (a.z * b.w + a.w * b.z + a.x * b.y - a.y * b.x) / One,
        (a.w * b.w - a.x * b.x - a.y * b.y - a.z * b.z) / One);

    /// <summary>Rotates the vector.</summary>
    public static FixVector3 operator *(FixQuaternion q, FixVector3 v)
    {
        var axis = new FixVector3(q.x, q.y, q.z);
        FixVector3 cross = FixVector3.Cross(axis, v);
        FixVector3 doubleCross = FixVector3.Cross(axis, cross);
        return v + cross * 2 * q.w / One + doubleCross * 2;
    }

    public static FixQuaternion operator *(FixQuaternion q, SFix s) =>
        new((int)(s * q.x), (int)(s * q.y), (int)(s * q.z), (int)(s * q.w));

    public static FixQuaternion operator /(FixQuaternion q, int n) => new(
        (int)SFixMath.Div(q.x, n), (int)SFixMath.Div(q.y, n), (int)SFixMath.Div(q.z, n), (int)SFixMath.Div(q.w, n));

    public static FixQuaternion operator -(FixQuaternion q) => new(-q.x, -q.y, -q.z, -q.w);

    int Dot(FixQuaternion other) => x * other.x + y * other.y + z * other.z + w * other.w;

    public int Length() => (int)SFixMath.IntSqrt(Dot(this));

    public FixQuaternion Normalized()
    {
        int square = Dot(this);
        if (square == 0)
            return identity;
        int factor = (int)SFixMath.Div(OneSquared, SFixMath.IntSqrt(square));
        return new(x * factor / One, y * factor / One, z * factor / One, w * factor / One);
    }

    /// <summary>Returns the opposite rotation. Only valid for unit quaternions.</summary>
    public FixQuaternion Inverse()
    {
        int length = Length();
        return length == 0 ? identity : new(x * -One / length, y * -One / length, z * -One / length, w * One / length);
    }

    /// <summary>Returns the rotation that leads from this one to `other`.</summary>
    public FixQuaternion RotationTo(FixQuaternion other) => other * Inverse();

    /// <summary>Returns the angle between two rotations in 1/10000 radians, from 0 to a full turn: q and -q are the same
    /// rotation, but count as a full turn apart.</summary>
    public long AngleTo(FixQuaternion other) => SFixMath.AcosRaw(SFixMath.ClampLong(Dot(other) / One, -One, One)) * 2;

    /// <summary>Interpolates spherically along the shorter arc, from this rotation (t = 0) to `other` (t = 1).</summary>
    public FixQuaternion Slerp(SFix t, FixQuaternion other)
    {
        long dot = Dot(other);
        if (dot < 0)
        {
            other = -other;
            dot = -dot;
        }
        if (dot >= OneSquared)
            return this;

        long cos = dot / One;
        long angle = SFixMath.AcosRaw(cos);
        int sin = (int)SFixMath.IntSqrt(OneSquared - cos * cos);
        if (sin == 0)
            return new(x / 2 + other.x / 2, y / 2 + other.y / 2, z / 2 + other.z / 2, w / 2 + other.w / 2);

        int weight = (int)SFixMath.SinRaw((long)((SFix.kOne - t) * angle)) * One / sin;
        int otherWeight = (int)SFixMath.SinRaw((long)(t * angle)) * One / sin;
        return Blend(weight, other, otherWeight).Normalized();
    }

    /// <summary>Interpolates linearly from this rotation (t = 0) to `other` (t = 10000), and normalises the result. Cheaper than
    /// `Slerp`, and accurate enough for rotations close to each other.</summary>
    public FixQuaternion LerpNormalized(long t, FixQuaternion other) => Blend((int)(One - t), other, (int)t).Normalized();

    FixQuaternion Blend(int weight, FixQuaternion other, int otherWeight) => new(
        (x * weight + other.x * otherWeight) / One,
        (y * weight + other.y * otherWeight) / One,
        (z * weight + other.z * otherWeight) / One,
        (w * weight + other.w * otherWeight) / One);

    public void ToAngleAxis(out SFix angle, out SVector3 axis)
    {
        SFix cos = Fraction(w);
        angle = SFix.kTwo * SFix.Acos(cos);
        SFix sin = SFix.Sqrt(SFix.kOne - cos * cos);
        axis = new(Fraction(x), Fraction(y), Fraction(z));
        if (sin >= SFix.kEpsilon)
            axis /= sin;
    }

    /// <summary>Returns the same rotation with its angle multiplied by `t`.</summary>
    public FixQuaternion ScaleAngle(SFix t)
    {
        ToAngleAxis(out SFix angle, out SVector3 axis);
        if (angle > SFix.kPi)
            angle -= SFix.kPiTimes2;
        return SetAngleAxis(angle * t % SFix.kPiTimes2, axis).Normalized();
    }

    /// <summary>Splits the rotation into one about z by `c`, then about y by `b`, then about x by `a`, in radians.</summary>
    public void ToEulerAngles(out SFix a, out SFix b, out SFix c)
    {
        ToEulerAnglesRaw(out long rawA, out long rawB, out long rawC);
        a = SFix.FromInt(rawA) / One;
        b = SFix.FromInt(rawB) / One;
        c = SFix.FromInt(rawC) / One;
    }

    /// <summary>Does the same as `ToEulerAngles`, in 1/10000 radians.</summary>
    public void ToEulerAnglesRaw(out long a, out long b, out long c)
    {
        int pitch = z * x + w * y;
        if (pitch is > GimbalLockThreshold or < -GimbalLockThreshold)
        {
            int side = pitch > 0 ? 1 : -1;
            a = 0;
            b = side * SFixMath.RawPiOver2;
            c = side * 2 * SFixMath.Atan2Raw(x, y);
            return;
        }
        a = SFixMath.Atan2Raw(2 * (x * w) - 2 * (z * y), OneSquared - 2L * (x * x) - 2L * (y * y));
        b = SFixMath.AsinRaw(2 * pitch / One);
        c = SFixMath.Atan2Raw(2 * (z * w) - 2 * (x * y), OneSquared - 2L * (z * z) - 2L * (y * y));
    }

    public static bool operator ==(FixQuaternion a, FixQuaternion b) => a.x == b.x && a.y == b.y && a.z == b.z && a.w == b.w;
    public static bool operator !=(FixQuaternion a, FixQuaternion b) => !(a == b);
    public bool Equals(FixQuaternion other) => this == other;
    public override bool Equals(object? other) => other is FixQuaternion q && this == q;
    public override int GetHashCode() => x * 73856093 ^ y * 19349663 ^ z * 83492791 ^ w;

    public override string ToString() =>
        string.Create(CultureInfo.InvariantCulture, $"{x:f4} {y:f4} {z:f4} {w:f4}");
}
