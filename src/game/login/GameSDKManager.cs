using System.Globalization;
using System.Runtime.InteropServices;

namespace LuaFramework;

/// <summary>Signs the user in and out. That needs no name or password, but a secret that is generated at the first
/// start.</summary>
public sealed class GameSDKManager : Manager
{
    const string logPrefix = "GameSDKManager =>>>>>>>";

    bool onGame, isSwitch, waitSDKInitShowed;
    string uid = "", username = "", deviceID = "", channelName = "";
    int channelType = -1;

    public bool sdkInited { get; private set; }
    public bool isSDKLogin { get; private set; }
    /// <summary>Whether the user has never signed in so far. The news is then shown first.</summary>
    public bool isFirstTimeShowLogin { get; private set; }
    /// <summary>Operating system, processor and ID of this installation, for finding the causes of errors.</summary>
    public string PhoneInfo { get; private set; } = "";
    public string deviceModel { get; private set; } = "PC";
    public string deviceType { get; private set; } = "NONE";

    protected override void OnCreate()
    {
        AppConst.Is_QUICK_SDK_Module = true;
        isFirstTimeShowLogin = !Settings.Has(AppConst.Holdbox_Logined);
        SendPhoneModel($"{RuntimeInformation.OSDescription.Replace('|', ' ')}|{RuntimeInformation.OSArchitecture}|");
    }

    /// <summary>Handles the Back keys on the login panel. After that, scripts handle them, as these keys also pause a match or
    /// shoot.</summary>
    protected override void OnUpdate()
    {
        if (LoginPanelView.Instance == null || MainManager.Instance is not { LoadEnd: true }) return;
        if (Input.Pressed("key:Escape") | Input.Pressed("pad:B") | Input.Pressed("mouse:Right")) OnExit();
    }

    public void Login()
    {
        if (!sdkInited && MainManager.Instance.Alive() is { SDKInited: true }) QuickSDKInited();
        if (!sdkInited)
        {
            Log.Error(logPrefix + (waitSDKInitShowed ? "SDK still no inited" : "SDK no init"));
            if (waitSDKInitShowed) facade.SendMessageCommand(NotiConst.Show_Quit_Game);
            else facade.SendMessageCommand(NotiConst.Show_Wait, "waitSDKInit");
            waitSDKInitShowed = true;
            return;
        }
        LocalAccounts.Login();
        if (waitSDKInitShowed) facade.SendMessageCommand(NotiConst.Close_Quit_Game);
        waitSDKInitShowed = false;
    }

    public void QuickSDKInited() => sdkInited = true;

    public void OnSDKLoginCallBack(LocalAccount account)
    {
        isFirstTimeShowLogin = false;
        if (onGame) return;
        onGame = isSDKLogin = true;
        isSwitch = false;
        SetAccount(account);
    }

    /// <summary>Switches to another account, and signs the previous one out.</summary>
    public void OnSDKSwitchCallBack(LocalAccount account)
    {
        (onGame, isSDKLogin, isSwitch) = (false, true, true);
        SetAccount(account);
        SignOut();
    }

    public void OnSDKLogOutCallBack()
    {
        onGame = isSDKLogin = false;
        SignOut();
    }

    void SetAccount(LocalAccount account)
    {
        (uid, username) = (account.uid, account.userName);
        facade.SendMessageCommand(NotiConst.Login_SDK_Login_Success);
    }

    /// <summary>Signs out on the server if there is a connection. Otherwise returns to the login panel.</summary>
    void SignOut()
    {
        if (NetManager is { Logout: false }) Util.CallMethod("Network", "OnCSLogout");
        else if (LevelManager is { CurrentScene: not (EScene.Empty or EScene.Loading) }) OnServerLogOutCallBack();
    }

    public void OnLogOut() => LocalAccounts.Logout();

    /// <summary>Switches to another account on this computer. `account`: its index, from 0.</summary>
    public void SwitchAccount(int account)
    {
        if (account == LocalAccounts.CurrentIndex) return;
        // The guide saves its progress in the club of the current account.
        GuideManager?.CloseGuide();
        LocalAccounts.Switch(account);
    }

    public int GetAccount() => LocalAccounts.CurrentIndex;
    /// <summary>The name of an account's club. Empty if it has none yet.</summary>
    public string GetClubOf(int account) => LocalAccounts.GetClubName(account);

    public void OnServerLogOutCallBack()
    {
        GuideManager?.CloseGuide();
        Util.CallMethod("Game", "PauseMatchLoading");
        Util.CallMethod("Game", "DestroyConversation");
        LevelManager?.ReLogin();
        NetManager?.Unload();
    }

