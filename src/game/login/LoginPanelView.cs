/*
 * Drives the sign-in screen between the loading phase, the user's clicks and the scripts. Init
 * must run first: it sets `root` and creates the three helpers, for the loading bar, the choice of
 * server and the user agreement. Messages from outside arrive in OnMessage, clicks in the handlers
 * that Init attaches, and both lead to calls of the scripts' "Network" functions. A Play click
 * passes the agreement, then the SDK sign-in, then the connection, before SendLogin sends the
 * account with the selected server.
 */
namespace Game;

/// <summary>The sign-in panel. It first shows the loading progress and, once the scripts have sent the list of servers, a Play
/// button.</summary>
public sealed class LoginPanelView : View
{
    const int sorting = 5;

    /// <summary>
    /// Filled by Init. Until then they are null despite their types, so the members that use them
    /// must not be called earlier.
    /// </summary>
    Widget root = null!, signIn = null!;
    Text userName = null!, password = null!;
    Image captain = null!;
    Pages signInPage = null!;
    LoginProgress progress = null!;
    LoginServers servers = null!;
    LoginAgreement agreement = null!;
    /// <summary>
    /// `shouldShow` is the last request made through Show, `isShown` is what is really on screen.
    /// They differ while the opening film holds the panel back.
    /// </summary>
    bool isShown, shouldShow;
    /// <summary>Requested registration. 0: none, 1: an account without a name, 2: one with name and password.</summary>
    int registerMode;

    public static LoginPanelView? Instance { get; private set; }

    /// <summary>
    /// Each name here has a case in OnMessage. A new message needs an entry in both places.
    /// </summary>
    public LoginPanelView() => MessageList =
    [
        NotiConst.Login, NotiConst.Register_Call_Back, NotiConst.Login_Close, NotiConst.Login_Show_Version,
        NotiConst.Login_Show_Login_Info, NotiConst.Login_SDK_Login_Success,
    ];

    protected override void OnCreate() => Instance = this;

    protected override void OnDestroy()
    {
        base.OnDestroy();
        // If a newer panel has already put itself into Instance, its reference must survive the
        // destruction of this one.
        if (Instance == this) Instance = null;
    }

    public override void Init(PanelGroup group)
    {
        GameSDKManager?.OnGameFirstPage();
        base.Init(group);
        PanelManager.SetSorting(UIPanel!, sorting);
        // Require and SetClick search from `root`, so this has to come after base.Init and before
        // the first lookup below.
        root = UIPanel!;
        signIn = Require<Widget>("n12");
        captain = Require<Image>("captain");
        signInPage = signIn.Pages("c1");
        signIn.Pages("c3").Index = signIn.Pages("c4").Index = 1;
        SetClick("n12/n13", OnLoginClick);
        SetClick("n12/n36", OnEmptyRegisterClick);
        SetClick("n12/n40", OnRegisterClick);
        SetClick("n12/n41", () => password.Secret = false);
        SetClick("n12/n39", () => password.Secret = !password.Secret);
        userName = Require<Text>("n12/n20/input");
        password = Require<Text>("n12/n35/input");
        Require<Widget>("n12/n37").Visible = false;
        InitDebugSwitches();
        progress = new(root.Node);
        servers = new(this);
        // Passing OnLoginClick makes acceptance in the prompt continue the sign-in, without a
        // second click on Play.
        agreement = new(this, OnLoginClick);
        ShowVersion();
    }

    internal T Require<T>(string path) where T : class => root.Node.Require<T>(path);
    internal void SetClick(string path, Action clicked) => Require<Widget>(path).Clicked = clicked;

    protected override void OnUpdate()
    {
        // A hidden panel gets no updates, so its bar stands still and InitResFinished cannot
        // become true, because only the progress update sets it.
        if (!isShown) return;
        agreement.Update();
        progress.Update();
    }

