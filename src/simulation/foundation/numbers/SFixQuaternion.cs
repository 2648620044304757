using FloatQuaternion = System.Numerics.Quaternion;

namespace Vela;

/// A rotation in SFix numbers: what matrices are made from.
public readonly struct SFixQuaternion : IEquatable<SFixQuaternion>
{
    /// 1/10000: lengths below it count as none.
    static SFix Tiny => SFix.FromRaw(6);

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

    /// Component by component: unlike FixQuaternion, without a change of axes.
    public SFixQuaternion(FloatQuaternion q) : this(q.X, q.Y, q.Z, q.W) { }

    /// Turned by angle (in radians) about an axis of length one.
    public static SFixQuaternion AngleAxis(SFix angle, SVector3 axis)
    {
        SFix half = angle / 2;
        SFix sin = SFix.Sin(half);
        return new(sin * axis.x, sin * axis.y, sin * axis.z, SFix.Cos(half));
    }

    /// First b, then a.
    public static SFixQuaternion operator *(SFixQuaternion a, SFixQuaternion b) => new(
        a.w * b.x + a.x * b.w + a.y * b.z - a.z * b.y,
        a.w * b.y + a.y * b.w + a.z * b.x - a.x * b.z,
        a.w * b.z + a.z * b.w + a.x * b.y - a.y * b.x,
        a.w * b.w - a.x * b.x - a.y * b.y - a.z * b.z);

    public static SFixQuaternion operator *(SFixQuaternion q, SFix s) => new(q.x * s, q.y * s, q.z * s, q.w * s);

    SFix SquaredLength() => x * x + y * y + z * z + w * w;

    public SFix Magnitude()
    {
        SFix length = SFix.Sqrt(SquaredLength());
        return length < Tiny ? default : length;
    }

    /// The turn back, for a rotation of length one.
    public SFixQuaternion Inverse()
    {
        SFix length = Magnitude();
        return length.rawValue == 0 ? identity : new SFixQuaternion(-x, -y, -z, w) * (SFix.kOne / length);
    }

    public SFixQuaternion Normalized()
    {
        SFix square = SquaredLength();
        if (square < Tiny)
            return identity;
        // Close to one, the first term of the series does for the root.
        if (SFix.Abs(SFix.kOne - square) < Tiny)
            return this * (SFix.kTwo / (SFix.kOne + square));
        return this * (SFix.kOne / SFix.Sqrt(square));
    }

    public SFixMatrix3 ToRotationMatrix()
    {
        SFix xx = x * x, xy = x * y, xz = x * z, xw = x * w;
        SFix yy = y * y, yz = y * z, yw = y * w, zz = z * z, zw = z * w;
        return new(
            SFix.kOne - (yy + zz) * 2, (xy - zw) * 2, (xz + yw) * 2,
            (xy + zw) * 2, SFix.kOne - (xx + zz) * 2, (yz - xw) * 2,
            (xz - yw) * 2, (yz + xw) * 2, SFix.kOne - (xx + yy) * 2);
    }

    public static bool operator ==(SFixQuaternion a, SFixQuaternion b) => a.x == b.x && a.y == b.y && a.z == b.z && a.w == b.w;
    public static bool operator !=(SFixQuaternion a, SFixQuaternion b) => !(a == b);
    public bool Equals(SFixQuaternion other) => this == other;
    public override bool Equals(object? other) => other is SFixQuaternion q && this == q;
    public override int GetHashCode() => new SVector3(x, y, z).GetHashCode() ^ w.GetHashCode();

    public override string ToString() => $"{x} {y} {z}";
}
