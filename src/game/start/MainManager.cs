namespace LuaFramework;

/// <summary>Starts the application and exists until its end. This file: from the first frame to the login panel. Scripts: what
/// scripts can ask of it afterwards.</summary>
public sealed partial class MainManager : Manager
{
    /// <summary>Seconds for which the logo is visible if no key is pressed.</summary>
    const float logoTime = 4.4f;

    const string stadium = "SceneLogin";

    /// <summary>Interval for polling slow operations.</summary>
    static readonly Wait waitDotOneSec = 0.1;

    /// <summary>`isStadiumReady`: the scene behind the logo is ready. `isLoaded`: only the login panel remains to be
    /// shown.</summary>
    bool isStadiumReady, isLoaded;

    public static MainManager Instance { get; private set; } = null!;

    public string IP { get; set; } = AppConst.LoginServerIP;
    public int port { get; set; } = AppConst.LoginServerPort;
    public int ServerID { get; set; }
    public string ServerName { get; set; } = "";

    // For developers: the login panel offers the first three, and scripts can set all of them.
    /// <summary>Matches that begin with the captains are not played, but end at once with a plausible result.</summary>
    public bool IsSKIP_BATTLE { get; set; }
    /// <summary>No episode of the story after the start, and no guide to the menus.</summary>
    public bool dialogSkip { get; set; }
    public bool skipGuide { get; set; }
    /// <summary>The simulation runs on the main thread, where a debugger shows its steps together with what is drawn.</summary>
    public bool tutorialDebug { get; set; }
    /// <summary>While `tutorialDebug` is set: the row of "MatchDefine" used for every match, if above 0, and the team that the
    /// user controls.</summary>
    public int recorderDefine { get; set; }
    public int debugSideID { get; set; }
    /// <summary>Strength of the opponents in practice, in percent, if above 0.</summary>
    public int practiceDifficulty { get; set; }

    /// <summary>Whether the login panel is ready for the user.</summary>
    public bool LoadEnd { get; private set; }
    public Node DontDestoryRoot { get; private set; } = null!;
    public bool IsApplicationQuit { get; private set; }
    public bool SDKInited { get; private set; }

    public MainManager() => cloudLog = new(this);

    protected override void OnCreate()
    {
        Instance = this;
        Node.Add<QuickSDKListenManager>();
        App.Quits += Quit;
        App.FocusChanged += Pause;
        NetworkManager.ConnectionLost += OwnServer.TakeOver;
    }

    protected override void OnDestroy()
    {
        App.Quits -= Quit;
        App.FocusChanged -= Pause;
        NetworkManager.ConnectionLost -= OwnServer.TakeOver;
        LTLocalization.Clear();
    }

    void Quit()
    {
        IsApplicationQuit = true;
        // Soon after this, the scripts are closed.
        if (LoadEnd) Util.CallMethod("Game", "OnDestroy");
        OwnServer.Stop();
        FGUIPool.OnDestory();
    }

    static void Pause(bool away)
    {
        Log.Info(away ? "Application is paused" : "Application is not paused");
        if (!away)
        {
            if (Instance.LoadEnd) Util.CallMethod("ClubStorage", "LookForNewer");
            return;
        }
        // Other programs may need the memory.
        NGraphicsPool.Clear();
        GImagePool.Clear();
    }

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

    /// <summary>Shows the logo while everything is being loaded. Any key ends it as soon as that is done, and a message to the
    /// user at once.</summary>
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
        // The first start takes longer than the logo.
        yield return Wait.Until(() => view is not { ExtractResourceFinish: false } && LoginPanelView.Instance != null);
        ShowStadium();
        view?.Hide();
        if (isKeyPressed || !GameSDKManager!.isFirstTimeShowLogin) LoginVideo.Instance?.Close();
        else LoginVideo.Instance?.Play(false);
        if (isKeyPressed) LoginPanelView.Instance!.SkipAnimation();
        LoginPanelView.Instance!.Show(true);
    }

    IEnumerator<Wait> Boot()
    {
        // If something is missing, a message says what, and users can install it meanwhile.
        while (Settings.IsUnreadable || Util.CheckRuntimeFile() != 0 || !Util.CheckEnvironment()
            || LoadTipsView.Instance is { IsShown: true })
            yield return waitDotOneSec;
        RegisterManagers();
        yield return Wait.NextTick;
        // Not earlier, so that the first frame appears quickly.
        Task server = Task.Run(OwnServer.Start);
        MakeLogin().Show(false);
        SoundManager!.SwitchBacksound("Audio/UI/main_screen");
        // Drawing the scene for the first time takes longer than everything else. Do it while nobody can see it, then deactivate
        // the scene until it is shown.
        ShowStadium();
        double lastFrameTime = App.FrameTime;
        yield return Wait.Until(() => App.FrameTime != lastFrameTime || !App.HasWindow);
        if (LoginPanelView.Instance is { Node.ActiveInTree: false }) App.Scene.Find(stadium)!.Active = false;
        isStadiumReady = true;
        yield return server;
        if (server.IsFaulted) Log.Error($"The local server could not be started: {server.Exception!.InnerException!.Message}");
        GameManager!.Init();
        yield return Wait.Until(() => GameManager.Initialize);
        yield return Run(LoadAll());
        isLoaded = true;
        yield return Wait.Until(() => LoginPanelView.Instance is { InitResFinished: true });
        LoadEnd = true;
        Util.CallMethod("Network", "OnSendConnectLogin");
        UIManager!.Creat<CmWaitView>(PanelId.CmWait);
        OnGameStart();
    }

    /// <summary>Loads everything between the game's files and the login panel. Also used when signing in again after an
    /// update.</summary>
    internal IEnumerator<Wait> LoadAll()
    {
        Progress(45);
        ConfigManager!.LoadAsset();
        yield return Wait.Until(() => ConfigMgr.Instance.Initdone);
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

    /// <summary>Checks the server's clock, since its day may begin while the game is running.</summary>
    sealed class DailyReset : ITimerBehaviour
    {
        public void TimerUpdate() => ServerClock.CheckDailyReset();
    }

    static void Progress(float percent) => LoginPanelView.Instance?.InitResProgress(percent);

    /// <summary>Keep the order. Scripts and older code use these names.</summary>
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
        facade.AddManager<TimerManager>("TimeManager").AddTimerEvent(new("ServerClock", new DailyReset()));
        facade.AddManager<ThreadManager>("ThreadManager");
        facade.AddManager<ObjectPoolManager>("ObjectPoolManager");
        facade.AddManager<GameManager>("GameManager");
        facade.AddManager<UIManager>("UIManager");
        facade.AddManager<GuideManager>("GuideManager");
        facade.AddManager<PlayerModelManager>("PlayerModelManager");
        facade.AddManager<AtlasManager>("AtalsManager");
        facade.AddManager<SceneBattleResManager>("SceneBattleResManager");
    }

    /// <summary>Shows the stadium in the evening, as the background of the login panel.</summary>
    internal static void ShowStadium()
    {
        Node shown = App.Scene.Find(stadium) ?? Assets.Make(stadium, App.Scene)!;
        (shown.Name, shown.Active) = (stadium, true);
    }

    internal static LoginPanelView MakeLogin()
    {
        Widget panel = facade.GetManager<PanelManager>("PanelManager")!.onCreatPanel("Login", false, "", "Main")!;
        LoginPanelView view = panel.Node.Add<LoginPanelView>(x => x.UIPanel = panel);
        view.Init(PanelGroup.Login);
        return view;
    }
}