    /// <summary>ID of the current account, which distinguishes it from others on this computer. Never sent to a server.</summary>
    public string GetUid() => uid != "" ? uid : UserIdentity.Uid;
    public string GetUsername() => username;
    /// <summary>Returns the token that identifies the user to the server. It is different for each server, and never
    /// stored.</summary>
    public string GetToken() => UserIdentity.GetToken(ServerTrust.GetKnownKey(MainManager.Instance.IP));
    /// <summary>How the game was installed: 0 as a program, 1 built from its sources.</summary>
    public int GetChannelType() => channelType >= 0 ? channelType : channelType = LocalAccounts.ChannelType;
    public string GetChannelName() => channelName != "" ? channelName : channelName = LocalAccounts.ChannelName;
    public bool GetIsSwitch() => isSwitch;

    /// <summary>Stores what is known about this device. `phoneInfo`: "model|manufacturer|device ID".</summary>
    public void SendPhoneModel(string phoneInfo)
    {
        PhoneInfo = phoneInfo;
        string[] parts = phoneInfo.Split('|');
        deviceModel = parts[0];
        deviceType = parts.Length > 1 && parts[1] != "" ? parts[1].ToUpperInvariant() : "NONE";
        SetDeviceID(parts.Length > 2 ? parts[2] : "");
    }

    public string GetDeviceID()
    {
        if (deviceID == "") SetDeviceID("");
        return deviceID;
    }

    /// <summary>Stores an ID for this device. Without an `id`, a random one is created once, which reveals nothing about the user
    /// or the computer.</summary>
    void SetDeviceID(string id)
    {
        if (id == "") id = Settings.Get(AppConst.Holdbox_DeviceID, "");
        if (id == "") id = Guid.NewGuid().ToString();
        deviceID = id;
        if (Settings.Get(AppConst.Holdbox_DeviceID, "") != id) Settings.Set(AppConst.Holdbox_DeviceID, id);
    }

    public bool UseHighModel() => !deviceType.Contains("HUAWEI");

    // Called after a club has been entered, created or promoted. `info` has the fields userID, nickname and level.

    public void OnEnterGame(ScriptTable info)
    {
        isSwitch = false;
        onGame = true;
        LocalAccounts.updateRole(CreatGameRoleInfo(info));
    }

    public void OnCreateRole(ScriptTable info) => LocalAccounts.updateRole(CreatGameRoleInfo(info));
    public void OnRoleLevelUp(ScriptTable info) => LocalAccounts.updateRole(CreatGameRoleInfo(info));

    static GameRoleInfo CreatGameRoleInfo(ScriptTable info)
    {
        MainManager main = MainManager.Instance;
        string GetText(string key) => Convert.ToString(info[key], CultureInfo.InvariantCulture) ?? "";
        return new(GetText("userID"), GetText("nickname"), GetText("level"), main.ServerID.ToString(CultureInfo.InvariantCulture),
            main.ServerName);
    }

    // Progress reports, for operators who have configured an address for them

    public void OnUpdateGame(string actionId, string state) => Report("update" + actionId, state);
    public void OnUserGuide(string guideid, string node) => Report(guideid, node);
    public void OnAwardButtonClick(string taskid, string state) => Report("task" + taskid, state);
    public void OnIntoGame() => Report("menus", "1");
    public void OnRecordServerState(string state) => Report("server", state);
    public void OnAfterSDKLoginPage() => Report("loading", "1");
    public void OnGameFirstPage() => Report("login", "1");

    static void Report(string step, string state) => MainManager.Instance.Alive()?.SendGuideLog(step, state);

    /// <summary>Handles the Back key: closes the topmost window. If none is open, asks whether to quit.</summary>
    public void OnExit()
    {
        if (GameManager?.Program.Cancel() == true || LoginPanelView.Instance?.TryCloseWindow() == true) return;
        if (NoticePanelView.Instance is { } notice)
        {
            notice.CloseView();
            return;
        }
        CmWaitView? overlay = CmWaitView.Instance;
        if (overlay?.CloseTips() == true || MessageBox.TryClose()) return;
        if (Util.CallMethod("Game", "OneKeyReturn") is [{ } handled, ..] && Convert.ToInt32(handled) != -1) return;
        overlay?.OpenDoubtful(LTLocalization.GetText("Tips"), LTLocalization.GetText("LoginTips"), QuickSDKExit);
    }

    public void QuickSDKExit() => LocalAccounts.Exit();

    /// <summary>Restarts the program with the same command-line arguments.</summary>
    public void OnRestartAndroid()
    {
        // The new process reads the settings before this one has ended.
        Settings.Save();
        try { StartCommand.Restart(); }
        catch (System.ComponentModel.Win32Exception fault)
        {
            LocalAccounts.Listener?.onFailed(fault.Message);
            return;
        }
        LocalAccounts.Listener?.onSucceed("restart");
        App.Quit();
    }
}