    /// <summary>Whether everything is loaded and the progress bar is full.</summary>
    public bool InitResFinished => progress.IsFinished;
    /// <summary>
    /// Only stores the value; the bar follows in a later update. `stage` indexes an array of three,
    /// so it must be 0 to 2. A lower percentage than the stored one has no effect.
    /// </summary>
    public void SetResLoadPercent(int stage, float percent) => progress.SetPercent(stage, percent);
    public void InitResProgress(float percent) => progress.SetPercent((int)ResLoadStage.Init, percent);
    public void SetLoadStageSkip(int stage) => progress.SkipStage(stage);
    /// <summary>
    /// 512 of 2048 kilobytes sets the download stage to 25 percent. With a total of 0 the stage
    /// counts as complete, which avoids a division by zero.
    /// </summary>
    public void UpdateResource(float loaded, float total, double speed) => progress.SetDownload(loaded, total, speed);
    internal void SkipAnimation() => progress.IsAnimationSkipped = true;

    void InitDebugSwitches()
    {
        MainManager main = MainManager.Instance;
        AddSwitch("battles", () => main.IsSKIP_BATTLE = !main.IsSKIP_BATTLE);
        AddSwitch("n7", () => main.dialogSkip = !main.dialogSkip);
        AddSwitch("n30", () => main.skipGuide = !main.skipGuide);
        AddSwitch("practice", () => AppConst.PracticeOn = !AppConst.PracticeOn);

        // `turn` flips a flag and returns its new value, which becomes the button's selected
        // state.
        void AddSwitch(string name, Func<bool> turn)
        {
            Widget button = Require<Widget>(name);
            button.Visible = AppConst.DebugMode;
            button.Clicked = () => button.Selected = turn();
        }
    }

    /// <summary>Shows or hides the panel. If the opening film is running, the panel appears when it has ended.</summary>
    public void Show(bool visible)
    {
        shouldShow = visible;
        // The pattern fails only if a film exists and has not finished. With no film at all,
        // Instance is null and the panel shows at once.
        isShown = visible && LoginVideo.Instance is not { playFinished: false };
        root.Node.Active = isShown;
        // The loading background goes only when the panel really appears, so it stays in place
        // while a film delays the panel.
        if (isShown && App.FindByTag("LoadingBg") is { } background) background.Active = false;
    }

    /// <summary>Shows the panel if that was requested during the film.</summary>
    internal void OnFilmEnded()
    {
        // Show checks the film again, so `playFinished` must be true, or the film's Instance null,
        // before this is called. A Show(false) during the film has cleared the request, and then
        // nothing appears.
        if (shouldShow && !isShown) Show(true);
    }

    public void ShowVersion() => Require<Text>("Version").Value = VersionManager?.Version ?? "";

    /// <summary>Shows the captain of the user's club behind the panel, for users who return to it.</summary>
    public void ShowPlayerBg()
    {
        root.Pages("BgRefresh").Index = 1;
        Util.CallMethod("Game", "ShowCaptain", captain);
    }

    public override void Close()
    {
        // Hands the scripts the same image that ShowPlayerBg gave them, while the panel has not
        // yet been closed.
        Util.CallMethod("PlayerModels", "Clear", captain);
        AtlasManager?.RemoveAltalsPackage("Login", "Login", nameof(AtlasManager), false);
        base.Close();
    }

    public override void OnMessage(IMessage message)
    {
        switch (message.Name)
        {
            // The body is the result of connecting. A missing body converts to 0, which leads to a
            // normal login.
            case NotiConst.Login: SendLogin(Convert.ToInt32(message.Body)); break;
            // Entries 1 and 2 of the table are the name and password. The 0 makes SendLogin log
            // in, although `registerMode` is still set from the registration. A body that is not a
            // table matches no case and is ignored.
            case NotiConst.Register_Call_Back when message.Body is ScriptTable account:
                userName.Value = account.Get<string>(1) ?? "";
                password.Value = account.Get<string>(2) ?? "";
                SendLogin(0);
                break;
            case NotiConst.Login_Close:
                servers.SetDefaultServer();
                Close();
                break;
            case NotiConst.Login_Show_Version: ShowVersion(); break;
            case NotiConst.Login_Show_Login_Info when message.Body is ScriptTable info: ShowLoginInfo(info); break;
            case NotiConst.Login_SDK_Login_Success: OnSDKLoginSuccess(); break;
        }
    }

