/*
 * Checks SFix, a number stored as a long that counts 65536ths, by comparing raw values. The
 * Results table covers arithmetic, rounding, trigonometry and conversions, including inputs
 * without a mathematical result. Separate tests cover exceptions, text, and the agreement of the
 * fast square root with Newton's method.
 */
namespace Simulation.Tests;

public class SFixTests
{
    static SFix Raw(long raw) => SFix.FromRaw(raw);

    /// <summary>
    /// The third column converts implicitly, so 100L becomes 6553600 and 1.5f becomes 98304. 1/3 is
    /// 65536 / 3 = 21845, cut. The raw product -1 * 1 is -1/65536 and rounds down to -1, not to 0.
    /// Division by zero gives 0, but the remainder by zero returns the left operand. Round sends
    /// halves to the even neighbour: 2.5 to 2, 3.5 to 4 and -1.5 to -2. The smallest number has no
    /// positive counterpart, so Abs and division by -1 return it unchanged.
    /// </summary>
    public static TheoryData<string, long, SFix> Results => new()
    {
        { "one third", 21845, new SFix(1, 3) },
        { "fraction over zero", 0, new SFix(5, 0) },
        { "raw", 100, Raw(100) },
        { "whole", 6553600, 100L },
        { "a tiny negative product rounds down", -1, Raw(-1) * Raw(1) },
        { "x / 0", 0, SFix.kOne / SFix.kZero },
        { "x / 0 (int)", 0, SFix.kOne / 0 },
        { "x % 0", 65536, SFix.kOne % SFix.kZero },
        { "smallest / -1", long.MinValue, SFix.kMinValue / -1L },
        { "smallest % -1", 0, SFix.kMinValue % Raw(-1) },
        { "Abs of the smallest", long.MinValue, SFix.Abs(SFix.kMinValue) },
        { "clamp tests the lower bound first", 5 << 16, SFix.Clamp(1, 5, 3) },
        { "floor below zero", -2 << 16, SFix.Floor(-SFix.kOneAndHalf) },
        { "quarter of π", 51471, SFix.Lerp(SFix.kPi, 25, 100) },
        { "√4", 131072, SFix.Sqrt(4) },
        { "√1", 65536, SFix.Sqrt(1) },
        { "√65536, which ten steps do not reach exactly", 16777219, SFix.Sqrt(65536) },
        { "√16777216", 580881781, SFix.Sqrt(16777216) },
        { "√ of the smallest number", 0, SFix.Sqrt(SFix.kEpsilon) },
        { "round 2.5", 2 << 16, SFix.Round(Raw(163840)) },
        { "round 3.5", 4 << 16, SFix.Round(Raw(229376)) },
        { "round -1.5", -2 << 16, SFix.Round(-SFix.kOneAndHalf) },
        { "round -0.5", 0, SFix.Round(-SFix.kHalf) },
        { "sin π/2", 65536, SFix.Sin(SFix.kPiOver2) },
        { "sin π", 0, SFix.Sin(SFix.kPi) },
        { "sin -π/2", -65536, SFix.Sin(-SFix.kPiOver2) },
        { "sin -2π", 0, SFix.Sin(-SFix.kPiTimes2) },
        { "sin of the number just below zero", -100, SFix.Sin(Raw(-1)) },
        { "sin of the number just above zero", 0, SFix.Sin(Raw(1)) },
        { "cos 0", 65536, SFix.Cos(0) },
        { "atan2 to the left", 205887, SFix.Atan2(0, -1) },
        { "atan2 straight up", 102943, SFix.Atan2(1, 0) },
        { "atan2 of zero", 0, SFix.Atan2(0, 0) },
        { "2^0", 65536, SFix.Pow(2, 0) },
        { "0^2", 0, SFix.Pow(0, 2) },
        { "from float", 98304, 1.5f },
        { "from a float out of range", long.MaxValue, 1e30f },
        { "from NaN", 0, float.NaN },
    };

    [Theory]
    [MemberData(nameof(Results), DisableDiscoveryEnumeration = true)]
    public void GivesTheExpectedResult(string what, long raw, SFix result) => Assert.Equal((what, raw), (what, result.rawValue));

