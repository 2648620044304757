namespace LuaFramework;

// Back to the login, wherever the player is.
partial class LevelManager
{
    public void ReLogin()
    {
        Log.Info("LevelManager::ReLogin");
        // Whatever is being loaded is not wanted any more.
        AtlasManager?.StopAll();
        Util.CallMethod("Game", "ClosePanel", "MatchLoading");
        GameSettings.Instance.SetMatchTag((int)GameFlowState.None);
        Util.CallMethod("Game", "ReloadModule");
        UnLoadScene(CurrentScene, EScene.Empty);
        LoadScene(EScene.Empty);
    }

    /// The empty scene stands.
    void SignInAgain()
    {
        facade.SendMessageCommand(NotiConst.Login_Close);
        Util.CallMethod("Game", "CloseLoading");
        SoundManager?.SwitchBacksound("Audio/UI/main_screen");
        Util.CallMethod("Network", "OnSendConnectLogin");
    }
}
