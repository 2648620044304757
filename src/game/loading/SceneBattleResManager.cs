using Simulation;

namespace LuaFramework;

/// <summary>Loads layouts and lessons for a match before its scene opens, so that nothing has to be loaded during play. Releases
/// them after the match.</summary>
public sealed class SceneBattleResManager : Manager
{
    const string SceneBattlePath = "SceneBattlePrefab", SceneFirstMatchPath = Game.MatchRecorder.LessonPackage;
    /// <summary>Names of layouts: the touch controls, the names above players, the transition between two camera shots, crests
    /// and score on the grass, and the hints of lessons.</summary>
    public const string TouchCanvasName = "Canvas_Touch", MatchCanvasName = "MatchCanvas", MatchMaskName = "MatchMask",
        TeamLogo = "Logo", Canvas_GuideName = "Canvas_Guide";

    static readonly string[] required = [TouchCanvasName, MatchCanvasName, MatchMaskName, TeamLogo];

    readonly Dictionary<string, Bundle> Assetbundles = [];
    /// <summary>Layouts by name from which no node has been created yet.</summary>
    readonly Dictionary<string, Layout> prefabs = [];
    readonly Dictionary<string, Node> GameObjects = [];

    public static SceneBattleResManager? inst { get; private set; }

    public bool ResLoaded { get; private set; }
    /// <summary>Whether a required layout is missing, so that the match cannot be played.</summary>
    public bool Failed { get; private set; }

    protected override void OnCreate() => inst = this;

    protected override void OnDestroy()
    {
        Clear();
        if (inst == this) inst = null;
    }

    /// <summary>Starts to load everything for a match. The progress bar moves from `start` to `end` percent.</summary>
    public void LoadRes(int start, int end)
    {
        ResLoaded = Failed = false;
        Run(OnLoadRes(start, end));
    }

    IEnumerator<Wait> OnLoadRes(int start, int end)
    {
        GameSettings settings = GameSettings.Instance;
        bool hasLesson = settings.RecorderEnable || settings.TutorialEnable
            || MainManager.Instance.Alive() is { tutorialDebug: true };
        int steps = required.Length + (settings.BgMusicMode ? 1 : 0) + (hasLesson ? 2 : 0), done = 0;
        void Report() => LevelManager.inst?.ExLoadResourceValue(start + (end - start) * (float)++done / steps);
        foreach (string name in required)
        {
            yield return Run(LoadPrefab(name, SceneBattlePath));
            if (!Assetbundles.ContainsKey(SceneBattlePath))
            {
                Failed = true;
                yield break;
            }
            Report();
        }
        // The music is loaded with the scene, so this part is done.
        if (settings.BgMusicMode) Report();
        // Without the files of its lesson, the match is played as an ordinary one.
        if (hasLesson)
        {
            Report();
            yield return Run(LoadPrefab(Canvas_GuideName, SceneFirstMatchPath));
            Report();
        }
        LevelManager.inst?.ExLoadResourceValue(end);
        yield return Wait.NextTick;
        ResLoaded = true;
    }

    IEnumerator<Wait> LoadPrefab(string name, string folder)
    {
        if (prefabs.ContainsKey(name)) yield break;
        if (!Assetbundles.ContainsKey(folder)) yield return Run(LoadBundle(folder));
        if (Assetbundles.GetValueOrDefault(folder)?.Find<Layout>(name) is { } prefab) prefabs[name] = prefab;
    }

    IEnumerator<Wait> LoadBundle(string folder)
    {
        Bundle? loaded = null;
        if (ResManager is { } resources) yield return Run(resources.LoadAssetBundleAsync(folder, bundle => loaded = bundle));
        if (loaded != null) Assetbundles[folder] = loaded;
        else Log.Error($"加载AssetBundle {folder} 失败!!!"); // the package could not be loaded
    }

    /// <summary>Returns the node of a layout. Creates it at the first call; it exists until the end of the match.</summary>
    public Node? GetObj(string name)
    {
        if (GameObjects.GetValueOrDefault(name).Alive() is { } known) return known;
        if (!prefabs.Remove(name, out Layout? prefab))
            prefab = Assetbundles.Values.Select(bundle => bundle.Find<Layout>(name)).FirstOrDefault(layout => layout != null);
        if (prefab?.Make() is not { } made) return null;
        return GameObjects[name] = made;
    }

    public object? GetObj(string name, string folder) => Assetbundles.GetValueOrDefault(folder)?.Find(name);

    /// <summary>Returns a file of a lesson: its script, or the recorded input or the initial state of one of its
    /// scenes.</summary>
    public byte[]? GetRecordText(string name, string folder) => Assetbundles.GetValueOrDefault(folder)?.Find<byte[]>(name);

    /// <summary>Returns the layout of an effect: the one at `path` or, if it does not exist, the layout `name` from the match's
    /// bundle.</summary>
    public Layout? GetEffectObj(string path, string name) => Assets.Has<Layout>(path)
        ? Assets.Load<Layout>(path) : Assetbundles.GetValueOrDefault(SceneBattlePath)?.Find<Layout>(name);

    readonly Dictionary<string, string> AnimTextAssets = [];

    public bool AnimAssetLoaded { get; private set; }

    /// <summary>Returns all animation clips as text, by address: "Animations/" and the clip's name.</summary>
    public IReadOnlyDictionary<string, string> GetAnimTextAsset() => AnimTextAssets;

    /// <summary>Starts to load all animation clips, some per tick, so that the game does not freeze.</summary>
    public void LoadAnimText() => Run(OnLoadAnimText());

    IEnumerator<Wait> OnLoadAnimText()
    {
        const int clipsPerTick = 40;
        AnimAssetLoaded = false;
        MatchDebugLog.Log("开始加载动画文件{0}", DateTime.Now); // the animation clips are being loaded
        int loaded = 0;
        foreach (string address in Assets.List("Animations"))
        {
            if (Assets.Load<string>(address) is { } text) AnimTextAssets[address] = text;
            if (++loaded % clipsPerTick == 0) yield return Wait.NextTick;
        }
        MatchDebugLog.Log("动画文件加载完毕{0}", DateTime.Now); // all clips have been loaded
        AnimAssetLoaded = true;
    }

    public void Clear()
    {
        // The next match may still be loading.
        StopAll();
        MatchAudioMgr.Instance?.Clear();
        ResLoaded = Failed = false;
        prefabs.Clear();
        foreach (Node node in GameObjects.Values) node.Destroy();
        GameObjects.Clear();
        foreach (string folder in Assetbundles.Keys) ResManager?.UnloadAssetBundle(folder);
        Assetbundles.Clear();
    }
}
