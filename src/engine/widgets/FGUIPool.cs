namespace Engine;

/// <summary>Rows of lists that nobody needs now wait here, switched off, until their list grows again. Before Init and after the
/// end nothing waits: it is destroyed.</summary>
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
