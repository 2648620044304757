using Engine;

namespace Game.Tests;

/// The game for tests that look at its panels and tools: it runs without a window, and all that it complains about is kept.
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
        GameSettings.Instance.Init();
        LTLocalization.Init();
    }

    protected static void Pass(double seconds)
    {
        for (double end = App.Now + seconds; App.Now < end - 0.001;) App.Tick();
    }

    public virtual void Dispose()
    {
        App.Stop();
        Log.Written -= listen;
    }
}
