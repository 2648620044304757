namespace LuaFramework;

// Overloads for scripts, which pass tables of package names.
partial class AtlasManager
{
    /// <summary>The bundle that contains each package.</summary>
    readonly Dictionary<string, string> bundleOfPackage = [];

    /// <summary>`sceneAtlas`: the packages in each set. `atlasABName`: the bundle of each package.</summary>
    public void InitAtals(ScriptTable sceneAtlas, ScriptTable atlasABName)
    {
        foreach (string package in atlasABName.Keys.OfType<string>())
            bundleOfPackage[package] = atlasABName.Get<string>(package) ?? package;
        foreach (string set in sceneAtlas.Keys.OfType<string>())
            if (sceneAtlas.Get<ScriptTable>(set) is { } names)
                foreach (var (package, bundle) in Pairs(names, atlasABName)) AddToSet(set, package, bundle);
    }

    /// <summary>Adds the portraits of the players in the next match.</summary>
    public void AddEnterBattleHeadAtlas()
    {
        foreach (var (package, bundle) in MatchDataManager?.GetBattleHeadAtlas(bundleOfPackage) ?? [])
        {
            AddToSet(nameof(SceneAtlas.EnterBattleLoad), package, bundle);
            AddToSet(nameof(SceneAtlas.EnterMainDel), package, bundle);
        }
    }

    static IEnumerable<(string Package, string Bundle)> Pairs(ScriptTable names, ScriptTable bundles)
    {
        for (int i = 1; i <= names.Count; i++)
            if (names.Get<string>(i) is { } package) yield return (package, bundles.Get<string>(package) ?? package);
    }

    /// <summary>Tells the scripts when all packages have been loaded.</summary>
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
