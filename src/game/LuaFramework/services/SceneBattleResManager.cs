using Simulation;

namespace LuaFramework;

/// <summary>Reads what a match needs beside its scene before the scene opens, so that nothing comes late; hands it out by name,
/// and lets it go with the match.</summary>
public sealed class SceneBattleResManager : Manager
{
    const string SceneBattlePath = "SceneBattlePrefab", SceneFirstMatchPath = Game.MatchRecorder.LessonPackage;
    /// <summary>What stands over and on the pitch: stick and buttons for fingers, lines over heads, the cut between two pictures,
    /// the board on the grass, and what lessons show.</summary>
    public const string TouchCanvasName = "Canvas_Touch", MatchCanvasName = "MatchCanvas", MatchMaskName = "MatchMask",
        TeamLogo = "Logo", Canvas_GuideName = "Canvas_Guide";

    static readonly string[] always = [TouchCanvasName, MatchCanvasName, MatchMaskName, TeamLogo];

    readonly Dictionary<string, Bundle> Assetbundles = [];
    /// <summary>Read, but not made yet.</summary>
    readonly Dictionary<string, Layout> prefabs = [];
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
        GameSettings settings = GameSettings.Instance;
        bool teaches = settings.RecorderEnable || settings.TutorialEnable
            || MainManager.Instance.Alive() is { tutorialDebug: true };
        int steps = always.Length + (settings.BgMusicMode ? 1 : 0) + (teaches ? 2 : 0), done = 0;
        void Report() => LevelManager.inst?.ExLoadResourceValue(start + (end - start) * (float)++done / steps);
        foreach (string name in always)
        {
            yield return Run(LoadPrefab(name, SceneBattlePath));
            if (!Assetbundles.ContainsKey(SceneBattlePath))
            {
                Failed = true;
                yield break;
            }
            Report();
        }
        // The music lies among the sounds of the scene.
        if (settings.BgMusicMode) Report();
        // Without its lesson it is a match like any other.
        if (teaches)
        {
            Report();
            yield return Run(LoadPrefab(Canvas_GuideName, SceneFirstMatchPath));
            Report();
        }
        LevelManager.inst?.ExLoadResourceValue(end);
        yield return Wait.Frame;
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

    /// <summary>Made of the layout of this name when it is first asked for; then the same one until the match is over.</summary>
    public Node? GetObj(string name)
    {
        if (GameObjects.GetValueOrDefault(name).Alive() is { } known) return known;
        if (!prefabs.Remove(name, out Layout? prefab))
            prefab = Assetbundles.Values.Select(bundle => bundle.Find<Layout>(name)).FirstOrDefault(one => one != null);
        if (prefab?.Make() is not { } made) return null;
        return GameObjects[name] = made;
    }

    public object? GetObj(string name, string folder) => Assetbundles.GetValueOrDefault(folder)?.Find(name);

    /// <summary>The script of a lesson; or the moment that one of its scenes begins with, and the hands that were recorded for
    /// it.</summary>
    public byte[]? GetRecordText(string name, string folder) => Assetbundles.GetValueOrDefault(folder)?.Find<byte[]>(name);

    /// <summary>What stands at the path, else what the match has by that name.</summary>
    public Layout? GetEffectObj(string path, string name) => Assets.Has<Layout>(path)
        ? Assets.Load<Layout>(path) : Assetbundles.GetValueOrDefault(SceneBattlePath)?.Find<Layout>(name);

    readonly Dictionary<string, string> AnimTextAssets = [];

    public bool AnimAssetLoaded { get; private set; }

    /// <summary>The movements as texts, by "Animations/" and their name.</summary>
    public IReadOnlyDictionary<string, string> GetAnimTextAsset() => AnimTextAssets;

    /// <summary>For whoever looks through all movements: some in each tick, so that none has to be waited for.</summary>
    public void LoadAnimText() => Run(OnLoadAnimText());

    IEnumerator<Wait> OnLoadAnimText()
    {
        const int aTick = 40;
        AnimAssetLoaded = false;
        MatchDebugLog.Log("开始加载动画文件{0}", DateTime.Now); // the movements are being loaded
        int loaded = 0;
        foreach (string address in Assets.List("Animations"))
        {
            if (Assets.Load<string>(address) is { } text) AnimTextAssets[address] = text;
            if (++loaded % aTick == 0) yield return Wait.Frame;
        }
        MatchDebugLog.Log("动画文件加载完毕{0}", DateTime.Now); // all are there
        AnimAssetLoaded = true;
    }

    public void Clear()
    {
        // A match that is still loading is not wanted any more.
        StopAll();
        MatchAudioMgr.Instance?.Clear();
        ResLoaded = Failed = false;
        prefabs.Clear();
        foreach (Node one in GameObjects.Values) one.Destroy();
        GameObjects.Clear();
        foreach (string folder in Assetbundles.Keys) ResManager?.UnloadAssetBundle(folder);
        Assetbundles.Clear();
    }
}
