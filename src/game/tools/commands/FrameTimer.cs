using System.Diagnostics;
using System.Globalization;

namespace Game;

/// <summary>Runs ticks in real time, and records the time that each frame takes, in ms.</summary>
sealed class FrameTimer
{
    readonly Stopwatch clock = Stopwatch.StartNew();
    double due;

    public List<double> Frames { get; } = [];

    public void Tick()
    {
        double now = clock.Elapsed.TotalSeconds;
        due = Math.Max(due + App.Delta, now - App.Delta);
        if (due > now) Thread.Sleep(TimeSpan.FromSeconds(due - now));
        App.Tick();
        Frames.Add((App.TickTime + App.FrameTime) * 1000);
    }

    public override string ToString() => Summarise(Frames);

    public static string Summarise(IReadOnlyCollection<double> frames)
    {
        double[] all = [.. frames.Order()];
        return string.Create(CultureInfo.InvariantCulture, $"{all.Length} frames: median {all[all.Length / 2]:0.0} ms, "
            + $"99th percentile {all[all.Length * 99 / 100]:0.0}, maximum {all[^1]:0.0}, "
            + $"{all.Count(frame => frame > 1000 / 60.0)} too slow for 60 fps");
    }
}
