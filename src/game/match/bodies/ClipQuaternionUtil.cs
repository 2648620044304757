namespace Game;

/// <summary>Spherical cubic interpolation (squad) between rotations.</summary>
static class ClipQuaternionUtil
{
    public static Quaternion Exp(Quaternion q)
    {
        float angle = MathF.Sqrt(q.X * q.X + q.Y * q.Y + q.Z * q.Z), sin = MathF.Sin(angle), cos = MathF.Cos(angle);
        if (Math.Abs((double)sin) < 1e-15) return new(q.X, q.Y, q.Z, cos);
        float scale = sin / angle;
        return new(q.X * scale, q.Y * scale, q.Z * scale, cos);
    }

    public static Quaternion Log(Quaternion q)
    {
        if (MathF.Abs(q.W) >= 1) return new(q.X, q.Y, q.Z, 0);
        float angle = MathF.Acos(q.W), sin = MathF.Sin(angle);
        if (sin == 0) return new(q.X, q.Y, q.Z, 0);
        float scale = angle / sin;
        return new(q.X * scale, q.Y * scale, q.Z * scale, 0);
    }

    /// <summary>Interpolates in the direction given by the quaternions' signs, even if that is the longer way round.</summary>
    public static Quaternion SlerpNoFlip(Quaternion a, Quaternion b, float t)
    {
        float dot = Quaternion.Dot(a, b);
        if (MathF.Abs(dot) > 0.9999f) return a;
        float angle = MathF.Acos(dot), sin = MathF.Sin(angle);
        return a * (MathF.Sin((1 - t) * angle) / sin) + b * (MathF.Sin(t * angle) / sin);
    }

    /// <summary>Returns the inner control point of the curve at a key.</summary>
    public static Quaternion SquadTangent(Quaternion previous, Quaternion key, Quaternion next)
    {
        Quaternion inverse = Quaternion.Inverse(key);
        return Quaternion.Normalize(key * Exp((Log(inverse * next) + Log(inverse * previous)) * -0.25f));
    }

    public static Quaternion Squad(Quaternion q1, Quaternion s1, Quaternion s2, Quaternion q2, float t) =>
        SlerpNoFlip(SlerpNoFlip(q1, q2, t), SlerpNoFlip(s1, s2, t), 2 * t * (1 - t));

    /// <summary>Interpolates between the keys q1 and q2. Also returns the control points s1 and s2, which callers can pass to
    /// `Squad` until the next key.</summary>
    public static Quaternion SquadWithTangents(out Quaternion s1, out Quaternion s2, Quaternion q0, Quaternion q1, Quaternion q2,
        Quaternion q3, float t)
    {
        s1 = SquadTangent(q0, q1, q2);
        s2 = SquadTangent(q1, q2, q3);
        return Squad(q1, s1, s2, q2, t);
    }

    /// <summary>Negates `a` if that brings it closer to `b`, since both signs are the same rotation. Returns the dot
    /// product.</summary>
    public static float AlignQuaternion(ref Quaternion a, Quaternion b)
    {
        float dot = Quaternion.Dot(a, b);
        if (dot >= 0) return dot;
        a = -a;
        return -dot;
    }
}
