namespace Content;

/// <summary>Measures a sound. Levels are in dBFS: 0 is the loudest that a file can hold.</summary>
sealed class SoundAnalysis(float[] samples, int channels, int rate = 44100)
{
    const int window = 4096;
    static readonly int[] bandEdges = [20, 80, 250, 1000, 2500, 5000, 20000];

    internal static readonly string[] Bands = ["80", "250", "1k", "2.5k", "5k", "20k"];

    static double Db(double value) => value <= 0 ? -99 : 20 * Math.Log10(value);

    internal double Peak => Db(samples.Max(Math.Abs));

    /// <summary>Highest level in dB, including peaks between two samples, which are estimated by 4x oversampling.</summary>
    internal double TruePeak
    {
        get
        {
            const int halfTaps = 12;
            double[,] filters = new double[3, 2 * halfTaps];
            for (int part = 0; part < 3; part++)
                for (int k = 0; k < 2 * halfTaps; k++)
                {
                    double x = k - halfTaps + 1 - (part + 1) / 4.0;
                    filters[part, k] = Math.Sin(Math.PI * x) / (Math.PI * x) * (0.5 + 0.5 * Math.Cos(Math.PI * x / halfTaps));
                }
            double peak = samples.Max(Math.Abs), threshold = peak * 0.7;
            for (int i = halfTaps * channels; i < samples.Length - halfTaps * channels; i++)
                for (int part = 0; part < 3 && Math.Abs(samples[i]) > threshold; part++)
                {
                    double between = 0;
                    for (int k = 0; k < 2 * halfTaps; k++)
                        between += samples[i + (k - halfTaps + 1) * channels] * filters[part, k];
                    peak = Math.Max(peak, Math.Abs(between));
                }
            return Db(peak);
        }
    }

    /// <summary>Amplitude of the last sample. Above 0.01, a click is audible.</summary>
    internal float EndAmplitude => samples[^channels..].Max(Math.Abs);
    /// <summary>Jump from the end back to the start of a loop, relative to the largest jump between neighbouring
    /// samples.</summary>
    internal float LoopSeam
    {
        get
        {
            float largest = 0;
            for (int i = channels; i < samples.Length; i++)
                largest = Math.Max(largest, Math.Abs(samples[i] - samples[i - channels]));
            return Math.Abs(samples[0] - samples[^channels]) / Math.Max(largest, 1e-6f);
        }
    }

    /// <summary>Level of the left channel minus that of the right one, in dB.</summary>
    internal double Balance => Db(Power(0)) - Db(Power(1));

    double Power(int channel)
    {
        double sum = 0;
        for (int i = channel; i < samples.Length; i += channels) sum += samples[i] * samples[i];
        return Math.Sqrt(sum / (samples.Length / channels));
    }

    double[]? energies;

    /// <summary>K-weighted energy in each tenth of a second, as a sum over its samples. Like human hearing, the weighting favours
    /// high frequencies over low ones.</summary>
    double[] WeightedEnergies()
    {
        if (energies != null) return energies;
        int length = rate / 10;
        energies = new double[samples.Length / channels / length + 1];
        for (int channel = 0; channel < channels; channel++)
        {
            double k = Math.Tan(Math.PI * 1681.97445 / rate), q = 0.70717524, high = Math.Pow(10, 3.99984385 / 20),
                band = Math.Pow(high, 0.49966677), a = 1 + k / q + k * k;
            var shelf = (B0: (high + band * k / q + k * k) / a, B1: 2 * (k * k - high) / a, B2: (high - band * k / q + k * k) / a,
                A1: 2 * (k * k - 1) / a, A2: (1 - k / q + k * k) / a);
            (k, q) = (Math.Tan(Math.PI * 38.1354709 / rate), 0.50032704);
            a = 1 + k / q + k * k;
            var pass = (A1: 2 * (k * k - 1) / a, A2: (1 - k / q + k * k) / a);
            double x1 = 0, x2 = 0, y1 = 0, y2 = 0, z1 = 0, z2 = 0;
            for (int i = channel; i < samples.Length; i += channels)
            {
                double x = samples[i], y = shelf.B0 * x + shelf.B1 * x1 + shelf.B2 * x2 - shelf.A1 * y1 - shelf.A2 * y2;
                double z = y - 2 * y1 + y2 - pass.A1 * z1 - pass.A2 * z2;
                (x2, x1, y2, y1, z2, z1) = (x1, x, y1, y, z1, z);
                // Mono sounds play on both loudspeakers.
                energies[i / channels / length] += z * z * (channels == 1 ? 2 : 1);
            }
        }
        return energies;
    }

