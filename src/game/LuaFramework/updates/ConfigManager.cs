namespace LuaFramework;

/// <summary>Has the tables read beside the game.</summary>
public sealed class ConfigManager : Manager
{
    string path = "";

    public void LoadAsset()
    {
        path = Path.Combine(AppConst.DebugMode ? GameFolders.Packaged : GameFolders.Data, Config.Table.FileName);
        BeginReadBin();
    }

    void BeginReadBin() => ThreadManager!.AddEvent(new() { key = NotiConst.READ_CONFIG_BIN, url = path }, OnThreadCompleted);

    static void OnThreadCompleted(ThreadNotifyData data)
    {
        if (data.eventName == NotiConst.READ_CONFIG_BIN) ConfigMgr.Instance.ReadBinDone(data.table);
    }

    public Config.Table? GetTable() => ConfigMgr.Instance.Table;
}

/// <summary>The tables that everybody reads, once they are whole.</summary>
public sealed class ConfigMgr
{
    /// <summary>Tables that only a server needs, by their files: players get none of them.</summary>
    public static readonly IReadOnlyDictionary<string, string> ServerOnly =
        new Dictionary<string, string> { ["market_price.csv"] = "market_price" };

    volatile bool initDone;
    Config.Table? configTable;
    IReadOnlyDictionary<string, string>? configXML;

    public static ConfigMgr Instance { get; } = new();

    /// <summary>Set last: whoever sees it sees all tables.</summary>
    public bool Initdone => initDone;
    public Config.Table? Table => configTable;

    internal void ReadBinDone(Config.Table? table)
    {
        if (table == null)
        {
            Log.Error("加载config bin 文件失败！"); // the tables could not be loaded
            return;
        }
        if (AppConst.IsDeveloped) table.TableLogger.Logged += Log.Warn;
        configTable = table;
        initDone = true;
    }

    /// <summary>What a skill, a technique or a strategy does, by the name of its file without ending. All are read when a match
    /// first asks, on whichever thread it is made.</summary>
    public string? LoadConfigXML(string name)
    {
        IReadOnlyDictionary<string, string> texts = configXML ??= GameContent.Instance.Texts("configxml").ToDictionary();
        return texts.GetValueOrDefault(name);
    }

    /// <summary>Until the next match.</summary>
    public void UnLoadConfigXML() => configXML = null;

    public void Clear()
    {
        UnLoadConfigXML();
        initDone = false;
        configTable = null;
    }

    /// <summary>"^" begins a line in texts of the tables.</summary>
    public static string NewLineHandle(string? text)
    {
        if (text == null) Simulation.MatchDebugLog.Log("字符串为空===>>>"); // there is no text
        return text?.Replace('^', '\n') ?? "";
    }
}
