/*
 * Interpolates values, converts between rotations and angles in degrees, and inverts matrices. The
 * functions keep no state: `Damp` leaves its speed in the caller's variable, which must be passed
 * again in the next tick. `FromAngles` and `ToAngles` share one convention, with pitch in X, yaw
 * in Y and roll in Z.
 */
namespace Engine;

/// <summary>Vector and interpolation functions that .NET lacks.</summary>
public static class Maths
{
    const float toRadians = MathF.PI / 180, toDegrees = 180 / MathF.PI;

    /// <summary>Interpolates between two numbers. `t` is limited to 0 to 1, unlike in .NET's functions.</summary>
    public static float Lerp(float from, float to, float t) => from + (to - from) * Math.Clamp(t, 0, 1);
    /// <summary>Interpolates degrees along the shorter arc.</summary>
    public static float LerpAngle(float from, float to, float t) =>
        from + MathF.IEEERemainder(to - from, 360) * Math.Clamp(t, 0, 1);
    public static Vector2 Lerp(Vector2 from, Vector2 to, float t) => Vector2.Lerp(from, to, Math.Clamp(t, 0, 1));
    public static Vector3 Lerp(Vector3 from, Vector3 to, float t) => Vector3.Lerp(from, to, Math.Clamp(t, 0, 1));
    public static Quaternion Slerp(Quaternion from, Quaternion to, float t) => Quaternion.Slerp(from, to, Math.Clamp(t, 0, 1));

    /// <summary>Returns the rotation that looks along `forward`.</summary>
    public static Quaternion Look(Vector3 forward, Vector3? up = null)
    {
        // A vector this short has no usable direction, and normalizing zero would give NaN.
        if (forward.LengthSquared() < 1e-12f) return Quaternion.Identity;
        Vector3 z = Vector3.Normalize(forward), x = Vector3.Cross(up ?? Vector3.UnitY, z);
        // The cross product vanishes if `forward` is parallel to `up`, so another axis replaces
        // `up`. Straight up uses -Z and straight down +Z, and both give x = (1, 0, 0).
        if (x.LengthSquared() < 1e-9f)
            x = Vector3.Cross(MathF.Abs(z.Y) > 0.9f ? Vector3.UnitZ * -MathF.Sign(z.Y) : Vector3.UnitY, z);
        x = Vector3.Normalize(x);
        Vector3 y = Vector3.Cross(z, x);
        // System.Numerics multiplies row vectors, so the rows are the rotated axes, and +Z turns
        // to `forward`.
        return Quaternion.CreateFromRotationMatrix(new(x.X, x.Y, x.Z, 0, y.X, y.Y, y.Z, 0, z.X, z.Y, z.Z, 0, 0, 0, 0, 1));
    }

    /// <summary>Converts pitch, yaw and roll in degrees to a rotation.</summary>
    public static Quaternion FromAngles(Vector3 angles) =>
        Quaternion.CreateFromYawPitchRoll(angles.Y * toRadians, angles.X * toRadians, angles.Z * toRadians);

    public static Vector3 ToAngles(Quaternion q)
    {
        q = Quaternion.Normalize(q);
        float sin = 2 * (q.W * q.X - q.Y * q.Z);
        // Near a pitch of 90 degrees, yaw and roll turn about the same axis, so yaw takes both:
        // pitch 90, yaw 30, roll 10 returns as 90, 20, 0. This also keeps a sine rounded above 1
        // away from `Asin`.
        if (MathF.Abs(sin) > 0.99999f)
            return new(MathF.CopySign(90, sin), 2 * MathF.Atan2(q.Y, q.W) * toDegrees, 0);
        return new(
            MathF.Asin(sin) * toDegrees,
            MathF.Atan2(2 * (q.W * q.Y + q.X * q.Z), 1 - 2 * (q.X * q.X + q.Y * q.Y)) * toDegrees,
            MathF.Atan2(2 * (q.W * q.Z + q.X * q.Y), 1 - 2 * (q.X * q.X + q.Z * q.Z)) * toDegrees);
    }

    /// <summary>Moves a value towards a target like a critically damped spring, which takes about `seconds`. Returns the new
    /// value and updates `speed`.</summary>
    public static float Damp(float from, float to, ref float speed, float seconds, float delta, float maxSpeed = float.MaxValue)
    {
        seconds = MathF.Max(0.0001f, seconds);
        // `decay` approximates e^-x without an exponential: x = 0.2 gives 0.8190 instead of
        // 0.8187.
        float omega = 2 / seconds, x = omega * delta, decay = 1 / (1 + x + 0.48f * x * x + 0.235f * x * x * x);
        // Multiplying the default `maxSpeed` by more than one second would overflow to infinity.
        float limit = maxSpeed >= float.MaxValue / 2 ? float.MaxValue : maxSpeed * seconds;
        float change = Math.Clamp(from - to, -limit, limit), goal = from - change;
        float push = (speed + omega * change) * delta;
        speed = (speed - omega * push) * decay;
        float at = goal + (change + push) * decay;
        // Both comparisons agree when the value has passed the target: from 0 to 1, an `at` of
        // 1.02 returns 1 and ends the movement.
        if (to - from > 0 != at > to) return at;
        speed = 0;
        return to;
    }

    public static Vector3 Damp(Vector3 from, Vector3 to, ref Vector3 speed, float seconds, float delta)
    {
        Vector3 at = new(
            Damp(from.X, to.X, ref speed.X, seconds, delta),
            Damp(from.Y, to.Y, ref speed.Y, seconds, delta),
            Damp(from.Z, to.Z, ref speed.Z, seconds, delta));
        return at;
    }

    /// <summary>
    /// A matrix without an inverse, such as one with a scale of 0, gives the identity.
    /// </summary>
    internal static Matrix4x4 Invert(in Matrix4x4 matrix) =>
        Matrix4x4.Invert(matrix, out Matrix4x4 inverse) ? inverse : Matrix4x4.Identity;
}
