using System.Diagnostics;

namespace LuaFramework;

/// <summary>Sets of packages: those named "Load" are loaded on entering a scene, the others released on leaving one.</summary>
public enum SceneAtlas
{
    None, EnterLoginLoad, EnterMainHallLoad, EnterMainGloryLoad, EnterBattleLoad, EnterMainDel,
    EnterBattleDel, EnterGloryDel, Stay
}

/// <summary>Loads packages of panels and their images, and counts who uses them: open panels and, for a whole scene, this
/// manager. Releases a package when nobody uses it any more.</summary>
public sealed partial class AtlasManager : Manager
{
    const string managerName = "AtlasManager";
    /// <summary>Seconds per tick to spend on loading.</summary>
    const double maxTickTime = 0.008;

    /// <summary>A set of packages with their bundles, in the order in which scripts list them.</summary>
    sealed class AtlasSet : List<KeyValuePair<string, string>>
    {
        public bool Has(string package) => Exists(entry => entry.Key == package);
        public void AddOnce(string package, string bundle)
        {
            if (!Has(package)) Add(new(package, bundle));
        }
    }

    static readonly Simulation.PooledList<StringList> stringListPool = new();

    readonly Dictionary<string, HashSet<string>> assetBundles = [];
    readonly Dictionary<string, HashSet<string>> packages = [];
    readonly Dictionary<string, AtlasSet> sets = Enum.GetNames<SceneAtlas>().Append(nameof(BattleFinishStay))
        .ToDictionary(name => name, _ => new AtlasSet());

    AtlasSet StayAtals => sets[nameof(SceneAtlas.Stay)];
    AtlasSet BattleFinishStay => sets[nameof(BattleFinishStay)];

    public static AtlasManager? inst { get; private set; }

    /// <summary>Whether the last call of `LoadSceneAtlas` has loaded all its packages.</summary>
    public bool AtalsLoaded { get; private set; }
    /// <summary>Names of the packages in each bundle, and of the users of each package.</summary>
    public IReadOnlyDictionary<string, HashSet<string>> AssetBundles => assetBundles;
    public IReadOnlyDictionary<string, HashSet<string>> Packages => packages;

    protected override void OnStart() => inst = this;

    protected override void OnDestroy()
    {
        if (inst == this) inst = null;
    }

    /// <summary>Adds a package to a set. Scripts write "EnterMain_Hall_Load" for EnterMainHallLoad.</summary>
    internal void AddToSet(string set, string package, string bundle) =>
        sets.GetValueOrDefault(set.Replace("_", ""))?.AddOnce(package, bundle);

    /// <summary>Returns the packages to load on entering a scene. Empty for sets that are only released on leaving one.</summary>
    KeyValuePair<string, string>[] GetPackagesToLoad(SceneAtlas stage) =>
        stage <= SceneAtlas.EnterBattleLoad && sets.TryGetValue(stage.ToString(), out AtlasSet? set) ? [.. set] : [];

    /// <summary>Loads a set of packages over several ticks. A progress bar moves from `start` to `end` percent: that of the login
    /// panel if `target` is 1, else that of the loading panel.</summary>
    public void LoadSceneAtlas(SceneAtlas stage, int start, int end, int target)
    {
        AtalsLoaded = false;
        Run(OnLoadAtlas(GetPackagesToLoad(stage), start, end, target));
    }

    IEnumerator<Wait> OnLoadAtlas(KeyValuePair<string, string>[] set, float start, float end, int target)
    {
        long begin = Stopwatch.GetTimestamp();
        for (int i = 0; i < set.Length; i++)
        {
            Routine loading = Run(OnAddPackageAsync(set[i].Key, set[i].Value, managerName, true));
            // A package that was read before is available at once. Waiting a tick for each of them would take half a second.
            if (!loading.IsDone || Stopwatch.GetElapsedTime(begin).TotalSeconds > maxTickTime)
            {
                yield return loading;
                begin = Stopwatch.GetTimestamp();
            }
            ReportProgress(start + (end - 2 - start) * (i + 1) / set.Length, target);
        }
        AtalsLoaded = true;
        ReportProgress(end, target);
    }

    static void ReportProgress(float value, int target)
    {
        if (target == 1) LoginPanelView.Instance?.InitResProgress(value);
        else LevelManager.inst?.ExLoadResourceValue(value);
    }

