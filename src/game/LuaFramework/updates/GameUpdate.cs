namespace LuaFramework;

/// <summary>Installs newer files. Only those on the signed list are accepted. An update is never half installed: its files are
/// downloaded to a separate folder, and replace the old ones when the last one has arrived.</summary>
partial class GameManager
{
    sealed record Download(string Url, string Path, PackageFile File)
    {
        /// <summary>Where the file is downloaded to. Not to its final place, since the rest of the update may never
        /// arrive.</summary>
        public string DownloadPath => System.IO.Path.Combine(DownloadFolder, File.Name);
        public float SizeKB => File.Size / 1024f;
    }

    static string DownloadFolder => Path.Combine(GameFolders.Data, "arriving");

    readonly List<Download> missingFiles = [];
    bool needHotUpdate => missingFiles.Count > 0;
    PackageList? newList;
    int failedTries;
    float needHotUpdateFileSize, loadedFileSize;
    /// <summary>Written by the download's thread.</summary>
    volatile float updateLoadSize, updayeLoadSpeed;

    public void GetUpdateResInfo() => Run(FindMissingFiles());

    IEnumerator<Wait> FindMissingFiles()
    {
        string from = VersionManager!.GetHotUpdateUrl(), stamp = "?v=" + TimeStamp();
        Task<PackageList> response = GetSignedList(from, VersionManager!.RemoteVersion, false);
        yield return response;
        if (GetError(response) is { } fault)
        {
            Log.Error($"The file list of version {VersionManager!.RemoteVersion} was rejected: {fault}");
            OnUpdateFailed("", GetUpdateResInfo);
            yield break;
        }
        newList = response.Result;
        missingFiles.Clear();
        int shown = 0;
        IReadOnlyList<PackageFile> files = newList.Files;
        for (int i = 0; i < files.Count; i++)
        {
            if (files[i].Name == PackageList.VersionName) continue;
            string path = Path.Combine(GameFolders.Data, files[i].Name);
            if (!files[i].Matches(path))
            {
                string name = string.Join('/', files[i].Name.Split('/').Select(Uri.EscapeDataString));
                missingFiles.Add(new(from + name + stamp, path, files[i]));
            }
            if (i * 100 / files.Count <= shown) continue;
            LoginPanelView.Instance?.SetResLoadPercent((int)ResLoadStage.CheckVersion, shown = i * 100 / files.Count);
            yield return Wait.NextTick;
        }
        needHotUpdateFileSize = missingFiles.Sum(file => file.SizeKB);
        LoginPanelView.Instance?.SetResLoadPercent((int)ResLoadStage.CheckVersion, 100);
        if (needHotUpdate) LoadTipsView.Tell("BootUpdate", UpdateResource, Util.GetSize(needHotUpdateFileSize));
        else UpdateResource();
    }

    /// <summary>The error message of a failed task. If the server stops responding, the task has no exception.</summary>
    static string? GetError(Task answer) => answer.IsCompletedSuccessfully ? null
        : answer.Exception?.InnerException?.Message ?? "the server has stopped responding";

    /// <summary>Downloads the list of a version's files, which must be signed by the developers of the game.</summary>
    static async Task<PackageList> GetSignedList(string from, string version, bool isProgram)
    {
        string stamp = "?v=" + TimeStamp();
        Task<byte[]> text = ServerWeb.Bytes(from + PackageList.Name + stamp),
            signature = ServerWeb.Bytes(from + PackageList.SignatureName + stamp);
        await Task.WhenAll(text, signature).ConfigureAwait(false);
        if (!PackageList.IsSigned(await text, await signature, ReleaseKey))
            throw new InvalidDataException("it is not signed by the developers of the game");
        PackageList list = PackageList.Parse(await text);
        return list.BelongsTo(version, isProgram) ? list : throw new InvalidDataException("it belongs to another release");
    }

    public void UpdateResource() => Run(DownloadFiles());

