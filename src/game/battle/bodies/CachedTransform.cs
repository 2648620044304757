namespace Game;

/// <summary>A node that is shown and hidden by moving it far down, so that whatever runs on it runs on.</summary>
public sealed class CachedTransform(Node node)
{
    const float depth = 5000, border = -3000;

    public bool IsVisible { get; private set; } = true;

    public Node GetTransform() => node;
    public Node GetSceneObject() => node;

    public void Hide()
    {
        IsVisible = false;
        if (node.Position.Y > border) node.Position -= new Vector3(0, depth, 0);
    }

    public void Show()
    {
        IsVisible = true;
        if (node.Position.Y < border) node.Position += new Vector3(0, depth, 0);
    }
}
