namespace Engine;

/// <summary>Pool of plain images that come and go frequently, like the layers of a portrait. Nothing else may reference an image
/// that is returned: those that a layout created or a script has seen do not belong here.</summary>
public static class GImagePool
{
    static readonly Queue<Image> gImageQueue = new();

    /// <summary>Returns an image in its initial state.</summary>
    public static Image Dequeue(string name, Node parent)
    {
        while (gImageQueue.TryDequeue(out Image? idle))
        {
            if (!idle.IsAlive) continue;
            idle.Node.Name = name;
            idle.Node.Move(parent);
            return idle;
        }
        return new Node(name, parent).Add<Image>();
    }

    public static void Enqueue(Image? image)
    {
        if (image.Alive() == null) return;
        // Only plain images are pooled. One with children or further components is destroyed.
        if (FGUIPool.Root is not { } root || image!.Node is not { Children: [], Components: [_] })
        {
            image!.Node.Destroy();
            return;
        }
        image!.Reset();
        image.Node.Move(root);
        gImageQueue.Enqueue(image);
    }

    public static void Clear()
    {
        while (gImageQueue.TryDequeue(out Image? idle)) idle.Node.Destroy();
    }
}
