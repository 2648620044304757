using System.Globalization;

namespace LuaFramework;

// For scripts: their own panels, and access to the overlay.
partial class PanelManager
{
    /// <summary>Creates a panel from a loaded package. It is hidden until the script shows it.</summary>
    public void CreatePanel(string packagename, string panelName, string componentName, ScriptTable table, bool FitProfiledScreen,
        Action<ScriptTable, Widget>? func = null, int updateType = 0)
    {
        if (IsOpen(panelName)) return;
        if (Build(packagename, panelName, componentName, table, FitProfiledScreen) is not { } panel)
        {
            Log.Error("PanelManager CreatePanel Error : " + panelName);
            return;
        }
        panel.Visible = false;
        func?.Invoke(table, panel);
    }

    /// <summary>Creates a panel, after loading its package if necessary. If the panel is already open, does nothing and does not
    /// call `func`.</summary>
    public void CreatePanelAsyncEntry(string packagename, string assetbundleName, ScriptTable table, bool FitProfiledScreen,
        Action<Widget>? func = null, int updateType = 0) =>
        Run(CreatePanelAsync(packagename, assetbundleName, table, FitProfiledScreen, func));

    IEnumerator<Wait> CreatePanelAsync(string packagename, string assetbundleName, ScriptTable table, bool fit,
        Action<Widget>? func)
    {
        if (IsOpen(packagename)) yield break;
        if (ResManager is { } resources)
            yield return Run(resources.LoadAssetBundleAsync(resources.GetBundleName(packagename, assetbundleName), _ => { }));
        // The panel may have been opened meanwhile. Its package stays in memory until it closes.
        if (IsOpen(packagename) || AtlasManager?.AddPackage(packagename, assetbundleName, packagename) == false
            || Build(packagename, "", mainComponent, table, fit) is not { } panel) yield break;
        panel.Visible = false;
        func?.Invoke(panel);
    }

    /// <summary>Calls this function of every open panel whose script has it.</summary>
    internal static void CallFunc(string name)
    {
        foreach (LuaBehaviour panel in Parent.All<LuaBehaviour>().ToArray())
            if (panel.IsAlive) panel.CallFunc(name);
    }

    static bool IsOpen(string panelName) => Parent.Find<Node>(panelName + suffix) != null;

    Widget? Build(string packagename, string panelName, string componentName, ScriptTable table, bool fit)
    {
        if (onCreatPanel(packagename, fit, panelName, componentName) is not { } panel) return null;
        LuaBehaviour behaviour = panel.Node.Add<LuaBehaviour>(component => component.UIPanel = panel);
        behaviour.Init(table);
        return panel;
    }

    /// <summary>Returns an empty list, because all panels have the same scale.</summary>
    public List<float> GetScaleCoefficient() => [];

    public void RemovePackage(string name) => ResManager?.UnloadAssetBundle(name);

    /// <summary>Whether something covers the menus that the user has to close first.</summary>
    public bool IsCovered => CmWaitView.Instance is { IsAsking: true } || NoticePanelView.Instance != null
        || LoadResource.Instance is { Node.ActiveInTree: true } || LoadTipsView.Instance is { IsShown: true }
        || MessageBox.IsOpen || IsBlock();

    public void OpenNoticeView() => UIManager?.Creat<NoticePanelView>(PanelId.Notice);
    /// <summary>Downloads the news. If the user has not read it yet, opens the news panel, unless `canOpen` then returns
    /// false.</summary>
    public void OpenUnreadNews(ScriptFunction canOpen)
    {
        if (UIManager is { } panels) Run(NoticePanelView.OpenAutomatically(panels, false, () => canOpen.Invoke() is [true, ..]));
    }
    public void CloseCSharpPanel(PanelId panel) => UIManager?.Close(panel);

    // Waits and blocks are identified by a flag: a text, or the number of a message.
    public void ShowWait(string flag) => UIManager?.ShowWait(flag);
    public void ShowWait(int flag) => ShowWait(flag.ToString(CultureInfo.InvariantCulture));
    public void ShowWait(int flag, int msgID) => UIManager?.ShowWait((ushort)flag, (ushort)msgID);
    public void CloseWait(string flag) => UIManager?.CloseWait(flag);
    public void ShowBlock(string flag, int blockState) => UIManager?.ShowBlock(flag, blockState);
    public void CloseBlock(string flag) => UIManager?.CloseBlock(flag);
    public bool IsBlock() => UIManager?.IsBlock() ?? false;
    public void OpenWindow(string title, string content, Action? luaFunction = null, Action? cancelled = null) =>
        UIManager?.OpenWindow(title, content, luaFunction, cancelled);
    public void OpenSpecWindow(int matchEndType, Action? luaFunction = null) =>
        UIManager?.ShowSpecialTips((Simulation.MatchEndType)matchEndType, luaFunction);
    public void SetClickEffect(bool isShow) => UIManager?.SetClickEffect(isShow);
}
