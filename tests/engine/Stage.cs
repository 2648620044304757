[assembly: Xunit.v3.Parallelization(Mode = Xunit.Sdk.ParallelMode.None)]

namespace Engine.Tests;

/// <summary>Runs the engine without a window, with an empty scene. Tests call its ticks themselves.</summary>
sealed class Stage : IDisposable
{
    internal readonly List<string> Logged = [];
    readonly Action<LogEntry> addToLog;

    internal Stage(int rate = 30)
    {
        addToLog = entry => Logged.Add(entry.Text);
        Log.Written += addToLog;
        App.Rate = rate;
        (App.Width, App.Height) = (1280, 720);
        App.Start(false);
    }

    internal void Tick(int times = 1)
    {
        while (times-- > 0) App.Tick();
    }

    /// <summary>Ticks until the condition holds, and returns the number of ticks.</summary>
    internal int TickUntil(Func<bool> condition, int maxTicks = 1000)
    {
        int ticks = 0;
        while (!condition() && ticks < maxTicks)
        {
            App.Tick();
            ticks++;
        }
        return ticks;
    }

    public void Dispose()
    {
        App.Stop();
        Log.Written -= addToLog;
        (App.Width, App.Height) = (1280, 720);
    }
}
