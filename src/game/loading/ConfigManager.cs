namespace LuaFramework;

/// <summary>Loads the game's tables on a background thread.</summary>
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

/// <summary>The game's tables, available as soon as all of them have been loaded.</summary>
public sealed class ConfigMgr
{
    /// <summary>Tables that only servers need, by file name. They are not installed on players' computers.</summary>
    public static readonly IReadOnlyDictionary<string, string> ServerOnly =
        new Dictionary<string, string> { ["market_price.csv"] = "market_price" };

    volatile bool initDone;
    Config.Table? configTable;
    IReadOnlyDictionary<string, string>? configXML;

    public static ConfigMgr Instance { get; } = new();

    /// <summary>Set last, so that other threads never see incomplete tables.</summary>
    public bool Initdone => initDone;
    public Config.Table? Table => configTable;

    internal void ReadBinDone(Config.Table? table)
    {
        if (table == null)
        {
            Log.Error("加载config bin 文件失败！"); // the tables could not be loaded
            return;
        }
        if (AppConst.IsDeveloperMode) table.TableLogger.Logged += Log.Warn;
        configTable = table;
        initDone = true;
    }

    /// <summary>Definition of a skill, a technique or a strategy, by its file name without extension. The first call for a match
    /// reads all of them, on whichever thread creates the match.</summary>
    public string? LoadConfigXML(string name)
    {
        IReadOnlyDictionary<string, string> texts = configXML ??= GameContent.Instance.ReadTexts("configxml").ToDictionary();
        return texts.GetValueOrDefault(name);
    }

    /// <summary>Releases the definitions until the next match.</summary>
    public void UnLoadConfigXML() => configXML = null;

    public void Clear()
    {
        UnLoadConfigXML();
        initDone = false;
        configTable = null;
    }

    /// <summary>Replaces "^", which stands for a line break in texts of the tables.</summary>
    public static string NewLineHandle(string? text)
    {
        if (text == null) Simulation.MatchDebugLog.Log("字符串为空===>>>"); // the text is missing
        return text?.Replace('^', '\n') ?? "";
    }
}
