using System.Globalization;
using System.Text.RegularExpressions;
using Simulation;

namespace LuaFramework;

/// <summary>The session on the server, the server's time, and the way from the menus into a match and back. Scripts call these
/// methods.</summary>
partial class MainManager
{
    const float heartBeat = 5;
    const int noServer = -1;

    Dictionary<int, ServerInfo>? serverinfo;
    string bannerConfig = "";
    double timeDifferencems;

    public bool LoginSuc { get; private set; }
    public bool ConnectGameServerSuc { get; private set; }
    public DateTime SyncClientTime { get; private set; }
    public DateTime SyncServerTime { get; private set; }
    /// <summary>Mean round-trip time in ms, so that a single late response hardly matters.</summary>
    public int PingTime => (int)pings.Mean;
    readonly SampleWindow pings = new(5);

    /// <summary>Ignores the password: accounts use a secret, which is in the settings.</summary>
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
        else EnterSceneMain();
    }

    /// <summary>The connection has been restored. The user stays in the current scene, even in a match against the
    /// computer.</summary>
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

    void EnterSceneMain()
    {
        LevelManager!.UnLoadScene(LevelManager!.CurrentScene, EScene.SceneMain);
        LevelManager!.waitLoginMsg = true;
        LevelManager!.LoadScene(EScene.SceneMain);
    }

    public void OnDisconnected()
    {
        LoginSuc = ConnectGameServerSuc = false;
        pings.Clear();
    }

    public void ReLogin() => LevelManager!.ReLogin();
    public void SetWaitLoginMsg(bool wait) => LevelManager!.waitLoginMsg = wait;
    public void SetSDKInited() => SDKInited = true;

    // The server's time

    public void StarHeartBeat() => Every(heartBeat, HeartBeat);
    public void StopHeartBeat() => Cancel(HeartBeat);
    static void HeartBeat() => Util.CallMethod("Network", "OnCSSyncTime");

    public double GetClientTimeStampms() => (DateTime.UtcNow - DateTime.UnixEpoch).TotalMilliseconds;
    public double GetServerTimeStampms() => GetClientTimeStampms() + timeDifferencems;

    /// <summary>The time at the server, such as "20:15". Empty if it is the same as the local time.</summary>
    public string GetServerClock()
    {
        // Clocks are rarely accurate to the minute.
        const double tolerance = 15;
        DateTime there = ServerClock.NowInServerZone.DateTime, here = ServerClock.FromUnixSeconds(ServerClock.LocalNow);
        return Math.Abs((there - here).TotalMinutes) < tolerance ? "" : there.ToString("HH:mm", CultureInfo.InvariantCulture);
    }

    /// <summary>Synchronises the clock, assuming that the response took half of the round trip. `serverTimeStampStr`: the
    /// server's time. `clientTimeStampStr`: the local time of the request. `zone`: the server's time zone in hours.</summary>
    public void SyncTimeFunc(string serverTimeStampStr, string clientTimeStampStr, int? zone = null)
    {
        double server = double.Parse(serverTimeStampStr, CultureInfo.InvariantCulture),
            asked = double.Parse(clientTimeStampStr, CultureInfo.InvariantCulture);
        double now = GetClientTimeStampms();
        double roundTrip = now - asked;
        pings.Add((float)roundTrip);
        server += roundTrip / 2;
        timeDifferencems = server - now;
        ServerClock.zoneHours = zone ?? ServerClock.zoneHours;
        ServerClock.Sync((long)(GetServerTimeStampms() / 1000));
        SyncServerTime = DateTime.UnixEpoch.AddMilliseconds(server).ToLocalTime();
        SyncClientTime = DateTime.Now;
    }

    // Servers

    /// <summary>The short name of "Harbour（S12）" is S12.</summary>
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

    /// <summary>`randomSeed` 0: a random one.</summary>
    public void LoadSceneBattle(int mySideId, int matchDifficulty, bool oppAutoMode, uint randomSeed)
    {
        if (randomSeed == 0) randomSeed = (uint)Random.Shared.Next(1, int.MaxValue);
        EScene scene = GameSettings.Instance.GroundType switch
        {
            2 => EScene.SceneBattle_2v2,
            3 => EScene.SceneBattle_3v3,
            4 => EScene.SceneBattle_5v5,
            _ => EScene.SceneBattle_new,
        };
        LevelManager!.UnLoadScene(LevelManager!.CurrentScene, scene);
        LevelManager!.LoadScene(scene, mySideId, matchDifficulty, oppAutoMode, randomSeed);
    }

    public void EnterSceneBattle() => Launch.Instance?.GameStart();

    /// <summary>The scripts request the club and pass it to `DispatchTeamData`.</summary>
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
    public void SetDelayMode(int sideID, int delayMode, ulong actualTimeMS, int sustain) =>
        Launch.Instance?.SetDelayMode(sideID, delayMode, actualTimeMS, sustain);

    public bool IsMatchStart() => Launch.Instance?.Match is { } match && match.GetMatchClock() > 0;

    // Other functions for scripts

    /// <summary>Switches the music of the menus off, or on with the volume from the settings.</summary>
    public void SetAudio(bool enable) => SoundManager?.SetVolume(enable ? GameSettings.Instance.GetGain("Music") : 0);
    public void InitAtals(ScriptTable sceneAtlas, ScriptTable atlasABName) => AtlasManager?.InitAtals(sceneAtlas, atlasABName);
    public void EnterGloryUnLoadAtals() => AtlasManager?.UnLoadAtlas(SceneAtlas.EnterGloryDel);
    public void CheckHotFix() => LevelManager?.CheckHotFix();
    /// <summary>The headline of the latest news, once the server has sent it.</summary>
    public string GetBannerConfig() => bannerConfig;
    internal void SetBanner(string headline) => bannerConfig = headline;
    public int GetStatFromString(string key) => (int)GameDefines.GetStatFromString(key);
    public int GetGreenStatFromString(string key) => (int)GameDefines.GetGreenStatFromString(key);
}
