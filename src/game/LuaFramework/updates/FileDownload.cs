namespace LuaFramework;

/// <summary>A file of a new version, and its download in the background. It is not saved to its final place, since the rest of
/// the version may never arrive.</summary>
sealed class FileDownload(string url, string finalPath, PackageFile file)
{
    internal static string Folder => Path.Combine(GameFolders.Data, "arriving");

    /// <summary>Written by the download's thread.</summary>
    volatile float loadedKB, speed;

    internal PackageFile File => file;
    internal string FinalPath => finalPath;
    internal string DownloadPath => Path.Combine(Folder, file.Name);
    internal float SizeKB => file.Size / 1024f;
    internal float LoadedKB => loadedKB;
    /// <summary>In kilobytes per second.</summary>
    internal float Speed => speed;
    internal bool IsComplete => file.Matches(DownloadPath);

    /// <summary>The task ends when the file has arrived or the download has failed.</summary>
    internal Task Begin(ThreadManager threads, CancellationToken end = default)
    {
        TaskCompletionSource arrival = new(TaskCreationOptions.RunContinuationsAsynchronously);
        threads.AddEvent(new()
        {
            key = NotiConst.UPDATE_DOWNLOAD, url = url, file = DownloadPath, maxBytes = file.Size, end = end,
        }, data =>
        {
            if (data.eventName != NotiConst.UPDATE_DOWNLOAD_Speed) arrival.TrySetResult();
            else (loadedKB, speed) = (data.sizeKB, data.speedKBps);
        });
        return arrival.Task;
    }
}
