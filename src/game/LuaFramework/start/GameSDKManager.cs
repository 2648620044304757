using System.Diagnostics;
using System.Security.Cryptography;

namespace LuaFramework;

/// <summary>Who the player is. This computer signs in by itself, with a secret that it drew at the first start: no name, no
/// password, and nobody but the server hears of him.</summary>
public sealed class GameSDKManager : Manager
{
    bool onGame, isSwitch;

    public bool sdkInited { get; private set; }
    public bool isSDKLogin { get; private set; }
    /// <summary>Until he has signed in for the first time: then the news comes first.</summary>
    public bool isFirstTimeShowLogin { get; private set; }
    public string PhoneInfo => "";
    public string deviceModel => "PC";
    public string deviceType => "NONE";

    protected override void OnCreate()
    {
        AppConst.Is_QUICK_SDK_Module = true;
        isFirstTimeShowLogin = !Settings.Has(AppConst.Holdbox_Logined);
        sdkInited = true;
        MainManager.Instance.Alive()?.SetSDKInited();
    }

    /// <summary>While he signs in; later the scripts ask for these keys, and in a match they pause it or shoot.</summary>
    protected override void OnUpdate()
    {
        if (LoginPanelView.Instance == null || MainManager.Instance is not { LoadEnd: true }) return;
        if (Input.Pressed("key:Escape") | Input.Pressed("pad:B") | Input.Pressed("mouse:Right")) OnExit();
    }

    public void Login()
    {
        isFirstTimeShowLogin = false;
        if (onGame) return;
        onGame = isSDKLogin = true;
        isSwitch = false;
        facade.SendMessageCommand(NotiConst.Login_SDK_Login_Success);
    }

    public void OnLogOut()
    {
        onGame = isSDKLogin = false;
        if (NetManager is { Logout: false }) Util.CallMethod("Network", "OnCSLogout");
        else if (LevelManager is { CurrentScene: not (EScene.Empty or EScene.Loading) }) OnServerLogOutCallBack();
    }

    public void OnServerLogOutCallBack()
    {
        GuideManager?.CloseGuide();
        Util.CallMethod("Game", "PauseMatchLoading");
        Util.CallMethod("Game", "DestroyConversation");
        LevelManager?.ReLogin();
    }

    /// <summary>Tells accounts apart on this machine. No server hears it.</summary>
    public string GetUid() => Convert.ToHexStringLower(SHA256.HashData(Convert.FromHexString(ServerTrust.SecretFor(""))))[..16];
    public string GetUsername() => "";
    /// <summary>What the server knows him by.</summary>
    public string GetToken() => ServerTrust.SecretFor(ServerTrust.KeyOf(MainManager.Instance.IP));
    public int GetChannelType() => 0;
    public string GetChannelName() => "";
    public bool GetIsSwitch() => isSwitch;
    public string GetDeviceID() => GetUid();
    public bool UseHighModel() => true;

    public void OnEnterGame(ScriptTable info)
    {
        isSwitch = false;
        onGame = true;
    }

    /// <summary>Nobody outside the game counts clubs or their levels.</summary>
    public void OnCreateRole(ScriptTable info) { }
    public void OnRoleLevelUp(ScriptTable info) { }

    /// <summary>The key that goes back: the topmost thing closes; behind all of them the player is asked whether he
    /// leaves.</summary>
    public void OnExit()
    {
        if (LoginPanelView.Instance?.TryCloseWindow() == true) return;
        if (NoticePanelView.Instance is { } notice)
        {
            notice.CloseView();
            return;
        }
        CmWaitView? overlay = CmWaitView.Instance;
        if (overlay?.CloseTips() == true) return;
        if (Util.CallMethod("Game", "OneKeyReturn") is [{ } handled, ..] && Convert.ToInt32(handled) != -1) return;
        overlay?.OpenDoubtful(LTLocalization.GetText("Tips"), LTLocalization.GetText("LoginTips"), QuickSDKExit);
    }

    public void QuickSDKExit() => App.Quit();

    /// <summary>Begins the program anew, with the same wishes.</summary>
    public void OnRestartAndroid()
    {
        // The new one reads them before this one has ended.
        Settings.Save();
        string[] words = Environment.GetCommandLineArgs();
        bool hosted = Path.GetFileNameWithoutExtension(Environment.ProcessPath) == "dotnet";
        Process.Start(Environment.ProcessPath!, hosted ? words : words[1..]);
        App.Quit();
    }
}
