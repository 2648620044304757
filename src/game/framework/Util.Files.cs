using System.Security.Cryptography;

namespace LuaFramework;

// Files in the user's data folder. Since scripts can call these, other folders are out of reach.
partial class Util
{
    /// <summary>Ends with a path separator.</summary>
    public static string DataPath => GameFolders.Data + Path.DirectorySeparatorChar;

    /// <summary>The game's own files, read-only.</summary>
    public static string AppContentPath => GameFolders.Packaged + Path.DirectorySeparatorChar;

    public static string GetRelativePath() => new Uri(DataPath).AbsoluteUri;

    static string Resolve(string path)
    {
        string full = Path.GetFullPath(Path.Combine(GameFolders.Data, path));
        return full.StartsWith(DataPath, StringComparison.Ordinal) || full.StartsWith(AppContentPath, StringComparison.Ordinal)
            ? full : throw new ArgumentException($"{path} is outside the game's folders.");
    }

    public static string GetFileText(string path) => File.ReadAllText(Resolve(path));

    /// <summary>The total size of all files, if the path is a folder.</summary>
    public static long FileSize(string path) => Directory.Exists(Resolve(path))
        ? new DirectoryInfo(Resolve(path)).EnumerateFiles("*", SearchOption.AllDirectories).Sum(file => file.Length)
        : new FileInfo(Resolve(path)).Length;

    /// <summary>Replaces the file by `content` and a line break.</summary>
    public static void WriteFile(string content, string path)
    {
        string file = Resolve(path);
        if (!file.StartsWith(DataPath, StringComparison.Ordinal)) throw new ArgumentException($"{path} is read-only.");
        AtomicFile.Write(file, content + "\n");
    }

    public static string md5file(string path)
    {
        try
        {
            using FileStream file = File.OpenRead(Resolve(path));
            return Convert.ToHexStringLower(MD5.HashData(file));
        }
        catch (Exception fault) when (fault is IOException or UnauthorizedAccessException or ArgumentException)
        {
            throw new IOException("md5file() fail, error:" + fault.Message, fault);
        }
    }
}
