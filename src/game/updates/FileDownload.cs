namespace LuaFramework;

/// <summary>A file of a new version, and its download in the background. It is not saved to its final place, since the rest of
/// the version may never arrive.</summary>
sealed class FileDownload(string url, string finalPath, PackageFile file)
{
    internal static string Folder => Path.Combine(GameFolders.Data, "arriving");

    /// <summary>Kilobytes received, and kilobytes per second. Written by the thread that downloads.</summary>
    volatile float updateLoadSize, updayeLoadSpeed;

    internal PackageFile File => file;
    internal string FinalPath => finalPath;
    internal string DownloadPath => Path.Combine(Folder, file.Name);
    internal float SizeKB => file.Size / 1024f;
    internal float LoadedKB => updateLoadSize;
    /// <summary>In kilobytes per second.</summary>
    internal float Speed => updayeLoadSpeed;
    internal bool IsDownOK => file.Matches(DownloadPath);

    /// <summary>Downloads the file in the background. The task ends when the file has arrived or the download has
    /// failed.</summary>
    internal Task BeginDownload(ThreadManager threads, CancellationToken end = default)
    {
        TaskCompletionSource arrival = new(TaskCreationOptions.RunContinuationsAsynchronously);
        threads.AddEvent(new()
        {
            key = NotiConst.UPDATE_DOWNLOAD, url = url, file = DownloadPath, maxBytes = file.Size, end = end,
        }, data =>
        {
            if (data.eventName != NotiConst.UPDATE_DOWNLOAD_Speed) arrival.TrySetResult();
            else (updateLoadSize, updayeLoadSpeed) = (data.sizeKB, data.speedKBps);
        });
        return arrival.Task;
    }
}
