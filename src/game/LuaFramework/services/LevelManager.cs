namespace LuaFramework;

/// <summary>Each is a layout of that name.</summary>
public enum EScene
{
    Empty, Loading, SceneMain, SceneBattle_new, SceneBattle_2v2, SceneBattle_3v3, SceneBattle_5v5, SceneBattle_tutorial,
    SceneBattle_FirstMatch,
}

/// <summary>Leads from one scene to the next: the menus, a match, the menus again. What the old one held is let go first; the
/// scripts' loading panel shows how far the new one is. This file: how a change goes. Battle: the way into a match.</summary>
public sealed partial class LevelManager : Manager
{
    /// <summary>How quickly the bar follows, a second; and when it counts as full.</summary>
    const float follow = 10, full = 99;
    /// <summary>The scripts ask for the club again when no answer came for so many seconds.</summary>
    const float askAgain = 5;

    float sceneLoadValue, ExLoadValue;
    bool inLoading;

    public static LevelManager? inst { get; private set; }

    public EScene CurrentScene { get; set; } = EScene.Loading;
    public EScene preScene { get; set; } = EScene.Loading;
    /// <summary>The menus stay behind the loading panel until the club is there.</summary>
    public bool waitLoginMsg { get; set; }

    /// <summary>In percent, as far as the slowest of those who load.</summary>
    float pbValue => MathF.Min(sceneLoadValue, ExLoadValue);

    protected override void OnCreate() => inst = this;

    protected override void OnDestroy()
    {
        if (inst == this) inst = null;
    }

    public void SetWaitLoginMsg(bool wait) => waitLoginMsg = wait;
    public bool InSceneMain() => !inLoading && CurrentScene == EScene.SceneMain;

    // Progress never goes back.
    public void SceneLoadValue(float value) => sceneLoadValue = MathF.Max(sceneLoadValue, value);
    public void ExLoadResourceValue(float value) => ExLoadValue = MathF.Max(ExLoadValue, value);

    static bool IsBattle(EScene scene) => scene is >= EScene.SceneBattle_new and not EScene.SceneBattle_tutorial;

    /// <summary>Args: for matches the own side, the difficulty, whether the computer plays the other side, and the
    /// seed.</summary>
    public void LoadScene(EScene scene, params object[] args)
    {
        (preScene, CurrentScene) = (CurrentScene, scene);
        // Who is sent somewhere else meanwhile does not arrive at the first place.
        StopAll();
        (sceneLoadValue, ExLoadValue, inLoading) = (0, 0, true);
        if (IsBattle(scene)) LoadBattle(scene, args);
        else if (scene != EScene.SceneBattle_tutorial) Run(Change(scene));
    }

    IEnumerator<Wait> Change(EScene scene)
    {
        bool main = scene == EScene.SceneMain;
        if (main)
        {
            GameSettings.Instance.SetMatchTag((int)GameFlowState.Normal);
            GameSettings.Instance.SetMatchEndType((int)Simulation.MatchEndType.None);
        }
        else waitLoginMsg = false;
        Util.CallMethod("Game", "ShowLoadingPanel");
        Run(AskForClub());
        Routine bar = Run(ShowProgress());
        // The loading panel is on the screen before the machine is busy.
        yield return Wait.Frame;
        yield return Wait.Frame;
        App.Open(scene.ToString());
        yield return Wait.Until(() => App.Progress >= 1);
        SceneLoadValue(100);
        bool story = false;
        if (main)
        {
            int evening = 0;
            yield return Wait.Until(() => (evening = Evening()) >= 0);
            // Whoever works on something else skips the evening after signing in.
            story = evening > 0 && !(preScene == EScene.Loading && MainManager.Instance is { dialogSkip: true });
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

    /// <summary>It comes while the menus are loaded.</summary>
    IEnumerator<Wait> AskForClub()
    {
        while (waitLoginMsg)
        {
            Util.CallMethod("Network", "OnReRequestLoginMsg");
            yield return askAgain;
        }
    }

    /// <summary>An evening that is told again from the menus: a picture stands over them while what it needs is read.</summary>
    public void LoadStory(Action opens) => Run(ShowStoryLoading(opens));

    IEnumerator<Wait> ShowStoryLoading(Action opens)
    {
        LoadingPanelView? panel = UIManager?.Creat<LoadingPanelView>(PanelId.Loading);
        panel?.Show();
        yield return Wait.Frame;
        facade.SendMessageCommand(NotiConst.LOAD_STORYASSET);
        yield return Wait.Until(() => GameManager is not { IsLoadingStory: true });
        panel?.ChangeProgressValue(100);
        // The film begins when it can be seen.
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

    /// <summary>An evening of the story that waits to be told; below 0: the scripts do not know yet.</summary>
    static int Evening() => Util.CallMethod("Game", "CanLoadStoryAsset") is [{ } answer, ..] ? Convert.ToInt32(answer) : 0;

    /// <summary>Moves the scripts' bar until it is full.</summary>
    IEnumerator<Wait> ShowProgress()
    {
        Slider? bar = null;
        for (float curValue = 0; curValue <= full || bar.Alive() is { } shown && shown.Value <= full * shown.Max / 100;)
        {
            yield return Wait.Frame;
            bar = bar.Alive() ?? (Util.CallMethod("Game", "GetLoadProgressBar") is [Slider found, ..] ? found : null);
            if (bar == null) ShowOwnPanel();
            LoadingPanelView.Instance?.ChangeProgressValue(pbValue);
            // The last percent would take for ever.
            curValue = MathF.Min(100, Maths.Lerp(curValue, pbValue, follow * App.Delta) + 0.1f);
            Util.CallMethod("Game", "EventBrocast", "ChangeLoadingValue", curValue);
        }
        facade.SendMessageCommand(NotiConst.CLOSE_LOADING);
    }

    /// <summary>The scripts have no loading panel, or not yet.</summary>
    void ShowOwnPanel()
    {
        if (LoadingPanelView.Instance == null) UIManager?.Creat<LoadingPanelView>(PanelId.Loading)?.Show();
    }

    /// <summary>Lets go of what a scene held. Called before the next one is loaded.</summary>
    public void UnLoadScene(EScene scene, EScene nextScene)
    {
        // A way that was still being gone ends here, and no fault is found in that.
        StopAll();
        if (scene == EScene.SceneMain)
        {
            UIManager?.ClosePanels(PanelGroup.SceneMian);
            CmWaitView.Instance.Alive()?.ForgetQuestions();
            // A friend's match may call him away from the news.
            facade.SendMessageCommand(NotiConst.Notice_Close);
            GameManager?.UnloadStoryAsset();
            Util.CallMethod("Game", "LeaveSceneMain");
            AtlasManager?.UnLoadAtlas(nextScene < EScene.SceneBattle_new ? SceneAtlas.Stay : SceneAtlas.EnterBattleDel);
            PlayerModelManager?.ClearPool();
            ResManager?.UnloadStoryBundle(true);
        }
        else if (IsBattle(scene)) LeaveBattle();
        Util.ClearMemory();
    }
}