    IEnumerator<Wait> DownloadFiles()
    {
        LoginPanelView.Instance?.SetResLoadPercent((int)ResLoadStage.CheckVersion, 100);
        loadedFileSize = updateLoadSize = updayeLoadSpeed = 0;
        foreach (Download file in missingFiles)
        {
            // Skip files that an earlier attempt has downloaded completely.
            if (!IsDownOK(file))
            {
                Task task = BeginDownload(file);
                while (!task.IsCompleted)
                {
                    LoginPanelView.Instance?.UpdateResource(updateLoadSize, needHotUpdateFileSize, updayeLoadSpeed);
                    yield return Wait.NextTick;
                }
                if (!IsDownOK(file))
                {
                    Try(() => File.Delete(file.DownloadPath));
                    OnUpdateFailed(file.File.Name, UpdateResource);
                    yield break;
                }
            }
            loadedFileSize += file.SizeKB;
            LoginPanelView.Instance?.UpdateResource(loadedFileSize, needHotUpdateFileSize, updayeLoadSpeed);
        }
        if (Try(Install) is { } fault)
        {
            Log.Error($"Version {VersionManager!.RemoteVersion} could not be installed: {fault}");
            OnUpdateFailed(fault, UpdateResource);
            yield break;
        }
        LoginPanelView.Instance?.UpdateResource(needHotUpdateFileSize + 1, needHotUpdateFileSize, updayeLoadSpeed);
        ResourceInited(true);
    }

    /// <summary>Moves all files at once. If the power fails meanwhile, the copy is incomplete, and the next start replaces
    /// it.</summary>
    void Install()
    {
        if (newList == null) return;
        using Lock.Scope mine = copyLock.EnterScope();
        File.Delete(CopyMarker);
        foreach (Download file in missingFiles)
        {
            Directory.CreateDirectory(Path.GetDirectoryName(file.Path)!);
            File.Move(file.DownloadPath, file.Path, true);
        }
        missingFiles.Clear();
        // Delete files that the new version no longer has: both players of a match need identical files.
        string list = Path.Combine(GameFolders.Data, PackageList.Name);
        if (File.Exists(list))
            foreach (PackageFile old in PackageList.Parse(File.ReadAllBytes(list)).Files.Except(newList.Files, ByName.Instance))
                File.Delete(Path.Combine(GameFolders.Data, old.Name));
        AtomicFile.Write(list, newList.Text);
        AtomicFile.Write(CopyMarker, Marker(PackagedList));
        // Also removes files of older updates that were never completed.
        Try(() => Directory.Delete(DownloadFolder, true));
    }

    sealed class ByName : IEqualityComparer<PackageFile>
    {
        public static readonly ByName Instance = new();
        public bool Equals(PackageFile a, PackageFile b) => a.Name == b.Name;
        public int GetHashCode(PackageFile file) => file.Name.GetHashCode(StringComparison.Ordinal);
    }

    /// <summary>The task ends when the file has arrived or the download has failed.</summary>
    Task BeginDownload(Download file, CancellationToken end = default)
    {
        TaskCompletionSource arrival = new(TaskCreationOptions.RunContinuationsAsynchronously);
        ThreadManager!.AddEvent(new()
        {
            key = NotiConst.UPDATE_DOWNLOAD, url = file.Url, file = file.DownloadPath, maxBytes = file.File.Size, end = end,
        }, data => OnThreadCompleted(data, arrival));
        return arrival.Task;
    }

    /// <summary>Runs on the download's thread.</summary>
    void OnThreadCompleted(ThreadNotifyData data, TaskCompletionSource arrival)
    {
        if (data.eventName != NotiConst.UPDATE_DOWNLOAD_Speed) arrival.TrySetResult();
        else (updateLoadSize, updayeLoadSpeed) = (loadedFileSize + data.sizeKB, data.speedKBps);
    }

    static bool IsDownOK(Download file) => file.File.Matches(file.DownloadPath);

    /// <summary>Continue without the update after two failures: the server may offer files that it does not have, which must not
    /// keep users from playing.</summary>
    bool IsUpdateGivenUp => failedTries >= 2;

    void OnUpdateFailed(string file, Action again)
    {
        string message = $"更新失败!>{file}"; // the update has failed
        Log.Error(message);
        LoadResource.Instance?.OnUpdateFailed(message);
        failedTries++;
        if (IsUpdateGivenUp) LoadTipsView.Tell("BootUpdateLeft", CheckExtractResource);
        else LoadTipsView.Tell("BootUpdateFailed", again, file);
    }
}
