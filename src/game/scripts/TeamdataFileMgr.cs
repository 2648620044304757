using System.Text;

namespace LuaFramework;

/// <summary>Small text files that scripts save for the user. A file name cannot contain a path.</summary>
public static class TeamdataFileMgr
{
    const int maxNameLength = 100;
    const string forbidden = "/\\:*?\"<>|";

    /// <summary>Device names on Windows.</summary>
    static readonly HashSet<string> reserved = new(StringComparer.OrdinalIgnoreCase)
    {
        "CON", "PRN", "AUX", "NUL", "COM1", "COM2", "COM3", "COM4", "COM5", "COM6", "COM7", "COM8", "COM9",
        "LPT1", "LPT2", "LPT3", "LPT4", "LPT5", "LPT6", "LPT7", "LPT8", "LPT9",
    };

    /// <summary>Returns the path of a file, in a folder beside the settings that belongs to the current account. `null` if
    /// settings are not saved either, as in a tool that shows one screen.</summary>
    static string? GetPath(string name)
    {
        if (string.IsNullOrWhiteSpace(name) || name.Length > maxNameLength || name[0] == '.' || name[^1] is '.' or ' '
            || name.Contains("..")
            || name.Any(letter => letter < ' ' || forbidden.Contains(letter)) || reserved.Contains(name.Split('.')[0].TrimEnd()))
            throw new ArgumentException($"\"{name}\" is not a valid file name.");
        return Settings.File is { } settings
            ? Path.Combine(Path.GetDirectoryName(settings)!, "teamdata", LocalAccounts.Suffix, name + ".txt") : null;
    }

    public static void WriteOnFile(string name, IReadOnlyList<string> lines)
    {
        if (GetPath(name) is not { } file) return;
        StringBuilder text = new();
        foreach (string line in lines) text.Append(line).Append('\n');
        // Another window of the game may be writing the same file.
        using FileStream? fileLock = AtomicFile.Lock(file);
        AtomicFile.Write(file, text.ToString());
    }

    /// <summary>Returns the lines of a file, or null if nothing was ever saved under that name.</summary>
    public static List<string>? ReadFromFile(string name) =>
        GetPath(name) is { } file && File.Exists(file) ? [.. File.ReadLines(file)] : null;

    public static void DeleteFile(string name)
    {
        if (GetPath(name) is { } file && File.Exists(file)) File.Delete(file);
    }
}
