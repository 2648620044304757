namespace LuaFramework;

// Returns to the login panel, and checks for updates while the game is running.
partial class LevelManager
{
    /// <summary>Seconds between two checks for updates.</summary>
    const float checkVersionTime = 900;

    /// <summary>Whether an update is available. It is installed when the user signs in again.</summary>
    bool needHotFix;

    protected override void OnStart() => Every(checkVersionTime, () => CheckVersion(null));

    /// <summary>Checks for updates, unless one is already known. Called periodically and after each match.</summary>
    public void CheckVersion(object? param)
    {
        if (!needHotFix) CheckHotFix();
    }

    /// <summary>Checks for updates, unless the user is in a match or an update is being installed. `isRequested`: the user has
    /// asked for it, and is also told if there is none.</summary>
    public void CheckHotFix(bool isRequested = false)
    {
        if (GameManager.Initialize && GameSettings.Instance.MatchTag != GameFlowState.Gameing)
            VersionManager?.CompareVersion(() => CheckVersionCallBack(isRequested));
    }

    public void CheckVersionCallBack(bool isRequested = false)
    {
        needHotFix = false;
        // If the response arrives during a match, ignore it: there is another check after the match.
        if (VersionManager == null || GameSettings.Instance.MatchTag == GameFlowState.Gameing) return;
        needHotFix = VersionManager.DiffVersionType == VersionDiffType.HotVersion;
        if (needHotFix) Util.CallMethod("Game", "ShowVersionUpdateWindow");
        else if (VersionManager.DiffVersionType == VersionDiffType.BigVersion)
            Util.CallMethod("Game", "AskAboutProgram", isRequested);
        else if (isRequested)
            UIManager?.ShowTips(VersionManager.HasServerResponded
                ? string.Format(LTLocalization.GetText("UpdateNone"), VersionManager.Version)
                : LTLocalization.GetText("ConnectTips"));
    }

    /// <summary>Returns to the login panel, and cancels all loading.</summary>
    public void ReLogin()
    {
        StopAll();
        GameManager?.StopAll();
        AtlasManager?.StopAll();
        Log.Info("LevelManager::ReLogin");
        Util.CallMethod("Game", "ClosePanel", "MatchLoading");
        MatchDataManager?.UnloadData();
        GameSettings.Instance.SetMatchTag((int)GameFlowState.None);
        Util.CallMethod("Game", "ReloadModule");
        Open(EScene.Empty);
    }

    /// <summary>Shows the login panel again, in the empty scene. Installs an available update first.</summary>
    IEnumerator<Wait> LoginAgain()
    {
        const float delay = 0.5f;
        bool update = needHotFix;
        needHotFix = false;
        facade.SendMessageCommand(NotiConst.Login_Close);
        yield return delay;
        Util.CallMethod("Game", "CloseLoading");
        MainManager.ShowStadium();
        // The user has already seen the opening film, and the login panel would wait for its end.
        LoginVideo.Instance?.Close();
        LoginPanelView login = MainManager.MakeLogin();
        login.Show(true);
        SoundManager?.SwitchBacksound("Audio/UI/main_screen");
        if (update) yield return Run(InstallUpdate());
        else login.ShowPlayerBg();
        Util.CallMethod("Network", "OnSendConnectLogin");
    }

    /// <summary>Releases the old content, installs the update, and loads everything again.</summary>
    IEnumerator<Wait> InstallUpdate()
    {
        UIManager?.Close(PanelId.CmWait);
        Util.CallMethod("Game", "ClearAllPage");
        facade.RemoveManager("LuaManager");
        facade.RemoveManager("NetworkManager");
        AtlasManager?.Clear();
        facade.GetManager<PlayerModelManager>("PlayerModelManager")?.Clear();
        ResManager?.Clear();
        ConfigMgr.Instance.Clear();
        GameManager!.Clear();
        yield return Wait.NextTick;
        yield return GameManager.CheckUpdate();
        facade.AddManager<LuaManager>("LuaManager");
        facade.AddManager<NetworkManager>("NetworkManager");
        yield return Run(MainManager.Instance.LoadAll());
        yield return Wait.Until(() => LoginPanelView.Instance is { InitResFinished: true });
        UIManager?.Creat<CmWaitView>(PanelId.CmWait);
    }
}
