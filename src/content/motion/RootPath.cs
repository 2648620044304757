/*
 * Adds up speed and heading into root positions at 100 frames a second. The constructor samples
 * both functions and then applies the optional offset; the other methods interpolate what it has
 * stored. At least two frames are needed, because the first and the last step are kept for going
 * on beyond the ends.
 */
namespace Content;

/// The way of the root over the ground, frame by frame, and on at the same speed before the first and after the last one.
sealed class RootPath
{
    readonly Point[] _places;
    readonly double[] _speeds, _headings;
    readonly Point _first, _last;

    public RootPath(int frames, Func<double, double> speed, Func<double, double> heading, Func<double, Point>? aside = null)
    {
        _places = new Point[frames];
        _speeds = new double[frames];
        _headings = new double[frames];
        for (int f = 0; f < frames; f++)
        {
            _speeds[f] = speed(f);
            _headings[f] = heading(f);
            // Sampled halfway between two frames, to average a changing speed. At 5 m/s a step is
            // 0.05 m.
            if (f > 0) _places[f] = _places[f - 1] + Point.Heading(heading(f - 0.5)) * (speed(f - 0.5) / 100);
        }
        if (aside != null)
            for (int f = 0; f < frames; f++) _places[f] += aside(f);
        _first = _places[1] - _places[0];
        _last = _places[^1] - _places[^2];
    }

    public int Frames => _places.Length;

    public Point At(double frame)
    {
        if (frame <= 0) return _places[0] + _first * frame;
        int last = _places.Length - 1;
        if (frame >= last) return _places[last] + _last * (frame - last);
        int i = (int)frame;
        return Point.Mix(_places[i], _places[i + 1], frame - i);
    }

    public double Heading(double frame) => Read(_headings, frame);
    public double Speed(double frame) => Read(_speeds, frame);

    /// Metres a second more each second, a moment's average.
    public Point Push(double frame)
    {
        const double span = 5;
        Point before = At(frame) - At(frame - span), after = At(frame + span) - At(frame);
        // Second difference over 5 frames, or 0.05 s: 0.0025 m more way gives 1 m/s².
        return (after - before) * (100 * 100 / (span * span));
    }

    static double Read(double[] values, double frame)
    {
        // Unlike positions, speed and heading keep their end values.
        if (frame <= 0) return values[0];
        if (frame >= values.Length - 1) return values[^1];
        int i = (int)frame;
        return Ease.Mix(values[i], values[i + 1], frame - i);
    }
}
