namespace LuaFramework;

/// <summary>Keeps what panels, stories and matches need in memory, by the names that scripts call it: a bundle is a folder of the
/// game's files, or several. "StreamingAssets" says which, where the name does not, and what else each one needs.</summary>
public sealed class ResourceManager : Manager
{
    const string manifestName = AppConst.AssetDir, storyCommonBundles = "ugui_dialogue" + AppConst.ExtName, ugui = "ugui_";
    /// <summary>For reading files, in seconds of a tick.</summary>
    const double share = 0.004;

    sealed record Line(string[] Folders, string[] Needs);

    Dictionary<string, Line> manifest = [];
    readonly Dictionary<string, Bundle?> bundles = [];
    readonly HashSet<string> loadingBundles = [];
    readonly List<string> storyBundles = [];

    public bool Initialized { get; private set; }
    public IReadOnlyDictionary<string, Bundle?> Bundles => bundles;

    /// <summary>"SceneAllAB  ui/CmWait": a bundle, its folders, and after them the bundles that it needs.</summary>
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
            .ToDictionary(words => FileName(words[0]), words => new Line(
                [.. words.Skip(1).Where(word => word.Contains('/'))],
                [.. words.Skip(1).Where(word => !word.Contains('/')).Select(FileName)]));
        Initialized = true;
    }

    /// <summary>In small letters, with the ending of a bundle.</summary>
    static string FileName(string name)
    {
        name = name.ToLowerInvariant();
        return name.EndsWith(AppConst.ExtName, StringComparison.Ordinal) ? name : name + AppConst.ExtName;
    }

    /// <summary>Many packages may be said to lie in one bundle; here each has a folder of its own.</summary>
    public string BundleOf(string package, string bundle) =>
        manifest.ContainsKey(FileName(bundle)) || !Assets.List("ui/" + package).Any() ? bundle : package;

    IEnumerable<string> Needs(string name) => manifest.TryGetValue(name, out Line? line) ? line.Needs : [];

    Bundle? Open(string name)
    {
        if (manifest.TryGetValue(name, out Line? line)) return Bundle.Open(line.Folders);
        string folder = name[..^AppConst.ExtName.Length];
        return folder.StartsWith(ugui, StringComparison.Ordinal)
            ? Bundle.Open("ui/" + folder[ugui.Length..]) : Bundle.Open("ui/" + folder) ?? Bundle.Open(folder);
    }

    /// <summary>At once, with all that it needs. Null when there is no such bundle.</summary>
    public Bundle? LoadAssetBundle(string name)
    {
        name = FileName(name);
        if (bundles.GetValueOrDefault(name) is { } known) return known;
        foreach (string need in Needs(name)) LoadAssetBundle(need);
        Bundle? made = bundles[name] = Open(name);
        made?.Load();
        return made;
    }

    /// <summary>Little by little; to be run by a component.</summary>
    public IEnumerator<Wait> LoadAssetBundleAsync(string name, Action<Bundle?> callback, bool loadDependencies = true)
    {
        name = FileName(name);
        foreach (string one in loadDependencies ? Needs(name).Append(name) : [name])
        {
            // Somebody else may be at it.
            if (loadingBundles.Contains(one)) Log.Info("LoadAssetBundleAsync 加载中 : " + one); // it is being loaded
            while (loadingBundles.Contains(one)) yield return Wait.Frame;
            if (bundles.GetValueOrDefault(one) != null || Open(one) is not { } made) continue;
            loadingBundles.Add(one);
            try
            {
                while (loadingBundles.Contains(one) && !made.Load(share)) yield return Wait.Frame;
                if (loadingBundles.Contains(one)) bundles[one] = made;
            }
            // Also when whoever wanted it has gone meanwhile: others would wait for ever.
            finally { loadingBundles.Remove(one); }
        }
        callback(bundles.GetValueOrDefault(name));
    }

    /// <summary>Calls back with 1 when it is there, or when it cannot be had.</summary>
    public void LoadAssetBundleASync(string name, Action<float>? callback, bool loadDependencies = true, bool isStory = false) =>
        Run(OnLoadAssetBundleSync([name], _ => callback?.Invoke(1), loadDependencies, isStory));

    /// <summary>Several at once; the script hears the names of all that were wanted, with what they need.</summary>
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
            all.AddRange(loadDependencies ? Needs(file).Append(file) : [file]);
            Bundle? loaded = null;
            yield return Run(LoadAssetBundleAsync(file, bundle => loaded = bundle, loadDependencies));
            if (loaded == null) Log.Error($"Failed to load AssetBundle {file}!");
        }
        if (isStory) storyBundles.AddRange(all.Where(bundles.ContainsKey).Except(storyBundles));
        done?.Invoke(all);
    }

    /// <summary>"Login/LoginBg" is LoginBg of the bundle ugui_login.</summary>
    public object? LoadUGUIAsset(string path) => Asset(ugui, path, (bundle, name) => bundle.Find(name));
    public T? LoadUGUIAsset<T>(string path) where T : class => Asset(ugui, path, (bundle, name) => bundle.Find<T>(name));
    public object? LoadUGUIAsset(string path, Type type) => Asset(ugui, path, (bundle, name) => Find(bundle, name, type));
    /// <summary>Scripts name a place of the past first.</summary>
    public object? LoadOtherAsset(string before, string path) => LoadOtherAsset(path);
    public object? LoadOtherAsset(string before, string path, Type type) =>
        Asset("", path, (bundle, name) => Find(bundle, name, type));
    public T? LoadOtherAsset<T>(string before, string path) where T : class => LoadOtherAsset(path) as T;
    public object? LoadOtherAsset(string path) => Asset("", path, (bundle, name) => bundle.Find(name));
    /// <summary>A layout is what nodes are made of.</summary>
    static object? Find(Bundle bundle, string name, Type type) => type == typeof(Node) ? bundle.Find<Layout>(name)
        : bundle.Find(name) is { } found && type.IsInstanceOfType(found) ? found : null;

    public T? LoadAsset<T>(string bundle, string name) where T : class => LoadAssetBundle(bundle)?.Find<T>(name);

    T? Asset<T>(string kind, string path, Func<Bundle, string, T?> find) where T : class
    {
        int end = path.LastIndexOf('/');
        if (end < 0) throw new ArgumentException($"\"{path}\" names no folder.", nameof(path));
        return LoadAssetBundle(kind + path[..end]) is { } bundle ? find(bundle, path[(end + 1)..]) : null;
    }

    /// <summary>Those of them that are there, in the order of their names.</summary>
    public void LoadMould(string bundle, string[] names, Action<object[]>? callback)
    {
        Bundle? from = LoadAssetBundle(bundle);
        callback?.Invoke([.. names.Select(name => from?.Find(name)).OfType<object>()]);
    }

    /// <summary>What it needed stays: others may need it as well.</summary>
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

    /// <summary>Without the flag the one that all talks share stays.</summary>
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
        foreach (Bundle? one in bundles.Values) one?.Close();
        bundles.Clear();
        manifest = [];
        Initialized = false;
    }

    protected override void OnDestroy() => Clear();
}
