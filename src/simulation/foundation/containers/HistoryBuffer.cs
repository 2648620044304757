namespace Simulation;

readonly record struct HistorySample<T>(T value, ulong time);

/// <summary>The last three samples of a value with their timestamps in milliseconds, interpolated when read. Timestamp 0 means no
/// sample.</summary>
abstract class HistoryBuffer<T>(T neutral) where T : struct
{
    const int Capacity = 3;

    readonly CircularBuffer<HistorySample<T>> samples = new(Capacity);

    public int Count() => samples.Count();

    /// <summary>Adds a sample, unless the last one has the same timestamp.</summary>
    public void Add(T value, ulong time)
    {
        int count = samples.Count();
        if (count == 0 || samples.GetValue(count - 1).time != time)
            samples.Add(new(value, time));
    }

    public void Clear() => samples.Clear();

    /// <summary>Returns the value at `time - delay`, interpolated. Never extrapolates: times outside the samples return the
    /// oldest or newest one.</summary>
    public T GetValue(ulong time, ulong delay)
    {
        if (samples.Count() == 0)
            return neutral;
        if (samples.Count() == 1)
            return samples.GetOldest().value;

        ulong target = time < delay ? 0 : time - delay;
        HistorySample<T> previous = default;
        HistorySample<T> next = default;
        for (int i = 0; i < samples.Count() && next.time == 0; i++)
        {
            HistorySample<T> sample = samples.GetValue(i);
            if (sample.time > target)
                next = sample;
            else
                previous = sample;
        }
        if (previous.time == 0)
            return next.value;
        if (next.time == 0)
            return previous.value;
        return Blend(previous.value, next.value, SFixMath.InverseLerpScaled((long)target, (long)previous.time, (long)next.time));
    }

    /// <summary>Interpolates between two samples. `weight` goes from 0 (`previous`) to 10000 (`next`).</summary>
    protected abstract T Blend(T previous, T next, long weight);
}

/// <summary>Interpolates the ball's position for frames between two steps.</summary>
sealed class BallPositionHistory() : HistoryBuffer<FixVector3>(FixVector3.Zero)
{
    protected override FixVector3 Blend(FixVector3 previous, FixVector3 next, long weight) =>
        previous * (10000 - weight) / 10000 + next * weight / 10000;
}

/// <summary>Interpolates the ball's rotation for frames between two steps.</summary>
sealed class BallRotationHistory() : HistoryBuffer<FixQuaternion>(FixQuaternion.identity)
{
    protected override FixQuaternion Blend(FixQuaternion previous, FixQuaternion next, long weight) =>
        previous.LerpNormalized(weight, next);
}
