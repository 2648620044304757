using System.Globalization;
using System.Text.RegularExpressions;
using Simulation;

namespace LuaFramework;

/// <summary>Functions of the application that scripts can call: for the session on the server, matches, and reports.</summary>
partial class MainManager
{
    const float heartBeat = 5;
    const int noServer = -1;

    readonly CloudLog cloudLog;
    bool sendLog = true;

    Dictionary<int, ServerInfo>? serverinfo;
    string bannerConfig = "";

    public bool LoginSuc { get; private set; }
    public bool ConnectGameServerSuc { get; private set; }
    public DateTime SyncClientTime => ServerClock.SyncClientTime;
    public DateTime SyncServerTime => ServerClock.SyncServerTime;
    public int PingTime => ServerClock.PingTime;

    /// <summary>Saves that the user has signed in. Ignores the password: accounts use a secret, which is in the
    /// settings.</summary>
    public void LoginSuccess(bool suc, string userName, string passWord)
    {
        Log.Info("登录成功"); // signed in
        LoginSuc = suc;
        Settings.Set(AppConst.Holdbox_Logined, 1);
        if (userName != "") Settings.Set(AppConst.Holdbox_UserName, userName);
        Settings.Save();
    }

    public void ConnectGameServerSuccess(bool suc)
    {
        ConnectGameServerSuc = suc;
        if (!suc) return;
        GameSDKManager?.OnIntoGame();
        BeginSession();
        MatchDataManager!.InitMatchData();
        if (LevelManager!.CurrentScene == EScene.SceneMain)
        {
            Util.CallMethod("Game", "SceneMainReconnect");
            Util.CallMethod("Game", "EnterSceneMain");
            facade.SendMessageCommand(NotiConst.Login_Close);
        }
        else
        {
            LevelManager!.waitLoginMsg = true;
            LevelManager!.Open(EScene.SceneMain);
        }
    }

    /// <summary>Continues after the connection has been restored. The user stays in the current scene, even in a match against
    /// the computer.</summary>
    public void ReconnectGameServerSuccess(bool suc)
    {
        ConnectGameServerSuc = suc;
        if (suc && LevelManager!.CurrentScene == EScene.SceneMain) BeginSession();
    }

    static void BeginSession()
    {
        Util.CallMethod("MatchModule", "InitMatch", 0);
        GameSettings.Instance.SetMatchTag((int)GameFlowState.Normal);
    }

    public void OnDisconnected()
    {
        LoginSuc = ConnectGameServerSuc = false;
        ServerClock.ClearPings();
    }

    public void ReLogin() => LevelManager!.ReLogin();
    public void SetWaitLoginMsg(bool wait) => LevelManager!.waitLoginMsg = wait;
    public void SetSDKInited() => SDKInited = true;

    // The server's time

    public void StarHeartBeat() => Every(heartBeat, HeartBeat);
    public void StopHeartBeat() => Cancel(HeartBeat);
    static void HeartBeat() => Util.CallMethod("Network", "OnCSSyncTime");

    public double GetClientTimeStampms() => (DateTime.UtcNow - DateTime.UnixEpoch).TotalMilliseconds;
    public double GetServerTimeStampms() => GetClientTimeStampms() + ServerClock.timeDifferencems;
    public string GetServerClock() => ServerClock.GetDisplayTime();

    /// <summary>Synchronises the clock with the server's. `serverTimeStampStr`: the server's time. `clientTimeStampStr`: the
    /// local time of the request. Both in ms since 1970. `zone`: the server's time zone in hours.</summary>
    public void SyncTimeFunc(string serverTimeStampStr, string clientTimeStampStr, int? zone = null) => ServerClock.Sync(
        double.Parse(serverTimeStampStr, CultureInfo.InvariantCulture),
        double.Parse(clientTimeStampStr, CultureInfo.InvariantCulture), GetClientTimeStampms(), zone);

    // Servers

    /// <summary>Finds the short name of a server: S12 in "Harbour（S12）".</summary>
    [GeneratedRegex("（(?<MYSTR>\\w+)）")]
    private static partial Regex rex { get; }

    public void AddServerInfo(LoginServerInfo server)
    {
        serverinfo ??= [];
        if (server.Number is not { } id || serverinfo.ContainsKey(id)) return;
        string name = rex.Match(server.name) is { Success: true } found ? found.Groups["MYSTR"].Value : "S0";
        serverinfo[id] = new() { ID = id };
        serverinfo[id].AddInfo(name, server.name.Replace('（', '(').Replace('）', ')'));
    }

    public ServerInfo GetServerInfo(int id)
    {
        serverinfo ??= [];
        if (serverinfo.TryGetValue(id, out ServerInfo? known)) return known;
        if (serverinfo.TryAdd(noServer, new() { ID = noServer }))
            serverinfo[noServer].AddInfo("S1", LTLocalization.GetText("ServerFirst") + "(S1)");
        return serverinfo[noServer];
    }

    // Matches

