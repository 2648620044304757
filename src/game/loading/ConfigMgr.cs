namespace LuaFramework;

/// <summary>Gives access to the tables of `GameContent`, as soon as they have been loaded.</summary>
public sealed class ConfigMgr
{
    /// <summary>Tables that only servers need, by file name. They are not installed on players' computers.</summary>
    public static readonly IReadOnlyDictionary<string, string> ServerOnly =
        new Dictionary<string, string> { ["market_price.csv"] = "market_price" };

    volatile bool initDone;

    public static ConfigMgr Instance { get; } = new();

    public bool Initdone => initDone;
    /// <summary>The tables. `null`: not loaded yet.</summary>
    public Config.Table? Table => initDone ? GameContent.Instance.Tables : null;

    internal void ReadBinDone(Config.Table? table)
    {
        if (table == null)
        {
            Log.Error("加载config bin 文件失败！"); // the tables could not be loaded
            return;
        }
        if (AppConst.IsDeveloperMode) table.TableLogger.Logged += Log.Warn;
        initDone = true;
    }

    /// <summary>Releases all content. It is read again when it is next needed.</summary>
    public static void UnLoadConfigXML() => GameContent.Reload();

    /// <summary>Releases the content before an update replaces its files.</summary>
    public void Clear()
    {
        UnLoadConfigXML();
        initDone = false;
    }

    /// <summary>Replaces "^", which stands for a line break in texts of the tables.</summary>
    public static string NewLineHandle(string? text)
    {
        if (text == null) Simulation.MatchDebugLog.Log("字符串为空===>>>"); // the text is missing
        return text?.Replace('^', '\n') ?? "";
    }
}
