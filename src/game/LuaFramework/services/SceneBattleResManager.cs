namespace LuaFramework;

/// <summary>Reads what a match needs beside its scene before the scene opens, so that nothing comes late; hands it out by name,
/// and lets it go with the match.</summary>
public sealed class SceneBattleResManager : Manager
{
    const string SceneBattlePath = "SceneBattlePrefab", SceneFirstMatchPath = Game.MatchRecorder.LessonPackage;

    readonly Dictionary<string, Bundle> Assetbundles = [];
    readonly Dictionary<string, Node> GameObjects = [];

    public static SceneBattleResManager? inst { get; private set; }

    public bool ResLoaded { get; private set; }
    /// <summary>Something is missing: there can be no match.</summary>
    public bool Failed { get; private set; }

    protected override void OnCreate() => inst = this;

    protected override void OnDestroy()
    {
        Clear();
        if (inst == this) inst = null;
    }

    /// <summary>The loading panel runs from start to end meanwhile.</summary>
    public void LoadRes(int start, int end)
    {
        ResLoaded = Failed = false;
        Run(OnLoadRes(start, end));
    }

    IEnumerator<Wait> OnLoadRes(int start, int end)
    {
        LevelManager.inst?.ExLoadResourceValue(start);
        yield return Run(LoadBundle(SceneBattlePath));
        if (!Assetbundles.ContainsKey(SceneBattlePath))
        {
            Failed = true;
            yield break;
        }
        // Without its lesson it is a match like any other.
        if (GameSettings.Instance.RecorderEnable) yield return Run(LoadBundle(SceneFirstMatchPath));
        LevelManager.inst?.ExLoadResourceValue(end);
        yield return Wait.Frame;
        ResLoaded = true;
    }

    IEnumerator<Wait> LoadBundle(string folder)
    {
        Bundle? loaded = null;
        if (ResManager is { } resources) yield return Run(resources.LoadAssetBundleAsync(folder, bundle => loaded = bundle));
        if (loaded != null) Assetbundles[folder] = loaded;
        else Log.Error($"加载AssetBundle {folder} 失败!!!"); // the package could not be loaded
    }

    /// <summary>Made of the layout of this name when it is first asked for; then the same one until the match is over.</summary>
    public Node? GetObj(string name)
    {
        if (GameObjects.GetValueOrDefault(name).Alive() is { } known) return known;
        Node? made = Assetbundles.Values.Select(bundle => bundle.Find<Layout>(name)).FirstOrDefault(one => one != null)?.Make();
        if (made != null) GameObjects[name] = made;
        return made;
    }

    public object? GetObj(string name, string folder) => Assetbundles.GetValueOrDefault(folder)?.Find(name);

    /// <summary>The script of a lesson.</summary>
    public string? GetRecordText(string name, string folder) => Assetbundles.GetValueOrDefault(folder)?.Find<string>(name);

    /// <summary>What stands at the path, else what the match has by that name.</summary>
    public Layout? GetEffectObj(string path, string name) => Assets.Has<Layout>(path)
        ? Assets.Load<Layout>(path) : Assetbundles.GetValueOrDefault(SceneBattlePath)?.Find<Layout>(name);

    public void Clear()
    {
        // A match that is still loading is not wanted any more.
        StopAll();
        MatchAudioMgr.Instance?.Clear();
        ResLoaded = Failed = false;
        foreach (Node one in GameObjects.Values) one.Destroy();
        GameObjects.Clear();
        foreach (string folder in Assetbundles.Keys) ResManager?.UnloadAssetBundle(folder);
        Assetbundles.Clear();
    }
}
