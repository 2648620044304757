using System.IO.Compression;

namespace LuaFramework;

/// <summary>Finds script files by name, which is unique across all folders. Developers have the scripts in content/scripts,
/// players in packages.</summary>
public sealed class LuaLoader
{
    sealed record Script(string Name, string File, string? Entry);

    readonly List<string> folders = [], bundles = [];
    readonly Dictionary<string, Script> scripts = [];
    readonly Dictionary<string, DateTime> writeTimes = [];
    readonly HashSet<string> duplicates = [];

    /// <summary>The folder with the sources of all scripts, or null on a player's computer.</summary>
    public static string? Sources
    {
        get
        {
            string sources = Path.GetFullPath(Path.Combine(GameContent.FindFolder(), "..", "..", "content", "scripts"));
            return Directory.Exists(sources) ? sources : null;
        }
    }

    /// <summary>The folders and packages that are searched.</summary>
    public IEnumerable<string> SearchPaths => folders.Concat(bundles);

    /// <summary>Adds a folder with all its subfolders.</summary>
    public void AddFolder(string folder)
    {
        if (!Directory.Exists(folder)) return;
        folders.Add(folder);
        ScanFolder(folder);
    }

    void ScanFolder(string folder)
    {
        foreach (string file in Directory.EnumerateFiles(folder, "*.lua", SearchOption.AllDirectories))
            Add(new(Path.GetFileNameWithoutExtension(file), file, null), Path.GetRelativePath(folder, file));
    }

    /// <summary>Adds a zip file with scripts, if it exists.</summary>
    public void AddBundle(string file)
    {
        if (!File.Exists(file)) return;
        bundles.Add(file);
        try
        {
            using ZipArchive zip = ZipFile.OpenRead(file);
            foreach (ZipArchiveEntry entry in zip.Entries)
                if (entry.Name.EndsWith(".lua"))
                    Add(new(Path.GetFileNameWithoutExtension(entry.Name), file, entry.FullName), entry.FullName);
        }
        catch (Exception fault) when (fault is IOException or InvalidDataException or UnauthorizedAccessException)
        {
            Log.Error($"{Path.GetFileName(file)} cannot be read: {fault.Message}");
        }
    }

    void Add(Script script, string shown)
    {
        if (scripts.TryAdd(script.Name, script) || scripts[script.Name] == script) return;
        if (duplicates.Add(script.File + script.Entry))
            Log.Error($"There are two scripts named {script.Name}: {shown} is ignored.");
    }

    /// <summary>Returns the text of a script and its name in error messages, or null if there is none.</summary>
    public (string Text, string Name)? ReadFile(string name)
    {
        if (!scripts.TryGetValue(name, out Script? script))
        {
            // The file may have just been created.
            foreach (string folder in folders) ScanFolder(folder);
            if (!scripts.TryGetValue(name, out script)) return null;
        }
        if (script.Entry == null)
        {
            writeTimes[script.File] = File.GetLastWriteTimeUtc(script.File);
            return (File.ReadAllText(script.File), name + ".lua");
        }
        using ZipArchive zip = ZipFile.OpenRead(script.File);
        using StreamReader reader = new(zip.GetEntry(script.Entry)!.Open());
        return (reader.ReadToEnd(), name + ".lua");
    }

    /// <summary>Whether the script implements a panel of the menus.</summary>
    public bool IsScreen(string name) => scripts.GetValueOrDefault(name) is { } script
        && Path.GetFileName(Path.GetDirectoryName(script.Entry ?? script.File)) == "screens";

    /// <summary>Names of the scripts whose files have changed since they were read.</summary>
    public List<string> GetChanged()
    {
        List<string> names = [];
        foreach (var (file, last) in writeTimes)
            if (File.GetLastWriteTimeUtc(file) is var now && now != last && now.Year > 1700)
                names.Add(Path.GetFileNameWithoutExtension(file));
        return names;
    }
}