    /// <summary>Releases a set of packages, one per tick, to keep the frame rate steady.</summary>
    public void UnLoadAtlas(SceneAtlas stage)
    {
        if (stage <= SceneAtlas.EnterBattleLoad || !sets.TryGetValue(stage.ToString(), out AtlasSet? set)) return;
        StringList names = stringListPool.Acquire();
        foreach (var (package, bundle) in set)
        {
            names.list.Add(package);
            names.list.Add(bundle);
        }
        Run(OnUnLoadAtlas(names));
    }

    IEnumerator<Wait> OnUnLoadAtlas(StringList names)
    {
        for (int i = 0; i < names.list.Count; i += 2)
        {
            RemoveAltalsPackage(names.list[i], names.list[i + 1], managerName, false);
            yield return Wait.NextTick;
        }
        names.Reset();
    }

    /// <summary>Loads a package for a panel, and counts the panel as its user. Returns false if there is no such
    /// package.</summary>
    public bool AddPackage(string package, string bundle, string panel)
    {
        bundle = GetBundleName(package, bundle);
        if (!packages.ContainsKey(package) && ResManager?.LoadAssetBundle(bundle) == null) return ReportFailure(package);
        return AddOwner(package, bundle, panel);
    }

    /// <summary>Like `AddPackage`, as a routine. `isSync`: over several ticks, despite its name.</summary>
    public IEnumerator<Wait> OnAddPackageAsync(string package, string bundle, string owner, bool isSync)
    {
        if (!packages.ContainsKey(package) && isSync && ResManager is { } resources)
        {
            Bundle? loaded = null;
            Routine loading = Run(resources.LoadAssetBundleAsync(GetBundleName(package, bundle), result => loaded = result));
            if (!loading.IsDone) yield return loading;
            if (loaded == null)
            {
                ReportFailure(package);
                yield break;
            }
        }
        AddPackage(package, bundle, owner);
    }

    string GetBundleName(string package, string bundle) => ResManager?.GetBundleName(package, bundle) ?? bundle;

    static bool ReportFailure(string package)
    {
        Log.Error($"加载AssetBundle {package} 失败!!!"); // the package could not be loaded
        return false;
    }

    bool AddOwner(string package, string bundle, string owner)
    {
        if (!packages.TryGetValue(package, out HashSet<string>? owners)) packages[package] = owners = [];
        if (!assetBundles.TryGetValue(bundle, out HashSet<string>? bundled)) assetBundles[bundle] = bundled = [];
        bundled.Add(package);
        // the panel loads the package twice
        if (!owners.Add(owner) && owner != managerName) Log.Warn($"界面{owner}重复加载图集{package}");
        return true;
    }

    /// <summary>Removes `owner` from the users of a package, and releases the package if nobody else uses it. `isPanelRemove`:
    /// `owner` is a panel that has closed, so packages of the set `Stay` remain loaded.</summary>
    public void RemoveAltalsPackage(string package, string bundle, string owner, bool isPanelRemove)
    {
        if (!packages.TryGetValue(package, out HashSet<string>? owners) || !owners.Remove(owner) || owners.Count > 0) return;
        if (isPanelRemove && StayAtals.Has(package))
        {
            owners.Add(managerName);
            return;
        }
        packages.Remove(package);
        bundle = GetBundleName(package, bundle);
        if (!assetBundles.TryGetValue(bundle, out HashSet<string>? bundled) || !bundled.Remove(package)) return;
        if (bundled.Count > 0) return;
        assetBundles.Remove(bundle);
        ResManager?.UnloadAssetBundle(bundle);
    }

    public void AddBattleFinishStayToStay()
    {
        foreach (var (package, bundle) in BattleFinishStay) StayAtals.AddOnce(package, bundle);
    }

    public void RemoveBattleFinishStayToStay() => StayAtals.RemoveAll(entry => BattleFinishStay.Has(entry.Key));

    public void Clear()
    {
        StopAll();
        packages.Clear();
        foreach (string bundle in assetBundles.Keys) ResManager?.UnloadAssetBundle(bundle);
        assetBundles.Clear();
        AtalsLoaded = false;
        foreach (AtlasSet set in sets.Values) set.Clear();
    }
}
