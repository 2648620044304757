namespace Vela;

/// <summary>Converts between the two scales for lengths and speeds: `long` counts 1/10000 m or 1/10000 m/s, as in `FixVector3`;
/// `SFix` counts metres or m/s.</summary>
static class Units
{
    public static SFix ToMetres(this long length) => SFix.FromInt(length) / 10000;

    /// <summary>Converts metres to 1/10000 m, rounded towards zero.</summary>
    public static long FromMetres(this SFix metres) => (long)(metres * 10000);
}
