namespace LuaFramework;

/// <summary>The scenes. Each is a layout of that name.</summary>
public enum EScene
{
    Empty, Loading, SceneMain, SceneBattle_new, SceneBattle_2v2, SceneBattle_3v3, SceneBattle_5v5, SceneBattle_tutorial,
    SceneBattle_FirstMatch,
}

/// <summary>Changes scenes: from the menus to a match and back. First, it releases what the old scene used. The scripts' loading
/// panel shows the progress. This file: the change itself. Battle: entering and leaving a match. ReLogin: returning to the login
/// panel.</summary>
public sealed partial class LevelManager : Manager
{
    /// <summary>How quickly the progress bar follows, per second, and the percentage at which it counts as full.</summary>
    const float followRate = 10, full = 99;
    /// <summary>Seconds after which the scripts request the club again if there was no response.</summary>
    const float retryInterval = 5;

    float sceneLoadValue, ExLoadValue;
    bool inLoading;

    public static LevelManager? inst { get; private set; }

    public EScene CurrentScene { get; set; } = EScene.Loading;
    public EScene preScene { get; set; } = EScene.Loading;
    /// <summary>Whether the loading panel covers the menus until the club has arrived from the server.</summary>
    public bool waitLoginMsg { get; set; }

    /// <summary>Loading progress in percent: that of the scene or of its resources, whichever is lower.</summary>
    float pbValue => MathF.Min(sceneLoadValue, ExLoadValue);

    protected override void OnCreate() => inst = this;

    protected override void OnDestroy()
    {
        if (inst == this) inst = null;
    }

    public void SetWaitLoginMsg(bool wait) => waitLoginMsg = wait;
    public bool InSceneMain() => !inLoading && CurrentScene == EScene.SceneMain;

    // Progress never decreases.
    public void SceneLoadValue(float value) => sceneLoadValue = MathF.Max(sceneLoadValue, value);
    public void ExLoadResourceValue(float value) => ExLoadValue = MathF.Max(ExLoadValue, value);

    static bool IsBattle(EScene scene) => scene is >= EScene.SceneBattle_new and not EScene.SceneBattle_tutorial;

    /// <summary>Leaves the current scene for another one. `match`: the match to play there.</summary>
    internal void Open(EScene scene, MatchSetup? match = null)
    {
        UnLoadScene(CurrentScene, scene);
        LoadScene(scene, match);
    }

    /// <summary>Loads a scene. Call `UnLoadScene` first, or use `Open`.</summary>
    internal void LoadScene(EScene scene, MatchSetup? match = null)
    {
        (preScene, CurrentScene) = (CurrentScene, scene);
        // Cancel a change of scene that is still in progress.
        StopAll();
        (sceneLoadValue, ExLoadValue, inLoading) = (0, 0, true);
        if (match != null) LoadBattle(match);
        else Run(ChangeScene(scene));
    }

    IEnumerator<Wait> ChangeScene(EScene scene)
    {
        bool main = scene == EScene.SceneMain;
        if (main)
        {
            GameSettings.Instance.SetMatchTag((int)GameFlowState.Normal);
            GameSettings.Instance.SetMatchEndType((int)Simulation.MatchEndType.None);
        }
        else waitLoginMsg = false;
        Util.CallMethod("Game", "ShowLoadingPanel");
        Run(RequestClub());
        Routine bar = Run(ShowProgress());
        // Let the loading panel appear before the computer is busy.
        yield return Wait.NextTick;
        yield return Wait.NextTick;
        App.OpenScene(scene.ToString());
        yield return Wait.Until(() => App.LoadingProgress >= 1);
        SceneLoadValue(100);
        bool story = false;
        if (main)
        {
            int episode = 0;
            yield return Wait.Until(() => (episode = GetDueEpisode()) >= 0);
            // Developers can skip the story after signing in.
            story = episode > 0 && !(preScene == EScene.Loading && MainManager.Instance is { dialogSkip: true });
            AtlasManager? atlases = AtlasManager;
            atlases?.LoadSceneAtlas(story ? SceneAtlas.EnterMainGloryLoad : SceneAtlas.EnterMainHallLoad, 20, 50, 2);
            yield return Wait.Until(() => atlases.Alive() is not { AtalsLoaded: false });
            if (story && GameManager is { } game) yield return game.LoadStoryAsset(55, 100, true);
        }
        ExLoadResourceValue(100);
        if (main) Util.CallMethod("Game", "EnterSceneMainPre");
        yield return bar;
        yield return Wait.Until(() => !waitLoginMsg);
        inLoading = false;
        if (main) EnterSceneMain(story);
        else if (scene == EScene.Empty) Run(LoginAgain());
        else if (scene == EScene.Loading) Util.CallMethod("Game", "CloseLoading");
        Util.ClearMemory();
    }

