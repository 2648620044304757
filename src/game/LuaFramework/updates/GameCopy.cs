using System.Diagnostics;
using System.Security.Cryptography;

namespace LuaFramework;

/// <summary>Copies the game's files to the user's folder, at the first start and after a newer program has been
/// installed.</summary>
partial class GameManager
{
    /// <summary>Seconds that copying may take per tick.</summary>
    const double maxTickTime = 0.02;

    static string CopyMarker => Path.Combine(GameFolders.Data, extractFinish);

    /// <summary>Whether the copy is complete and the program has not brought newer files. The marker contains a hash of the list
    /// from which the copy was made. `verifyContents`: also verifies the contents of the files, which takes a moment.</summary>
    internal static bool CopyIsCurrent(bool verifyContents = false)
    {
        string list = Path.Combine(GameFolders.Data, PackageList.Name);
        if (!File.Exists(CopyMarker) || !File.Exists(list) || !File.Exists(Path.Combine(GameFolders.Packaged, PackageList.Name))
            || File.ReadAllText(CopyMarker) != Marker(PackagedList)) return false;
        try
        {
            // The version file is only written after the other files of an update, or at the next start.
            return PackageList.Parse(File.ReadAllBytes(list)).Files.All(file =>
                file.Name == PackageList.VersionName || file.Matches(Path.Combine(GameFolders.Data, file.Name), verifyContents));
        }
        catch (InvalidDataException)
        {
            return false;
        }
    }

    /// <summary>Held while the copy is being changed.</summary>
    static readonly Lock copyLock = new();

    /// <summary>Invalidates a copy with damaged files, for example after a power cut, so that the next start replaces
    /// it.</summary>
    internal static bool DropDamagedCopy()
    {
        lock (copyLock) return CopyIsCurrent() && !CopyIsCurrent(true) && Try(() => File.Delete(CopyMarker)) == null;
    }

    /// <summary>On the first error, checks whether damaged files are the cause. Does not interrupt a match.</summary>
    void CheckCopy(LogEntry entry)
    {
        if (entry.Kind == LogKind.Info) return;
        Log.Written -= CheckCopy;
        Task.Run(() =>
        {
            if (DropDamagedCopy()) App.Post(() =>
            {
                // The user may have quit meanwhile.
                if (this.Alive() != null && GameSettings.Instance.MatchTag != GameFlowState.Gameing)
                    LoadTipsView.Tell("BootDamaged", () => GameSDKManager!.OnRestartAndroid());
            });
        });
    }

    /// <summary>The folder of the files in use. Developers have no copy, or an old one.</summary>
    public static string Files => CopyIsCurrent() ? GameFolders.Data : GameFolders.Packaged;

    static byte[] PackagedList => File.ReadAllBytes(Path.Combine(GameFolders.Packaged, PackageList.Name));

    static string Marker(byte[] list) => $"Finish\n{Convert.ToHexStringLower(MD5.HashData(list))}\n";

    IEnumerator<Wait> Extract()
    {
        LoadResource? view = LoadResource.Instance;
        view?.StartExtractResource();
        // If the game was started twice, both processes would copy to the same folder.
        FileStream? folderLock = null;
        while (Try(() => folderLock = AtomicFile.TryLock(GameFolders.Data)) == null && folderLock == null)
            yield return Wait.NextTick;
        using (folderLock)
            if (!CopyIsCurrent()) yield return Run(CopyAll(view));
        if (!CopyIsCurrent()) yield break;
        view?.ExtractResource(100);
        string before = VersionManager!.Version;
        VersionManager.ReadLocalVersion();
        // An update that was in the old copy is offered again.
        if (VersionManager.Version == before) CheckUpdate();
        else VersionManager.CompareVersion(CheckUpdate);
    }

    IEnumerator<Wait> CopyAll(LoadResource? view)
    {
        string newFolder = GameFolders.Data + ".new";
        byte[] list = [];
        IReadOnlyList<PackageFile> files = [];
        string? fault = Try(() =>
        {
            list = PackagedList;
            files = PackageList.Parse(list).Files;
            if (Directory.Exists(newFolder)) Directory.Delete(newFolder, true);
            Directory.CreateDirectory(newFolder);
        });
        long since = Stopwatch.GetTimestamp();
        for (int i = 0; i < files.Count && fault == null; i++)
        {
            fault = Try(() => Copy(files[i], newFolder));
            if (Stopwatch.GetElapsedTime(since).TotalSeconds < maxTickTime) continue;
            view?.ExtractResource(i * 100 / files.Count);
            yield return Wait.NextTick;
            since = Stopwatch.GetTimestamp();
        }
        // Keep the old copy until the new one is complete.
        fault ??= Try(() =>
        {
            File.WriteAllBytes(Path.Combine(newFolder, PackageList.Name), list);
            File.WriteAllText(Path.Combine(newFolder, extractFinish), Marker(list));
            if (Directory.Exists(GameFolders.Data)) Directory.Delete(GameFolders.Data, true);
            Directory.Move(newFolder, GameFolders.Data);
        });
        if (fault == null) yield break;
        Log.Error($"The game's files could not be copied to {GameFolders.Data}: {fault}");
        LoadTipsView.Tell("BootNoCopy", CheckExtractResource, fault, Util.GetSize(files.Sum(file => file.Size) / 1024f));
    }

    static void Copy(PackageFile file, string to)
    {
        string copy = Path.Combine(to, file.Name);
        Directory.CreateDirectory(Path.GetDirectoryName(copy)!);
        File.Copy(Path.Combine(GameFolders.Packaged, file.Name), copy);
        if (!file.Matches(copy)) throw new InvalidDataException($"{file.Name} is damaged");
    }

    /// <summary>Returns the error message, or null if the work succeeded.</summary>
    static string? Try(Action work)
    {
        try
        {
            work();
            return null;
        }
        catch (Exception fault) when (fault is IOException or UnauthorizedAccessException or InvalidDataException)
        {
            return fault.Message;
        }
    }
}
