namespace LuaFramework;

/// <summary>Starts the application and stays. This file: from the first picture to the login panel. Session: who is signed in,
/// the server's time, the way into a match and back. CloudLog: what is told to whoever runs the game, if he wants to hear
/// it.</summary>
public sealed partial class MainManager : Manager
{
    /// <summary>How long the logo stands when nobody presses a key, in seconds.</summary>
    const float logoTime = 4.4f;

    const string ground = "SceneLogin";

    /// <summary>Between two looks at something that takes its time.</summary>
    static readonly Wait waitDotOneSec = 0.1;

    /// <summary>The ground stands behind the logo; nothing is left to do but to show the panel.</summary>
    bool prepared, loaded;

    public static MainManager Instance { get; private set; } = null!;

    public string IP { get; set; } = AppConst.LoginServerIP;
    public int port { get; set; } = AppConst.LoginServerPort;
    public int ServerID { get; set; }
    public string ServerName { get; set; } = "";

    // For who works on the game: the login panel has the first three, scripts can set all.
    /// <summary>Matches that would begin with the captains end at once, with a result as others have it.</summary>
    public bool IsSKIP_BATTLE { get; set; }
    /// <summary>No evening after the start, and no guide to the menus.</summary>
    public bool dialogSkip { get; set; }
    public bool skipGuide { get; set; }
    /// <summary>Matches play their steps on the main thread, where a debugger shows them beside what is drawn.</summary>
    public bool tutorialDebug { get; set; }
    /// <summary>Meanwhile: the row of "MatchDefine" that every match is played by, above 0, and the side that is
    /// steered.</summary>
    public int recorderDefine { get; set; }
    public int debugSideID { get; set; }
    /// <summary>In percent, above 0: how strong the others are in practice.</summary>
    public int practiceDifficulty { get; set; }

    /// <summary>The login panel waits for the player.</summary>
    public bool LoadEnd { get; private set; }
    public Node DontDestoryRoot { get; private set; } = null!;
    public bool IsApplicationQuit { get; private set; }
    public bool SDKInited { get; private set; }

    protected override void OnCreate()
    {
        Instance = this;
        Node.Add<QuickSDKListenManager>();
        App.Quits += Quit;
        App.Pauses += Pause;
        NetworkManager.LineLost += OwnServer.TakeOver;
    }

    protected override void OnDestroy()
    {
        App.Quits -= Quit;
        App.Pauses -= Pause;
        NetworkManager.LineLost -= OwnServer.TakeOver;
        LTLocalization.Clear();
    }

    void Quit()
    {
        IsApplicationQuit = true;
        // Later there are no scripts any more.
        if (LoadEnd) Util.CallMethod("Game", "OnDestroy");
        OwnServer.Stop();
        FGUIPool.OnDestory();
    }

    static void Pause(bool away)
    {
        Log.Info(away ? "Application is paused" : "Application is not paused");
        if (!away)
        {
            if (Instance.LoadEnd) Util.CallMethod("Network", "LookForNewer");
            return;
        }
        // Others may need the memory meanwhile.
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
        // Who works on the game is no player.
        SetSendLog(!AppConst.IsDeveloped);
        facade.StartUp();
        facade.RegisterCommand<MatchNetCommand>(NotiConst.DISPATCH_MESSAGE);
        facade.AddManager<ConfigManager>("ConfigManager");
        Run(Logo());
        Run(Boot());
    }

    /// <summary>Everything is loaded behind it. Any key ends it as soon as that is done, and a question to the player at
    /// once.</summary>
    IEnumerator<Wait> Logo()
    {
        LoadResource? view = LoadResource.Instance;
        view?.ShowLogo();
        double end = App.Now + logoTime;
        bool hurried = false;
        yield return Wait.Until(() =>
        {
            // Also who presses before anything is ready.
            hurried |= Input.AnyHeld;
            return prepared && (hurried && loaded || App.Now >= end || LoadTipsView.Instance is { IsShown: true });
        });
        // The first time there is more to do than the logo takes.
        yield return Wait.Until(() => view is not { ExtractResourceFinish: false } && LoginPanelView.Instance != null);
        ShowGround();
        view?.Hide();
        if (hurried || !GameSDKManager!.isFirstTimeShowLogin) LoginVideo.Instance?.Close();
        else LoginVideo.Instance?.Play(false);
        if (hurried) LoginPanelView.Instance!.Hurry();
        LoginPanelView.Instance!.Show(true);
    }

