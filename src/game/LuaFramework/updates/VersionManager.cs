using System.Globalization;
using System.Reflection;

namespace LuaFramework;

public enum VersionDiffType { None, Same, HotVersion, BigVersion }

/// <summary>Knows three versions, "1.12": the program's, that of the files it plays with, and the newest that the server
/// has.</summary>
public sealed class VersionManager : Manager
{
    const string fileDirectory = Engine.Releases.Version, noVersion = "0.0";
    const int noNumber = -1;
    /// <summary>Who says nothing for so long is not there.</summary>
    static readonly TimeSpan patience = TimeSpan.FromSeconds(3);

    /// <summary>That of the files, shown to the player.</summary>
    public string Version { get; private set; } = "";
    public int BigVersion { get; private set; }
    public string ApplicationVersion { get; private set; } = "";
    public string RemoteVersion { get; private set; } = "";
    public VersionDiffType DiffVersionType { get; private set; }
    /// <summary>Where the newest version was found.</summary>
    public string Server { get; private set; } = AppConst.WebUrl;

    string FileVersion = noVersion;
    /// <summary>Waits for the newest version. Who asks later takes the place of whoever has asked before.</summary>
    Action? CallBackAction;

    /// <summary>What the program itself was built as.</summary>
    internal static readonly string program = typeof(VersionManager).Assembly
        .GetCustomAttribute<AssemblyInformationalVersionAttribute>()?.InformationalVersion ?? noVersion;

    protected override void OnCreate()
    {
        ReadLocalVersion();
        BigVersion = Number(ApplicationVersion.Trim().Split('.')[0]);
    }

    public void ReadLocalVersion()
    {
        ApplicationVersion = program;
        if (FirstLine(Path.Combine(GameFolders.Packaged, fileDirectory)) is { } packaged
            && GetDiffVersionType(packaged, program) <= 1)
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

    /// <summary>Calls back once the newest version is known.</summary>
    public void CompareVersion(Action callback)
    {
        GameSDKManager?.OnUpdateGame("201", "1");
        CallBackAction = callback;
        Run(Compare());
    }

    IEnumerator<Wait> Compare()
    {
        string? remote = null;
        foreach (string server in AppConst.WebUrls)
        {
            Server = server;
            Task<string?> answer = Ask($"{server}{BigVersion}/{fileDirectory}?v={GameManager.TimeStamp()}");
            yield return answer;
            remote = answer.Result?.Trim();
            // A friend may close his server, not this game.
            if (remote != null && !IsClosed(remote)) break;
        }
        if (remote == null) GameSDKManager?.OnUpdateGame("202", "2");
        // Nobody to ask: then what is here is played.
        RemoteVersion = remote ?? Version;
        if (IsClosed(RemoteVersion))
        {
            // Who plays already is not disturbed.
            if (!GameManager.Initialize && CallBackAction is { } waits)
                LoadTipsView.Tell("BootClosed", () => CompareVersion(waits));
            yield break;
        }
        DiffVersionType = Version == RemoteVersion ? VersionDiffType.Same
            : (VersionDiffType)GetDiffVersionType(Version, RemoteVersion);
        Action? callback = CallBackAction;
        CallBackAction = null;
        callback?.Invoke();
    }

    static bool IsClosed(string version) => version is "0" or "0.0" or "0.0.0";

    static async Task<string?> Ask(string address)
    {
        using CancellationTokenSource silence = new(patience);
        try { return await ServerWeb.Text(address, silence.Token); }
        catch (Exception fault) when (fault is HttpRequestException or OperationCanceledException or InvalidOperationException)
        {
            Log.Info($"{address} does not answer: {fault.Message}");
            return null;
        }
    }

    /// <summary>1 nothing to do, 2 newer files, 3 a newer program. Only two numbers with a point between them can be
    /// compared.</summary>
    public static int GetDiffVersionType(string? local, string? remote)
    {
        if (string.IsNullOrEmpty(local)) return (int)VersionDiffType.BigVersion;
        if (local == remote) return (int)VersionDiffType.Same;
        string[] own = local.Trim().Split('.'), other = (remote ?? "").Trim().Split('.');
        if (own.Length != 2 || other.Length != 2) return (int)VersionDiffType.Same;
        int[] a = [.. own.Select(Number)], b = [.. other.Select(Number)];
        // The player is asked about it: nobody else's words stand there.
        if (b.Contains(noNumber)) return (int)VersionDiffType.Same;
        return (int)(a[0] == b[0] ? a[1] < b[1] ? VersionDiffType.HotVersion : VersionDiffType.Same
            : a[0] < b[0] ? VersionDiffType.BigVersion : VersionDiffType.Same);
    }

    static int Number(string text) =>
        int.TryParse(text, NumberStyles.None, CultureInfo.InvariantCulture, out int number) ? number : noNumber;

    /// <summary>The files are those of the newest version now.</summary>
    public void UpdateVersion()
    {
        WholeFile.Write(Path.Combine(GameFolders.Data, fileDirectory), RemoteVersion + "\n");
        Version = RemoteVersion;
        facade.SendMessageCommand(NotiConst.Login_Show_Version);
    }

    public string GetHotUpdateUrl() => $"{Server}{BigVersion}/{Uri.EscapeDataString(RemoteVersion)}/";
    public string GetHotUpdateAPKUrl() => GetHotUpdateUrl();

    internal static string? FirstLine(string file) => File.Exists(file) ? File.ReadLines(file).FirstOrDefault()?.Trim() : null;
}
