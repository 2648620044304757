using System.Text;

namespace LuaFramework;

/// <summary>Short reports on guides, matches and errors, for the operator of the game. Nothing is sent unless an address is
/// configured, and then only over HTTPS.</summary>
partial class MainManager
{
    /// <summary>Setting for the address, such as "https://host". It does not exist unless a user adds it.</summary>
    const string addressKey = AppConst.AppPrefix + "LogAddress";
    const string logstore = "vornclient", path = $"/logstores/{logstore}/track?APIVersion=0.6.0";

    static string serviceAddr => Settings.Get(addressKey, "").TrimEnd('/');

    readonly StringBuilder logSB = new(10000);
    const string defaultName = "NoName";
    string logUserName = defaultName;
    int logUserLevel, logSBHeadLenght;
    bool sendLog = true, logSBInited;

    public void OnGameStart() => Send(("event", "gamestart"), ("device_id", GameSDKManager?.GetDeviceID()));

    public void SendGuideLog(string guideID, string step)
    {
        if (sendLog) Send(("event", "guide"), ("device_id", GameSDKManager?.GetDeviceID()), ("user_id", AppConst.UserId),
            ("guide_id", guideID), ("guide_step", step));
    }

    public void SendMatchLog(string panelName)
    {
        if (!sendLog) return;
        string match = GameSettings.Instance.MatchDefineID.ToString();
        Send(("event", "match"), ("device_id", GameSDKManager?.GetDeviceID()), ("user_id", AppConst.UserId),
            ("match_DefineID", match), ("match_id", match), ("panel_name", panelName));
    }

    public void HandleLog(string logString, string stackTrace, LogKind kind) =>
        Send(("Level", kind.ToString()), ("Message", logString), ("Stack_Trace", stackTrace));

    public void SetSendLog(bool send) => sendLog = send;

    public void SetLogUserInfo(LoginServerInfo server) => SetLogUser(server.userName, server.userLevel);
    public void UpdateLogUserInfo(ScriptTable info) => SetLogUser(info.Get<string>("userName") ?? "", info.Get<int>("userLevel"));

    void SetLogUser(string name, int level)
    {
        (logUserName, logUserLevel) = (name == "" ? defaultName : name, level);
        logSBInited = false;
    }

    void Send(params ReadOnlySpan<(string Name, string? Value)> fields)
    {
        if (!serviceAddr.StartsWith("https://", StringComparison.OrdinalIgnoreCase)) return;
        if (logSBInited) logSB.Length = logSBHeadLenght;
        else
        {
            logSB.Clear().Append(serviceAddr).Append(path);
            Add("user_name", logUserName);
            Add("user_level", logUserLevel.ToString());
            Add("server_name", ServerName);
            Add("channel_Name", GameSDKManager?.GetChannelName());
            Add("phone_Info", GameSDKManager?.PhoneInfo);
            (logSBHeadLenght, logSBInited) = (logSB.Length, true);
        }
        foreach (var (name, value) in fields) Add(name, value);
        Add("version", VersionManager?.Version ?? VersionManager.ProgramVersion);
        Run(SendData(logSB.ToString()));

        void Add(string name, string? value) =>
            logSB.Append('&').Append(name).Append('=').Append(Truncate(value ?? ""));
    }

    /// <summary>Shortens a value to a length that servers accept in a URL. Of a long stack trace, the end is least
    /// important.</summary>
    static string Truncate(string value)
    {
        const int maxLength = 1200;
        string escaped = Uri.EscapeDataString(value);
        while (escaped.Length > maxLength) escaped = Uri.EscapeDataString(value = value[..(value.Length * 3 / 4)]);
        return escaped;
    }

    /// <summary>Reports that do not arrive are lost.</summary>
    public IEnumerator<Wait> SendData(string url)
    {
        if (!Uri.TryCreate(url, UriKind.Absolute, out Uri? address) || address.Scheme != Uri.UriSchemeHttps) yield break;
        // The address may also be that of a game server, which has no public certificate but a known key.
        yield return ServerWeb.Bytes(url);
    }
}
