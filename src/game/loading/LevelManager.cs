namespace LuaFramework;

/// <summary>Scenes of the application. Matches on small pitches have scenes of their own.</summary>
public enum EScene
{
    Empty, Loading, SceneMain, SceneBattle_new, SceneBattle_2v2, SceneBattle_3v3, SceneBattle_5v5, SceneBattle_tutorial,
    SceneBattle_FirstMatch,
}

/// <summary>Changes between scenes: login panel, menus and matches. This file opens scenes of all kinds. The file "Match" leads
/// into a match and out of it, the file "ReLogin" back to the login panel.</summary>
public sealed partial class LevelManager : Manager
{
    /// <summary>`followRate`: part of the remaining distance that the progress bar moves per second. `full`: percentage at which
    /// the bar counts as full.</summary>
    const float followRate = 10, full = 99;
    /// <summary>Seconds to wait for the club from the server before requesting it again.</summary>
    const float retryInterval = 5;

    float sceneLoadValue, ExLoadValue;
    bool inLoading;

    public static LevelManager? inst { get; private set; }

    public EScene CurrentScene { get; set; } = EScene.Loading;
    public EScene preScene { get; set; } = EScene.Loading;
    /// <summary>Whether the menus have to wait behind the loading panel, until the club has arrived from the server.</summary>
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

    // Both raise the loading progress, in percent, but never lower it.
    public void SceneLoadValue(float value) => sceneLoadValue = MathF.Max(sceneLoadValue, value);
    public void ExLoadResourceValue(float value) => ExLoadValue = MathF.Max(ExLoadValue, value);

    static bool IsMatch(EScene scene) => scene is >= EScene.SceneBattle_new and not EScene.SceneBattle_tutorial;

    /// <summary>Leaves the current scene and opens another one. `match`: the match to play there, for a scene of a
    /// match.</summary>
    internal void Open(EScene scene, MatchSetup? match = null)
    {
        UnLoadScene(CurrentScene, scene);
        LoadScene(scene, match);
    }

    /// <summary>Opens a scene. Call `UnLoadScene` first, to release the content of the last one.</summary>
    internal void LoadScene(EScene scene, MatchSetup? match = null)
    {
        (preScene, CurrentScene) = (CurrentScene, scene);
        // Another scene may still be loading.
        StopAll();
        (sceneLoadValue, ExLoadValue, inLoading) = (0, 0, true);
        if (match != null) LoadMatch(match);
        else if (scene != EScene.SceneBattle_tutorial) Run(ChangeScene(scene));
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
        // Draw the loading panel first: loading blocks this thread.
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

    /// <summary>Requests the club from the server every few seconds until it arrives.</summary>
    IEnumerator<Wait> RequestClub()
    {
        while (waitLoginMsg)
        {
            Util.CallMethod("Network", "OnReRequestLoginMsg");
            yield return retryInterval;
        }
    }

    /// <summary>Loads an episode of the story behind a loading panel, then calls `opens`. For users who watch an episode
    /// again.</summary>
    public void LoadStory(Action opens) => Run(ShowStoryLoading(opens));

    IEnumerator<Wait> ShowStoryLoading(Action opens)
    {
        LoadingPanelView? panel = UIManager?.Creat<LoadingPanelView>(PanelId.Loading);
        panel?.Show();
        yield return Wait.NextTick;
        facade.SendMessageCommand(NotiConst.LOAD_STORYASSET);
        yield return Wait.Until(() => GameManager is not { IsLoadingStory: true });
        panel?.ChangeProgressValue(100);
        // The episode begins with a film, so wait until the panel is gone.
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

    /// <summary>Returns the number of the episode that is due, 0 for none, or -1 while the club is still loading.</summary>
    static int GetDueEpisode() => Util.CallMethod("Game", "CanLoadStoryAsset") is [{ } answer, ..] ? Convert.ToInt32(answer) : 0;

    /// <summary>Moves the progress bar smoothly, until it is full.</summary>
    IEnumerator<Wait> ShowProgress()
    {
        Slider? bar = null;
        for (float curValue = 0; curValue <= full || bar.Alive() is { } shown && shown.Value <= full * shown.Max / 100;)
        {
            yield return Wait.NextTick;
            bar = bar.Alive() ?? (Util.CallMethod("Game", "GetLoadProgressBar") is [Slider found, ..] ? found : null);
            if (bar == null) ShowSimplePanel();
            LoadingPanelView.Instance?.ChangeProgressValue(pbValue);
            // At least 0.1 per tick, because the distance to move becomes ever smaller.
            curValue = MathF.Min(100, Maths.Lerp(curValue, pbValue, followRate * App.Delta) + 0.1f);
            Util.CallMethod("Game", "EventBrocast", "ChangeLoadingValue", curValue);
        }
        facade.SendMessageCommand(NotiConst.CLOSE_LOADING);
    }

    /// <summary>Shows a simple loading panel, as long as the scripts cannot show theirs.</summary>
    void ShowSimplePanel()
    {
        if (LoadingPanelView.Instance == null) UIManager?.Creat<LoadingPanelView>(PanelId.Loading)?.Show();
    }

    /// <summary>Closes the panels of a scene and releases its content. Call before opening the next scene.</summary>
    public void UnLoadScene(EScene scene, EScene nextScene)
    {
        // Cancel loading first, or the missing scene would be reported as an error.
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
        else if (IsMatch(scene)) LeaveMatch();
        Util.ClearMemory();
    }
}
