namespace LuaFramework;

// Operations for scripts, which pass tables of package names.
partial class AtlasManager
{
    /// <summary>The bundle that contains each package.</summary>
    readonly Dictionary<string, string> bundleOfPackage = [];

    /// <summary>Reads the tables of the scripts. `sceneAtlas`: the packages in each set. `atlasABName`: the bundle of each
    /// package.</summary>
    public void InitAtals(ScriptTable sceneAtlas, ScriptTable atlasABName)
    {
        foreach (string package in atlasABName.Keys.OfType<string>())
            bundleOfPackage[package] = atlasABName.Get<string>(package) ?? package;
        foreach (string set in sceneAtlas.Keys.OfType<string>())
            if (sceneAtlas.Get<ScriptTable>(set) is { } names)
                foreach (var (package, bundle) in Pairs(names, atlasABName)) AddToSet(set, package, bundle);
    }

    /// <summary>Packages with portraits that only the current match needs, with their bundles.</summary>
    Dictionary<string, string> portraits = [];

    /// <summary>Replaces the portraits of the last match by those of the next one, in the sets of packages to load for a match
    /// and to release after it.</summary>
    public void AddEnterBattleHeadAtlas()
    {
        AtlasSet loaded = sets[nameof(SceneAtlas.EnterBattleLoad)], released = sets[nameof(SceneAtlas.EnterMainDel)];
        foreach (AtlasSet set in (AtlasSet[])[loaded, released]) set.RemoveAll(entry => portraits.ContainsKey(entry.Key));
        portraits = MatchDataManager?.GetBattleHeadAtlas(bundleOfPackage) ?? [];
        // Leave out packages that every match loads. Otherwise the next call would remove them from the sets.
        foreach (string package in portraits.Keys.Where(loaded.Has).ToArray()) portraits.Remove(package);
        foreach (var (package, bundle) in portraits)
        {
            loaded.AddOnce(package, bundle);
            released.AddOnce(package, bundle);
        }
    }

    static IEnumerable<(string Package, string Bundle)> Pairs(ScriptTable names, ScriptTable bundles)
    {
        for (int i = 1; i <= names.Count; i++)
            if (names.Get<string>(i) is { } package) yield return (package, bundles.Get<string>(package) ?? package);
    }

    /// <summary>Loads packages over several ticks, and calls the script function `Game.PanelAddPackageAsyncCallBack` when all of
    /// them are loaded.</summary>
    public void AddPackageAsync(ScriptTable packageNames, ScriptTable atlasABName, string panelName) =>
        Run(OnAddPackagesAsync([.. Pairs(packageNames, atlasABName)], panelName));

    IEnumerator<Wait> OnAddPackagesAsync((string Package, string Bundle)[] names, string panelName)
    {
        foreach (var (package, bundle) in names) yield return Run(OnAddPackageAsync(package, bundle, panelName, true));
        Util.CallMethod("Game", "PanelAddPackageAsyncCallBack", panelName);
    }

    public void RemoveAltalsPackage(ScriptTable packageNames, ScriptTable atlasABName, string panelName)
    {
        foreach (var (package, bundle) in Pairs(packageNames, atlasABName)) RemoveAltalsPackage(package, bundle, panelName, true);
    }
}
