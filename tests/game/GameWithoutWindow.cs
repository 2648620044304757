using Engine;

// There is one clock and one tree.
[assembly: Xunit.v3.Parallelization(Mode = Xunit.Sdk.ParallelMode.None)]

namespace Game.Tests;

/// <summary>The game for tests that look at its panels and tools: it runs without a window, and all that it complains about is
/// kept.</summary>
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
        // Whatever a test before has chosen.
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
