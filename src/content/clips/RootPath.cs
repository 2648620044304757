namespace Content;

/// <summary>The path of the root over the ground, frame by frame. Before the first and after the last frame, it continues at the
/// same speed.</summary>
sealed class RootPath
{
    readonly Point[] positions;
    readonly double[] speeds, headings;
    readonly Point first, last;

    /// <summary>Computes the path from speed (m/s) and heading (degrees) in each frame. `legSpeed`: the speed at which the legs
    /// run, if it differs from that of the root.</summary>
    public RootPath(int frames, Func<double, double> speed, Func<double, double> heading, Func<double, Point>? offset = null,
        Func<double, double>? legSpeed = null)
    {
        positions = new Point[frames];
        speeds = new double[frames];
        headings = new double[frames];
        for (int f = 0; f < frames; f++)
        {
            speeds[f] = (legSpeed ?? speed)(f);
            headings[f] = heading(f);
            if (f > 0) positions[f] = positions[f - 1] + Point.Heading(heading(f - 0.5)) * (speed(f - 0.5) / 100);
        }
        if (offset != null)
            for (int f = 0; f < frames; f++) positions[f] += offset(f);
        first = positions[1] - positions[0];
        last = positions[^1] - positions[^2];
    }

    public int Frames => positions.Length;

    public Point At(double frame)
    {
        if (frame <= 0) return positions[0] + first * frame;
        int last = positions.Length - 1;
        if (frame >= last) return positions[last] + this.last * (frame - last);
        int i = (int)frame;
        return Point.Lerp(positions[i], positions[i + 1], frame - i);
    }

    public double Heading(double frame) => Sample(headings, frame);
    public double Speed(double frame) => Sample(speeds, frame);

    /// <summary>Acceleration in m/s², averaged over ten frames.</summary>
    public Point Acceleration(double frame)
    {
        const double span = 5;
        Point before = At(frame) - At(frame - span), after = At(frame + span) - At(frame);
        return (after - before) * (100 * 100 / (span * span));
    }

    static double Sample(double[] values, double frame)
    {
        if (frame <= 0) return values[0];
        if (frame >= values.Length - 1) return values[^1];
        int i = (int)frame;
        return Ease.Lerp(values[i], values[i + 1], frame - i);
    }
}
