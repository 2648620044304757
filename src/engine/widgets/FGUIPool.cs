namespace Engine;

/// <summary>Keeps unused widgets, inactive, until they are needed again: rows of lists, and the images of `GImagePool`. Before
/// `Init` and after the game has quit there is no pool, and unused widgets are destroyed.</summary>
public static class FGUIPool
{
    static Node? root;

    public static bool IsApplicationQuit { get; set; }
    public static Node? Root => root.Alive();

    public static void Init()
    {
        IsApplicationQuit = false;
        root = root.Alive() ?? new("FGUIPool", App.Root) { Active = false };
    }

    public static void OnDestory()
    {
        IsApplicationQuit = true;
        root.Alive()?.Destroy();
        root = null;
    }
}