    /// <summary>Leaves the menus for a match, whose kind the scripts have chosen in `GameSettings`. `oppAutoMode`: in an online
    /// match, whether the computer plays for an idle opponent. `randomSeed` 0: a random one.</summary>
    public void LoadSceneBattle(int mySideId, int matchDifficulty, bool oppAutoMode, uint randomSeed)
    {
        GameSettings settings = GameSettings.Instance;
        MatchSetup setup = new()
        {
            Define = Math.Max(1, settings.MatchDefineID),
            UserSide = tutorialDebug ? debugSideID : mySideId,
            AILevel = practiceDifficulty > 0 && settings.IsPractice() ? practiceDifficulty : matchDifficulty,
            Seed = randomSeed != 0 ? randomSeed : (uint)Random.Shared.Next(1, int.MaxValue),
        };
        LevelManager!.Open(StadiumScene.GetScene(setup), OnlineSession.AddConnection(setup, oppAutoMode));
    }

    public void EnterSceneBattle() => Launch.Instance?.GameStart();

    /// <summary>Leaves a match. The menus open when the scripts have requested the club and passed it to
    /// `DispatchTeamData`.</summary>
    public void BackToSceneMain()
    {
        SoundManager?.CloseBacksoundImmediately();
        GameSettings.Instance.SetMatchTag((int)GameFlowState.QuiteBattle);
        Util.CallMethod("Network", "OnCSGetTeamData");
    }

    public void DispatchTeamData(ScriptTable table, bool ReInit)
    {
        GameFlowState state = GameSettings.Instance.MatchTag;
        if (state == GameFlowState.Normal || ReInit) MatchDataManager!.ChangeTeamData(table);
        else if (state == GameFlowState.Result)
        {
            Util.CallMethod("Game", "CalcTeamExpChange", table);
            Util.CallMethod("Event", "Brocast", "MatchResultDataReady");
        }
        else if (state == GameFlowState.QuiteBattle) Run(ReturnToMenus(table));
    }

    IEnumerator<Wait> ReturnToMenus(ScriptTable table)
    {
        MatchDataManager!.InitMatchData();
        MatchDataManager!.ChangeTeamData(table);
        yield return Wait.NextTick;
        LevelManager!.UnLoadScene(LevelManager!.CurrentScene, EScene.SceneMain);
        yield return Wait.NextTick;
        LevelManager!.LoadScene(EScene.SceneMain);
    }

    public void SetAutoMode(int sideID, bool autoMode) => Launch.Instance?.SetRemoteAutoMode(sideID, autoMode);
    /// <summary>Tells the user about late input from the opponent, see `OnlineSession.SetDelayMode`. `sideID` and `actualTimeMS`
    /// have no effect.</summary>
    public void SetDelayMode(int sideID, int delayMode, ulong actualTimeMS, int sustain) =>
        Launch.Instance?.SetDelayMode(delayMode, sustain);

    public bool IsMatchStart() => Launch.Instance?.Match is { } match && match.GetMatchClock() > 0;

    // Reports to the operator

    public void OnGameStart() => cloudLog.Send(("event", "gamestart"), ("device_id", GameSDKManager?.GetDeviceID()));

    public void SendGuideLog(string guideID, string step)
    {
        if (sendLog) cloudLog.Send(("event", "guide"), ("device_id", GameSDKManager?.GetDeviceID()), ("user_id", AppConst.UserId),
            ("guide_id", guideID), ("guide_step", step));
    }

    public void SendMatchLog(string panelName)
    {
        if (!sendLog) return;
        string match = GameSettings.Instance.MatchDefineID.ToString();
        cloudLog.Send(("event", "match"), ("device_id", GameSDKManager?.GetDeviceID()), ("user_id", AppConst.UserId),
            ("match_DefineID", match), ("match_id", match), ("panel_name", panelName));
    }

    public void HandleLog(string logString, string stackTrace, LogKind kind) =>
        cloudLog.Send(("Level", kind.ToString()), ("Message", logString), ("Stack_Trace", stackTrace));

    public void SetSendLog(bool send) => sendLog = send;

    public void SetLogUserInfo(LoginServerInfo server) => cloudLog.SetUser(server.userName, server.userLevel);
    public void UpdateLogUserInfo(ScriptTable info) =>
        cloudLog.SetUser(info.Get<string>("userName") ?? "", info.Get<int>("userLevel"));

    /// <summary>Sends a report, by requesting its URL. Errors are ignored.</summary>
    public IEnumerator<Wait> SendData(string url)
    {
        if (!Uri.TryCreate(url, UriKind.Absolute, out Uri? address) || address.Scheme != Uri.UriSchemeHttps) yield break;
        // The address may also be that of a game server, which has no public certificate but a known key.
        yield return ServerWeb.DownloadBytes(url);
    }

    // Other functions for scripts

    /// <summary>Switches the music of the menus off, or on with the volume from the settings.</summary>
    public void SetAudio(bool enable) => SoundManager?.SetVolume(enable ? GameSettings.Instance.GetGain("Music") : 0);
    public void InitAtals(ScriptTable sceneAtlas, ScriptTable atlasABName) => AtlasManager?.InitAtals(sceneAtlas, atlasABName);
    public void EnterGloryUnLoadAtals() => AtlasManager?.UnLoadAtlas(SceneAtlas.EnterGloryDel);
    public void CheckHotFix(bool isRequested = false) => LevelManager?.CheckHotFix(isRequested);
    /// <summary>The headline of the latest news, once the server has sent it.</summary>
    public string GetBannerConfig() => bannerConfig;
    internal void SetBanner(string headline) => bannerConfig = headline;
    public int GetStatFromString(string key) => (int)GameDefines.GetStatFromString(key);
    public int GetGreenStatFromString(string key) => (int)GameDefines.GetGreenStatFromString(key);
}
