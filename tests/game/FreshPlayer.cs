using System.Diagnostics;
using Engine;
using LuaFramework;
using Server;

namespace Game.Tests;

/// <summary>The game on a machine that has never seen it, without a window: settings, files and server of its own. Afterwards all
/// is as it was.</summary>
public abstract class FreshPlayer : IDisposable
{
    protected readonly string folder = Directory.CreateTempSubdirectory("player").FullName;
    protected readonly List<string> errors = [];
    protected GameServer? server;
    readonly string shippedData = GameFolders.Data;

    protected string Data => Path.Combine(folder, "data");
    /// <summary>What the server hands out.</summary>
    protected string Www => Path.Combine(folder, "www");

    protected FreshPlayer()
    {
        Log.Written += Note;
        Settings.File = Path.Combine(folder, "settings.txt");
        GameFolders.Data = Data;
        Assets.AddFolder(GameFolders.Packaged);
        // He has not played yet, whatever tests before him have.
        GameSettings.Instance.SetMatchTag((int)GameFlowState.None);
    }

    protected virtual bool IsError(LogEntry entry) => entry.IsFault;

    void Note(LogEntry entry)
    {
        if (IsError(entry)) errors.Add(entry.Text);
    }

    protected async Task Serve(string? www = null, int matchDefine = 1, string? records = null)
    {
        server = await GameServer.Start(new()
        {
            Port = 0, DataFile = Path.Combine(folder, "server.db"), Www = www ?? Www, MatchDefine = matchDefine, Log = errors.Add,
            Records = records,
        });
        AppConst.LoginServerPort = server!.Port;
    }

    /// <summary>On the same thread: scripts run on no other.</summary>
    protected void StopServing()
    {
        server?.DisposeAsync().AsTask().Wait();
        server = null;
    }

    /// <summary>Ticks while the world outside takes its own time.</summary>
    protected void Until(Func<bool> test, string otherwise, double seconds = 60)
    {
        for (Func<bool> isOver = Patience(seconds); !test(); Tick())
            if (isOver()) Assert.Fail($"{otherwise} {string.Join("; ", errors)}");
    }

    /// <summary>True when so many seconds have gone by, here and in the game: on a busy machine that one is slower.</summary>
    protected static Func<bool> Patience(double seconds)
    {
        long start = Stopwatch.GetTimestamp();
        double end = App.Now + seconds;
        return () => App.Now > end && Stopwatch.GetElapsedTime(start).TotalSeconds > seconds;
    }

    /// <summary>What has just come up, before he answers it.</summary>
    protected void Read()
    {
        for (double end = App.Now + 0.6; App.Now < end;) Tick();
    }

    /// <summary>For the game it is a sixtieth of a second: without a rest its questions would come too fast for the
    /// server.</summary>
    protected virtual void Tick()
    {
        App.Tick();
        Thread.Sleep(1);
    }

    public virtual void Dispose()
    {
        App.Stop();
        StopServing();
        Log.Written -= Note;
        Settings.File = null;
        (GameFolders.Data, AppConst.LoginServerPort, AppConst.DebugMode) = (shippedData, ServerOptions.DefaultPort, true);
        Assets.RemoveFolder(Data);
        GameContent.Use(GameFolders.Packaged);
        ConfigMgr.Instance.Clear();
        Directory.Delete(folder, true);
    }
}
