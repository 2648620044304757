using System.Diagnostics;
using System.Security.Cryptography;

namespace LuaFramework;

/// <summary>The copy of the game's files in the user's folder. It is made at the first start and after a newer program has been
/// installed; updates change it.</summary>
static class GameCopy
{
    /// <summary>Seconds that copying may take per tick.</summary>
    const double maxTickTime = 0.02;

    static string MarkerFile => Path.Combine(GameFolders.Data, GameManager.extractFinish);

    /// <summary>Whether the copy is complete and belongs to the installed program: a marker file contains the hash of the
    /// program's file list. `verifyContents`: also verifies the contents of the files, which takes a moment.</summary>
    internal static bool IsCurrent(bool verifyContents = false)
    {
        string list = Path.Combine(GameFolders.Data, PackageList.Name);
        if (!File.Exists(MarkerFile) || !File.Exists(list) || !File.Exists(Path.Combine(GameFolders.Packaged, PackageList.Name))
            || File.ReadAllText(MarkerFile) != Marker(PackagedList)) return false;
        try
        {
            // Ignore the version file: it is only written after the other files of an update, or at the next start.
            return PackageList.Parse(File.ReadAllBytes(list)).Files.All(file =>
                file.Name == PackageList.VersionName || file.Matches(Path.Combine(GameFolders.Data, file.Name), verifyContents));
        }
        catch (InvalidDataException)
        {
            return false;
        }
    }

    /// <summary>Held while the copy is being changed.</summary>
    static readonly Lock gate = new();

    /// <summary>Invalidates a copy with damaged files, for example after a power cut, so that the next start replaces
    /// it.</summary>
    internal static bool InvalidateIfDamaged()
    {
        lock (gate) return IsCurrent() && !IsCurrent(true) && GameFolders.TryFileWork(() => File.Delete(MarkerFile)) == null;
    }

    /// <summary>The folder of the files in use: the copy or, if that is missing or outdated, the packaged files.</summary>
    internal static string Folder => IsCurrent() ? GameFolders.Data : GameFolders.Packaged;

    static byte[] PackagedList => File.ReadAllBytes(Path.Combine(GameFolders.Packaged, PackageList.Name));

    static string Marker(byte[] list) => $"Finish\n{Convert.ToHexStringLower(MD5.HashData(list))}\n";

    /// <summary>Copies all files, unless another process has just done so, while `view` shows the progress. If that fails, ends
    /// when the user has read why.</summary>
    internal static IEnumerator<Wait> Create(LoadResource? view)
    {
        string newFolder = GameFolders.Data + ".new";
        byte[] list = [];
        IReadOnlyList<PackageFile> files = [];
        string? fault;
        // If the game was started twice, wait for the other process: both would copy to the same folder.
        FileStream? folderLock = null;
        while (GameFolders.TryFileWork(() => folderLock = AtomicFile.TryLock(GameFolders.Data)) == null && folderLock == null)
            yield return Wait.NextTick;
        using (folderLock)
        {
            if (IsCurrent()) yield break;
            fault = GameFolders.TryFileWork(() =>
            {
                list = PackagedList;
                files = PackageList.Parse(list).Files;
                if (Directory.Exists(newFolder)) Directory.Delete(newFolder, true);
                Directory.CreateDirectory(newFolder);
            });
            long since = Stopwatch.GetTimestamp();
            for (int i = 0; i < files.Count && fault == null; i++)
            {
                fault = GameFolders.TryFileWork(() => Copy(files[i], newFolder));
                if (Stopwatch.GetElapsedTime(since).TotalSeconds < maxTickTime) continue;
                view?.ExtractResource(i * 100 / files.Count);
                yield return Wait.NextTick;
                since = Stopwatch.GetTimestamp();
            }
            // Keep the old copy until the new one is complete.
            fault ??= GameFolders.TryFileWork(() =>
            {
                File.WriteAllBytes(Path.Combine(newFolder, PackageList.Name), list);
                File.WriteAllText(Path.Combine(newFolder, GameManager.extractFinish), Marker(list));
                if (Directory.Exists(GameFolders.Data)) Directory.Delete(GameFolders.Data, true);
                Directory.Move(newFolder, GameFolders.Data);
            });
        }
        if (fault == null) yield break;
        // The lock has been released, so that the other process does not wait for this user.
        Log.Error($"The game's files could not be copied to {GameFolders.Data}: {fault}");
        yield return LoadTipsView.TellAndWait("BootNoCopy", fault, Util.GetSize(files.Sum(file => file.Size) / 1024f));
    }

    static void Copy(PackageFile file, string to)
    {
        string copy = Path.Combine(to, file.Name);
        Directory.CreateDirectory(Path.GetDirectoryName(copy)!);
        File.Copy(Path.Combine(GameFolders.Packaged, file.Name), copy);
        if (!file.Matches(copy)) throw new InvalidDataException($"{file.Name} is damaged");
    }

    /// <summary>Replaces old files in the copy by those of a new version, all at once. If the power fails meanwhile, the copy is
    /// incomplete, and the next start replaces it.</summary>
    internal static void Install(PackageList newList, List<FileDownload> newFiles)
    {
        using Lock.Scope mine = gate.EnterScope();
        File.Delete(MarkerFile);
        foreach (FileDownload file in newFiles)
        {
            Directory.CreateDirectory(Path.GetDirectoryName(file.FinalPath)!);
            File.Move(file.DownloadPath, file.FinalPath, true);
        }
        newFiles.Clear();
        // Delete files that the new version no longer has: both players of a match need identical files.
        string list = Path.Combine(GameFolders.Data, PackageList.Name);
        if (File.Exists(list))
            foreach (string old in PackageList.Parse(File.ReadAllBytes(list)).Names.Except(newList.Names))
                File.Delete(Path.Combine(GameFolders.Data, old));
        AtomicFile.Write(list, newList.SignedBytes);
        AtomicFile.Write(MarkerFile, Marker(PackagedList));
        // Also removes files of older updates that were never completed.
        GameFolders.TryFileWork(() => Directory.Delete(FileDownload.Folder, true));
    }
}
