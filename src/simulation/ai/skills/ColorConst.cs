/*
 * Turns six-digit hex strings into colours once, when the static fields are initialised, and looks
 * them up by name. `GetColor` lower-cases the name first, so "BlueDim" and "bluedim" both give
 * `BlueDim`. "white" has no case of its own and reaches `White` through the default, just as a
 * misspelt name does, so a typing error in a table shows up only as white.
 */
namespace Simulation;

/// <summary>Colours for the ranks of skills and tactic routines. Tables refer to them by name.</summary>
public static class ColorConst
{
    public const string WhiteDimX = "989898";
    public const string WhiteX = "ffffff";
    public const string GreenDimX = "336633";
    public const string GreenX = "33cc33";
    public const string BlueDimX = "004c80";
    public const string BlueX = "0099ff";
    public const string PurpleDimX = "530080";
    public const string PurpleX = "aa00ff";
    public const string YellowDimX = "806e1a";
    public const string YellowX = "ffdd33";
    public const string RedDimX = "663333";
    public const string RedX = "cc3333";
    public const string OrangeDimX = "804c1a";
    public const string OrangeX = "ff9933";

    public static readonly FloatColor WhiteDim = Parse(WhiteDimX);
    public static readonly FloatColor White = Parse(WhiteX);
    public static readonly FloatColor GreenDim = Parse(GreenDimX);
    public static readonly FloatColor Green = Parse(GreenX);
    public static readonly FloatColor BlueDim = Parse(BlueDimX);
    public static readonly FloatColor Blue = Parse(BlueX);
    public static readonly FloatColor PurpleDim = Parse(PurpleDimX);
    public static readonly FloatColor Purple = Parse(PurpleX);
    public static readonly FloatColor YellowDim = Parse(YellowDimX);
    public static readonly FloatColor Yellow = Parse(YellowX);
    public static readonly FloatColor RedDim = Parse(RedDimX);
    public static readonly FloatColor Red = Parse(RedX);
    public static readonly FloatColor OrangeDim = Parse(OrangeDimX);
    public static readonly FloatColor Orange = Parse(OrangeX);
    /// <summary>
    /// `GetColor` has no case for this one, so the name "lightblack" gives white.
    /// </summary>
    public static readonly FloatColor LightBlack = new(0, 0, 0, 0.35f);

    /// <summary>Returns the colour with this name, or white for unknown names.</summary>
    public static FloatColor GetColor(string name) => name.ToLowerInvariant() switch
    {
        "whitedim" => WhiteDim,
        "greendim" => GreenDim,
        "green" => Green,
        "bluedim" => BlueDim,
        "blue" => Blue,
        "purpledim" => PurpleDim,
        "purple" => Purple,
        "yellowdim" => YellowDim,
        "yellow" => Yellow,
        "reddim" => RedDim,
        "red" => Red,
        "orangedim" => OrangeDim,
        "orange" => Orange,
        _ => White,
    };

    /// <summary>
    /// Each pair of digits becomes one number from 0 to 255: "ff9933" gives 255, 153, 51. An odd
    /// number of digits or a character that is not hexadecimal throws while the static fields are
    /// initialised, which makes all of them unusable, not just the one colour.
    /// </summary>
    static FloatColor Parse(string hex) => FloatColor.ColorFromList([.. Convert.FromHexString(hex).Select(part => (int)part)]);
}