    /// <summary>Requests the club while the menus are being loaded, until it arrives.</summary>
    IEnumerator<Wait> RequestClub()
    {
        while (waitLoginMsg)
        {
            Util.CallMethod("Network", "OnReRequestLoginMsg");
            yield return retryInterval;
        }
    }

    /// <summary>Replays an episode of the story from the menus. A loading panel covers them until its files are loaded.</summary>
    public void LoadStory(Action opens) => Run(ShowStoryLoading(opens));

    IEnumerator<Wait> ShowStoryLoading(Action opens)
    {
        LoadingPanelView? panel = UIManager?.Creat<LoadingPanelView>(PanelId.Loading);
        panel?.Show();
        yield return Wait.NextTick;
        facade.SendMessageCommand(NotiConst.LOAD_STORYASSET);
        yield return Wait.Until(() => GameManager is not { IsLoadingStory: true });
        panel?.ChangeProgressValue(100);
        // The film begins when the panel no longer hides it.
        yield return Wait.Until(() => panel.Alive() is not { progressValue: < 100 });
        opens();
        facade.SendMessageCommand(NotiConst.CLOSE_LOADING);
    }

    void EnterSceneMain(bool story)
    {
        facade.SendMessageCommand(NotiConst.Login_Close);
        Util.CallMethod("Game", story ? "OpenStoryPanel" : "EnterSceneMain");
        Util.CallMethod("MatchModule", "InitMatch", 0);
    }

    /// <summary>The episode of the story that is due, or 0 for none. Below 0: the scripts do not know yet.</summary>
    static int GetDueEpisode() => Util.CallMethod("Game", "CanLoadStoryAsset") is [{ } answer, ..] ? Convert.ToInt32(answer) : 0;

    /// <summary>Updates the progress bar of the scripts until it is full.</summary>
    IEnumerator<Wait> ShowProgress()
    {
        Slider? bar = null;
        for (float curValue = 0; curValue <= full || bar.Alive() is { } shown && shown.Value <= full * shown.Max / 100;)
        {
            yield return Wait.NextTick;
            bar = bar.Alive() ?? (Util.CallMethod("Game", "GetLoadProgressBar") is [Slider found, ..] ? found : null);
            if (bar == null) ShowOwnPanel();
            LoadingPanelView.Instance?.ChangeProgressValue(pbValue);
            // Without the 0.1 the last percent would take forever.
            curValue = MathF.Min(100, Maths.Lerp(curValue, pbValue, followRate * App.Delta) + 0.1f);
            Util.CallMethod("Game", "EventBrocast", "ChangeLoadingValue", curValue);
        }
        facade.SendMessageCommand(NotiConst.CLOSE_LOADING);
    }

    /// <summary>Shows a simple loading panel, for when the scripts have none, or not yet.</summary>
    void ShowOwnPanel()
    {
        if (LoadingPanelView.Instance == null) UIManager?.Creat<LoadingPanelView>(PanelId.Loading)?.Show();
    }

    /// <summary>Releases what a scene used. Call before the next one is loaded.</summary>
    public void UnLoadScene(EScene scene, EScene nextScene)
    {
        // Cancel a change of scene that is still in progress: otherwise it would be reported as a failure.
        StopAll();
        if (scene == EScene.SceneMain)
        {
            UIManager?.ClosePanels(PanelGroup.SceneMian);
            CmWaitView.Instance.Alive()?.DropQuestions();
            // The user may be reading the news when a friend's match begins.
            facade.SendMessageCommand(NotiConst.Notice_Close);
            GameManager?.UnloadStoryAsset();
            Util.CallMethod("Game", "LeaveSceneMain");
            AtlasManager?.UnLoadAtlas(nextScene < EScene.SceneBattle_new ? SceneAtlas.Stay : SceneAtlas.EnterBattleDel);
            PlayerModelManager?.ClearPool();
            ResManager?.UnloadStoryBundle(true);
            GImagePool.Clear();
        }
        else if (IsBattle(scene)) LeaveBattle();
        Util.ClearMemory();
    }
}
