/*
 * Supplies the vector, quaternion and easing arithmetic for posing a body. Point and Rotation are
 * immutable values, so each operation returns a new one. Angles enter and leave in degrees and are
 * converted with Ease.Degree. The rotation operators expect unit quaternions, which is why
 * FromAxes and Slerp normalize their results before returning them.
 */
namespace Content;

/// <summary>A point or direction in clip space: left +x, forward -y, up +z, metres.</summary>
readonly record struct Point(double X, double Y, double Z)
{
    public static Point operator +(Point a, Point b) => new(a.X + b.X, a.Y + b.Y, a.Z + b.Z);
    public static Point operator -(Point a, Point b) => new(a.X - b.X, a.Y - b.Y, a.Z - b.Z);
    public static Point operator -(Point a) => new(-a.X, -a.Y, -a.Z);
    public static Point operator *(Point a, double k) => new(a.X * k, a.Y * k, a.Z * k);

    /// <summary>Converts a position in the match, which has the same axes.</summary>
    public static Point From(FixVector3 at) => new(at.x / 10000.0, at.y / 10000.0, at.z / 10000.0);

    public double Length => Math.Sqrt(Dot(this, this));
    /// <summary>
    /// A vector too short to have a direction becomes zero instead of dividing by almost nothing,
    /// so callers can't rely on length 1.
    /// </summary>
    public Point Unit => Length < 1e-9 ? default : this * (1 / Length);
    public Point Flat => new(X, Y, 0);

    public static double Dot(Point a, Point b) => a.X * b.X + a.Y * b.Y + a.Z * b.Z;
    public static Point Cross(Point a, Point b) => new(a.Y * b.Z - a.Z * b.Y, a.Z * b.X - a.X * b.Z, a.X * b.Y - a.Y * b.X);
    public static Point Lerp(Point a, Point b, double t) => a + (b - a) * t;

    /// <summary>The horizontal direction `degrees` to the left of straight ahead.</summary>
    public static Point Heading(double degrees) => new(Math.Sin(degrees * Ease.Degree), -Math.Cos(degrees * Ease.Degree), 0);
}

