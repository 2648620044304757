namespace LuaFramework;

/// What a match needs beside its scene: read before the scene opens, handed out by name, and let go with it.
public sealed class SceneBattleResManager : Manager
{
    public const string SceneBattlePath = "SceneBattlePrefab", SceneFirstMatchPath = "SceneFirstMatchPrefab",
        TouchCanvasName = "Canvas_Touch", MatchCanvasName = "MatchCanvas", MatchMaskName = "MatchMask", TeamLogo = "Logo", Canvas_GuideName = "Canvas_Guide";

    readonly Dictionary<string, Bundle> Assetbundles = [];
    readonly Dictionary<string, Node> GameObjects = [];

    public static SceneBattleResManager? inst { get; private set; }

    public bool ResLoaded { get; private set; }
    /// Something is missing: there can be no match.
    public bool Failed { get; private set; }

    protected override void OnCreate() => inst = this;

    protected override void OnDestroy()
    {
        Clear();
        if (inst == this) inst = null;
    }

    /// The loading panel runs from start to end meanwhile.
    public void LoadRes(int scene, int start, int end)
    {
        ResLoaded = Failed = false;
        string[] names = (EScene)scene == EScene.SceneBattle_FirstMatch ? [SceneBattlePath, SceneFirstMatchPath] : [SceneBattlePath];
        Run(OnLoadRes(names, start, end));
    }

    IEnumerator<Wait> OnLoadRes(string[] names, int start, int end)
    {
        for (int i = 0; i < names.Length; i++)
        {
            Bundle? loaded = null;
            if (ResManager is { } resources) yield return Run(resources.LoadAssetBundleAsync(names[i], bundle => loaded = bundle));
            if (loaded == null)
            {
                Log.Error($"加载AssetBundle {names[i]} 失败!!!");
                Failed = true;
                yield break;
            }
            Assetbundles[names[i]] = loaded;
            LevelManager.inst?.ExLoadResourceValue(start + (end - start) * (i + 1f) / names.Length);
        }
        yield return Wait.Frame;
        ResLoaded = true;
    }

    /// Made when it is first asked for; the same one afterwards.
    public Node? GetObj(string name)
    {
        if (GameObjects.GetValueOrDefault(name).Alive() is { } known) return known;
        Node? made = Assetbundles.Values.Select(bundle => bundle.Find<Layout>(name)).OfType<Layout>().FirstOrDefault()?.Make();
        if (made == null) Log.Error($"There is no \"{name}\" for the match.");
        else GameObjects[name] = made;
        return made;
    }

    public object? GetObj(string name, string folder) => Assetbundles.GetValueOrDefault(folder)?.Find(name);

    /// Recorded input and guides of a lesson.
    public string? GetRecordText(string name, string folder) => Assetbundles.GetValueOrDefault(folder)?.Find<string>(name);

    public Layout? GetEffectObj(string path, string name) =>
        Assets.Has<Layout>(path) ? Assets.Load<Layout>(path) : Assetbundles.GetValueOrDefault(SceneBattlePath)?.Find<Layout>(name);

    public void Clear()
    {
        // A match that is still loading is not wanted any more.
        StopAll();
        MatchAudioMgr.Instance?.Clear();
        ResLoaded = Failed = false;
        foreach (Node one in GameObjects.Values) one.Destroy();
        GameObjects.Clear();
        foreach (string name in Assetbundles.Keys) ResManager?.UnloadAssetBundle(name);
        Assetbundles.Clear();
    }
}
