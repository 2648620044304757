using Engine;

// Tests share one clock and one scene tree, so they cannot run in parallel.
[assembly: Xunit.v3.Parallelization(Mode = Xunit.Sdk.ParallelMode.None)]

namespace Game.Tests;

/// <summary>Base class for tests of panels and tools: runs the game without a window, and collects what it logs as a warning or
/// error.</summary>
public abstract class HeadlessGameTest : IDisposable
{
    protected readonly List<string> warnings = [];
    readonly Action<LogEntry> logHandler;

    protected HeadlessGameTest()
    {
        logHandler = entry =>
        {
            if (entry.Kind != LogKind.Info) warnings.Add(entry.Text);
        };
        Log.Written += logHandler;
        (App.Width, App.Height) = (1280, 720);
        if (Assets.Folders.Count == 0) Assets.AddFolder(GameContent.FindFolder());
        App.Start(false);
        // Undo what earlier tests have changed.
        Settings.File = null;
        GameSettings.Instance.Init();
        LTLocalization.Init();
    }

    public virtual void Dispose()
    {
        App.Stop();
        Log.Written -= logHandler;
    }
}
