using System.Net;
using System.Security.Cryptography;
using Server;

namespace LuaFramework;

/// <summary>The server that runs in every game: it stores the user's club, and a second window on this computer can play against
/// the first.</summary>
static class LocalServer
{
    static GameServer? server;

    /// <summary>Starts the local server. If the port is taken, another copy of the game is already running it, and this one uses
    /// it.</summary>
    public static async Task Start()
    {
        if (await Start(IPAddress.Loopback) is { } started) server = started;
    }

    /// <summary>Starts a server with the data of this user. Returns null if the port is taken. `log`: logs who connects,
    /// disconnects and plays; by default only errors are logged.</summary>
    public static Task<GameServer?> Start(IPAddress address, Action<string>? log = null, MatchJudge? judge = null,
        string? records = null)
    {
        string folder = CacheDirectoryUtil.PersistentRoot;
        Directory.CreateDirectory(folder);
        // Updates published by this user are beside the data.
        string web = Updates + Path.PathSeparator + Path.Combine(GameFolders.Packaged, "web");
        string version = VersionManager.FirstLine(Path.Combine(GameFolders.Packaged, PackageList.VersionName)) ?? "";
        return GameServer.Start(new()
        {
            Address = address, DataFile = Path.Combine(folder, "server.db"), Port = AppConst.LoginServerPort, WebFolders = web,
            // If the data is damaged, start over: the user's club is also stored beside the game. Users who run a server for
            // friends decide for themselves.
            OnDatabaseReset = log == null ? static () => App.Post(ServerTrust.ForgetLocalServerKey) : null,
            TelemetryFile = records, Log = log ?? Log.Info, LogActivity = log ?? (static _ => { }),
            Judge = judge == null ? null : judge.Judge, MaxParallelJudgements = MatchJudge.MaxMatches,
            GetContentHash = GetContentHash, MatchDefine = GameSettings.UsesOneMinuteMatches ? 90 : 1,
            MinMatchDuration = GameSettings.UsesOneMinuteMatches ? 30 : 240,
            // The newest version is the installed one, unless an update has been published here.
            FallbackFiles = new Dictionary<string, string>
            {
                [$"{UpdatePaths.FolderPrefix}{version.Split('.')[0]}/{UpdatePaths.Version}"] = version,
            },
        });
    }

    /// <summary>Returns the hash of the newest list of files available here. Clients with other files have to update
    /// first.</summary>
    static string GetContentHash() => GetHash(GetNewestFolder());

    /// <summary>Returns the folder whose files have this hash: the user's copy, the files shipped with the program, or an update.
    /// `null` if there is none any more.</summary>
    internal static string? FindFiles(string hash)
    {
        string[] released = Directory.Exists(Updates)
            ? Directory.GetFiles(Updates, PackageList.Name, SearchOption.AllDirectories) : [];
        return released.Select(list => Path.GetDirectoryName(list)!).Prepend(GameFolders.Packaged).Prepend(GameFolders.Data)
            .FirstOrDefault(folder => GetHash(folder) == hash);
    }

    static string GetNewestFolder()
    {
        string files = GameCopy.Folder;
        string version = VersionManager.FirstLine(Path.Combine(files, PackageList.VersionName)) ?? "";
        string released = Path.Combine(Updates, UpdatePaths.FolderPrefix + version.Split('.')[0]);
        string? newest = VersionManager.FirstLine(Path.Combine(released, PackageList.VersionName));
        if (VersionManager.GetDiffVersionType(version, newest) == (int)VersionDiffType.HotVersion)
            files = Path.Combine(released, newest!);
        return files;
    }

    static string GetHash(string folder)
    {
        string list = Path.Combine(folder, PackageList.Name);
        return File.Exists(list) ? Convert.ToHexStringLower(MD5.HashData(File.ReadAllBytes(list))) : "";
    }

    public static string Updates => Path.Combine(CacheDirectoryUtil.PersistentRoot, "www");

    public static bool IsRunning => server != null;

    /// <summary>Starts the server here, with the same data, because the copy of the game that ran it has been closed.</summary>
    public static void TakeOver()
    {
        if (!IsRunning) Task.Run(Restart);

        static async Task Restart()
        {
            try { await Start(); }
            catch (Exception fault) { Log.Error($"The local server could not be restarted: {fault.Message}"); }
        }
    }

    public static void Stop()
    {
        server?.DisposeAsync().AsTask().Wait(TimeSpan.FromSeconds(1));
        server = null;
    }
}
