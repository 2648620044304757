using Simulation;

namespace LuaFramework;

/// <summary>Manages the panels written in C#, at most one of each, and gives access to the overlay for waiting, questions and
/// input blocks.</summary>
public sealed class UIManager : Manager
{
    readonly Dictionary<PanelId, View> views = [];

    public static UIManager? Instance { get; private set; }

    protected override void OnCreate() => Instance = this;

    protected override void OnDestroy()
    {
        if (Instance == this) Instance = null;
    }

    /// <summary>Returns the open panel, or creates one. `null` if its package is missing.</summary>
    public T? Creat<T>(PanelId id) where T : View, new()
    {
        if (Find(id) is { } open) return open as T;
        SceneBundleEntry entry = SceneBundleTable.GetEntry(id) ?? new(PanelGroup.None, false);
        string name = id.ToString();
        if (PanelManager?.CreateView(name, entry.assetBundleName, name, entry.fitProfiledScreen) is not { } panel) return null;
        T view = panel.Node.Add<T>(component => component.UIPanel = panel);
        views[id] = view;
        view.Init(entry.panelGroup);
        return view;
    }

    /// <summary>Returns the open panel, or null if it was never opened or has been destroyed elsewhere.</summary>
    View? Find(PanelId id) => views.TryGetValue(id, out View? view) ? view.Alive() : null;

    public void Show(PanelId id) => SetVisible(id, true);
    public void Hide(PanelId id) => SetVisible(id, false);
    /// <summary>Whether the panel is visible. False if it was never opened.</summary>
    public bool IsShown(PanelId id) => Find(id)?.UIPanel is { Visible: true };

    void SetVisible(PanelId id, bool visible)
    {
        if (Find(id)?.UIPanel is { } panel) panel.Visible = visible;
        else if (visible) Simulation.MatchDebugLog.LogDebug("界面{0}没有打开", id); // the panel is not open
    }

    public void Close(PanelId id)
    {
        if (!views.Remove(id, out View? view)) return;
        if (view.IsAlive) view.Close();
        if (SceneBundleTable.GetEntry(id) is { } entry)
            AtlasManager?.RemoveAltalsPackage(id.ToString(), entry.assetBundleName, id.ToString(), true);
    }

    public void ClosePanels(PanelGroup group)
    {
        foreach (PanelId id in views.Where(view => view.Value.PanleType == group).Select(view => view.Key).ToArray()) Close(id);
    }

    // Methods that show something create the overlay if necessary. Methods that only end something don't.

    CmWaitView? waitView => Find(PanelId.CmWait) as CmWaitView;
    CmWaitView? CreateOverlay() => Creat<CmWaitView>(PanelId.CmWait);

    public void ShowWait(string flag) => CreateOverlay()?.AddShowWait(flag);
    public void ShowWait(ushort msgID, ushort value) => CreateOverlay()?.AddShowWait(msgID, value);
    public void CloseWait(string flag) => waitView?.RemoveShowWait(flag);
    public void ShowBlock(string flag, int blockState) => CreateOverlay()?.AddShowBlock(flag, blockState);
    public void CloseBlock(string flag) => waitView?.RemoveBlock(flag);
    public bool IsBlock() => waitView?.IsBlock() ?? false;
    public void OpenWindow(string title, string content, Action? confirmed, Action? cancelled = null) =>
        CreateOverlay()?.OpenWindow(title, content, confirmed, cancelled);
    public void OpenWindow(string title, string content, string confirmText, Action? confirmed, string cancelText,
        Action? cancelled = null) =>
        CreateOverlay()?.OpenWindow(title, content, confirmText, confirmed, cancelText, cancelled);
    public void OpenDoubtful(string title, string content, Action confirmed, string yes, string no, Action? cancelled = null) =>
        CreateOverlay()?.OpenDoubtful(title, content, confirmed, yes, no, cancelled);
    public void ShowSpecialTips(MatchEndType reason, Action? confirmed) => CreateOverlay()?.OpenSpecial(reason, confirmed);
    public void SetClickEffect(bool isShow) => waitView?.SetClickEffect(isShow);
    public bool IsTelling => waitView?.IsTelling ?? false;
    public void ShowTips(string text) => facade.SendMessageCommand(NotiConst.Light_Tips, text);
}
