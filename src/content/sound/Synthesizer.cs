/*
 * Supplies derived generators with random numbers and a resonant filter that they feed one sample
 * at a time.
 */
namespace Content;

/// <summary>Base class of all sound generators, with random numbers and a filter.</summary>
abstract class Synthesizer(Random random)
{
    /// <summary>Samples per second.</summary>
    public const int Rate = 44100;

    protected readonly Random random = random;

    protected float RandomBetween(float low, float high) => low + (high - low) * random.NextSingle();

    /// <summary>Band-pass filter.</summary>
    protected struct BandPass(float frequency, float q)
    {
        /// <summary>
        /// For positive arguments the pole radius, exp(-π * frequency / q / Rate), stays below 1,
        /// so ringing decays; higher q slows that.
        /// </summary>
        readonly float a = 2 * MathF.Cos(MathF.Tau * frequency / Rate) * MathF.Exp(-MathF.PI * frequency / q / Rate),
            b = -MathF.Exp(-MathF.Tau * frequency / q / Rate), gain = 1 - MathF.Exp(-MathF.Tau * frequency / q / Rate);
        /// <summary>
        /// Next changes this state, so calling it through a readonly field would update only a
        /// copy.
        /// </summary>
        float previousInput, output1, output2;

        public float Next(float x)
        {
            // The input difference cancels any constant offset.
            float y = gain * (x - previousInput) + a * output1 + b * output2;
            (output2, output1, previousInput) = (output1, y, x);
            return y;
        }
    }
}
