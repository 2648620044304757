namespace LuaFramework;

// Access to scene nodes and their components. All functions return `null` if the node is `null`.
partial class Util
{
    public static Node? Child(Node? from, string path) => from?.Find<Node>(path);
    public static Node? Peer(Node? from, string path) => from?.Parent?.Find<Node>(path);
    public static T? Get<T>(Node? from, string path = "") where T : Component => from?.Find<T>(path);

    /// <summary>Adds a component, and removes existing ones of the same type.</summary>
    public static T? Add<T>(Node? to) where T : Component, new()
    {
        foreach (T old in to?.Components.OfType<T>().ToArray() ?? []) old.Destroy();
        return to?.Add<T>();
    }

    public static void ClearChild(Node? of)
    {
        for (int i = (of?.Children.Count ?? 0) - 1; i >= 0; i--) of!.Children[i].Destroy();
    }

    public static void ChangeTransLayer(Node? from, int layer)
    {
        foreach (Node node in from?.All<Node>() ?? []) node.Layer = layer;
    }
}