    IEnumerator<Wait> Boot()
    {
        // Whoever lacks something reads what, and can install it meanwhile.
        while (Settings.IsUnread || Util.CheckRuntimeFile() != 0 || !Util.CheckEnvironment()
            || LoadTipsView.Instance is { IsShown: true })
            yield return waitDotOneSec;
        RegisterManagers();
        yield return Wait.Frame;
        // Not earlier: the player sees something first.
        Task server = Task.Run(OwnServer.Start);
        MakeLogin().Show(false);
        SoundManager!.SwitchBacksound("Audio/UI/main_screen");
        // The first picture of the ground takes longer than all the rest. Nobody sees it, and then it
        // stands still until it is seen.
        ShowGround();
        double before = App.PictureTime;
        yield return Wait.Until(() => App.PictureTime != before || !App.HasWindow);
        if (LoginPanelView.Instance is { Node.ActiveInTree: false }) App.Scene.Find(ground)!.Active = false;
        prepared = true;
        yield return server;
        if (server.IsFaulted) Log.Error($"There is no server on this computer: {server.Exception!.InnerException!.Message}");
        GameManager!.Init();
        yield return Wait.Until(() => GameManager.Initialize);
        yield return Run(LoadAll());
        loaded = true;
        yield return Wait.Until(() => LoginPanelView.Instance is { InitResFinished: true });
        LoadEnd = true;
        Util.CallMethod("Network", "OnSendConnectLogin");
        UIManager!.Creat<CmWaitView>(PanelId.CmWait);
        OnGameStart();
    }

    /// <summary>What lies between the files and the login panel. Signing in again after an update goes the same way.</summary>
    internal IEnumerator<Wait> LoadAll()
    {
        Progress(45);
        ConfigManager!.LoadAsset();
        yield return Wait.Until(() => ConfigMgr.Instance.Initdone);
        Progress(80);
        LTLocalization.Init();
        Progress(95);
        // The clips of a match take a moment: they are read while the player is in the menus.
        _ = Task.Run(() => GameContent.Instance);
        LuaManager!.InitStart();
        NetManager!.OnInit();
        yield return waitDotOneSec;
        AtlasManager!.LoadSceneAtlas(SceneAtlas.EnterLoginLoad, 70, 95, 1);
        PlayerModelManager men = facade.GetManager<PlayerModelManager>("PlayerModelManager")!;
        men.LoadTeamLogoAndShirtAB();
        yield return Wait.Until(() => AtlasManager.AtalsLoaded && men.teamLogoAndShirtABLoaded);
        Progress(100);
    }

    /// <summary>The server's day may begin while he plays.</summary>
    sealed class DailyReset : ITimerBehaviour
    {
        public void TimerUpdate() => ServerClock.CheckDailyReset();
    }

    static void Progress(float percent) => LoginPanelView.Instance?.InitResProgress(percent);

    /// <summary>In this order, under names that scripts and older parts know.</summary>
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
        facade.AddManager<AtlasManager>("AtalsManager");
        facade.AddManager<SceneBattleResManager>("SceneBattleResManager");
        facade.AddManager<PlayerModelManager>("PlayerModelManager");
        facade.AddManager<GuideManager>("GuideManager");
    }

    /// <summary>The ground on the evening before, behind the panel.</summary>
    internal static void ShowGround()
    {
        Node shown = App.Scene.Find(ground) ?? Assets.Make(ground, App.Scene)!;
        (shown.Name, shown.Active) = (ground, true);
    }

    internal static LoginPanelView MakeLogin()
    {
        Widget panel = facade.GetManager<PanelManager>("PanelManager")!.onCreatPanel("Login", false, "", "Main")!;
        LoginPanelView view = panel.Node.Add<LoginPanelView>(x => x.UIPanel = panel);
        view.Init(PanelGroup.Login);
        return view;
    }
}
