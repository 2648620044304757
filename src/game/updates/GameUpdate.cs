namespace LuaFramework;

/// <summary>Installs newer files. Only those on the signed list are accepted. An update is never half installed: its files are
/// downloaded to a separate folder, and replace the old ones when the last one has arrived.</summary>
sealed class GameUpdate(GameManager manager)
{
    readonly List<FileDownload> missingFiles = [];
    PackageList? newList;
    /// <summary>Number of attempts that have failed, including one that is still running.</summary>
    int failedTries;

    bool needHotUpdate => missingFiles.Count > 0;
    /// <summary>Total size of the missing files, in kilobytes.</summary>
    float needHotUpdateFileSize => missingFiles.Sum(file => file.SizeKB);

    /// <summary>Whether the newest version has been installed.</summary>
    internal bool IsInstalled { get; private set; }

    /// <summary>Downloads and installs the newest version, once the user has confirmed it. Gives up after two failures: the
    /// server may offer files that it does not have, which must not keep users from playing.</summary>
    internal IEnumerator<Wait> Install()
    {
        while (newList == null && !IsGivenUp) yield return manager.Run(GetUpdateResInfo());
        if (needHotUpdate && !IsGivenUp) yield return LoadTipsView.TellAndWait("BootUpdate", Util.GetSize(needHotUpdateFileSize));
        while (!IsInstalled && !IsGivenUp) yield return manager.Run(UpdateResource());
        // If the installation was interrupted, the copy is incomplete: replace it.
        if (IsGivenUp) yield return manager.CheckExtractResource();
    }

    bool IsGivenUp => failedTries >= 2;

    /// <summary>Downloads the list of files, and finds out which of them are missing here.</summary>
    IEnumerator<Wait> GetUpdateResInfo()
    {
        failedTries++;
        VersionManager versions = manager.VersionManager!;
        string from = versions.GetHotUpdateUrl(), stamp = "?v=" + GameManager.TimeStamp();
        Task<PackageList> response = PackageList.Download(from, versions.RemoteVersion, false);
        yield return response;
        if (PackageList.GetError(response) is { } fault)
        {
            Log.Error($"The file list of version {versions.RemoteVersion} was rejected: {fault}");
            yield return OnFailed("");
            yield break;
        }
        int shown = 0;
        IReadOnlyList<PackageFile> files = response.Result.Files;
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
        newList = response.Result;
        failedTries--;
    }

    /// <summary>Downloads the missing files, and installs all of them at once.</summary>
    IEnumerator<Wait> UpdateResource()
    {
        failedTries++;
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
                    GameFolders.TryFileWork(() => File.Delete(file.DownloadPath));
                    yield return OnFailed(file.File.Name);
                    yield break;
                }
            }
            loadedFileSize += file.SizeKB;
            LoginPanelView.Instance?.UpdateResource(loadedFileSize, total, speed);
        }
        if (GameFolders.TryFileWork(() => GameCopy.Install(newList!, missingFiles)) is { } fault)
        {
            Log.Error($"Version {manager.VersionManager!.RemoteVersion} could not be installed: {fault}");
            yield return OnFailed(fault);
            yield break;
        }
        LoginPanelView.Instance?.UpdateResource(total + 1, total, speed);
        IsInstalled = true;
        failedTries--;
    }

    /// <summary>Reports a failure. The task ends when the user has read the message. `file`: name of the file that could not be
    /// downloaded, or an error message.</summary>
    Task OnFailed(string file)
    {
        string message = $"更新失败!>{file}"; // the update has failed
        Log.Error(message);
        LoadResource.Instance?.OnUpdateFailed(message);
        return IsGivenUp ? LoadTipsView.TellAndWait("BootUpdateLeft") : LoadTipsView.TellAndWait("BootUpdateFailed", file);
    }
}
