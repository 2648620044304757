using System.Globalization;
using System.Reflection;

namespace LuaFramework;

public enum VersionDiffType { None, Same, HotVersion, BigVersion }

/// <summary>Keeps three versions, such as "1.12": that of the program, that of the game's files, and the newest one on the
/// server.</summary>
public sealed class VersionManager : Manager
{
    const string fileDirectory = Engine.UpdatePaths.Version, noVersion = "0.0";
    const int noNumber = -1;
    /// <summary>Timeout for the server's response.</summary>
    static readonly TimeSpan timeout = TimeSpan.FromSeconds(3);

    /// <summary>Version of the game's files, shown to the user.</summary>
    public string Version { get; private set; } = "";
    public int BigVersion { get; private set; }
    public string ApplicationVersion { get; private set; } = "";
    public string RemoteVersion { get; private set; } = "";
    public VersionDiffType DiffVersionType { get; private set; }
    /// <summary>Whether the newest version is known from the server that the user has chosen. Otherwise that server did not
    /// respond, and a newer version may exist.</summary>
    public bool HasServerResponded { get; private set; }
    /// <summary>The address at which the newest version was found.</summary>
    public string Server { get; private set; } = AppConst.WebUrl;

    string FileVersion = noVersion;
    /// <summary>Called when the newest version is known. A new request replaces the callback of the previous one.</summary>
    Action? CallBackAction;

    /// <summary>The version with which the program was built.</summary>
    internal static readonly string ProgramVersion = typeof(VersionManager).Assembly
        .GetCustomAttribute<AssemblyInformationalVersionAttribute>()?.InformationalVersion ?? noVersion;

    protected override void OnCreate()
    {
        ReadLocalVersion();
        BigVersion = Number(ApplicationVersion.Trim().Split('.')[0]);
    }

    public void ReadLocalVersion()
    {
        ApplicationVersion = ProgramVersion;
        if (FirstLine(Path.Combine(GameFolders.Packaged, fileDirectory)) is { } packaged
            && GetDiffVersionType(packaged, ProgramVersion) <= 1)
            ApplicationVersion = packaged;
        FileVersion = noVersion;
        Version = GetDiffVersionType(GetFileVersion(), ApplicationVersion) < 2 ? FileVersion : ApplicationVersion;
        facade.SendMessageCommand(NotiConst.Login_Show_Version);
    }

    public string GetFileVersion()
    {
        if (FileVersion == noVersion) FileVersion = FirstLine(Path.Combine(GameFolders.Data, fileDirectory)) ?? noVersion;
        return FileVersion;
    }

    /// <summary>Asks the server for the newest version. The routine ends, after calling `callback`, when the version is
    /// known.</summary>
    public Routine CompareVersion(Action? callback = null)
    {
        GameSDKManager?.OnUpdateGame("201", "1");
        CallBackAction = callback;
        return Run(Compare());
    }

    IEnumerator<Wait> Compare()
    {
        string? remote = null;
        foreach (string server in AppConst.WebUrls)
        {
            Server = server;
            Task<string?> response = TryDownloadText($"{server}{BigVersion}/{fileDirectory}?v={GameManager.TimeStamp()}");
            yield return response;
            remote = response.Result?.Trim();
            // A friend's server may be closed, which does not close the game: try the next one.
            if (remote != null && !IsClosed(remote)) break;
        }
        if (remote == null) GameSDKManager?.OnUpdateGame("202", "2");
        HasServerResponded = remote != null && Server == AppConst.WebUrl;
        // Without a server, the installed version counts as the newest one.
        RemoteVersion = remote ?? Version;
        if (IsClosed(RemoteVersion))
        {
            // Don't disturb users who are already playing.
            if (GameManager.Initialize) yield break;
            yield return LoadTipsView.TellAndWait("BootClosed");
            yield return CompareVersion(CallBackAction);
            yield break;
        }
        DiffVersionType = Version == RemoteVersion ? VersionDiffType.Same
            : (VersionDiffType)GetDiffVersionType(Version, RemoteVersion);
        Action? callback = CallBackAction;
        CallBackAction = null;
        callback?.Invoke();
    }

    static bool IsClosed(string version) => version is "0" or "0.0" or "0.0.0";

    static async Task<string?> TryDownloadText(string address)
    {
        using CancellationTokenSource silence = new(timeout);
        try { return await ServerWeb.DownloadText(address, silence.Token); }
        catch (Exception fault) when (fault is HttpRequestException or OperationCanceledException or InvalidOperationException)
        {
            Log.Info($"{address} does not respond: {fault.Message}");
            return null;
        }
    }

    /// <summary>Compares two versions. Returns 1 if there is nothing to do, 2 for newer files, 3 for a newer program. Only
    /// versions of two numbers with a dot between them can be compared.</summary>
    public static int GetDiffVersionType(string? local, string? remote)
    {
        if (string.IsNullOrEmpty(local)) return (int)VersionDiffType.BigVersion;
        if (local == remote) return (int)VersionDiffType.Same;
        string[] own = local.Trim().Split('.'), other = (remote ?? "").Trim().Split('.');
        if (own.Length != 2 || other.Length != 2) return (int)VersionDiffType.Same;
        int[] a = [.. own.Select(Number)], b = [.. other.Select(Number)];
        // The user is shown this version, so only accept numbers from a server.
        if (b.Contains(noNumber)) return (int)VersionDiffType.Same;
        return (int)(a[0] == b[0] ? a[1] < b[1] ? VersionDiffType.HotVersion : VersionDiffType.Same
            : a[0] < b[0] ? VersionDiffType.BigVersion : VersionDiffType.Same);
    }

    static int Number(string text) =>
        int.TryParse(text, NumberStyles.None, CultureInfo.InvariantCulture, out int number) ? number : noNumber;

    /// <summary>Saves that the files now belong to the newest version.</summary>
    public void UpdateVersion()
    {
        AtomicFile.Write(Path.Combine(GameFolders.Data, fileDirectory), RemoteVersion + "\n");
        Version = RemoteVersion;
        facade.SendMessageCommand(NotiConst.Login_Show_Version);
    }

    public string GetHotUpdateUrl() => $"{Server}{BigVersion}/{Uri.EscapeDataString(RemoteVersion)}/";
    public string GetHotUpdateAPKUrl() => GetHotUpdateUrl();

    internal static string? FirstLine(string file) => File.Exists(file) ? File.ReadLines(file).FirstOrDefault()?.Trim() : null;
}
