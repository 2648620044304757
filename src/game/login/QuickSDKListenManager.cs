namespace LuaFramework;

/// <summary>Receives the events of `LocalAccounts` and passes them on to the `GameSDKManager`.</summary>
public sealed class QuickSDKListenManager : Base
{
    protected override void OnCreate() => LocalAccounts.Listener = this;
    protected override void OnStart() => LocalAccounts.Init();

    protected override void OnDestroy()
    {
        if (LocalAccounts.Listener == this) LocalAccounts.Listener = null;
    }

    public void onInitSuccess()
    {
        Util.LogD("sdk onInitSuccess");
        MainManager.Instance.SetSDKInited();
    }

    public void onInitFailed(string errMsg)
    {
        Log.Error("onInitFailed  msg: " + errMsg);
        LoadTipsView.Tell("BootNoSettings", App.Quit, Settings.File);
    }

    public void onLoginSuccess(LocalAccount account) => GameSDKManager?.OnSDKLoginCallBack(account);
    public void onSwitchAccountSuccess(LocalAccount account) => GameSDKManager?.OnSDKSwitchCallBack(account);
    public void onLoginFailed(string errMsg) => Log.Error("onLoginFailed  msg: " + errMsg);
    public void onLogoutSuccess() => GameSDKManager?.OnSDKLogOutCallBack();
    public void onSucceed(string text) => Util.LogD(text);
    public void onFailed(string text) => Log.Error("onFailed  msg: " + text);
    public void onExitSuccess() => LocalAccounts.exitGame();
}