    /// <summary>Shows the servers, as soon as the scripts know them. The user can then sign in.</summary>
    void ShowLoginInfo(ScriptTable info)
    {
        Require<Widget>("n43").Visible = true;
        root.Pages("c1").Index = 1;
        // BuildServerList has already told the user when it returns false, so the sign-in controls
        // just stay as they are.
        if (!servers.BuildServerList(info)) return;
        signIn.Pages("c2").Index = 2;
        if (!AppConst.Is_QUICK_SDK_Module)
        {
            userName.Value = Settings.Get(AppConst.Holdbox_UserName, "");
            SetLoginState(0);
            return;
        }
        SetLoginState(1);
        // The first time, the news opens and the SDK sign-in waits for a click on Play. Later, the
        // sign-in starts by itself unless the user is already signed in.
        if (GameSDKManager!.isFirstTimeShowLogin)
        {
            if (UIManager is { } panels) Run(NoticePanelView.OpenAutomatically(panels, true, () => true));
            // Don't open the same news again in the menus today.
            GameSettings.Instance.ChampionShipDayFinishShowed();
        }
        else if (!GameSDKManager!.isSDKLogin) GameSDKManager!.Login();
    }

    /// <summary>
    /// Page 1 shows the selected server, so the server list has to be built before.
    /// </summary>
    void SetLoginState(int page)
    {
        signInPage.Index = page;
        if (page == 1) servers.ShowSelectedServer();
    }

    /// <summary>Signs in, as if the Play button was clicked.</summary>
    public void AutoLogin() => OnLoginClick();

    void OnLoginClick()
    {
        // Takes the first step that is still missing, and the click ends there. A missing
        // NetManager counts as not connected; in that case SendLogin follows when NotiConst.Login
        // arrives.
        if (!agreement.IsAccepted) agreement.OpenAgreementPrompt();
        else if (!GameSDKManager!.isSDKLogin) GameSDKManager!.Login();
        else if (NetManager?.IsConnected() == true) SendLogin(0);
        else Util.CallMethod("Network", "OnSendConnectLogin");
    }

    void SendLogin(int connectResult)
    {
        // Registers only if the result is not 0 and a registration was requested. A Play click on
        // an open connection passes 0 and therefore logs in, even after a register button was
        // used.
        if (connectResult != 0 && registerMode != 0) SendRegister();
        else
        {
            GameSDKManager account = GameSDKManager!;
            string version = VersionManager!.Version;
            int channel = account.GetChannelType();
            // The scripts receive these by position, so the order must match their Login function.
            // The channel type fills two places.
            Util.CallMethod("Network", "Login", account.GetUid(), account.GetUsername(), account.GetToken(), version,
                channel, channel, account.GetChannelName(), account.GetDeviceID(), account.deviceModel, servers.SelectedID);
        }
    }

    void SendRegister()
    {
        // Mode 1 sends an empty name and password, whatever the input fields contain. The mode
        // itself goes along as the last argument.
        bool named = registerMode != 1;
        Util.CallMethod("Network", "Register", named ? userName.Value : "", named ? password.Value : "", registerMode);
    }

    void OnRegisterClick()
    {
        if (userName.Value == "")
        {
            facade.SendMessageCommand(NotiConst.Login_Show_Tips, LTLocalization.GetText("LoginNoName"));
            return;
        }
        // Set before connecting, because SendLogin reads it once the result of the connection
        // arrives.
        registerMode = 2;
        Util.CallMethod("Network", "OnSendConnectLogin");
    }

    void OnEmptyRegisterClick()
    {
        registerMode = 1;
        Util.CallMethod("Network", "OnSendConnectLogin");
    }

    /// <summary>Requests the servers again if the account has changed, since another one has other clubs.</summary>
    void OnSDKLoginSuccess()
    {
        string uid = GameSDKManager!.GetUid();
        // The same account keeps the list it has. A new one is stored first, so a repeated message
        // for it requests nothing more.
        if (uid == GameSettings.Instance.GetLoginUID()) return;
        GameSettings.Instance.SetLoginUID(uid);
        Util.CallMethod("Network", "OnCSServerInfo", GameSDKManager!.GetChannelType());
    }

    /// <summary>Closes the topmost window, for the Back key. Returns false if none is open.</summary>
    public bool TryCloseWindow()
    {
        // The order is from top to bottom: the agreement text can be opened from links in the
        // prompt ("win"), so it must close before it. One call closes one window.
        foreach (string window in (ReadOnlySpan<string>)["tips", "win", "serverList"])
            if (root.Pages(window) is { Index: 1 } open)
            {
                open.Index = 0;
                return true;
            }
        return false;
    }
}
