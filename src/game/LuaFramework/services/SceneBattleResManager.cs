namespace LuaFramework;

/// Reads what a match needs beside its scene before the scene opens, so that nothing comes late, and lets it go with the match.
public sealed class SceneBattleResManager : Manager
{
    const string SceneBattlePath = "SceneBattlePrefab";

    public bool ResLoaded { get; private set; }
    /// Something is missing: there can be no match.
    public bool Failed { get; private set; }

    protected override void OnDestroy() => Clear();

    /// The loading panel runs from start to end meanwhile.
    public void LoadRes(int start, int end)
    {
        ResLoaded = Failed = false;
        Run(OnLoadRes(start, end));
    }

    IEnumerator<Wait> OnLoadRes(int start, int end)
    {
        LevelManager.inst?.ExLoadResourceValue(start);
        Bundle? loaded = null;
        if (ResManager is { } resources)
            yield return Run(resources.LoadAssetBundleAsync(SceneBattlePath, bundle => loaded = bundle));
        if (loaded == null)
        {
            Log.Error($"加载AssetBundle {SceneBattlePath} 失败!!!"); // the package could not be loaded
            Failed = true;
            yield break;
        }
        LevelManager.inst?.ExLoadResourceValue(end);
        yield return Wait.Frame;
        ResLoaded = true;
    }

    public void Clear()
    {
        // A match that is still loading is not wanted any more.
        StopAll();
        MatchAudioMgr.Instance?.Clear();
        ResLoaded = Failed = false;
        ResManager?.UnloadAssetBundle(SceneBattlePath);
    }
}
