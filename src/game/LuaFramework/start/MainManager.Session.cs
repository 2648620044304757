using System.Globalization;
using System.Text.RegularExpressions;
using Simulation;

namespace LuaFramework;

/// <summary>Who is signed in, what time the server has, and the way from the menus into a match and back. Scripts lead, this
/// follows.</summary>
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
    /// <summary>There and back, in ms. One answer that is late does not make it jump.</summary>
    public int PingTime => (int)pings.Mean;
    readonly SampleWindow pings = new(5);

    /// <summary>Nobody types a password here: the account is a secret of this computer, and the settings keep that.</summary>
    public void LoginSuccess(bool suc, string userName, string passWord)
    {
        Log.Info("登录成功"); // he is signed in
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

    /// <summary>The line stands again. He stays where he is: in a match against the computer, too.</summary>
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

    /// <summary>"20:15", where the server is. Nothing when the player's own clock says the same.</summary>
    public string GetServerClock()
    {
        // Clocks are seldom set to the minute.
        const double same = 15;
        DateTime there = ServerClock.NowInServerZone.DateTime, here = ServerClock.FromUnixSeconds(ServerClock.LocalNow);
        return Math.Abs((there - here).TotalMinutes) < same ? "" : there.ToString("HH:mm", CultureInfo.InvariantCulture);
    }

    /// <summary>What the server's clock said, what ours had said when it was asked, and the hours of its zone. The answer took
    /// half of the way.</summary>
    public void SyncTimeFunc(string serverTimeStampStr, string clientTimeStampStr, int? zone = null)
    {
        double server = double.Parse(serverTimeStampStr, CultureInfo.InvariantCulture),
            asked = double.Parse(clientTimeStampStr, CultureInfo.InvariantCulture);
        double now = GetClientTimeStampms();
        double way = now - asked;
        pings.Add((float)way);
        server += way / 2;
        timeDifferencems = server - now;
        ServerClock.zoneHours = zone ?? ServerClock.zoneHours;
        ServerClock.Sync((long)(GetServerTimeStampms() / 1000));
        SyncServerTime = DateTime.UnixEpoch.AddMilliseconds(server).ToLocalTime();
        SyncClientTime = DateTime.Now;
    }

    // Servers

    /// <summary>"Harbour（S12）" is S12 for short.</summary>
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

    /// <summary>Seed 0: any.</summary>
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

    /// <summary>The scripts ask for the club, and bring it with DispatchTeamData.</summary>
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
        else if (state == GameFlowState.QuiteBattle) Run(Return(table));
    }

    IEnumerator<Wait> Return(ScriptTable table)
    {
        MatchDataManager!.InitMatchData();
        MatchDataManager!.ChangeTeamData(table);
        yield return Wait.Frame;
        LevelManager!.UnLoadScene(LevelManager!.CurrentScene, EScene.SceneMain);
        yield return Wait.Frame;
        LevelManager!.LoadScene(EScene.SceneMain);
    }

    public void SetAutoMode(int sideID, bool autoMode) => Launch.Instance?.SetRemoteAutoMode(sideID, autoMode);
    public void SetDelayMode(int sideID, int delayMode, ulong actualTimeMS, int sustain) =>
        Launch.Instance?.SetDelayMode(sideID, delayMode, actualTimeMS, sustain);

    public bool IsMatchStart() => Launch.Instance?.Match is { } match && match.GetMatchClock() > 0;

    // Small things that scripts ask for here

    /// <summary>The music of the menus: the settings say whether he wants it, and how loud.</summary>
    public void SetAudio(bool enable) => SoundManager?.SetVolume(enable ? GameSettings.Instance.Gain("Music") : 0);
    public void InitAtals(ScriptTable sceneAtlas, ScriptTable atlasABName) => AtlasManager?.InitAtals(sceneAtlas, atlasABName);
    public void EnterGloryUnLoadAtals() => AtlasManager?.UnLoadAtlas(SceneAtlas.EnterGloryDel);
    public void CheckHotFix() => LevelManager?.CheckHotFix();
    /// <summary>What the newest news is called, once the server has told it.</summary>
    public string GetBannerConfig() => bannerConfig;
    internal void SetBanner(string headline) => bannerConfig = headline;
    public int GetStatFromString(string key) => (int)GameDefines.GetStatFromString(key);
    public int GetGreenStatFromString(string key) => (int)GameDefines.GetGreenStatFromString(key);
}
