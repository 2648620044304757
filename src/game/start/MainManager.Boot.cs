namespace LuaFramework;

// From the first frame to the login panel: `Boot` awaits each stage. Before this, `StartCommand` has opened the window.
partial class MainManager
{
    /// <summary>Seconds for which the logo is visible if no key is pressed.</summary>
    const float logoTime = 4.4f;

    const string stadium = "SceneLogin";

    /// <summary>Interval for checking conditions that can take long, in seconds.</summary>
    static readonly Wait waitDotOneSec = 0.1;

    /// <summary>`isStadiumReady`: the scene behind the login panel has been drawn once, and can be shown at any time. `isLoaded`:
    /// everything that the login panel needs is loaded.</summary>
    bool isStadiumReady, isLoaded;

    protected override void OnStart()
    {
        DontDestoryRoot = App.Find("DontDestoryRoot") ?? new Node("DontDestoryRoot", App.Root);
        FGUIPool.Init();
        AppConst.InitConfig();
        Node.Add<ScreenAdaptation>();
        Node.Add<HandleLog>();
        // Don't count developers as players.
        SetSendLog(!AppConst.IsDeveloperMode);
        facade.StartUp();
        facade.RegisterCommand<MatchNetCommand>(NotiConst.DISPATCH_MESSAGE);
        facade.AddManager<ConfigManager>("ConfigManager");
        Run(Logo());
        Run(Boot());
    }

    IEnumerator<Wait> Boot()
    {
        // If something is missing, a message says what, and users can install it meanwhile.
        while (Settings.IsUnreadable || Util.CheckRuntimeFile() != 0 || !Util.CheckEnvironment()
            || LoadTipsView.Instance is { IsShown: true })
            yield return waitDotOneSec;
        RegisterManagers();
        yield return Wait.NextTick;
        // The local server only starts now, so that the first frame appears quickly.
        Task server = Task.Run(LocalServer.Start);
        yield return Run(PrepareLogin());
        yield return server;
        if (server.IsFaulted) Log.Error($"The local server could not be started: {server.Exception!.InnerException!.Message}");
        yield return GameManager!.Init();
        yield return Run(LoadAll());
        isLoaded = true;
        yield return Wait.Until(() => LoginPanelView.Instance is { InitResFinished: true });
        LoadEnd = true;
        Util.CallMethod("Network", "OnSendConnectLogin");
        UIManager!.Creat<CmWaitView>(PanelId.CmWait);
        OnGameStart();
    }

    /// <summary>Shows the logo while `Boot` runs, then the login panel. A key press skips the rest of the logo when everything is
    /// loaded; a message to the user ends it at once.</summary>
    IEnumerator<Wait> Logo()
    {
        LoadResource? view = LoadResource.Instance;
        view?.ShowLogo();
        double end = App.Now + logoTime;
        bool isKeyPressed = false;
        yield return Wait.Until(() =>
        {
            // A key pressed before everything is ready counts, too.
            isKeyPressed |= Input.AnyHeld;
            return isStadiumReady && (isKeyPressed && isLoaded || App.Now >= end || LoadTipsView.Instance is { IsShown: true });
        });
        // At the first start, copying the game's files takes longer than the logo.
        yield return Wait.Until(() => view is not { ExtractResourceFinish: false } && LoginPanelView.Instance != null);
        ShowStadium();
        view?.Hide();
        if (isKeyPressed || !GameSDKManager!.isFirstTimeShowLogin) LoginVideo.Instance?.Close();
        else LoginVideo.Instance?.Play(false);
        if (isKeyPressed) LoginPanelView.Instance!.SkipAnimation();
        LoginPanelView.Instance!.Show(true);
    }

    /// <summary>Registers the managers under the names that scripts use. They depend on this order.</summary>
    static void RegisterManagers()
    {
        facade.AddManager<GameSDKManager>("GameSDKManager");
        facade.AddManager<PanelManager>("PanelManager");
        facade.AddManager<VersionManager>("VersionManager");
        facade.AddManager<LuaManager>("LuaManager");
        facade.AddManager<NetworkManager>("NetworkManager");
        facade.AddManager<MatchDataManager>("MatchDataManager");
        facade.AddManager<LevelManager>("LevelManager");
        facade.AddManager<SoundManager>("SoundManager");
        facade.AddManager<ResourceManager>("ResourceManager");
        facade.AddManager<TimerManager>("TimeManager").AddTimerEvent(new("ServerClock", new ServerClock.DailyReset()));
        facade.AddManager<ThreadManager>("ThreadManager");
        facade.AddManager<ObjectPoolManager>("ObjectPoolManager");
        facade.AddManager<GameManager>("GameManager");
        facade.AddManager<UIManager>("UIManager");
        facade.AddManager<GuideManager>("GuideManager");
        facade.AddManager<PlayerModelManager>("PlayerModelManager");
        facade.AddManager<AtlasManager>("AtalsManager");
        facade.AddManager<SceneBattleResManager>("SceneBattleResManager");
    }

    /// <summary>Creates the login panel and the stadium behind it, both still covered by the logo.</summary>
    IEnumerator<Wait> PrepareLogin()
    {
        MakeLogin().Show(false);
        SoundManager!.SwitchBacksound("Audio/UI/main_screen");
        // Drawing the scene for the first time takes longer than everything else. Do it while nobody can see it, then deactivate
        // the scene until it is shown.
        ShowStadium();
        double lastFrameTime = App.FrameTime;
        yield return Wait.Until(() => App.FrameTime != lastFrameTime || !App.HasWindow);
        if (LoginPanelView.Instance is { Node.ActiveInTree: false }) App.Scene.Find(stadium)!.Active = false;
        isStadiumReady = true;
    }

    internal static LoginPanelView MakeLogin()
    {
        Widget panel = facade.GetManager<PanelManager>("PanelManager")!.onCreatPanel("Login", false, "", "Main")!;
        LoginPanelView view = panel.Node.Add<LoginPanelView>(x => x.UIPanel = panel);
        view.Init(PanelGroup.Login);
        return view;
    }

    /// <summary>Shows the stadium in the evening, as the background of the login panel.</summary>
    internal static void ShowStadium()
    {
        Node shown = App.Scene.Find(stadium) ?? Assets.Make(stadium, App.Scene)!;
        (shown.Name, shown.Active) = (stadium, true);
    }

    /// <summary>Loads tables, texts, scripts and the images of the login panel. Also used when signing in again after an
    /// update.</summary>
    internal IEnumerator<Wait> LoadAll()
    {
        Progress(45);
        yield return ConfigManager!.LoadAsset();
        Progress(80);
        LTLocalization.Init();
        Progress(95);
        // The clips for matches take a while to load: do it while the user is in the menus.
        GameContent.Instance.Preload();
        LuaManager!.InitStart();
        NetManager!.OnInit();
        yield return waitDotOneSec;
        AtlasManager!.LoadSceneAtlas(SceneAtlas.EnterLoginLoad, 70, 95, 1);
        PlayerModelManager playerModels = facade.GetManager<PlayerModelManager>("PlayerModelManager")!;
        playerModels.LoadTeamLogoAndShirtAB();
        yield return Wait.Until(() => AtlasManager.AtalsLoaded && playerModels.teamLogoAndShirtABLoaded);
        Progress(100);
    }

    static void Progress(float percent) => LoginPanelView.Instance?.InitResProgress(percent);
}
