using System.IO.Compression;

namespace Content;

/// <summary>Packs the Lua scripts for players. Developers run them directly from content/scripts.</summary>
static class ScriptBuild
{
    /// <summary>Package for each folder; all others go into "lua_misc".</summary>
    static readonly Dictionary<string, string> packages = new()
    {
        ["club"] = "lua_logic", ["match"] = "lua_logic", ["online"] = "lua_logic",
        [""] = "lua", ["core"] = "lua_logic", ["screens"] = "lua_view", ["windows"] = "lua_popwindow", ["data"] = "lua_config",
    };

    /// <summary>A fixed timestamp: unchanged scripts produce identical packages, so updates contain only real changes.</summary>
    static readonly DateTimeOffset timestamp = new(2000, 1, 1, 0, 0, 0, TimeSpan.Zero);

    static string Folder(string content) => Path.Combine(content, "scripts");

    public static IEnumerable<string> Sources(string content, string build) =>
        Files(Folder(content)).Concat(Files(Path.Combine(build, "scripts"))).Select(file => file.File);

    static IEnumerable<(string File, string Name)> Files(string folder) => !Directory.Exists(folder) ? []
        : Directory.EnumerateFiles(folder, "*.lua", SearchOption.AllDirectories)
            .Select(file => (file, Path.GetRelativePath(folder, file).Replace('\\', '/')));

    public static void Run(string content, string build)
    {
        // Scripts generated from the tables count as data.
        List<(string File, string Name)> files = [.. Files(Folder(content)),
            .. Files(Path.Combine(build, "scripts")).Select(file => (file.File, "data/" + file.Name))];
        files.Sort((a, b) => string.CompareOrdinal(a.Name, b.Name));
        foreach (var duplicates in files.GroupBy(file => Path.GetFileName(file.Name), StringComparer.OrdinalIgnoreCase))
            if (duplicates.Count() > 1)
                throw new ContentException(
                    "Scripts are loaded by file name alone, so their names must differ: "
                    + $"{string.Join(" and ", duplicates.Select(file => file.Name))}.");
        string target = Path.Combine(build, "lua", "lua64");
        if (Directory.Exists(target)) Directory.Delete(target, true);
        Directory.CreateDirectory(target);
        foreach (var package in files.GroupBy(file =>
            packages.GetValueOrDefault(file.Name.Contains('/') ? file.Name[..file.Name.IndexOf('/')] : "", "lua_misc")))
        {
            using ZipArchive zip = ZipFile.Open(Path.Combine(target, package.Key + ".zip"), ZipArchiveMode.Create);
            foreach (var (file, name) in package)
            {
                ZipArchiveEntry entry = zip.CreateEntry(name);
                entry.LastWriteTime = timestamp;
                using Stream stream = entry.Open();
                stream.Write(File.ReadAllBytes(file));
            }
        }
    }
}