    static double Lufs(double power) => -0.691 + 10 * Math.Log10(Math.Max(1e-10, power));

    /// <summary>Integrated loudness in LUFS, without gating.</summary>
    internal double Loudness() => Lufs(WeightedEnergies().Sum() / (samples.Length / channels));

    /// <summary>Integrated loudness in LUFS with gating: passages much quieter than the rest do not count. Meant for recordings
    /// of whole matches.</summary>
    internal double GatedLoudness()
    {
        double[] all = WeightedEnergies(), blocks = new double[Math.Max(0, all.Length - 4)];
        for (int i = 0; i < blocks.Length; i++) blocks[i] = (all[i] + all[i + 1] + all[i + 2] + all[i + 3]) / (rate * 0.4);
        blocks = [.. blocks.Where(power => Lufs(power) > -70)];
        if (blocks.Length == 0) return -99;
        double gate = Lufs(blocks.Average()) - 10;
        return Lufs(blocks.Where(power => Lufs(power) > gate).Average());
    }

    /// <summary>Spectral centroid between 80 Hz and 8 kHz, in Hz, on a logarithmic frequency scale.</summary>
    internal double SpectralCentroid()
    {
        double[] power = Spectrum();
        double sum = 0, all = 0;
        for (int i = (int)(80.0 * window / rate) + 1; i < 8000.0 * window / rate && i < power.Length; i++)
        {
            sum += power[i] * Math.Log2(i * (double)rate / window);
            all += power[i];
        }
        return Math.Pow(2, sum / Math.Max(all, 1e-20));
    }

    double[]? spectrum;

    /// <summary>Power spectrum of the whole sound.</summary>
    double[] Spectrum()
    {
        if (spectrum != null) return spectrum;
        spectrum = new double[window / 2];
        int frames = samples.Length / channels;
        for (int start = 0; start < Math.Max(1, frames - window / 2); start += window / 2)
        {
            System.Numerics.Complex[] part = new System.Numerics.Complex[window];
            // Short sounds start abruptly, and a window function would remove that.
            for (int i = 0; i < window && start + i < frames; i++)
                part[i] = samples[(start + i) * channels] * (frames < 4 * window
                    ? 1 : 0.5 - 0.5 * Math.Cos(2 * Math.PI * i / window));
            FourierTransform(part);
            for (int i = 0; i < spectrum.Length; i++)
                spectrum[i] += part[i].Real * part[i].Real + part[i].Imaginary * part[i].Imaginary;
        }
        return spectrum;
    }

    /// <summary>Fraction of the power in each frequency band, in the order of `Bands`.</summary>
    internal double[] BandShares()
    {
        double[] power = Spectrum(), shares = new double[bandEdges.Length - 1];
        for (int i = 1; i < power.Length; i++)
        {
            int band = Array.FindIndex(bandEdges, edge => i * (double)rate / window < edge) - 1;
            if (band >= 0) shares[band] += power[i];
        }
        double all = Math.Max(shares.Sum(), 1e-20);
        return [.. shares.Select(share => share / all)];
    }

    /// <summary>Frequencies of the highest peaks in the spectrum.</summary>
    internal double[] PeakFrequencies(int count)
    {
        double[] power = Spectrum();
        return [.. Enumerable.Range(2, power.Length - 4).Where(i => power[i] > power[i - 1] && power[i] >= power[i + 1])
            .OrderByDescending(i => power[i]).Take(count).Select(i => i * (double)rate / window)];
    }

    internal static void FourierTransform(System.Numerics.Complex[] data)
    {
        for (int i = 1, k = 0; i < data.Length; i++)
        {
            int bit = data.Length >> 1;
            for (; (k & bit) != 0; bit >>= 1) k ^= bit;
            k ^= bit;
            if (i < k) (data[i], data[k]) = (data[k], data[i]);
        }
        for (int size = 2; size <= data.Length; size *= 2)
            for (int i = 0; i < data.Length; i += size)
                for (int k = 0; k < size / 2; k++)
                {
                    System.Numerics.Complex turn = System.Numerics.Complex.FromPolarCoordinates(1,
                        -2 * Math.PI * k / size) * data[i + k + size / 2];
                    (data[i + k], data[i + k + size / 2]) = (data[i + k] + turn, data[i + k] - turn);
                }
    }
}
