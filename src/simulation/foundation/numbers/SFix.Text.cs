using System.Globalization;

namespace Vela;

public readonly partial struct SFix
{
    static ReadOnlySpan<int> kTenPowers => [1, 10, 100, 1000, 10000, 100000, 1000000];

    /// <summary>Returns the number with four decimals, truncated.</summary>
    public override string ToString()
    {
        ulong size = (ulong)Abs(this).rawValue;
        string sign = rawValue < 0 ? "-" : "";
        return string.Create(CultureInfo.InvariantCulture, $"{sign}{size / kOneRaw}.{((size & 0xFFFF) * 10000) >> 16:D4}");
    }

    public string ToString(string? format) => ToString();

    /// <summary>Parses a decimal number. Returns zero if the text is not a number.</summary>
    public static SFix Parse(string? text)
    {
        TryParse(text, out SFix result);
        return result;
    }

    /// <summary>Parses a decimal number. Ignores all decimals after the sixth.</summary>
    public static bool TryParse(string? text, out SFix result) => TryParse(text.AsSpan(), out result);

    public static bool TryParse(ReadOnlySpan<char> text, out SFix result)
    {
        result = default;
        ReadOnlySpan<char> number = text.Trim();
        int point = number.IndexOf('.');
        if (number.IsEmpty || number.LastIndexOf('.') != point)
            return false;

        ReadOnlySpan<char> whole = point < 0 ? number : number[..point];
        if (!TryParseWhole(whole, out long value))
            return false;
        long raw = value << kFractionBits;

        if (point >= 0)
        {
            ReadOnlySpan<char> digits = number[(point + 1)..];
            digits = digits[..Math.Min(6, digits.Length)];
            if (!TryParseWhole(digits, out long fraction))
                return false;
            // The sign is taken from the text, because the integer part of -0.5 has none.
            fraction = (fraction << kFractionBits) / kTenPowers[digits.Length];
            raw += number[0] == '-' ? -fraction : fraction;
        }
        result = new(raw);
        return true;
    }

    static bool TryParseWhole(ReadOnlySpan<char> text, out long value)
    {
        value = 0;
        return text.IsEmpty || long.TryParse(text, NumberStyles.Integer, CultureInfo.InvariantCulture, out value);
    }
}
