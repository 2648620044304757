using System.Text;

namespace LuaFramework;

/// <summary>Sends short reports on guides, matches and errors to the operator of the game. Nothing is sent unless an address is
/// configured, and then only over HTTPS.</summary>
sealed class CloudLog(MainManager main)
{
    /// <summary>Key of the setting with the operator's address, such as "https://host". It does not exist unless a user adds
    /// it.</summary>
    const string addressKey = AppConst.AppPrefix + "LogAddress";
    /// <summary>URL path of the reports. Existing servers expect exactly these names.</summary>
    const string logstore = "vornclient", path = $"/logstores/{logstore}/track?APIVersion=0.6.0";

    static string serviceAddr => Settings.Get(addressKey, "").TrimEnd('/');

    readonly StringBuilder logSB = new(10000);
    const string defaultName = "NoName";
    string logUserName = defaultName;
    int logUserLevel, logSBHeadLenght;
    bool logSBInited;

    internal void SetUser(string name, int level)
    {
        (logUserName, logUserLevel) = (name == "" ? defaultName : name, level);
        logSBInited = false;
    }

    internal void Send(params ReadOnlySpan<(string Name, string? Value)> fields)
    {
        if (!serviceAddr.StartsWith("https://", StringComparison.OrdinalIgnoreCase)) return;
        if (logSBInited) logSB.Length = logSBHeadLenght;
        else
        {
            logSB.Clear().Append(serviceAddr).Append(path);
            Add("user_name", logUserName);
            Add("user_level", logUserLevel.ToString());
            Add("server_name", main.ServerName);
            Add("channel_Name", main.GameSDKManager?.GetChannelName());
            Add("phone_Info", main.GameSDKManager?.PhoneInfo);
            (logSBHeadLenght, logSBInited) = (logSB.Length, true);
        }
        foreach (var (name, value) in fields) Add(name, value);
        Add("version", main.VersionManager?.Version ?? VersionManager.ProgramVersion);
        main.Run(main.SendData(logSB.ToString()));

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
}
