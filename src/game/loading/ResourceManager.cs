namespace LuaFramework;

/// <summary>Loads files of panels, the story and matches in bundles, which scripts request by name. A bundle consists of one or
/// more folders. The file "StreamingAssets" lists these folders, and other bundles that a bundle needs.</summary>
public sealed class ResourceManager : Manager
{
    const string manifestName = AppConst.AssetDir, storyCommonBundles = "ugui_dialogue" + AppConst.ExtName, ugui = "ugui_";
    /// <summary>Seconds per tick to spend on reading files.</summary>
    const double maxTickTime = 0.004;

    sealed record BundleEntry(string[] Folders, string[] Dependencies);

    Dictionary<string, BundleEntry> manifest = [];
    readonly Dictionary<string, Bundle?> bundles = [];
    readonly HashSet<string> loadingBundles = [];
    readonly List<string> storyBundles = [];

    public bool Initialized { get; private set; }
    public IReadOnlyDictionary<string, Bundle?> Bundles => bundles;

    /// <summary>Reads the list of bundles. Example of a line: "SceneAllAB  ui/CmWait" with the name, its folders, and the bundles
    /// that it needs.</summary>
    public void Initialize()
    {
        if (Initialized) return;
        if (!Assets.Has<string>(manifestName))
        {
            Log.Error(manifestName + " not exist.");
            return;
        }
        manifest = Assets.Load<string>(manifestName)!.Split('\n')
            .Select(line => line.Split(' ', StringSplitOptions.RemoveEmptyEntries | StringSplitOptions.TrimEntries))
            .Where(words => words.Length > 1 && words[0][0] != '#')
            .ToDictionary(words => FileName(words[0]), words => new BundleEntry(
                [.. words.Skip(1).Where(word => word.Contains('/'))],
                [.. words.Skip(1).Where(word => !word.Contains('/')).Select(FileName)]));
        Initialized = true;
    }

    /// <summary>Returns the file name of a bundle: lower case, with the extension of bundles.</summary>
    static string FileName(string name)
    {
        name = name.ToLowerInvariant();
        return name.EndsWith(AppConst.ExtName, StringComparison.Ordinal) ? name : name + AppConst.ExtName;
    }

    /// <summary>Returns the bundle that contains a package: `bundle` if there is one of that name, else the package's own
    /// folder.</summary>
    public string GetBundleName(string package, string bundle) =>
        manifest.ContainsKey(FileName(bundle)) || !Assets.List("ui/" + package).Any() ? bundle : package;

    IEnumerable<string> GetDependencies(string name) =>
        manifest.TryGetValue(name, out BundleEntry? line) ? line.Dependencies : [];

    Bundle? Open(string name)
    {
        if (manifest.TryGetValue(name, out BundleEntry? line)) return Bundle.Open(line.Folders);
        string folder = name[..^AppConst.ExtName.Length];
        return folder.StartsWith(ugui, StringComparison.Ordinal)
            ? Bundle.Open("ui/" + folder[ugui.Length..]) : Bundle.Open("ui/" + folder) ?? Bundle.Open(folder);
    }

    /// <summary>Loads a bundle, and those that it needs, at once. `null`: there is no such bundle.</summary>
    public Bundle? LoadAssetBundle(string name)
    {
        name = FileName(name);
        if (bundles.GetValueOrDefault(name) is { } known) return known;
        foreach (string dependency in GetDependencies(name)) LoadAssetBundle(dependency);
        Bundle? bundle = bundles[name] = Open(name);
        bundle?.Load();
        return bundle;
    }

    /// <summary>Loads a bundle over several ticks, as a routine. `callback` receives `null` if there is no such bundle.</summary>
    public IEnumerator<Wait> LoadAssetBundleAsync(string name, Action<Bundle?> callback, bool loadDependencies = true)
    {
        name = FileName(name);
        foreach (string file in loadDependencies ? GetDependencies(name).Append(name) : [name])
        {
            // Another routine may be loading this bundle.
            if (loadingBundles.Contains(file)) Log.Info("LoadAssetBundleAsync 加载中 : " + file); // it is being loaded
            while (loadingBundles.Contains(file)) yield return Wait.NextTick;
            if (bundles.GetValueOrDefault(file) != null || Open(file) is not { } bundle) continue;
            loadingBundles.Add(file);
            try
            {
                while (loadingBundles.Contains(file) && !bundle.Load(maxTickTime)) yield return Wait.NextTick;
                if (loadingBundles.Contains(file)) bundles[file] = bundle;
            }
            // Needed even if the routine is cancelled: others wait until the file is no longer in `loadingBundles`.
            finally { loadingBundles.Remove(file); }
        }
        callback(bundles.GetValueOrDefault(name));
    }

