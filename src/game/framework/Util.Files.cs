using System.Security.Cryptography;

namespace LuaFramework;

// Access to files. Scripts can call these functions, so they only work within the game's own folders.
partial class Util
{
    /// <summary>Folder with downloaded and saved files. Ends with a path separator.</summary>
    public static string DataPath => GameFolders.Data + Path.DirectorySeparatorChar;

    /// <summary>Folder with the files that came with the program, which are read-only. Ends with a path separator.</summary>
    public static string AppContentPath => GameFolders.Packaged + Path.DirectorySeparatorChar;

    public static string GetRelativePath() => new Uri(DataPath).AbsoluteUri;

    static string Resolve(string path)
    {
        string full = Path.GetFullPath(Path.Combine(GameFolders.Data, path));
        return full.StartsWith(DataPath, StringComparison.Ordinal) || full.StartsWith(AppContentPath, StringComparison.Ordinal)
            ? full : throw new ArgumentException($"{path} is outside the game's folders.");
    }

    public static string GetFileText(string path) => File.ReadAllText(Resolve(path));

    /// <summary>Returns the size of a file, or of all files in a folder, in bytes.</summary>
    public static long FileSize(string path) => Directory.Exists(Resolve(path))
        ? new DirectoryInfo(Resolve(path)).EnumerateFiles("*", SearchOption.AllDirectories).Sum(file => file.Length)
        : new FileInfo(Resolve(path)).Length;

    /// <summary>Writes a text file. Adds a line break at the end.</summary>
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
