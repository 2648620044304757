using System.Numerics;

namespace Vela;

public readonly partial struct SFix
{
    public static SFix Abs(SFix value) => value.rawValue < 0 ? -value : value;
    public static int Sign(SFix value) => Math.Sign(value.rawValue);
    public static SFix Min(SFix a, SFix b) => a.rawValue < b.rawValue ? a : b;
    public static SFix Max(SFix a, SFix b) => a.rawValue > b.rawValue ? a : b;

    /// <summary>Limits a value to a range. If `min` is above `max`, values below `min` return `min`.</summary>
    public static SFix Clamp(SFix value, SFix min, SFix max) => value < min ? min : value > max ? max : value;

    public static SFix Floor(SFix value) => new(value.rawValue & ~(kOneRaw - 1));
    public static int FloorToInt(SFix value) => (int)(value.rawValue >> kFractionBits);

    /// <summary>Rounds to the nearest integer, and halves to the even one.</summary>
    public static SFix Round(SFix value)
    {
        long fraction = value.rawValue & (kOneRaw - 1);
        long floor = value.rawValue - fraction;
        bool down = fraction < 0x8000 || (fraction == 0x8000 && (floor & kOneRaw) == 0);
        return new(down ? floor : floor + kOneRaw);
    }

    /// <summary>Returns x · a / b. Despite its name, does not interpolate between two values.</summary>
    public static SFix Lerp(SFix x, long a, long b) => new(SFixMath.Div(x.rawValue * a, b));

    /// <summary>Returns the square root, calculated by ten Newton iterations that start from half the value. Exact for everyday
    /// numbers, too large for huge ones.</summary>
    public static SFix Sqrt(SFix value)
    {
        long raw = value.rawValue;
        // In this range, Newton's method finds the exact root, rounded down, unless `scaled` + 1 is a perfect square. The integer
        // square root gives the same result faster.
        if (raw is >= 1 << 9 and <= 1 << 28)
        {
            long scaled = raw << kFractionBits;
            long root = SFixMath.IntSqrt(scaled);
            if (scaled != root * root + 2 * root)
                return new(root);
        }
        return SqrtByNewton(value);
    }

    internal static SFix SqrtByNewton(SFix value)
    {
        long start = value.rawValue >> 1;
        if (start == 0)
            return default;
        long scaled = value.rawValue << kFractionBits;
        long root = start;
        for (int step = 0; step < 10; step++)
        {
            root = (SFixMath.Div(scaled, root) + root) >> 1;
            if (root == start)
                break;
        }
        return new(root);
    }

    /// <summary>Returns `b` to the power of `exp`. A base of 0 gives 0; a negative base counts as 2.</summary>
    public static SFix Pow(SFix b, SFix exp)
    {
        if (b == kOne || exp.rawValue == 0)
            return kOne;
        if (b.rawValue == 0)
            return exp.rawValue < 0 ? throw new DivideByZeroException("Zero to a negative power.") : default(SFix);
        return Pow2(exp * Log2(b));
    }

    static SFix Log2(SFix x)
    {
        long raw = x.rawValue;
        if (raw <= 0)
            return kOne;
        int exponent = BitOperations.Log2((ulong)raw) - kFractionBits;
        raw = exponent < 0 ? raw << -exponent : raw >> exponent;
        long result = exponent * kOneRaw;
        for (long bit = kOneRaw / 2; bit > 0; bit >>= 1)
        {
            raw = (raw * raw) >> kFractionBits;
            // 1 if `raw` has reached 2.0, otherwise 0. No branch, because the processor could not predict it.
            int digit = (int)(raw >> (kFractionBits + 1));
            raw >>= digit;
            result += digit * bit;
        }
        return new(result);
    }

    static SFix Pow2(SFix x)
    {
        bool negative = x.rawValue < 0;
        SFix power = Abs(x);
        if (power == kOne)
            return negative ? kHalf : kTwo;
        if (power >= kLog2Max)
            return negative ? default : kMaxValue;
        if (power <= kLog2Min)
            return negative ? kMaxValue : default;

        var fraction = new SFix(power.rawValue & (kOneRaw - 1));
        SFix sum = kOne;
        SFix term = kOne;
        for (int i = 1; term.rawValue != 0; i++)
        {
            term = kLn2 * (term * fraction) / i;
            sum += term;
        }
        var result = new SFix(sum.rawValue << FloorToInt(power));
        return negative ? kOne / result : result;
    }

    public static SFix Sin(SFix x)
    {
        long turn = x.rawValue % kPiTimes2Raw;
        if (x.rawValue < 0)
            turn += kPiTimes2Raw;
        long half = turn < kPiRaw ? turn : turn - kPiRaw;
        long quarter = half < kPiOver2Raw ? half : half - kPiOver2Raw;
        int index = (int)((kLutIntervalRaw * quarter) >> 32);
        if (half >= kPiOver2Raw)
            index = kLutSize - 1 - index;
        long value = SinLut[index];
        return new(turn >= kPiRaw ? -value : value);
    }

    // The offsets are π/2 and -3π/2. The second is off by one unit, but match results depend on it: do not correct it.
    public static SFix Cos(SFix x) => Sin(new(x.rawValue + (x.rawValue <= 0 ? 102943 : -308830)));

    public static SFix Atan(SFix z)
    {
        if (z.rawValue == 0)
            return default;
        SFix size = Abs(z);
        bool steep = size > kOne;
        SFix slope = steep ? kOne / size : size;
        SFix square = slope * slope;
        SFix divisor = kOne + square;
        SFix sum = kOne;
        SFix term = kOne;
        for (int k = 1; k <= 28 && term.rawValue != 0; k++)
        {
            term = square * (2 * k) / (divisor * (2 * k + 1)) * term;
            sum += term;
        }
        SFix result = sum * slope / divisor;
        if (steep)
            result = kPiOver2 - result;
        return z.rawValue < 0 ? -result : result;
    }

    /// <summary>Returns the angle of the point (x, y) from -π to π, accurate to about a quarter of a degree.</summary>
    public static SFix Atan2(SFix y, SFix x)
    {
        if (x.rawValue == 0)
            return kPiOver2 * Sign(y);
        SFix z = y / x;
        SFix divisor = kOne + kAtanFactor * z * z;
        if (divisor == kMaxValue)
            return y.rawValue >= 0 ? kPiOver2 : -kPiOver2;
        if (Abs(z) < kOne)
        {
            SFix flat = z / divisor;
            return x.rawValue >= 0 ? flat : y.rawValue < 0 ? flat - kPi : flat + kPi;
        }
        SFix steep = kPiOver2 - z / (kAtanFactor + z * z);
        return y.rawValue >= 0 ? steep : steep - kPi;
    }

    public static SFix Asin(SFix x)
    {
        RequireSine(x);
        if (x == kOne)
            return kPiOver2;
        if (x == -kOne)
            return -kPiOver2;
        return Atan(x / Sqrt(kOne - x * x));
    }

    public static SFix Acos(SFix x)
    {
        RequireSine(x);
        if (x.rawValue == 0)
            return kPiOver2;
        SFix result = Atan(Sqrt(kOne - x * x) / x);
        return x.rawValue < 0 ? result + kPi : result;
    }

    static void RequireSine(SFix x)
    {
        if (x < -kOne || x > kOne)
            throw new ArgumentOutOfRangeException(nameof(x));
    }
}
