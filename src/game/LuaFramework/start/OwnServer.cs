using System.Net;
using System.Security.Cryptography;
using Server;

namespace LuaFramework;

/// <summary>The server that every game brings along: the player's club is on it, and a second window on this computer plays
/// against him.</summary>
static class OwnServer
{
    static GameServer? running;

    /// <summary>The port is taken when another copy of the game serves already: then that one is used.</summary>
    public static async Task Start()
    {
        if (await Start(IPAddress.Loopback) is { } started) running = started;
    }

    /// <summary>Null: the port is taken. `tell` hears who comes, goes and plays; without it only faults are told.</summary>
    public static Task<GameServer?> Start(IPAddress address, Action<string>? tell = null, MatchJudge? judge = null,
        string? records = null)
    {
        string folder = CacheDirectoryUtil.PersistentRoot;
        Directory.CreateDirectory(folder);
        // Updates that somebody has released lie beside the data.
        string web = Updates + Path.PathSeparator + Path.Combine(GameFolders.Packaged, "web");
        string version = VersionManager.FirstLine(Path.Combine(GameFolders.Packaged, PackageList.VersionName)) ?? "";
        return GameServer.Start(new()
        {
            Address = address, DataFile = Path.Combine(folder, "server.db"), Port = AppConst.LoginServerPort, Www = web,
            // Whoever serves his friends decides himself; the player's own club lies beside the game, too.
            BeginsAnew = tell == null ? static () => App.Post(ServerTrust.ForgetOwn) : null,
            Records = records, Log = tell ?? Log.Info, News = tell ?? (static _ => { }),
            Judge = judge == null ? null : judge.Judge, Judges = MatchJudge.Places, Content = Content,
            MatchDefine = GameSettings.OneMinute ? 90 : 1, ShortestMatch = GameSettings.OneMinute ? 30 : 240,
            // What is installed is the newest that it knows.
            Texts = new Dictionary<string, string>
            {
                [$"{Releases.Folder}{version.Split('.')[0]}/{Releases.Version}"] = version,
            },
        });
    }

    /// <summary>The list of the newest files that can be had here: whoever comes with others has to fetch them first.</summary>
    static string Content() => ContentOf(Newest());

    /// <summary>Where files with this sum lie: the own ones, those that were installed, or an update. Null: no longer
    /// here.</summary>
    internal static string? FilesOf(string content)
    {
        string[] released = Directory.Exists(Updates)
            ? Directory.GetFiles(Updates, PackageList.Name, SearchOption.AllDirectories) : [];
        return released.Select(list => Path.GetDirectoryName(list)!).Prepend(GameFolders.Packaged).Prepend(GameFolders.Data)
            .FirstOrDefault(folder => ContentOf(folder) == content);
    }

    static string Newest()
    {
        string files = GameManager.Files;
        string version = VersionManager.FirstLine(Path.Combine(files, PackageList.VersionName)) ?? "";
        string released = Path.Combine(Updates, Releases.Folder + version.Split('.')[0]);
        string? newest = VersionManager.FirstLine(Path.Combine(released, PackageList.VersionName));
        if (VersionManager.GetDiffVersionType(version, newest) == (int)VersionDiffType.HotVersion)
            files = Path.Combine(released, newest!);
        return files;
    }

    static string ContentOf(string folder)
    {
        string list = Path.Combine(folder, PackageList.Name);
        return File.Exists(list) ? Convert.ToHexStringLower(MD5.HashData(File.ReadAllBytes(list))) : "";
    }

    public static string Updates => Path.Combine(CacheDirectoryUtil.PersistentRoot, "www");

    public static bool Runs => running != null;

    /// <summary>The copy that served until now has been closed: this one goes on, with the same clubs.</summary>
    public static void TakeOver()
    {
        if (!Runs) Task.Run(Try);

        static async Task Try()
        {
            try { await Start(); }
            catch (Exception fault) { Log.Error($"This computer cannot go on serving: {fault.Message}"); }
        }
    }

    public static void Stop()
    {
        running?.DisposeAsync().AsTask().Wait(TimeSpan.FromSeconds(1));
        running = null;
    }
}
