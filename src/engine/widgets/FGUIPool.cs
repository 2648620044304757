namespace Engine;

/// <summary>Pool for unused list rows, which wait here, inactive, until their list grows again. Before `Init` and after the game
/// has quit there is no pool, and such rows are destroyed.</summary>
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
