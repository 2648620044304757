namespace LuaFramework;

/// <summary>A view that knows what it is made of: a component of a package, and further packages whose pictures it shows. They
/// are kept as long as it is there.</summary>
public abstract class UIBase(string pkgName, string mainPath, string assetName, params string[] altals) : View
{
    Widget? uIPanel;
    bool inited;

    /// <summary>The panel that it was opened with. Where nobody has brought one it makes its own.</summary>
    protected Widget BaseOpen()
    {
        if (!inited)
        {
            inited = true;
            if (UIPanel == null) AtlasManager?.AddPackage(pkgName, assetName, pkgName);
            foreach (string atlas in altals) AtlasManager?.AddPackage(atlas, atlas, pkgName);
        }
        return UIPanel ?? (uIPanel ??= Assets.Make($"ui://{pkgName}/{mainPath}", Node)!.Need<Widget>());
    }

    protected override void OnDestroy()
    {
        base.OnDestroy();
        if (!inited) return;
        if (uIPanel != null) AtlasManager?.RemoveAltalsPackage(pkgName, assetName, pkgName, true);
        foreach (string atlas in altals) AtlasManager?.RemoveAltalsPackage(atlas, atlas, pkgName, true);
    }
}
