namespace LuaFramework;

/// <summary>The panels of the game's own code. Their names are those of their packages, too.</summary>
public enum PanelId { MessageBox, Login, CmWait, Loading, Match, HeadBar, Notice }

/// <summary>Where a panel comes from, and with which others it is closed.</summary>
public sealed record SceneBundleEntry(PanelGroup panelGroup, string assetBundleName, bool fitProfiledScreen)
{
    public SceneBundleEntry(PanelGroup group, bool fit) : this(group, group.ToString(), fit) { }

    /// <summary>For those that a scene opens by their id alone.</summary>
    public Func<View?>? Make { get; init; }
}

public static class SceneBundleTable
{
    static readonly Dictionary<PanelId, SceneBundleEntry> entries = new()
    {
        [PanelId.CmWait] = new(PanelGroup.Resident, "SceneAllAB", false),
        [PanelId.Match] = new(PanelGroup.SceneBattle, "Match", true) { Make = MatchPanelView.Make },
        [PanelId.Notice] = new(PanelGroup.SceneBattle, "Notice", false),
    };

    /// <summary>Null for those that come with something else.</summary>
    public static SceneBundleEntry? GetEntry(PanelId id)
    {
        if (entries.TryGetValue(id, out SceneBundleEntry? entry)) return entry;
        Simulation.MatchDebugLog.Log("PanelData 不包含界面{0}", id); // it has no row
        return null;
    }
}
