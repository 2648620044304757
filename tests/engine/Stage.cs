[assembly: Xunit.v3.Parallelization(Mode = Xunit.Sdk.ParallelMode.None)]

namespace Engine.Tests;

/// <summary>Runs the engine without a window, with an empty scene. Tests call its ticks themselves.</summary>
sealed class Stage : IDisposable
{
    internal readonly List<string> Logged = [];
    readonly Action<LogEntry> listen;

    internal Stage(int rate = 30)
    {
        listen = entry => Logged.Add(entry.Text);
        Log.Written += listen;
        App.Rate = rate;
        (App.Width, App.Height) = (1280, 720);
        App.Start(false);
    }

    internal void Tick(int times = 1)
    {
        while (times-- > 0) App.Tick();
    }

    /// <summary>Ticks until the condition holds, and returns the number of ticks.</summary>
    internal int Until(Func<bool> test, int most = 1000)
    {
        int ticks = 0;
        while (!test() && ticks < most)
        {
            App.Tick();
            ticks++;
        }
        return ticks;
    }

    public void Dispose()
    {
        App.Stop();
        Log.Written -= listen;
        (App.Width, App.Height) = (1280, 720);
    }
}
