using System.Runtime.CompilerServices;
using Simulation;
using Float3 = System.Numerics.Vector3;

namespace Vela;

/// <summary>The match's standard type for positions, velocities and directions, in fixed point: 10000 is one metre. x runs along
/// the pitch, z is up. The scene has y up, so conversions to and from it swap y and z. For "raw" angles see `SFixMath`.</summary>
public readonly struct FixVector3 : IEquatable<FixVector3>
{
    const long One10000 = 10000;

    public readonly long x;
    public readonly long y;
    public readonly long z;

    public static FixVector3 Zero => default;
    public static FixVector3 One => new(One10000, One10000, One10000);
    public static FixVector3 UnitX => new(One10000, 0, 0);
    public static FixVector3 UnitY => new(0, One10000, 0);
    public static FixVector3 UnitZ => new(0, 0, One10000);
    public static FixVector3 NegUnitX => new(-One10000, 0, 0);
    public static FixVector3 NegUnitY => new(0, -One10000, 0);

    public FixVector3(long x, long y, long z)
    {
        this.x = x;
        this.y = y;
        this.z = z;
    }

    /// <summary>Truncates numbers that already count ten-thousandths. For metres use `FromMetres`.</summary>
    public FixVector3(SFix x, SFix y, SFix z) : this((long)x, (long)y, (long)z) { }

    public static FixVector3 CreateUniform(long value) => new(value, value, value);

    /// <summary>Converts metres to ten-thousandths.</summary>
    public static FixVector3 FromMetres(SFix x, SFix y, SFix z) =>
        new(x.rawValue * One10000 / SFix.kOneRaw, y.rawValue * One10000 / SFix.kOneRaw, z.rawValue * One10000 / SFix.kOneRaw);

    public static FixVector3 FromSVector3(SVector3 vector) => FromMetres(vector.x, vector.y, vector.z);

    public static FixVector3 FromSceneVector(Float3 vector) =>
        new((long)(vector.X * 10000f), (long)(vector.Z * 10000f), (long)(vector.Y * 10000f));

    public SVector3 ToSVector3() => new(ToSFix(x), ToSFix(y), ToSFix(z));

    public Float3 ToSceneVector() => new(x / 10000f, z / 10000f, y / 10000f);

    /// <summary>Converts to metres, without the swap of y and z.</summary>
    public Float3 ToFloatVector() => new(x / 10000f, y / 10000f, z / 10000f);

    public FixVector3 WithX(long value) => new(value, y, z);
    public FixVector3 WithY(long value) => new(x, value, z);
    public FixVector3 WithZ(long value) => new(x, y, value);

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public static FixVector3 operator +(FixVector3 a, FixVector3 b) => new(a.x + b.x, a.y + b.y, a.z + b.z);
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public static FixVector3 operator -(FixVector3 a, FixVector3 b) => new(a.x - b.x, a.y - b.y, a.z - b.z);
    public static FixVector3 operator +(FixVector3 v, long n) => new(v.x + n, v.y + n, v.z + n);
    public static FixVector3 operator -(FixVector3 v, long n) => new(v.x - n, v.y - n, v.z - n);
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public static FixVector3 operator -(FixVector3 v) => new(-v.x, -v.y, -v.z);
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public static FixVector3 operator *(FixVector3 v, long n) => new(v.x * n, v.y * n, v.z * n);

    /// <summary>Rounds towards zero, unlike the product of two `SFix`, which rounds down.</summary>
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public static FixVector3 operator *(FixVector3 v, SFix s) =>
        new(v.x * s.rawValue / SFix.kOneRaw, v.y * s.rawValue / SFix.kOneRaw, v.z * s.rawValue / SFix.kOneRaw);

    /// <summary>Inlined because most divisors are constants: the compiler can then avoid the division.</summary>
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public static FixVector3 operator /(FixVector3 v, long n) =>
        new(SFixMath.Div(v.x, n), SFixMath.Div(v.y, n), SFixMath.Div(v.z, n));

    public static FixVector3 operator /(FixVector3 v, SFix s) =>
        new(Divide(v.x, s.rawValue), Divide(v.y, s.rawValue), Divide(v.z, s.rawValue));

    static long Divide(long value, long raw) => SFixMath.Div(value << 32, raw) / SFix.kOneRaw;

    /// <summary>Returns the component-wise product.</summary>
    public static FixVector3 Scale(FixVector3 a, FixVector3 b) =>
        new(a.x * b.x / One10000, a.y * b.y / One10000, a.z * b.z / One10000);

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public static long Dot(FixVector3 a, FixVector3 b) => (a.x * b.x + a.y * b.y + a.z * b.z) / One10000;

    public static FixVector3 Cross(FixVector3 a, FixVector3 b) =>
        new((a.y * b.z - a.z * b.y) / One10000, (a.z * b.x - a.x * b.z) / One10000, (a.x * b.y - a.y * b.x) / One10000);

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public static long Distance(FixVector3 a, FixVector3 b) => (a - b).Magnitude();

    public FixVector3 Abs() => new(x < 0 ? -x : x, y < 0 ? -y : y, z < 0 ? -z : z);

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public FixVector3 FlattenZ() => new(x, y, 0);

    /// <summary>Returns the squared length. 100,000,000 is one square metre.</summary>
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public long SqrMagnitude() => x * x + y * y + z * z;

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public long Magnitude() => SFixMath.IntSqrt(SqrMagnitude());

    /// <summary>Returns the unit vector in the same direction; zero stays zero.</summary>
    public FixVector3 Normalized()
    {
        if (this == default)
            MatchDebugLog.Log("Trying to nomalize 0 vector");
        return NormalizedOr(default);
    }

    public FixVector3 NormalizedOr(FixVector3 fallback) => this == default ? fallback : NormalizedBy(Magnitude());

    /// <summary>Returns the unit vector, for callers who already know the length of this vector. `length` is only 0 if the vector
    /// is zero or its square has overflowed.</summary>
    public FixVector3 NormalizedBy(long length)
    {
        if (length == 0) return default;
        // Skips a slow division for horizontal vectors, which are the most common.
        return new(x * One10000 / length, y * One10000 / length, z == 0 ? 0 : z * One10000 / length);
    }

    public FixVector3 NormalizedTo(long length)
    {
        if (this == default)
        {
            MatchDebugLog.Log("Trying to nomalize 0 vector");
            return this;
        }
        return this * SFixMath.Div(length * One10000, Magnitude()) / One10000;
    }

    /// <summary>Returns the vector, lengthened by `amount`.</summary>
    public FixVector3 Extend(long amount) => NormalizedTo(amount + Magnitude());

    public FixVector3 ClampedMagnitude(long max)
    {
        long length = Magnitude();
        return length <= max ? this : NormalizedBy(length).WithLength(max);
    }

    /// <summary>Returns this point, moved towards `deviant` until they are at most `maxDeviation` apart.</summary>
    public FixVector3 EnforceMaximumDeviation(FixVector3 deviant, long maxDeviation)
    {
        FixVector3 difference = deviant - this;
        if (difference.SqrMagnitude() <= maxDeviation * maxDeviation) return this;
        long excess = difference.Magnitude() - maxDeviation;
        return excess > 0 ? this + difference.Normalized().WithLength(excess) : this;
    }

    /// <summary>Scales this unit vector to a length.</summary>
    public FixVector3 WithLength(long length) => new(x * length / One10000, y * length / One10000, z * length / One10000);

    /// <summary>Returns the direction on the ground in radians, from 0 to a full turn.</summary>
    public SFix HeadingAngle()
    {
        SFix angle = ToSFix(SFixMath.Atan2Raw(y, x));
        return angle.rawValue < 0 ? angle + SFix.kPiTimes2 : angle;
    }

    public long HeadingRaw()
    {
        long angle = SFixMath.Atan2Raw(y, x);
        return angle < 0 ? angle + SFixMath.RawPiTimes2 : angle;
    }

    /// <summary>Returns the signed angle on the ground from `other` to this direction: positive to the left.</summary>
    public SFix AngleTo(FixVector3 other) => SFixMath.Wrap(-SFix.kPi, SFix.kPi, -ToSFix(RawAngleFrom(other)));

    public long AngleToRaw(FixVector3 other) => SFixMath.WrapLong(-SFixMath.RawPi, SFixMath.RawPi, -RawAngleFrom(other));

    /// <summary>Whether this direction lies to the left of `other`, which means that `AngleToRaw` is above 0.</summary>
    public bool LiesLeftOf(FixVector3 other) => SFixMath.IsAtan2Negative(x * other.y - y * other.x, y * other.y + x * other.x);

    long RawAngleFrom(FixVector3 other) => SFixMath.Atan2Raw(x * other.y - y * other.x, y * other.y + x * other.x);

    /// <summary>Rotates to the left on the ground.</summary>
    public FixVector3 RotateXY(SFix angle) => RotateXY(SFix.Cos(angle), SFix.Sin(angle));

    /// <summary>Rotates to the left on the ground by an angle given as cosine and sine. Faster for many vectors and the same
    /// angle.</summary>
    public FixVector3 RotateXY(SFix cos, SFix sin)
    {
        SFix fixX = SFix.FromInt(x);
        SFix fixY = SFix.FromInt(y);
        return new((long)(fixX * cos - fixY * sin), (long)(fixY * cos + fixX * sin), z);
    }

    /// <summary>Rotates about the y axis.</summary>
    public FixVector3 RotateXZ(SFix angle)
    {
        SFix cos = SFix.Cos(angle);
        SFix sin = SFix.Sin(angle);
        SFix fixX = SFix.FromInt(x);
        SFix fixZ = SFix.FromInt(z);
        return new((long)(fixX * cos + fixZ * sin), y, (long)(fixZ * cos - fixX * sin));
    }

    public FixVector3 RotateXYRaw(long angle) => RotateXYRaw(SFixMath.CosRaw(angle), SFixMath.SinRaw(angle));

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public FixVector3 RotateXYRaw(long cos, long sin) =>
        new((x * cos - y * sin) / One10000, (y * cos + x * sin) / One10000, z);

    /// <summary>Returns this direction if it lies between `v1` and `v2`, otherwise the nearer of the two.</summary>
    public FixVector3 GetClamped2D(FixVector3 v1, FixVector3 v2)
    {
        int side = SFixMath.Sign(v2.AngleTo(v1));
        SFix angle1 = AngleTo(v1);
        SFix angle2 = AngleTo(v2);
        if (SFixMath.Sign(angle1) == side && SFixMath.Sign(angle2) != side)
            return this;
        return SFix.Abs(angle1) < SFix.Abs(angle2) ? v1 : v2;
    }

    static SFix ToSFix(long value) => SFix.FromRaw((value << SFix.kFractionBits) / One10000);

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public static bool operator ==(FixVector3 a, FixVector3 b) => a.x == b.x && a.y == b.y && a.z == b.z;
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public static bool operator !=(FixVector3 a, FixVector3 b) => !(a == b);
    public bool Equals(FixVector3 other) => this == other;
    public override bool Equals(object? other) => other is FixVector3 vector && this == vector;
    public override int GetHashCode() => (int)(x * 73856093 ^ y * 19349663 ^ z * 83492791);

    public override string ToString() => $"{x} {y} {z}";

    /// <summary>Writes the vector to the match's debug log.</summary>
    public void Print() => MatchDebugLog.LogTrace("X == {0} Y== {1} Z== {2}", x, y, z);
}