    /// <summary>Loads a bundle over several ticks, and calls `callback` with 1 when it is loaded or cannot be loaded.</summary>
    public void LoadAssetBundleASync(string name, Action<float>? callback, bool loadDependencies = true, bool isStory = false) =>
        Run(OnLoadAssetBundleSync([name], _ => callback?.Invoke(1), loadDependencies, isStory));

    /// <summary>Loads several bundles over several ticks. `callback` receives the names of all loaded bundles, including those
    /// that they need.</summary>
    public void LoadUGUIAssetBundleSync(List<string> names, Action<List<string>>? callback = null, bool loadDependencies = true,
        bool isStory = false) =>
        Run(OnLoadAssetBundleSync(names, callback, loadDependencies, isStory));

    IEnumerator<Wait> OnLoadAssetBundleSync(IReadOnlyList<string> names, Action<List<string>>? done, bool loadDependencies,
        bool isStory)
    {
        List<string> all = [];
        foreach (string name in names)
        {
            string file = FileName(name);
            all.AddRange(loadDependencies ? GetDependencies(file).Append(file) : [file]);
            Bundle? loaded = null;
            yield return Run(LoadAssetBundleAsync(file, bundle => loaded = bundle, loadDependencies));
            if (loaded == null) Log.Error($"Failed to load AssetBundle {file}!");
        }
        if (isStory) storyBundles.AddRange(all.Where(bundles.ContainsKey).Except(storyBundles));
        done?.Invoke(all);
    }

    /// <summary>Returns a file of a bundle for panels. Example of a path: "Login/LoginBg" is the file LoginBg in the bundle
    /// ugui_login.</summary>
    public object? LoadUGUIAsset(string path) => FindAsset(ugui, path, (bundle, name) => bundle.Find(name));
    public T? LoadUGUIAsset<T>(string path) where T : class => FindAsset(ugui, path, (bundle, name) => bundle.Find<T>(name));
    public object? LoadUGUIAsset(string path, Type type) => FindAsset(ugui, path, (bundle, name) => Find(bundle, name, type));
    /// <summary>Returns a file of any bundle. `before`: an obsolete path that scripts still pass; not used.</summary>
    public object? LoadOtherAsset(string before, string path) => LoadOtherAsset(path);
    public object? LoadOtherAsset(string before, string path, Type type) =>
        FindAsset("", path, (bundle, name) => Find(bundle, name, type));
    public T? LoadOtherAsset<T>(string before, string path) where T : class => LoadOtherAsset(path) as T;
    public object? LoadOtherAsset(string path) => FindAsset("", path, (bundle, name) => bundle.Find(name));
    /// <summary>Returns a file as `type`. For nodes, returns the layout from which they are created.</summary>
    static object? Find(Bundle bundle, string name, Type type) => type == typeof(Node) ? bundle.Find<Layout>(name)
        : bundle.Find(name) is { } found && type.IsInstanceOfType(found) ? found : null;

    public T? LoadAsset<T>(string bundle, string name) where T : class => LoadAssetBundle(bundle)?.Find<T>(name);

    T? FindAsset<T>(string kind, string path, Func<Bundle, string, T?> find) where T : class
    {
        int end = path.LastIndexOf('/');
        if (end < 0) throw new ArgumentException($"\"{path}\" contains no folder.", nameof(path));
        return LoadAssetBundle(kind + path[..end]) is { } bundle ? find(bundle, path[(end + 1)..]) : null;
    }

    /// <summary>Passes files of a bundle to the callback, in the order of `names`. Missing files are left out.</summary>
    public void LoadMould(string bundle, string[] names, Action<object[]>? callback)
    {
        Bundle? from = LoadAssetBundle(bundle);
        callback?.Invoke([.. names.Select(name => from?.Find(name)).OfType<object>()]);
    }

    /// <summary>Releases a bundle, but not those that it needs, since others may need them, too.</summary>
    public void UnloadAssetBundle(string name)
    {
        if (bundles.Remove(FileName(name), out Bundle? gone)) gone?.Close();
    }

    public void UnloadStoryBundle(string name)
    {
        if (FileName(name) == storyCommonBundles) return;
        UnloadAssetBundle(name);
        storyBundles.Remove(FileName(name));
    }

    /// <summary>Releases the bundles of dialogues. `all`: also the one that all dialogues share.</summary>
    public void UnloadStoryBundle(bool all)
    {
        foreach (string name in storyBundles.Where(name => all || name != storyCommonBundles).Reverse().ToArray())
        {
            UnloadAssetBundle(name);
            storyBundles.Remove(name);
        }
    }

    public void Clear()
    {
        StopAll();
        loadingBundles.Clear();
        storyBundles.Clear();
        foreach (Bundle? bundle in bundles.Values) bundle?.Close();
        bundles.Clear();
        manifest = [];
        Initialized = false;
    }

    protected override void OnDestroy() => Clear();
}
