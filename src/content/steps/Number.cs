using System.Globalization;

namespace Content;

/// <summary>Parses numbers in hand-written files. On every system, they have a decimal point, and commas separate them.</summary>
static class Number
{
    public static double Parse(string text) => double.Parse(text, NumberStyles.Float, CultureInfo.InvariantCulture);
    public static double[] ParseList(string text) => [.. text.Split(',').Select(Parse)];
    public static float ParseFloat(string text) => float.Parse(text, NumberStyles.Float, CultureInfo.InvariantCulture);
}
