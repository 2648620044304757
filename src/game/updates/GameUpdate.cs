namespace LuaFramework;

/// <summary>Installs newer files. Only those on the signed list are accepted. An update is never half installed: its files are
/// downloaded to a separate folder, and replace the old ones when the last one has arrived.</summary>
sealed class GameUpdate(GameManager manager)
{
    readonly List<FileDownload> missingFiles = [];
    PackageList? newList;
    int failedTries;

    bool needHotUpdate => missingFiles.Count > 0;
    /// <summary>In kilobytes.</summary>
    float needHotUpdateFileSize => missingFiles.Sum(file => file.SizeKB);

    internal void GetUpdateResInfo() => manager.Run(FindMissingFiles());

    IEnumerator<Wait> FindMissingFiles()
    {
        VersionManager versions = manager.VersionManager!;
        string from = versions.GetHotUpdateUrl(), stamp = "?v=" + GameManager.TimeStamp();
        Task<PackageList> response = PackageList.Download(from, versions.RemoteVersion, false);
        yield return response;
        if (PackageList.GetError(response) is { } fault)
        {
            Log.Error($"The file list of version {versions.RemoteVersion} was rejected: {fault}");
            OnFailed("", GetUpdateResInfo);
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
        LoginPanelView.Instance?.SetResLoadPercent((int)ResLoadStage.CheckVersion, 100);
        if (needHotUpdate) LoadTipsView.Tell("BootUpdate", UpdateResource, Util.GetSize(needHotUpdateFileSize));
        else UpdateResource();
    }

    internal void UpdateResource() => manager.Run(DownloadFiles());

    IEnumerator<Wait> DownloadFiles()
    {
        LoginPanelView.Instance?.SetResLoadPercent((int)ResLoadStage.CheckVersion, 100);
        float total = needHotUpdateFileSize, loadedFileSize = 0, speed = 0;
        foreach (FileDownload file in missingFiles)
        {
            // Skip files that an earlier attempt has downloaded completely.
            if (!file.IsDownOK)
            {
                Task task = file.BeginDownload(manager.ThreadManager!);
                while (!task.IsCompleted)
                {
                    // Until the first bytes arrive, the last known speed stays visible.
                    if (file.Speed > 0) speed = file.Speed;
                    LoginPanelView.Instance?.UpdateResource(loadedFileSize + file.LoadedKB, total, speed);
                    yield return Wait.NextTick;
                }
                if (!file.IsDownOK)
                {
                    GameFolders.Try(() => File.Delete(file.DownloadPath));
                    OnFailed(file.File.Name, UpdateResource);
                    yield break;
                }
            }
            loadedFileSize += file.SizeKB;
            LoginPanelView.Instance?.UpdateResource(loadedFileSize, total, speed);
        }
        if (newList != null && GameFolders.Try(() => GameCopy.Install(newList, missingFiles)) is { } fault)
        {
            Log.Error($"Version {manager.VersionManager!.RemoteVersion} could not be installed: {fault}");
            OnFailed(fault, UpdateResource);
            yield break;
        }
        LoginPanelView.Instance?.UpdateResource(total + 1, total, speed);
        manager.ResourceInited(true);
    }

    /// <summary>Continue without the update after two failures: the server may offer files that it does not have, which must not
    /// keep users from playing.</summary>
    internal bool IsGivenUp => failedTries >= 2;

    void OnFailed(string file, Action again)
    {
        string message = $"更新失败!>{file}"; // the update has failed
        Log.Error(message);
        LoadResource.Instance?.OnUpdateFailed(message);
        failedTries++;
        if (IsGivenUp) LoadTipsView.Tell("BootUpdateLeft", manager.CheckExtractResource);
        else LoadTipsView.Tell("BootUpdateFailed", again, file);
    }
}
