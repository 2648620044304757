using System.Diagnostics;
using System.IO.Compression;

namespace LuaFramework;

/// <summary>Downloads a newer program as a single file, signed like every update, and unpacks it into a folder of its own. The
/// folder is then shown to the user, who can start the program from there. This one continues to run.</summary>
public sealed class ProgramUpdate(GameManager manager)
{
    const string askedKey = AppConst.AppPrefix + "AskedProgram";

    CancellationTokenSource? download;
    string apkPath = "";

    VersionManager Versions => manager.VersionManager!;
    static string ProgramsFolder => CacheDirectoryUtil.FootballFolder;

    /// <summary>Opens a folder in the system's file manager. Replaced by tests.</summary>
    internal static Action<string> ShowFolder { get; set; } =
        static folder => Process.Start(new ProcessStartInfo(folder) { UseShellExecute = true })?.Dispose();

    /// <summary>Returns the version of a newer program, or null if there is none or the user has already been asked about it.
    /// `again`: returns it even then.</summary>
    public string? GetNewVersion(bool again = false)
    {
        string version = Versions.RemoteVersion;
        if (Versions.DiffVersionType != VersionDiffType.BigVersion) return null;
        if (!again && Settings.Get(askedKey, "") == version) return null;
        Settings.Set(askedKey, version);
        return version;
    }

    public void Download()
    {
        if (download == null) manager.Run(DownloadAndUnpack());
    }

    /// <summary>Cancels the download. Returns false if there is none.</summary>
    public bool Cancel()
    {
        download?.Cancel();
        return download != null;
    }

    IEnumerator<Wait> DownloadAndUnpack()
    {
        string version = Versions.RemoteVersion, name = string.Format(AppConst.APKNameFormat, version);
        string from = Versions.GetHotUpdateAPKUrl();
        if (Directory.Exists(FolderOf(version)))
        {
            ShowProgram(version);
            yield break;
        }
        LoadResource? view = LoadResource.Instance;
        using CancellationTokenSource end = download = new();
        try
        {
            view?.Show(true);
            view?.ShowLoadAKPPro(0);
            Task<PackageList> list = PackageList.Download(from, version, true);
            yield return list;
            string? fault = PackageList.GetError(list);
            PackageFile file = fault == null ? list.Result.Files.FirstOrDefault(candidate => candidate.Name == name) : default;
            apkPath = Path.Combine(GameFolders.Data, name);
            FileDownload program = new(from + name, apkPath, file);
            if (file.Size > 0 && !program.IsDownOK) yield return manager.Run(Fetch(program, end.Token));
            if (end.IsCancellationRequested) yield break;
            if (file.Size > 0 && program.IsDownOK)
            {
                view?.ShowLoadAKPPro(1);
                yield return manager.Run(Unpack(program, version));
                yield break;
            }
            // the program could not be downloaded
            Log.Error($"下载APK包失败 {from + name}: {fault ?? "the download is incomplete"}");
            LoadTipsView.Tell("BootNoProgram", null, version);
        }
        finally
        {
            download = null;
            view?.Hide();
        }
    }

    IEnumerator<Wait> Fetch(FileDownload program, CancellationToken end)
    {
        Task arrival = program.BeginDownload(manager.ThreadManager!, end);
        while (!arrival.IsCompleted && !end.IsCancellationRequested)
        {
            LoadResource.Instance?.ShowLoadAKPPro(Math.Min(0.99f, program.LoadedKB / program.SizeKB));
            yield return Wait.NextTick;
        }
    }

    IEnumerator<Wait> Unpack(FileDownload program, string version)
    {
        File.Move(program.DownloadPath, apkPath, true);
        Log.Info("下载APK完成"); // the program has been downloaded
        yield return Wait.NextTick;
        Task<bool> unpacked = Task.Run(CheckApkInstallPermission);
        yield return unpacked;
        if (unpacked.Result) ShowProgram(version);
        else LoadTipsView.Tell("BootNoUnpack", SetInstallPermission, ProgramsFolder);
    }

    static string FolderOf(string version) => Path.Combine(ProgramsFolder, version);

    /// <summary>Unpacks the downloaded program. Returns false if there is none, the disk is full, or the folder cannot be written
    /// to.</summary>
    internal bool CheckApkInstallPermission()
    {
        if (!File.Exists(apkPath)) return false;
        if (GameFolders.TryFileWork(installApk) is not { } fault) return true;
        Log.Warn($"The new program could not be unpacked: {fault}");
        return false;
    }

    /// <summary>Unpacks the program into a temporary folder and renames that, so that the final folder only exists when it is
    /// complete.</summary>
    void installApk()
    {
        string newFolder = FolderOf(".new");
        if (Directory.Exists(newFolder)) Directory.Delete(newFolder, true);
        ZipFile.ExtractToDirectory(apkPath, newFolder);
        Directory.Move(newFolder, FolderOf(Versions.RemoteVersion));
        File.Delete(apkPath);
    }

    /// <summary>Tries again, after the user has made room on the disk.</summary>
    internal void SetInstallPermission() => Download();

    static void ShowProgram(string version)
    {
        string folder = FolderOf(version);
        try { ShowFolder(folder); }
        catch (Exception fault) when (fault is System.ComponentModel.Win32Exception or IOException
            or PlatformNotSupportedException)
        {
            Log.Info($"The folder could not be opened: {fault.Message}");
        }
        LoadTipsView.Tell("BootNewGame", null, version, folder);
    }
}
