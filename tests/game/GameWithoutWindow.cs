using Engine;

// Tests share one clock and one scene tree, so they cannot run in parallel.
[assembly: Xunit.v3.Parallelization(Mode = Xunit.Sdk.ParallelMode.None)]

namespace Game.Tests;

/// <summary>Base class for tests of panels and tools: runs the game without a window, and collects what it logs as a warning or
/// error.</summary>
public abstract class GameWithoutWindow : IDisposable
{
    protected readonly List<string> complaints = [];
    readonly Action<LogEntry> listen;

    protected GameWithoutWindow()
    {
        listen = entry =>
        {
            if (entry.Kind != LogKind.Info) complaints.Add(entry.Text);
        };
        Log.Written += listen;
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
        Log.Written -= listen;
    }
}
