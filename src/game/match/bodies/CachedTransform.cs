namespace Game;

/// <summary>Hides a node by moving it far below the ground, so that its components keep running.</summary>
public sealed class CachedTransform(Node node)
{
    const float hiddenBelow = -3000;
    static readonly Vector3 hideOffset = new(0, -5000, 0);

    public bool IsVisible { get; private set; } = true;

    public Node GetTransform() => node;
    public Node GetSceneObject() => node;

    public void Hide()
    {
        IsVisible = false;
        if (node.Position.Y > hiddenBelow) node.Position += hideOffset;
    }

    public void Show()
    {
        IsVisible = true;
        if (node.Position.Y < hiddenBelow) node.Position -= hideOffset;
    }
}
