namespace LuaFramework;

// Back to the login panel, and looking for updates while the game runs.
partial class LevelManager
{
    /// <summary>Seconds between two looks.</summary>
    const float checkVersionTime = 900;

    /// <summary>There is an update, and the next sign-in fetches it.</summary>
    bool needHotFix;

    protected override void OnStart() => Every(checkVersionTime, () => CheckVersion(null));

    /// <summary>From time to time, and after each match. Who has said "later" is left in peace.</summary>
    public void CheckVersion(object? param)
    {
        if (!needHotFix) CheckHotFix();
    }

    /// <summary>Somebody wants to know. Nobody is disturbed in a match, or while an update is being fetched.</summary>
    public void CheckHotFix()
    {
        if (GameManager.Initialize && GameSettings.Instance.MatchTag != GameFlowState.Gameing)
            VersionManager?.CompareVersion(CheckVersionCallBack);
    }

    public void CheckVersionCallBack()
    {
        // The answer may come when he plays again: then it is asked for once more after the match.
        needHotFix = VersionManager?.DiffVersionType == VersionDiffType.HotVersion
            && GameSettings.Instance.MatchTag != GameFlowState.Gameing;
        if (needHotFix) Util.CallMethod("Game", "ShowVersionUpdateWindow");
        else if (GameSettings.Instance.MatchTag != GameFlowState.Gameing) Util.CallMethod("Game", "AskAboutProgram", false);
    }

    /// <summary>Whatever is being loaded is given up.</summary>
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
        UnLoadScene(CurrentScene, EScene.Empty);
        LoadScene(EScene.Empty);
    }

    /// <summary>The empty scene stands.</summary>
    IEnumerator<Wait> LoginAgain()
    {
        const float farewell = 0.5f;
        bool update = needHotFix;
        needHotFix = false;
        facade.SendMessageCommand(NotiConst.Login_Close);
        yield return farewell;
        Util.CallMethod("Game", "CloseLoading");
        MainManager.ShowGround();
        // He has seen the film, and the panel waits for its end.
        LoginVideo.Instance?.Close();
        LoginPanelView login = MainManager.MakeLogin();
        login.Show(true);
        SoundManager?.SwitchBacksound("Audio/UI/main_screen");
        if (update) yield return Run(Renew());
        else login.ShowPlayerBg();
        Util.CallMethod("Network", "OnSendConnectLogin");
    }

    /// <summary>All that came out of the old files goes, and comes again out of the new ones.</summary>
    IEnumerator<Wait> Renew()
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
        yield return Wait.Frame;
        GameManager.CheckUpdate();
        yield return Wait.Until(() => GameManager.Initialize);
        facade.AddManager<LuaManager>("LuaManager");
        facade.AddManager<NetworkManager>("NetworkManager");
        yield return Run(MainManager.Instance.LoadAll());
        yield return Wait.Until(() => LoginPanelView.Instance is { InitResFinished: true });
        UIManager?.Creat<CmWaitView>(PanelId.CmWait);
    }
}
