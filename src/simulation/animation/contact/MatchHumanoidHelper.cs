namespace Simulation;

/// <summary>Fast, approximate powers, used for the volume of kicks. The name is misleading: nothing here is about bodies. The
/// error of about 1% comes from using the bits of floats, so never use this for anything that affects the match.</summary>
static class MatchHumanoidHelper
{
    const uint mantissa = 0x7FFFFF, half = 0x3F000000;
    const int one = 1 << 23;

    /// <summary>Returns `x` to the power of `p`, or 0 if `x` is 0.</summary>
    public static float FastPow(float x, float p)
    {
        const float nothing = 1e-7f;
        if (x == 0) return 0;
        float power = FastPow2(p * FastLog2(x));
        return power is >= 0 and < nothing ? 0 : power;
    }

    /// <summary>Returns the binary logarithm of `x`. Reads the integer part from the exponent bits of the float, and approximates
    /// the rest by a rational function.</summary>
    public static float FastLog2(float x)
    {
        uint bits = BitConverter.SingleToUInt32Bits(x);
        float m = BitConverter.UInt32BitsToSingle(bits & mantissa | half);
        return bits * 1.1920929e-7f - 124.22552f - 1.4980303f * m - 1.72588f / (0.35208872f + m);
    }

    public static float FastPow2(float p)
    {
        const float minExponent = -126;
        float c = Math.Max(p, minExponent);
        float z = c - (int)c + (p < 0 ? 1 : 0);
        return BitConverter.Int32BitsToSingle((int)((c + 121.274055f + 27.728024f / (4.8425255f - z) - 1.4901291f * z) * one));
    }
}
