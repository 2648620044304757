using System.IO.Compression;

namespace LuaFramework;

/// <summary>Finds script files by their names, which are unique over all folders. Whoever works on the game has them in
/// content/scripts; players have them packed.</summary>
public sealed class LuaLoader
{
    sealed record Script(string Name, string File, string? Entry);

    readonly List<string> folders = [], bundles = [];
    readonly Dictionary<string, Script> scripts = [];
    readonly Dictionary<string, DateTime> times = [];
    readonly HashSet<string> doubled = [];

    /// <summary>The scripts that the game is made from, or null at a player's.</summary>
    public static string? Sources
    {
        get
        {
            string sources = Path.GetFullPath(Path.Combine(GameContent.FindFolder(), "..", "..", "content", "scripts"));
            return Directory.Exists(sources) ? sources : null;
        }
    }

    /// <summary>Where scripts are looked for.</summary>
    public IEnumerable<string> Places => folders.Concat(bundles);

    /// <summary>With all folders below it.</summary>
    public void AddFolder(string folder)
    {
        if (!Directory.Exists(folder)) return;
        folders.Add(folder);
        Look(folder);
    }

    void Look(string folder)
    {
        foreach (string file in Directory.EnumerateFiles(folder, "*.lua", SearchOption.AllDirectories))
            Add(new(Path.GetFileNameWithoutExtension(file), file, null), Path.GetRelativePath(folder, file));
    }

    /// <summary>A zip file of scripts; one that is missing brings none.</summary>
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
        if (doubled.Add(script.File + script.Entry)) Log.Error($"There are two scripts {script.Name}: {shown} is left out.");
    }

    /// <summary>The text of a script and how its lines are named in messages. Null when there is none.</summary>
    public (string Text, string Name)? ReadFile(string name)
    {
        if (!scripts.TryGetValue(name, out Script? script))
        {
            // It may have just been written.
            foreach (string folder in folders) Look(folder);
            if (!scripts.TryGetValue(name, out script)) return null;
        }
        if (script.Entry == null)
        {
            times[script.File] = File.GetLastWriteTimeUtc(script.File);
            return (File.ReadAllText(script.File), name + ".lua");
        }
        using ZipArchive zip = ZipFile.OpenRead(script.File);
        using StreamReader reader = new(zip.GetEntry(script.Entry)!.Open());
        return (reader.ReadToEnd(), name + ".lua");
    }

    /// <summary>Whether it is a panel of the menus, from a folder or packed.</summary>
    public bool IsScreen(string name) => scripts.GetValueOrDefault(name) is { } script
        && Path.GetFileName(Path.GetDirectoryName(script.Entry ?? script.File)) == "screens";

    /// <summary>Scripts that were read and have been written since.</summary>
    public List<string> Changed()
    {
        List<string> names = [];
        foreach (var (file, last) in times)
            if (File.GetLastWriteTimeUtc(file) is var now && now != last && now.Year > 1700)
                names.Add(Path.GetFileNameWithoutExtension(file));
        return names;
    }
}
