using System.Reflection;

namespace Engine;

/// <summary>Loads files of the game's folders by name, and caches them as long as they are in use. Names have no extension:
/// "shaders/Pitch" finds Pitch.glsl, "Audio/kick" kick.wav, and the name of a layout its .txt file.</summary>
public static class Assets
{
    static readonly Dictionary<Type, string[]> extensions = new()
    {
        [typeof(Texture)] = [".png", ".jpg", ".webp"], [typeof(Mesh)] = [".mesh"], [typeof(Sound)] = [".wav"],
        [typeof(string)] = [".txt", ".glsl", ".csv", ".xml", ".json"], [typeof(Layout)] = [".txt"],
    };
    static readonly Dictionary<(Type, string), WeakReference> cache = [];
    static readonly Dictionary<string, List<string>> files = new(StringComparer.OrdinalIgnoreCase);
    static readonly List<string> folders = [];

    /// <summary>Makes the files of a folder available. Those in folders added later take precedence.</summary>
    public static void AddFolder(string folder)
    {
        folder = Path.GetFullPath(folder);
        if (!Directory.Exists(folder)) { Log.Error($"There is no folder {folder}."); return; }
        if (folders.Contains(folder)) return;
        folders.Add(folder);
        foreach (string file in Directory.EnumerateFiles(folder, "*", SearchOption.AllDirectories).Order(StringComparer.Ordinal))
        {
            string address = Path.GetRelativePath(folder, file).Replace('\\', '/');
            address = address[..^Path.GetExtension(address).Length];
            if (!files.TryGetValue(address, out List<string>? paths)) files[address] = paths = [];
            paths.Insert(0, file);
        }
        cache.Clear();
        ShaderFile.Reload();
    }

    /// <summary>Removes the files of a folder. If the folder is added again, they are read again, as they may have
    /// changed.</summary>
    public static void RemoveFolder(string folder)
    {
        folder = Path.GetFullPath(folder);
        if (!folders.Remove(folder)) return;
        string inside = folder + Path.DirectorySeparatorChar;
        foreach (var (address, paths) in files.ToArray())
            if (paths.RemoveAll(file => file.StartsWith(inside, StringComparison.Ordinal)) > 0 && paths.Count == 0)
                files.Remove(address);
        cache.Clear();
    }

    public static IReadOnlyList<string> Folders => folders;

    /// <summary>Picks up changes in the folders. Assets in use stay as they are.</summary>
    public static void Reload()
    {
        string[] previous = [.. folders];
        folders.Clear();
        files.Clear();
        foreach (string folder in previous) AddFolder(folder);
    }

    public static bool Has<T>(string address) => FindFile(typeof(T), address) != null;
    internal static bool Exists(string address) => files.ContainsKey(address);

    /// <summary>Loads a `Texture`, `Mesh`, `Sound`, `string` or `byte[]`. Returns `null` if there is none, which is logged
    /// once.</summary>
    public static T? Load<T>(string address) where T : class => (T?)Load(typeof(T), address);

    internal static object? Load(Type type, string address)
    {
        if (address == "") return null;
        address = address.StartsWith("ui://", StringComparison.OrdinalIgnoreCase) ? "ui/" + address[5..] : address;
        if (cache.TryGetValue((type, address), out WeakReference? known) && known.Target is { } cached) return cached;
        object? asset = null;
        if (FindFile(type, address) is { } file)
        {
            try { asset = Read(type, address, file); }
            catch (Exception fault)
                when (fault is IOException or InvalidDataException or FormatException or UnauthorizedAccessException)
            {
                Log.WarnOnce($"{file} cannot be loaded: {fault.Message}");
                return null;
            }
        }
        else if (type == typeof(string)) asset = LoadEmbedded(address);
        if (asset == null) Log.WarnOnce($"There is no {type.Name.ToLowerInvariant()} \"{address}\".");
        else cache[(type, address)] = new(asset);
        return asset;
    }

    /// <summary>Loads an asset as the type that its file's extension stands for.</summary>
    internal static object? LoadAny(string address) => FindFile(typeof(object), address) is { } file
        ? Load(Path.GetExtension(file).ToLowerInvariant() switch
        {
            ".png" or ".jpg" or ".webp" => typeof(Texture),
            ".mesh" => typeof(Mesh),
            ".wav" => typeof(Sound),
            ".txt" when address.StartsWith("ui/", StringComparison.OrdinalIgnoreCase) => typeof(Layout),
            ".txt" or ".glsl" or ".csv" or ".xml" or ".json" => typeof(string),
            _ => typeof(byte[]),
        }, address) : null;

    static string? FindFile(Type type, string address)
    {
        if (!files.TryGetValue(address, out List<string>? paths)) return null;
        return extensions.TryGetValue(type, out string[]? accepted)
            ? paths.Find(file => accepted.Contains(Path.GetExtension(file), StringComparer.OrdinalIgnoreCase)) : paths[0];
    }

    static object? Read(Type type, string address, string file)
    {
        if (type == typeof(string)) return File.ReadAllText(file);
        if (type == typeof(byte[])) return File.ReadAllBytes(file);
        if (type == typeof(Texture)) return Texture.Read(File.ReadAllBytes(file));
        if (type == typeof(Sound)) return Sound.Read(File.ReadAllBytes(file));
        if (type == typeof(Layout)) return Layout.Parse(File.ReadAllText(file), address);
        if (type != typeof(Mesh)) return null;
        using var stream = new MemoryStream(File.ReadAllBytes(file));
        Mesh mesh = Mesh.Read(stream);
        // Loads its simplified versions, too: "Body_far" and "Body_shadow", which may have some of their own.
        if (FindFile(type, address + "_far") != null) mesh.Far = ShareSkeleton(mesh, Load<Mesh>(address + "_far"));
        if (FindFile(type, address + "_shadow") != null) mesh.Shadow = ShareSkeleton(mesh, Load<Mesh>(address + "_shadow"));
        return mesh;
    }

    /// <summary>Shares one skeleton among all versions of a mesh, so that the bones are computed only once per frame.</summary>
    static Mesh? ShareSkeleton(Mesh mesh, Mesh? copy)
    {
        if (copy != null && copy.BindPoses.AsSpan().SequenceEqual(mesh.BindPoses)) copy.BindPoses = mesh.BindPoses;
        return copy;
    }

    /// <summary>Returns a shader that is embedded in the engine.</summary>
    static string? LoadEmbedded(string address)
    {
        using Stream? stream = Assembly.GetExecutingAssembly().GetManifestResourceStream(address + ".glsl");
        return stream == null ? null : new StreamReader(stream).ReadToEnd();
    }

    /// <summary>Creates the tree that a layout describes, below `parent`, or below the scene if there is none.</summary>
    public static Node? Make(string address, Node? parent = null) => Load<Layout>(address)?.Make(parent);

    /// <summary>Returns the names of all assets in a folder, in the same order on every machine.</summary>
    public static IEnumerable<string> List(string folder)
    {
        string start = folder == "" ? "" : folder.TrimEnd('/') + "/";
        return files.Keys.Where(address => address.StartsWith(start, StringComparison.OrdinalIgnoreCase))
            .Order(StringComparer.Ordinal);
    }

    /// <summary>Returns the names of those assets in a folder that are in memory.</summary>
    public static IEnumerable<string> Loaded(string folder)
    {
        HashSet<string> loaded = new(StringComparer.OrdinalIgnoreCase);
        foreach (var ((_, address), asset) in cache)
            if (asset.IsAlive) loaded.Add(address);
        return List(folder).Where(loaded.Contains);
    }
}
