namespace LuaFramework;

/// <summary>Creates panels from packages, both for scripts and for views in C#. Each open panel has a canvas of its own below the
/// node with the tag "GuiCamera".</summary>
public sealed partial class PanelManager : Manager
{
    const string suffix = "Panel", mainComponent = "Main";

    static Node? parent;

    protected override void OnCreate() => Widget.DefaultClickSound = "Audio/UI/click";

    public static Node Parent =>
        parent = parent.Alive() ?? App.FindByTag("GuiCamera") ?? new Node("GuiCamera", App.Root) { Tag = "GuiCamera" };

    /// <summary>Creates a panel and returns its root widget, or null if the package has no such component.</summary>
    public Widget? onCreatPanel(string packagename, bool FitProfiledScreen, string panelName, string componentName)
    {
        if (Assets.Load<Layout>($"ui://{packagename}/{componentName}")?.MakeCanvas(Parent) is not { } panel) return null;
        panel.Name = (panelName == "" ? packagename : panelName) + suffix;
        Widget main = panel.Require<Widget>();
        if (FitProfiledScreen) ScreenAdaption(main);
        return main;
    }

    public Widget? CreateView(string packagename, string assetBundleName, string panelName, bool FitProfiledScreen) =>
        AtlasManager is { } atlases && !atlases.AddPackage(packagename, assetBundleName, panelName) ? null
            : onCreatPanel(packagename, FitProfiledScreen, "", mainComponent);

    /// <summary>Keeps important parts out of the margins that some screens hide.</summary>
    public void ScreenAdaption(Widget panel)
    {
        if (!AppConst.IsNotchInScreen || panel.Node.Find<Widget>("UI") is not { } inner) return;
        inner.Pivot = new(0.5f, 0);
        inner.Size = inner.Size with { X = inner.Size.X * AppConst.NotchScreenScaleX };
    }

    /// <summary>Sets the drawing order of a panel. Panels with higher values are drawn on top.</summary>
    public static void SetSorting(Widget panel, int sorting)
    {
        for (Node? at = panel.Node; at != null; at = at.Parent)
            if (at.Find<Canvas>() is { } canvas)
            {
                canvas.Sorting = sorting;
                return;
            }
    }

    public void ClosePanel(string packageName, string panelName)
    {
        Parent.Find<Node>(panelName + suffix)?.Destroy();
        AtlasManager?.RemoveAltalsPackage(packageName, packageName, panelName, true);
    }
}
