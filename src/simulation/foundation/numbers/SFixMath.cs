using System.Runtime.CompilerServices;
using Simulation;

namespace Vela;

/// <summary>Integer maths for the match. "Raw" angles are in 1/10000 radians: a full turn is 62832. Other raw values are scaled
/// like `FixVector3`: 10000 is 1.0.</summary>
public static class SFixMath
{
    const long One = 10000;
    public const long RawPiOver2 = 15708;
    public const long RawPi = 31416;
    public const long RawPiTimes2 = 62832;

    /// <summary>Divides without ever throwing: x / 0 is 0, and x / -1 cannot overflow. Use it for every divisor that may be 0 or
    /// -1.</summary>
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public static long Div(long a, long b)
    {
        if ((ulong)(b + 1) <= 1)
            return b == 0 ? 0 : -a;
        return a / b;
    }

    /// <summary>Returns the remainder with the sign of `a`; a mod 0 is `a`.</summary>
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public static long Mod(long a, long b)
    {
        if ((ulong)(b + 1) <= 1)
            return b == 0 ? a : 0;
        return a % b;
    }

    /// <summary>Divides non-negative numbers and rounds the result. Halves are rounded to the even neighbour, as in
    /// `SFix.Round`.</summary>
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public static long DivRounded(long a, long b)
    {
        long whole = a / b, rest = 2 * (a - whole * b);
        return rest > b || rest == b && (whole & 1) == 1 ? whole + 1 : whole;
    }

    public static int ClampInt(int value, int min, int max) => value < min ? min : value > max ? max : value;
    public static long ClampLong(long value, long min, long max) => value < min ? min : value > max ? max : value;
    public static ulong ClampULong(ulong value, ulong min, ulong max) => value < min ? min : value > max ? max : value;
    public static bool InRange(long value, long min, long max) => value >= min && value <= max;
    public static bool IsOdd(int value) => (value & 1) != 0;

    /// <summary>Returns 1 or -1: zero counts as positive.</summary>
    public static int Sign(SFix value) => value.rawValue >= 0 ? 1 : -1;
    public static int SignLong(long value) => value >= 0 ? 1 : -1;

    /// <summary>Returns the position of `value` between `min` and `max`, from 0 to 1.</summary>
    public static SFix InverseLerp(SFix value, SFix min, SFix max) => (SFix.Clamp(value, min, max) - min) / (max - min);

    /// <summary>Returns the position of `value` between `min` and `max`, from 0 to 10000.</summary>
    public static long InverseLerpScaled(long value, long min, long max) =>
        Div((Math.Max(Math.Min(value, max), min) - min) * One, max - min);

    /// <summary>Returns the position of `value` between `min` and `max`, from 0 to 1.</summary>
    public static SFix InverseLerpLong(long value, long min, long max) =>
        SFix.FromRaw((InverseLerpScaled(value, min, max) << SFix.kFractionBits) / One);

    /// <summary>Wraps `value` into the range. Both `min` and `max` themselves stay unchanged.</summary>
    public static long WrapLong(long min, long max, long value)
    {
        if (value >= min && value <= max)
            return value;
        long range = max - min;
        if (value < min)
        {
            long above = Mod(value - min, range);
            return min + (above < 0 ? above + range : above);
        }
        long beyond = Mod(value - max, range);
        return beyond == 0 ? max : min + beyond;
    }

    public static SFix Wrap(SFix min, SFix max, SFix value) =>
        SFix.FromRaw(WrapLong(min.rawValue, max.rawValue, value.rawValue));

    /// <summary>Blends between linear interpolation (w = 0) and a sine ease-in-out (w = 1).</summary>
    public static SFix SineEaseBlend(SFix t, SFix w)
    {
        SFix eased = SFix.Sin((t - SFix.kHalf) * SFix.kPi) * SFix.kHalf + SFix.kHalf;
        return eased * w + t * (SFix.kOne - w);
    }

    /// <summary>Float version of `SineEaseBlend`, only for the screen.</summary>
#pragma warning disable RS0030 // For the screen.
    public static float SineEaseBlendFloat(float t, float w) =>
        (1 - w) * t + (MathF.Sin((t - 0.5f) * 3.1415927f) * 0.5f + 0.5f) * w;
#pragma warning restore RS0030

