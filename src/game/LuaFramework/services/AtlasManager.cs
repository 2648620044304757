using System.Diagnostics;

namespace LuaFramework;

/// <summary>Which packages of panels are loaded before a scene, and which are let go after it.</summary>
public enum SceneAtlas
{
    None, EnterLoginLoad, EnterMainHallLoad, EnterMainGloryLoad, EnterBattleLoad, EnterMainDel,
    EnterBattleDel, EnterGloryDel, Stay
}

/// <summary>Keeps each package of panels in memory as long as somebody needs it: a panel that is open, or this manager for a
/// whole scene.</summary>
public sealed partial class AtlasManager : Manager
{
    const string own = "AtlasManager";
    /// <summary>Of a tick, in seconds.</summary>
    const double share = 0.008;

    /// <summary>Package and bundle, in the order in which scripts name them.</summary>
    sealed class AtlasSet : List<KeyValuePair<string, string>>
    {
        public bool Has(string package) => Exists(one => one.Key == package);
        public void Put(string package, string bundle)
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

    /// <summary>What was to be loaded for a scene is there.</summary>
    public bool AtalsLoaded { get; private set; }
    /// <summary>Bundles with their packages, packages with those that need them.</summary>
    public IReadOnlyDictionary<string, HashSet<string>> AssetBundles => assetBundles;
    public IReadOnlyDictionary<string, HashSet<string>> Packages => packages;

    protected override void OnStart() => inst = this;

    protected override void OnDestroy()
    {
        if (inst == this) inst = null;
    }

    /// <summary>Scripts write "EnterMain_Hall_Load" for EnterMainHallLoad.</summary>
    internal void Name(string set, string package, string bundle) =>
        sets.GetValueOrDefault(set.Replace("_", ""))?.Put(package, bundle);

    /// <summary>The first of them say what is loaded, the others what is let go.</summary>
    KeyValuePair<string, string>[] ToLoad(SceneAtlas stage) =>
        stage <= SceneAtlas.EnterBattleLoad && sets.TryGetValue(stage.ToString(), out AtlasSet? set) ? [.. set] : [];

    /// <summary>Progress runs from start to end percent. Target 1: the login panel shows it, else the loading panel.</summary>
    public void LoadSceneAtlas(SceneAtlas stage, int start, int end, int target)
    {
        AtalsLoaded = false;
        Run(OnLoadAtlas(ToLoad(stage), start, end, target));
    }

    IEnumerator<Wait> OnLoadAtlas(KeyValuePair<string, string>[] set, float start, float end, int target)
    {
        long begin = Stopwatch.GetTimestamp();
        for (int i = 0; i < set.Length; i++)
        {
            Routine coming = Run(OnAddPackageAsync(set[i].Key, set[i].Value, own, true));
            // What was read before is there at once: a tick for each package made the way to the menus half a second longer.
            if (!coming.Done || Stopwatch.GetElapsedTime(begin).TotalSeconds > share)
            {
                yield return coming;
                begin = Stopwatch.GetTimestamp();
            }
            Notice(start + (end - 2 - start) * (i + 1) / set.Length, target);
        }
        AtalsLoaded = true;
        Notice(end, target);
    }

    static void Notice(float value, int target)
    {
        if (target == 1) LoginPanelView.Instance?.InitResProgress(value);
        else LevelManager.inst?.ExLoadResourceValue(value);
    }

    /// <summary>One after another, so that no picture comes late.</summary>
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
            RemoveAltalsPackage(names.list[i], names.list[i + 1], own, false);
            yield return Wait.Frame;
        }
        names.Reset();
    }

    /// <summary>False when there is no such package.</summary>
    public bool AddPackage(string package, string bundle, string panel)
    {
        bundle = BundleOf(package, bundle);
        if (!packages.ContainsKey(package) && ResManager?.LoadAssetBundle(bundle) == null) return Failed(package);
        return Own(package, bundle, panel);
    }

    /// <summary>To be run by a component. IsSync: little by little, as scripts have it.</summary>
    public IEnumerator<Wait> OnAddPackageAsync(string package, string bundle, string owner, bool isSync)
    {
        if (!packages.ContainsKey(package) && isSync && ResManager is { } resources)
        {
            Bundle? loaded = null;
            if (Run(resources.LoadAssetBundleAsync(BundleOf(package, bundle), one => loaded = one)) is { Done: false } coming)
                yield return coming;
            if (loaded == null)
            {
                Failed(package);
                yield break;
            }
        }
        AddPackage(package, bundle, owner);
    }

    string BundleOf(string package, string bundle) => ResManager?.BundleOf(package, bundle) ?? bundle;

    static bool Failed(string package)
    {
        Log.Error($"加载AssetBundle {package} 失败!!!"); // the package could not be loaded
        return false;
    }

    bool Own(string package, string bundle, string owner)
    {
        if (!packages.TryGetValue(package, out HashSet<string>? owners)) packages[package] = owners = [];
        if (!assetBundles.TryGetValue(bundle, out HashSet<string>? inside)) assetBundles[bundle] = inside = [];
        inside.Add(package);
        if (!owners.Add(owner) && owner != own) Log.Warn($"界面{owner}重复加载图集{package}"); // the panel loads its pictures twice
        return true;
    }

    /// <summary>Panel: it closes. What is to stay then stays, and belongs to this manager.</summary>
    public void RemoveAltalsPackage(string package, string bundle, string owner, bool isPanelRemove)
    {
        if (!packages.TryGetValue(package, out HashSet<string>? owners) || !owners.Remove(owner) || owners.Count > 0) return;
        if (isPanelRemove && StayAtals.Has(package))
        {
            owners.Add(own);
            return;
        }
        packages.Remove(package);
        bundle = BundleOf(package, bundle);
        if (!assetBundles.TryGetValue(bundle, out HashSet<string>? inside) || !inside.Remove(package) || inside.Count > 0) return;
        assetBundles.Remove(bundle);
        ResManager?.UnloadAssetBundle(bundle);
    }

    public void AddBattleFinishStayToStay()
    {
        foreach (var (package, bundle) in BattleFinishStay) StayAtals.Put(package, bundle);
    }

    public void RemoveBattleFinishStayToStay() => StayAtals.RemoveAll(one => BattleFinishStay.Has(one.Key));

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
