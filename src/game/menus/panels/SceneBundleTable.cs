namespace LuaFramework;

/// <summary>The panels written in C#. Their packages have the same names.</summary>
public enum PanelId { MessageBox, Login, CmWait, Loading, Match, HeadBar, Notice }

/// <summary>The bundle that a panel comes from, and the group with which it is closed.</summary>
public sealed record SceneBundleEntry(PanelGroup panelGroup, string assetBundleName, bool fitProfiledScreen)
{
    public SceneBundleEntry(PanelGroup group, bool fit) : this(group, group.ToString(), fit) { }

    /// <summary>Creates the panel's view, for panels that a scene opens by ID only.</summary>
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

    /// <summary>Returns the panel's entry. `null`: the panel belongs to no group, and its package to no bundle.</summary>
    public static SceneBundleEntry? GetEntry(PanelId id)
    {
        if (entries.TryGetValue(id, out SceneBundleEntry? entry)) return entry;
        Simulation.MatchDebugLog.Log("PanelData 不包含界面{0}", id); // the panel has no entry
        return null;
    }
}
