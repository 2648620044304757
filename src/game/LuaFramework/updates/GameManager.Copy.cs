using System.Diagnostics;
using System.Security.Cryptography;

namespace LuaFramework;

/// <summary>The first start, and the first after a newer program was installed: the game's files are copied to the player's
/// folder.</summary>
partial class GameManager
{
    /// <summary>How long copying may hold up a tick, in seconds.</summary>
    const double copyTime = 0.02;

    static string CopyMarker => Path.Combine(GameFolders.Data, extractFinish);

    /// <summary>The copy is whole, and the program has brought nothing newer. Its marker names the list that it was made from.
    /// `read`: also what its files contain, which takes a moment.</summary>
    internal static bool CopyIsCurrent(bool read = false)
    {
        string list = Path.Combine(GameFolders.Data, PackageList.Name);
        if (!File.Exists(CopyMarker) || !File.Exists(list) || !File.Exists(Path.Combine(GameFolders.Packaged, PackageList.Name))
            || File.ReadAllText(CopyMarker) != Marker(PackagedList)) return false;
        try
        {
            // The version is noted after the files of an update have come, or at the next start.
            return PackageList.Parse(File.ReadAllBytes(list)).Files.All(file =>
                file.Name == PackageList.VersionName || file.IsAt(Path.Combine(GameFolders.Data, file.Name), read));
        }
        catch (InvalidDataException)
        {
            return false;
        }
    }

    /// <summary>An update changes what is in the copy.</summary>
    static readonly Lock changing = new();

    /// <summary>A power cut or a failing disk may have left files that nobody can use: the next start makes the copy
    /// anew.</summary>
    internal static bool DropDamagedCopy()
    {
        lock (changing) return CopyIsCurrent() && !CopyIsCurrent(true) && Try(() => File.Delete(CopyMarker)) == null;
    }

    /// <summary>The first time that something goes wrong the copy may be the cause. Nobody is called away from a match.</summary>
    void Suspect(LogEntry entry)
    {
        if (entry.Kind == LogKind.Info) return;
        Log.Written -= Suspect;
        Task.Run(() =>
        {
            if (DropDamagedCopy()) App.Post(() =>
            {
                // He may have left the game meanwhile.
                if (this.Alive() != null && GameSettings.Instance.MatchTag != GameFlowState.Gameing)
                    LoadTipsView.Tell("BootDamaged", () => GameSDKManager!.OnRestartAndroid());
            });
        });
    }

    /// <summary>Where the files lie that are played with. Who only works on the game has no copy, or an old one.</summary>
    public static string Files => CopyIsCurrent() ? GameFolders.Data : GameFolders.Packaged;

    static byte[] PackagedList => File.ReadAllBytes(Path.Combine(GameFolders.Packaged, PackageList.Name));

    static string Marker(byte[] list) => $"Finish\n{Convert.ToHexStringLower(MD5.HashData(list))}\n";

    IEnumerator<Wait> Extract()
    {
        LoadResource? view = LoadResource.Instance;
        view?.StartExtractResource();
        // Who has started the game twice: both would copy to the same place.
        FileStream? turn = null;
        while (Try(() => turn = WholeFile.TryTurn(GameFolders.Data)) == null && turn == null) yield return Wait.Frame;
        using (turn)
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
        string fresh = GameFolders.Data + ".new";
        byte[] list = [];
        IReadOnlyList<PackageFile> files = [];
        string? fault = Try(() =>
        {
            list = PackagedList;
            files = PackageList.Parse(list).Files;
            if (Directory.Exists(fresh)) Directory.Delete(fresh, true);
            Directory.CreateDirectory(fresh);
        });
        long since = Stopwatch.GetTimestamp();
        for (int i = 0; i < files.Count && fault == null; i++)
        {
            fault = Try(() => Copy(files[i], fresh));
            if (Stopwatch.GetElapsedTime(since).TotalSeconds < copyTime) continue;
            view?.ExtractResource(i * 100 / files.Count);
            yield return Wait.Frame;
            since = Stopwatch.GetTimestamp();
        }
        // The old copy stays until the new one is whole.
        fault ??= Try(() =>
        {
            File.WriteAllBytes(Path.Combine(fresh, PackageList.Name), list);
            File.WriteAllText(Path.Combine(fresh, extractFinish), Marker(list));
            if (Directory.Exists(GameFolders.Data)) Directory.Delete(GameFolders.Data, true);
            Directory.Move(fresh, GameFolders.Data);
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
        if (!file.IsAt(copy)) throw new InvalidDataException($"{file.Name} is damaged");
    }

    /// <summary>What went wrong, in words.</summary>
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
