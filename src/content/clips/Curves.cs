/*
 * Evaluates numbers that change over the frames of a clip. Wave parses a short formula once and
 * sums its parts on request. PeriodicCurve and MonotoneCurve instead collect keys through Add and
 * interpolate between neighbouring keys with cubic Hermite polynomials; they differ in how they
 * choose the slope at a key and in what happens beyond the outer keys, where the first wraps
 * around and the second holds the end value.
 */
using System.Text.RegularExpressions;

namespace Content;

/// <summary>A number that may oscillate with the stride. `-3+2s1-4c2@5` is the sum of -3, a sine of amplitude 2 with one wave per
/// stride, and a cosine of amplitude -4 with two waves per stride and its crest at frame 5.</summary>
sealed partial class Wave
{
    readonly List<(double Amplitude, char Kind, int Waves, double Crest)> parts = [];

    public Wave(string text)
    {
        int end = 0;
        foreach (Match m in Part().Matches(text))
        {
            // Matches must follow each other without a gap. Leaving the loop at a gap keeps `end`
            // short of the text's length, so the check below rejects the text.
            if (m.Index != end) break;
            end += m.Length;
            parts.Add((Number.Parse(m.Groups[1].Value), m.Groups[2].Success ? m.Groups[2].Value[0] : ' ',
                m.Groups[3].Success ? int.Parse(m.Groups[3].Value) : 0,
                m.Groups[4].Success ? Number.Parse(m.Groups[4].Value) : 0));
        }
        if (end != text.Length || end == 0) throw new FormatException($"'{text}' is neither a number nor a wave");
    }

    public double At(double frame, double period)
    {
        double sum = 0;
        foreach (var (size, kind, waves, crest) in parts)
        {
            double angle = 2 * Math.PI * waves * (frame - crest) / period;
            // A plain number has kind ' ' and adds its size at any frame. For a sine, `crest` is
            // where the wave starts from zero: `2s1` with period 20 gives 2 at frame 5.
            sum += kind == 's' ? size * Math.Sin(angle) : kind == 'c' ? size * Math.Cos(angle) : size;
        }
        return sum;
    }

    [GeneratedRegex(@"([+-]?\d*\.?\d+)(?:([sc])(\d+)(?:@(-?\d+(?:\.\d+)?))?)?")]
    private static partial Regex Part();
}

/// <summary>A smooth periodic curve through its keys, which repeats after `period` frames.</summary>
sealed class PeriodicCurve(double period)
{
    readonly List<(double Frame, double Value)> keys = [];

    /// <summary>
    /// Keys are not sorted here. At scans them in sequence, so they must be added by rising frame,
    /// within one period and without duplicates.
    /// </summary>
    public void Add(double frame, double value) => keys.Add((frame, value));

    public double At(double frame)
    {
        // Brings the frame into the range from 0 up to the period, also from below: with period
        // 20, frame -3 becomes 17.
        frame -= Math.Floor(frame / period) * period;
        int n = keys.Count, next = 0;
        while (next < n && keys[next].Frame <= frame) next++;
        (double f, double v) a = Key(next - 2), b = Key(next - 1), c = Key(next), d = Key(next + 1);
        double span = c.f - b.f, t = (frame - b.f) / span;
        double m0 = Slope(a, b, c) * span, m1 = Slope(b, c, d) * span;
        double t2 = t * t, t3 = t2 * t;
        return (2 * t3 - 3 * t2 + 1) * b.v + (t3 - 2 * t2 + t) * m0 + (3 * t2 - 2 * t3) * c.v + (t3 - t2) * m1;

        (double, double) Key(int i)
        {
            // Indexes outside the list wrap into neighbouring periods. With keys at 0 and 10 and
            // period 20, index 2 is the first key again at frame 20, and index -1 is the second at
            // -10.
            int turn = (int)Math.Floor((double)i / n);
            (double f, double v) = keys[i - turn * n];
            return (f + turn * period, v);
        }
    }

    /// <summary>The slope at the middle one of three points, on the parabola through them.</summary>
    static double Slope((double f, double v) a, (double f, double v) b, (double f, double v) c)
    {
        double before = (b.v - a.v) / (b.f - a.f), after = (c.v - b.v) / (c.f - b.f);
        // The shorter interval weighs more: slope 1 over 2 frames, then 4 over 1 frame, gives (1 *
        // 1 + 4 * 2) / 3 = 3.
        return (before * (c.f - b.f) + after * (b.f - a.f)) / (c.f - a.f);
    }
}

/// <summary>A smooth curve through its keys that never overshoots them (monotone cubic interpolation).</summary>
sealed class MonotoneCurve
{
    readonly List<double> frames = [], values = [];

    public static MonotoneCurve[] CreateMany(int count) => [.. Enumerable.Range(0, count).Select(_ => new MonotoneCurve())];

    public bool Empty => frames.Count == 0;
    public double FirstFrame => frames[0];
    public double LastFrame => frames[^1];

    /// <summary>
    /// Keeps the frames sorted whatever the order of calls. A second value for the same frame
    /// replaces the first, which callers use to correct a key.
    /// </summary>
    public void Add(double frame, double value)
    {
        int i = frames.Count;
        while (i > 0 && frames[i - 1] > frame) i--;
        if (i > 0 && frames[i - 1] == frame) { values[i - 1] = value; return; }
        frames.Insert(i, frame);
        values.Insert(i, value);
    }

    public void AddAll(MonotoneCurve other)
    {
        for (int i = 0; i < other.frames.Count; i++) Add(other.frames[i], other.values[i]);
    }

    public double At(double frame)
    {
        int n = frames.Count;
        if (n == 0) return 0;
        if (frame <= frames[0]) return values[0];
        if (frame >= frames[n - 1]) return values[n - 1];
        int i = 1;
        while (frames[i] < frame) i++;
        double span = frames[i] - frames[i - 1], t = (frame - frames[i - 1]) / span;
        // The tangents are per frame, while the polynomial runs over t from 0 to 1, hence the
        // factor `span`.
        double m0 = Tangent(i - 1) * span, m1 = Tangent(i) * span, t2 = t * t, t3 = t2 * t;
        return (2 * t3 - 3 * t2 + 1) * values[i - 1] + (t3 - 2 * t2 + t) * m0 + (3 * t2 - 2 * t3) * values[i] + (t3 - t2) * m1;
    }

    double Tangent(int i)
    {
        // Flat ends join smoothly with the constant values that At returns outside the keys.
        if (i == 0 || i == frames.Count - 1) return 0;
        double h0 = frames[i] - frames[i - 1], h1 = frames[i + 1] - frames[i];
        double d0 = (values[i] - values[i - 1]) / h0, d1 = (values[i + 1] - values[i]) / h1;
        // At a peak, a dip or beside a level stretch the curve must be flat, or it would
        // overshoot. This also keeps zero out of the divisions below.
        if (d0 * d1 <= 0) return 0;
        double w0 = 2 * h1 + h0, w1 = h1 + 2 * h0;
        // A weighted harmonic mean, which stays near the gentler slope: slopes 1 and 3 over equal
        // intervals give 1.5, not 2.
        return (w0 + w1) / (w0 / d0 + w1 / d1);
    }
}