    /// <summary>Returns an S-shaped curve from 0 to 1, steepest at 0.5.</summary>
    public static SFix SmoothRatio(SFix t)
    {
        SFix rest = SFix.kOne - t;
        SFix square = t * t;
        return square / (square + rest * rest);
    }

#pragma warning disable RS0030 // Square roots are rounded alike on every machine.
    /// <summary>Returns the square root, rounded down. Up to 2^52, `Math.Sqrt` is accurate enough to be truncated.</summary>
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public static long IntSqrt(long n) =>
        (ulong)n < 1UL << 52 ? double.ConvertToIntegerNative<long>(Math.Sqrt((double)n)) : LargeIntSqrt(n);

    /// <summary>Returns the square root of a large number, rounded down. `Math.Sqrt` is off by at most one there, which integer
    /// arithmetic corrects.</summary>
    static long LargeIntSqrt(long n)
    {
        if (n < 0)
        {
            MatchDebugLog.LogError("Sqrt ArgumentOutOfRange");
            return 0;
        }
        ulong root = (ulong)double.ConvertToIntegerNative<long>(Math.Sqrt((double)n));
        if (root * root > (ulong)n)
            root--;
        else if ((root + 1) * (root + 1) <= (ulong)n)
            root++;
        return (long)root;
    }
#pragma warning restore RS0030

    public static long SinRaw(long angle)
    {
        long turn = angle % RawPiTimes2;
        if (angle < 0)
            turn += RawPiTimes2;
        long half = turn < RawPi ? turn : turn - RawPi;
        long quarter = half < RawPiOver2 ? half : half - RawPiOver2;
        long index = quarter * 900 / RawPiOver2;
        if (half >= RawPiOver2)
            index = 900 - index;
        long value = TrigTables.sinTable[(int)index];
        return turn < RawPi ? value : -value;
    }

    public static long CosRaw(long angle) => SinRaw(angle <= 0 ? angle + RawPiOver2 : angle - 3 * RawPiOver2);

    /// <summary>Returns the angle of the point (x, y) from -31416 to 31416, accurate to about a quarter of a degree.</summary>
    public static long Atan2Raw(long y, long x)
    {
        if (x == 0)
            return RawPiOver2 * Math.Sign(y);
        long slope = Div(y * One, x);
        if (slope is >= One or <= -One)
        {
            long rest = Div(slope * One, slope * slope / One + 2800);
            return (y >= 0 ? RawPiOver2 : -RawPiOver2) - rest;
        }
        // 32-bit divisions are faster.
        int part = (int)slope;
        long angle = part * (int)One / (part * 2800 / (int)One * part / (int)One + (int)One);
        return x >= 0 ? angle : y >= 0 ? angle + RawPi : angle - RawPi;
    }

    /// <summary>Whether `Atan2Raw` is below 0, computed without a division.</summary>
    public static bool IsAtan2Negative(long y, long x) => y < 0 && (x <= 0 || -y * One >= x);

    public static long AtanRaw(long z)
    {
        if (z == 0)
            return 0;
        ulong size = (ulong)(z < 0 ? -z : z);
        bool steep = size > One;
        long slope = (long)(steep ? One * One / size : size);
        long square = slope * slope / One;
        long divisor = square + One;
        long sum = One;
        long term = One;
        for (long k = 1; k <= 28 && term != 0; k++)
        {
            term = 2 * k * square * One / ((2 * k + 1) * divisor) * term / One;
            sum += term;
        }
        long angle = sum * slope / divisor;
        if (steep)
            angle = RawPiOver2 - angle;
        return z < 0 ? -angle : angle;
    }

    public static long AsinRaw(long v)
    {
        if (v >= One)
            return RawPiOver2;
        if (v <= -One)
            return -RawPiOver2;
        return AtanRaw(Div(v * 100, IntSqrt(One - v * v / One)));
    }

    public static long AcosRaw(long v)
    {
        if (v == 0)
            return RawPiOver2;
        long angle = AtanRaw(Div(IntSqrt(One - v * v / One) * 1000000, v));
        return v < 0 ? angle + RawPi : angle;
    }
}