/// <summary>A rotation, as a unit quaternion. a * b applies b first.</summary>
readonly record struct Rotation(double X, double Y, double Z, double W)
{
    public static readonly Rotation None = new(0, 0, 0, 1);

    public static Rotation operator *(Rotation a, Rotation b) => new(
        a.W * b.X + a.X * b.W + a.Y * b.Z - a.Z * b.Y,
        a.W * b.Y - a.X * b.Z + a.Y * b.W + a.Z * b.X,
        a.W * b.Z + a.X * b.Y - a.Y * b.X + a.Z * b.W,
        a.W * b.W - a.X * b.X - a.Y * b.Y - a.Z * b.Z);

    /// <summary>
    /// Rotates by two cross products, p + 2w(q × p) + 2q × (q × p), which holds only for a
    /// quaternion of length 1.
    /// </summary>
    public static Point operator *(Rotation q, Point p)
    {
        var axis = new Point(q.X, q.Y, q.Z);
        Point twice = Point.Cross(axis, p) * 2;
        return p + twice * q.W + Point.Cross(axis, twice);
    }

    /// <summary>
    /// Negating the vector part inverts a unit quaternion; for other lengths the result would also
    /// be scaled wrongly.
    /// </summary>
    public Rotation Inverse => new(-X, -Y, -Z, W);

    public Rotation Unit
    {
        get
        {
            double length = Math.Sqrt(X * X + Y * Y + Z * Z + W * W);
            return length < 1e-12 ? None : new(X / length, Y / length, Z / length, W / length);
        }
    }

    public static Rotation About(Point axis, double degrees)
    {
        // A quaternion holds half the angle: 90 degrees about z gives Z = W = sin 45° = 0.7071.
        double half = degrees * Ease.Degree / 2;
        Point a = axis.Unit * Math.Sin(half);
        return new(a.X, a.Y, a.Z, Math.Cos(half));
    }

    public static Rotation AboutX(double degrees) => About(new(1, 0, 0), degrees);
    public static Rotation AboutY(double degrees) => About(new(0, 1, 0), degrees);
    public static Rotation AboutZ(double degrees) => About(new(0, 0, 1), degrees);

    /// <summary>The rotation that takes the axes x, y and z to three orthogonal unit vectors.</summary>
    public static Rotation FromAxes(Point x, Point y, Point z)
    {
        // The trace equals 4W² - 1, so a positive trace means that W is large enough to divide by.
        // The other branches start from the largest of X, Y and Z for the same reason. A half turn
        // about z has trace -1 and reaches the last branch, where s is 4 and Z becomes 1.
        double trace = x.X + y.Y + z.Z;
        if (trace > 0)
        {
            double s = Math.Sqrt(trace + 1) * 2;
            return new Rotation((y.Z - z.Y) / s, (z.X - x.Z) / s, (x.Y - y.X) / s, s / 4).Unit;
        }
        if (x.X > y.Y && x.X > z.Z)
        {
            double s = Math.Sqrt(1 + x.X - y.Y - z.Z) * 2;
            return new Rotation(s / 4, (y.X + x.Y) / s, (z.X + x.Z) / s, (y.Z - z.Y) / s).Unit;
        }
        if (y.Y > z.Z)
        {
            double s = Math.Sqrt(1 + y.Y - x.X - z.Z) * 2;
            return new Rotation((y.X + x.Y) / s, s / 4, (z.Y + y.Z) / s, (z.X - x.Z) / s).Unit;
        }
        else
        {
            double s = Math.Sqrt(1 + z.Z - x.X - y.Y) * 2;
            return new Rotation((z.X + x.Z) / s, (z.Y + y.Z) / s, s / 4, (x.Y - y.X) / s).Unit;
        }
    }

    public static Rotation Slerp(Rotation a, Rotation b, double t)
    {
        double dot = a.X * b.X + a.Y * b.Y + a.Z * b.Z + a.W * b.W;
        // A quaternion and its negative are the same rotation. Flipping b when the dot product is
        // negative makes the blend take the shorter way round.
        if (dot < 0) { b = new(-b.X, -b.Y, -b.Z, -b.W); dot = -dot; }
        double ka = 1 - t, kb = t;
        // For nearly equal rotations sin(angle) approaches zero, so the plain linear weights are
        // kept; normalizing the result corrects its length.
        if (dot < 0.9995)
        {
            double angle = Math.Acos(dot);
            ka = Math.Sin((1 - t) * angle) / Math.Sin(angle);
            kb = Math.Sin(t * angle) / Math.Sin(angle);
        }
        return new Rotation(a.X * ka + b.X * kb, a.Y * ka + b.Y * kb, a.Z * ka + b.Z * kb, a.W * ka + b.W * kb).Unit;
    }

    /// <summary>Angle about the vertical axis in degrees, computed like a player's facing in the match.</summary>
    public double Yaw => Math.Atan2(2 * (W * Z - X * Y), 1 - 2 * (Y * Y + Z * Z)) / Ease.Degree;

    /// <summary>The same rotation with left and right swapped.</summary>
    public Rotation Mirrored => new(X, -Y, -Z, W);
}

/// <summary>
/// Blending helpers that take their progress as a fraction from 0 to 1; Lerp alone does not clamp,
/// so it extrapolates outside that range.
/// </summary>
static class Ease
{
    /// <summary>One degree in radians.</summary>
    public const double Degree = Math.PI / 180;

    public static double Clamp(double v) => Math.Clamp(v, 0, 1);
    public static double Lerp(double a, double b, double t) => a + (b - a) * t;
    /// <summary>
    /// Starts and ends with zero speed: 0.25 gives 0.156, and 0.5 stays 0.5. Because of the clamp,
    /// callers may pass fractions outside the range.
    /// </summary>
    public static double SmoothStep(double t) { t = Clamp(t); return t * t * (3 - 2 * t); }
    /// <summary>
    /// An empty or reversed range acts as a switch: from 5 to 5, the value 4.9 gives 0 and 5 gives
    /// 1.
    /// </summary>
    public static double InverseLerp(double from, double to, double v) => to <= from ? (v >= to ? 1 : 0)
        : Clamp((v - from) / (to - from));
}
