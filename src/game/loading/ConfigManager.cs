namespace LuaFramework;

/// <summary>Loads the tables on a background thread, when the game's files are complete.</summary>
public sealed class ConfigManager : Manager
{
    string folder = "";

    /// <summary>Begins to load the tables, and returns a condition that is met when `ConfigMgr` has them.</summary>
    public Wait LoadAsset()
    {
        folder = AppConst.DebugMode ? GameFolders.Packaged : GameFolders.Data;
        BeginReadBin();
        return Wait.Until(() => ConfigMgr.Instance.Initdone);
    }

    void BeginReadBin() => ThreadManager!.AddEvent(
        new() { key = NotiConst.READ_CONFIG_BIN, url = Path.Combine(folder, Config.Table.FileName) }, OnThreadCompleted);

    void OnThreadCompleted(ThreadNotifyData data)
    {
        if (data.eventName != NotiConst.READ_CONFIG_BIN) return;
        if (data.table != null) GameContent.UseFolder(folder, data.table);
        ConfigMgr.Instance.ReadBinDone(data.table);
    }

    public Config.Table? GetTable() => ConfigMgr.Instance.Table;
}