    [Fact]
    public void WholePartsRoundTowardZeroExceptFloor()
    {
        // The cast cuts toward zero while FloorToInt goes down, so the number just below zero
        // gives 0 here and -1 in the next line.
        Assert.Equal(0, (int)Raw(-1));
        Assert.Equal(-1, SFix.FloorToInt(Raw(-1)));
        Assert.Equal(-2, SFix.FloorToInt(-SFix.kOneAndHalf));
        Assert.Equal(-0.25f, (float)Raw(-16384));
    }

    [Fact]
    public void OperationsWithoutAResultThrow()
    {
        // Unlike the division operator, which returns 0, a negative power of zero throws. The
        // inverse functions throw as soon as the argument is one raw unit beyond 1 or -1.
        Assert.Throws<DivideByZeroException>(() => SFix.Pow(0, -1));
        Assert.Throws<ArgumentOutOfRangeException>(() => SFix.Asin(Raw(65537)));
        Assert.Throws<ArgumentOutOfRangeException>(() => SFix.Acos(Raw(-65537)));
    }

    /// <summary>The fast square root must return exactly what ten steps of Newton's method return, especially next to perfect
    /// squares and at the ends of its range.</summary>
    [Fact]
    public void TheFastSquareRootEqualsNewtonsMethod()
    {
        // The input is part of both tuples, so a failure names the raw value that caused it.
        void Check(long raw) => Assert.Equal((raw, SFix.SqrtByNewton(Raw(raw)).rawValue), (raw, SFix.Sqrt(Raw(raw)).rawValue));

        for (long raw = 0; raw < 300_000; raw++)
            Check(raw);
        // The input with root r, both raw, is r * r / 65536; its neighbours are checked as well.
        // Roots stay below 1 << 22, that is 64, so inputs stay near or below 1 << 28. For roots
        // under 256 the shifted square is 0, which means that -1 is tested too.
        for (long root = 1; root < 1 << 22; root += 97)
            for (long beside = -1; beside <= 1; beside++)
                Check((root * root >> 16) + beside);
        // Runs across 1 << 28, the number 4096, so that both sides of this limit are compared.
        for (long raw = (1 << 28) - 50_000; raw < (1 << 28) + 100; raw++)
            Check(raw);
        // Roots just below an integer, where Newton's method alternates between two values.
        for (long near = 32768; near < 1 << 22; near += 32768)
            for (long side = -1; side <= 1; side += 2)
                Check(((near + side) * (near + side) - 1) >> 16);
    }

    /// <summary>
    /// A null stands for text that must be rejected. Spaces around the number are accepted, and so
    /// is a missing digit on either side of the point, but not a sign directly before the point.
    /// Further decimals are cut: 0.1234567 * 65536 is 8090.9 and gives 8090.
    /// </summary>
    [Theory]
    [InlineData("1.5", 98304)]
    [InlineData(" -1.5 ", -98304)]
    [InlineData("-0.5", -32768)]
    [InlineData(".5", 32768)]
    [InlineData("1.", 65536)]
    [InlineData("0.1234567", 8090)]
    [InlineData("-.5", null)]
    [InlineData("1.2.3", null)]
    [InlineData("", null)]
    [InlineData("12a", null)]
    public void ParsesText(string text, int? raw)
    {
        Assert.Equal(raw.HasValue, SFix.TryParse(text, out SFix result));
        // A failed parse must leave zero in the result.
        Assert.Equal(raw ?? 0, result.rawValue);
    }

    /// <summary>
    /// Four decimals are printed and the rest is cut, not rounded: 6553 / 65536 is 0.09999 and
    /// gives 0.0999. The minus sign must survive when the whole part is 0, as in -0.2500.
    /// </summary>
    [Theory]
    [InlineData(6553, "0.0999")]
    [InlineData(-98304, "-1.5000")]
    [InlineData(-16384, "-0.2500")]
    public void FormatsText(long raw, string text) => Assert.Equal(text, Raw(raw).ToString());
}
