/*
 * Stores a number as a count of 1/65536ths in one long, so 1.5 is raw 98304. Conversions scale
 * into and out of that raw form. Addition and comparison work on it directly, multiplication
 * shifts the surplus 16 bits away, and division adds them beforehand and goes through SFixMath.
 * The constants also set the limits and scales for Sin, Atan2 and Pow2.
 */
using System.Runtime.CompilerServices;

namespace Vela;

/// <summary>Fixed-point number for all match calculations: 64 bits, 16 of them fractional. A match must give identical results on
/// every machine, so rounding is part of the game's behaviour. Overflow is not checked: values wrap.</summary>
public readonly partial struct SFix : IEquatable<SFix>, IComparable<SFix>
{
    /// <summary>
    /// The raw constants below all assume this scale, as do literals such as 0x8000 in Round,
    /// 0xFFFF in ToString and the offsets in Cos. They have to change together.
    /// </summary>
    public const int kFractionBits = 16;
    /// <summary>
    /// Sin mirrors its index with kLutSize - 1 - index, so SinLut must hold this many entries for a
    /// quarter turn.
    /// </summary>
    public const int kLutSize = 1024;

    public const long kOneRaw = 65536;
    public const long kMaxValueRaw = long.MaxValue;
    public const long kMinValueRaw = long.MinValue;
    public const long kLn2Raw = 45426;
    public const long kPiRaw = 205887;
    /// <summary>
    /// Half of kPiRaw, cut from 102943.5, so two of these fall one unit short of kPiRaw.
    /// </summary>
    public const long kPiOver2Raw = 102943;
    public const long kPiTimes2Raw = 411774;
    /// <summary>
    /// 31 as a raw value. From this exponent on, Pow2 stops calculating and gives kMaxValue, or
    /// zero if the exponent is negative.
    /// </summary>
    public const long kLog2MaxRaw = 2031616;
    public const long kLog2MinRaw = -2097152;
    public const long kAtanFactorRaw = 18350;
    /// <summary>
    /// Table steps per raw angle unit, scaled by 2^32 so that Sin needs only a multiplication and a
    /// shift. Raw angle 51471, about an eighth of a turn, gives index 511.
    /// </summary>
    const long kLutIntervalRaw = ((kLutSize - 1L) << 32) / kPiOver2Raw;

    public static SFix kOne => new(kOneRaw);
    public static SFix kOneAndHalf => new(98304);
    public static SFix kTwo => new(131072);
    public static SFix kMaxValue => new(kMaxValueRaw);
    public static SFix kMinValue => new(kMinValueRaw);
    public static SFix kZero => default;
    public static SFix kHalf => new(32768);
    public static SFix kOneFourth => new(16384);
    /// <summary>
    /// The decimal constants are cut, not rounded: 0.1 would be 6553.6, so ten times kDotOne is raw
    /// 65530, slightly less than kOne.
    /// </summary>
    public static SFix kDotOne => new(6553);
    public static SFix kDotTwo => new(13107);
    public static SFix kDotThree => new(19660);
    public static SFix kDotFour => new(26214);
    public static SFix kDotFive => new(32768);
    public static SFix kDotSix => new(39321);
    public static SFix kDotSeven => new(45875);
    public static SFix kDotEight => new(52428);
    public static SFix kDotNine => new(58982);
    public static SFix kEpsilon => new(1);
    public static SFix kDot01 => new(655);
    public static SFix kPi => new(kPiRaw);
    public static SFix kPiOver2 => new(kPiOver2Raw);
    public static SFix kPiTimes2 => new(kPiTimes2Raw);
    public static SFix kLn2 => new(kLn2Raw);
    public static SFix kLog2Max => new(kLog2MaxRaw);
    public static SFix kLog2Min => new(kLog2MinRaw);
    public static SFix kAtanFactor => new(kAtanFactorRaw);
    public static SFix kLutInterval => new(kLutIntervalRaw);

    public readonly long rawValue;

    // Private, so that nobody writes new SFix(5) and gets 5/65536.
    SFix(long raw) => rawValue = raw;

    /// <summary>The fraction a / b.</summary>
    public SFix(int a, int b) => rawValue = SFixMath.Div(a * kOneRaw, b);

    /// <summary>
    /// Takes the number as already scaled: FromRaw(65536) is 1, whereas FromInt(65536) is 65536.
    /// </summary>
    public static SFix FromRaw(long raw) => new(raw);

    public static SFix FromInt(long value) => new(value << kFractionBits);

    public long GetRaw() => rawValue;

    public static implicit operator SFix(int value) => new(value * kOneRaw);
    public static implicit operator SFix(uint value) => new(value * kOneRaw);
    /// <summary>
    /// Only whole numbers from -2^47 to 2^47 - 1 survive the shift; beyond that the top bits are
    /// lost.
    /// </summary>
    public static implicit operator SFix(long value) => new(value << kFractionBits);
    public static implicit operator SFix(ulong value) => new((long)(value << kFractionBits));

    /// <summary>Only for authored data and for the scene: match decisions never depend on a float.</summary>
    public static implicit operator SFix(float value) => new((long)(value * kOneRaw));

    /// <summary>
    /// A float keeps 24 significant bits, so from 256 upwards the lowest fractional bits can get
    /// lost.
    /// </summary>
    public static explicit operator float(SFix value) => value.rawValue * (1f / kOneRaw);
    /// <summary>
    /// Division cuts towards zero, unlike the shift in FloorToInt: -1.5 becomes -1 here and -2
    /// there.
    /// </summary>
    public static explicit operator long(SFix value) => value.rawValue / kOneRaw;
    public static explicit operator int(SFix value) => (int)(value.rawValue / kOneRaw);
    public static explicit operator ulong(SFix value) => (ulong)(value.rawValue / kOneRaw);
    public static explicit operator uint(SFix value) => (uint)(value.rawValue / kOneRaw);

    public static SFix operator +(SFix x, SFix y) => new(x.rawValue + y.rawValue);
    public static SFix operator -(SFix x, SFix y) => new(x.rawValue - y.rawValue);
    public static SFix operator -(SFix x) => new(-x.rawValue);

    /// <summary>Rounds down, also for negative results.</summary>
    public static SFix operator *(SFix x, SFix y) => new((x.rawValue * y.rawValue) >> kFractionBits);
    /// <summary>
    /// Needs no shift, so it is exact and only the result has to fit. Converting n to SFix first
    /// would overflow once the result reaches 2^31.
    /// </summary>
    public static SFix operator *(SFix x, int n) => new(x.rawValue * n);
    public static SFix operator *(SFix x, long n) => new(x.rawValue * n);

    /// <summary>Rounds towards zero; division by zero gives zero.</summary>
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public static SFix operator /(SFix x, SFix y) => new(SFixMath.Div(x.rawValue << kFractionBits, y.rawValue));
    /// <summary>
    /// Divides the raw value without shifting it up first, so large x keep their top bits.
    /// </summary>
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public static SFix operator /(SFix x, int n) => new(SFixMath.Div(x.rawValue, n));
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public static SFix operator /(SFix x, long n) => new(SFixMath.Div(x.rawValue, n));

    /// <summary>Returns the remainder with the sign of x; x % 0 is x.</summary>
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public static SFix operator %(SFix x, SFix y) => new(SFixMath.Mod(x.rawValue, y.rawValue));

    public static bool operator ==(SFix x, SFix y) => x.rawValue == y.rawValue;
    public static bool operator !=(SFix x, SFix y) => x.rawValue != y.rawValue;
    public static bool operator <(SFix x, SFix y) => x.rawValue < y.rawValue;
    public static bool operator >(SFix x, SFix y) => x.rawValue > y.rawValue;
    public static bool operator <=(SFix x, SFix y) => x.rawValue <= y.rawValue;
    public static bool operator >=(SFix x, SFix y) => x.rawValue >= y.rawValue;

    public bool Equals(SFix other) => rawValue == other.rawValue;
    /// <summary>
    /// Only a boxed SFix can match; a boxed int 5 is not equal to the SFix 5.
    /// </summary>
    public override bool Equals(object? other) => other is SFix value && value.rawValue == rawValue;
    /// <summary>
    /// Mixes in the upper half, because numbers that differ by multiples of 65536 share the same
    /// lower 32 bits.
    /// </summary>
    public override int GetHashCode() => (int)rawValue ^ (int)(rawValue >> 32);
    public int CompareTo(SFix other) => rawValue.CompareTo(other.rawValue);
}
