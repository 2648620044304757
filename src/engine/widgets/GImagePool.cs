namespace Engine;

/// <summary>Plain pictures that come and go again and again, like the layers of a portrait. Whoever gives one back must be the
/// only one who knew it: what a layout has made, or a script has seen, does not belong here.</summary>
public static class GImagePool
{
    static readonly Queue<Image> gImageQueue = new();

    /// <summary>As new: the one that has waited longest.</summary>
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
        // With something below it or on it, it is no plain picture.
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
