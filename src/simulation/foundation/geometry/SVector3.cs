using Simulation;
using Float3 = System.Numerics.Vector3;

namespace Vela;

/// <summary>Vector of `SFix` numbers with z up, for matrices, formations, and the physics of kicks and touches. Everything else
/// uses `FixVector3`. The scene has y up: see `RevertToVec3`.</summary>
public readonly struct SVector3 : IEquatable<SVector3>
{
    /// <summary>Distances up to this raw value count as zero.</summary>
    const long DistanceTolerance = 5;

    public readonly SFix x;
    public readonly SFix y;
    public readonly SFix z;

    public static SVector3 zero => default;
    public static SVector3 SVOne => new(1);
    public static SVector3 SV100 => new(1, 0, 0);
    public static SVector3 SV010 => new(0, 1, 0);
    public static SVector3 SV001 => new(0, 0, 1);
    public static SVector3 SVm100 => new(-1, 0, 0);
    public static SVector3 SV0m10 => new(0, -1, 0);
    public static SVector3 SV00m1 => new(0, 0, -1);

    public SVector3(SFix x, SFix y, SFix z)
    {
        this.x = x;
        this.y = y;
        this.z = z;
    }

    public SVector3(int value) : this(value, value, value) { }

    /// <summary>Converts from scene coordinates: swaps y and z.</summary>
    public SVector3(Float3 vector) : this(vector.X, vector.Z, vector.Y) { }

    /// <summary>Creates the vector (0, 0, -1), rotated by `rotation`.</summary>
    public SVector3(SFixQuaternion rotation)
    {
        SFixQuaternion turned = rotation * new SFixQuaternion(0, 0, -1, 0) * rotation.Inverse();
        (x, y, z) = (turned.x, turned.y, turned.z);
    }

    public static SVector3 operator +(SVector3 a, SVector3 b) => new(a.x + b.x, a.y + b.y, a.z + b.z);
    public static SVector3 operator -(SVector3 a, SVector3 b) => new(a.x - b.x, a.y - b.y, a.z - b.z);
    public static SVector3 operator +(SVector3 vec, SFix value) => new(vec.x + value, vec.y + value, vec.z + value);
    public static SVector3 operator -(SVector3 vec, SFix value) => new(vec.x - value, vec.y - value, vec.z - value);
    public static SVector3 operator -(SVector3 vec) => new(-vec.x, -vec.y, -vec.z);
    public static SVector3 operator *(SVector3 vec, SFix scalar) => new(vec.x * scalar, vec.y * scalar, vec.z * scalar);
    public static SVector3 operator *(SVector3 a, SVector3 b) => new(a.x * b.x, a.y * b.y, a.z * b.z);
    public static SVector3 operator /(SVector3 vec, SFix scalar) => new(vec.x / scalar, vec.y / scalar, vec.z / scalar);
    public static SVector3 operator /(SVector3 vec, int scalar) => new(vec.x / scalar, vec.y / scalar, vec.z / scalar);
    public static SVector3 operator /(SVector3 a, SVector3 b) => new(a.x / b.x, a.y / b.y, a.z / b.z);

    public static bool operator ==(SVector3 a, SVector3 b) => a.x == b.x && a.y == b.y && a.z == b.z;
    public static bool operator !=(SVector3 a, SVector3 b) => !(a == b);

    /// <summary>Compares x first, then y, then z.</summary>
    public static bool operator <(SVector3 a, SVector3 b) => a.x != b.x ? a.x < b.x : a.y != b.y ? a.y < b.y : a.z < b.z;
    public static bool operator >(SVector3 a, SVector3 b) => b < a;

    public SFix Dot(SVector3 other) => x * other.x + y * other.y + z * other.z;

    public SVector3 Cross(SVector3 other) =>
        new(y * other.z - z * other.y, z * other.x - x * other.z, x * other.y - y * other.x);

    public SFix GetLength() => this == default ? default : SFix.Sqrt(Dot(this));

    public SFix GetDistance(SVector3 other)
    {
        SFix distance = (this - other).GetLength();
        return distance.rawValue <= DistanceTolerance ? default : distance;
    }

    public SFix GetDistanceSquare(SVector3 other)
    {
        SVector3 difference = this - other;
        SFix square = difference.Dot(difference);
        return square.rawValue <= DistanceTolerance ? default : square;
    }

    /// <summary>Returns the unit vector in the same direction; vectors whose length rounds to zero become zero.</summary>
    public SVector3 GetNormalized()
    {
        if (this == default)
            MatchDebugLog.Log("Trying to nomalize 0 vector");
        return this * (SFix.kOne / GetLength());
    }

    public SVector3 GetNormalized(SVector3 fallback)
    {
        SFix length = GetLength();
        return length.rawValue == 0 ? fallback : this * (SFix.kOne / length);
    }

    public SVector3 GetNormalizedTo(SFix length)
    {
        if (this == default)
            MatchDebugLog.Log("Trying to nomalize 0 vector");
        return this * (length / GetLength());
    }

    /// <summary>Returns the vector, shortened to at most `length`.</summary>
    public SVector3 GetNormalizedMax(SFix length) => length >= GetLength() ? this : GetNormalized(default) * length;

    /// <summary>Returns the direction on the ground in radians, from 0 to a full turn.</summary>
    public SFix GetAngle2D()
    {
        SFix angle = SFix.Atan2(y, x);
        return angle.rawValue < 0 ? angle + SFix.kPiTimes2 : angle;
    }

    /// <summary>Returns the signed angle on the ground from `other` to this direction: positive to the left.</summary>
    public SFix GetAngle2D(SVector3 other)
    {
        SFix angle = SFix.Atan2(x * other.y - y * other.x, y * other.y + x * other.x);
        return SFixMath.Wrap(-SFix.kPi, SFix.kPi, -angle);
    }

    /// <summary>Rotates to the left on the ground.</summary>
    public SVector3 GetRotated2D(SFix angle)
    {
        SFix cos = SFix.Cos(angle);
        SFix sin = SFix.Sin(angle);
        return new(x * cos - y * sin, x * sin + y * cos, z);
    }

    public SVector3 Get2D() => new(x, y, 0);

    public SVector3 GetAbsolute() => new(SFix.Abs(x), SFix.Abs(y), SFix.Abs(z));

    /// <summary>Returns this point, moved towards `deviant` until they are at most `maxDeviation` apart.</summary>
    public SVector3 EnforceMaximumDeviation(SVector3 deviant, SFix maxDeviation)
    {
        SVector3 difference = deviant - this;
        SFix excess = difference.GetLength() - maxDeviation;
        return excess.rawValue > 0 ? this + difference.GetNormalized() * excess : this;
    }

    /// <summary>Returns this direction if it lies between `v1` and `v2`, otherwise the nearer of the two.</summary>
    public SVector3 GetClamped2D(SVector3 v1, SVector3 v2)
    {
        int side = SFixMath.Sign(v2.GetAngle2D(v1));
        SFix angle1 = GetAngle2D(v1);
        SFix angle2 = GetAngle2D(v2);
        if (SFixMath.Sign(angle1) == side && SFixMath.Sign(angle2) != side)
            return this;
        return SFix.Abs(angle1) < SFix.Abs(angle2) ? v1 : v2;
    }

    /// <summary>Returns the distance covered in `time` milliseconds; `direction` is in units per second.</summary>
    public static SVector3 Extrapolate(SVector3 direction, ulong time) => direction * (SFix)time / 1000;

    /// <summary>Returns `matrix` with this vector on its diagonal.</summary>
    internal SFixMatrix3 ConstructMatrix(in SFixMatrix3 matrix) =>
        new(x, matrix.m01, matrix.m02, matrix.m10, y, matrix.m12, matrix.m20, matrix.m21, z);

    /// <summary>Swaps y and z.</summary>
    public SVector3 Revert() => new(x, z, y);

    public Float3 ToVec3() => new((float)x, (float)y, (float)z);

    /// <summary>Converts to scene coordinates: swaps y and z.</summary>
    public Float3 RevertToVec3() => new((float)x, (float)z, (float)y);

    public bool Equals(SVector3 other) => this == other;
    public override bool Equals(object? other) => other is SVector3 vector && this == vector;
    public override int GetHashCode() =>
        (int)(x.rawValue * 73856093 ^ y.rawValue * 19349663 ^ z.rawValue * 83492791);

    public override string ToString() => $"{x} {y} {z}";

    /// <summary>Writes the vector to the match's debug log.</summary>
    public void Print() => MatchDebugLog.LogTrace("X == {0} Y== {1} Z== {2}", x, y, z);
}
