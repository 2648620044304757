namespace LuaFramework;

/// <summary>Base class of views that load their own panel. `pkgName`, `mainPath`: package and name of the panel. `altals`:
/// further packages with images. All packages stay loaded while the view exists.</summary>
public abstract class UIBase(string pkgName, string mainPath, string assetName, params string[] altals) : View
{
    Widget? uIPanel;
    bool inited;

    /// <summary>Returns the panel of this view. Creates it at the first call, unless the view was opened with one.</summary>
    protected Widget BaseOpen()
    {
        if (!inited)
        {
            inited = true;
            if (UIPanel == null) AtlasManager?.AddPackage(pkgName, assetName, pkgName);
            foreach (string atlas in altals) AtlasManager?.AddPackage(atlas, atlas, pkgName);
        }
        return UIPanel ?? (uIPanel ??= Assets.Make($"ui://{pkgName}/{mainPath}", Node)!.Require<Widget>());
    }

    protected override void OnDestroy()
    {
        base.OnDestroy();
        if (!inited) return;
        if (uIPanel != null) AtlasManager?.RemoveAltalsPackage(pkgName, assetName, pkgName, true);
        foreach (string atlas in altals) AtlasManager?.RemoveAltalsPackage(atlas, atlas, pkgName, true);
    }
}
