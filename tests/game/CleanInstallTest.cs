using System.Diagnostics;
using Engine;
using LuaFramework;
using Server;

namespace Game.Tests;

/// <summary>Base class for tests of the game on a computer that has never run it, without a window: with settings, files and a
/// server of its own. Restores everything afterwards.</summary>
public abstract class CleanInstallTest : IDisposable
{
    protected readonly string folder = Directory.CreateTempSubdirectory("player").FullName;
    protected readonly List<string> errors = [];
    protected GameServer? server;
    readonly string shippedData = GameFolders.Data;

    protected string Data => Path.Combine(folder, "data");
    /// <summary>Files that the server offers.</summary>
    protected string Www => Path.Combine(folder, "www");

    protected CleanInstallTest()
    {
        Log.Written += OnLog;
        Settings.File = Path.Combine(folder, "settings.txt");
        GameFolders.Data = Data;
        Assets.AddFolder(GameFolders.Packaged);
        // Earlier tests may have left a match in progress.
        GameSettings.Instance.SetMatchTag((int)GameFlowState.None);
    }

    protected virtual bool IsError(LogEntry entry) => entry.IsError;

    void OnLog(LogEntry entry)
    {
        if (IsError(entry)) errors.Add(entry.Text);
    }

    protected async Task StartServer(string? www = null, int matchDefine = 1, string? records = null)
    {
        server = await GameServer.Start(new()
        {
            Port = 0, DataFile = Path.Combine(folder, "server.db"), WebFolders = www ?? Www, MatchDefine = matchDefine,
            Log = errors.Add, TelemetryFile = records,
        });
        AppConst.LoginServerPort = server!.Port;
    }

    /// <summary>Stops the server, and waits for that without running the game: `await` could continue on another thread, but
    /// scripts only run on this one.</summary>
    protected void StopServer()
    {
        server?.DisposeAsync().AsTask().Wait();
        server = null;
    }

    /// <summary>Ticks until a condition is true that also depends on the world outside of the game, such as a server. Fails with
    /// `failure` when it takes too long.</summary>
    protected void WaitUntil(Func<bool> condition, string failure, double seconds = 60)
    {
        for (Func<bool> hasTimedOut = StartTimeout(seconds); !condition(); Tick())
            if (hasTimedOut()) Assert.Fail($"{failure} {string.Join("; ", errors)}");
    }

    /// <summary>Returns a function that is true once this many seconds have passed both in reality and in the game, whose clock
    /// is slower on a busy machine.</summary>
    protected static Func<bool> StartTimeout(double seconds)
    {
        long start = Stopwatch.GetTimestamp();
        double end = App.Now + seconds;
        return () => App.Now > end && Stopwatch.GetElapsedTime(start).TotalSeconds > seconds;
    }

    /// <summary>Waits until the game accepts an answer to a question that has just appeared: it ignores keys that come too soon
    /// to be meant for it.</summary>
    protected void WaitUntilRead()
    {
        for (double end = App.Now + 0.6; App.Now < end;) Tick();
    }

    /// <summary>Advances the game by 1/60 s. The pause keeps its requests within the server's rate limits.</summary>
    protected virtual void Tick()
    {
        App.Tick();
        Thread.Sleep(1);
    }

    public virtual void Dispose()
    {
        App.Stop();
        StopServer();
        Log.Written -= OnLog;
        Settings.File = null;
        (GameFolders.Data, AppConst.LoginServerPort, AppConst.DebugMode) = (shippedData, ServerOptions.DefaultPort, true);
        Assets.RemoveFolder(Data);
        GameContent.UseFolder(GameFolders.Packaged);
        ConfigMgr.Instance.Clear();
        Directory.Delete(folder, true);
    }
}
