namespace LuaFramework;

/// <summary>A pool of effects or tips created from one layout. Unused ones are children of an inactive node.</summary>
public sealed class SceneNodePool
{
    readonly string poolName;
    readonly string poolObjectMould;
    readonly Node poolRoot;
    readonly Stack<Node> availableObjStack = new();

    internal SceneNodePool(string poolName, string mould, int poolSize, Node poolRoot)
    {
        (this.poolName, poolObjectMould, this.poolRoot) = (poolName, mould, poolRoot);
        while (poolSize-- > 0 && NewObjectInstance() is { } made) ReturnToPool(made);
    }

    public Node? NewObjectInstance()
    {
        Node? made = Assets.Make(poolObjectMould, poolRoot);
        if (made != null && made.Find<ParticalMgr>() == null) made.Add<ParticalMgr>();
        return made;
    }

    public Node? NextAvailableObject()
    {
        while (availableObjStack.TryPop(out Node? one))
            if (one.IsAlive) return one;
        return null;
    }

    public void ReturnObjectToPool(string name, Node one)
    {
        if (name != poolName) Log.Error($"Trying to add object to incorrect pool {poolName} ");
        else if (availableObjStack.Contains(one))
            Log.Error("Internal error. Trying to destroy object that is already released to pool.");
        else ReturnToPool(one);
    }

    void ReturnToPool(Node one)
    {
        one.Find<ParticalMgr>()?.Stop();
        one.Move(poolRoot);
        one.Position = default;
        availableObjStack.Push(one);
    }
}

/// <summary>Starts and stops all parts of an effect.</summary>
public sealed class ParticalMgr : Component
{
    public void Play()
    {
        foreach (Particles one in Node.All<Particles>())
        {
            one.Stop();
            one.Play();
        }
        FindMotionNode()?.Play();
    }

    public void Stop()
    {
        foreach (Particles one in Node.All<Particles>()) one.Stop();
        FindMotionNode()?.Stop();
    }

    Node? FindMotionNode() => Node.All<Node>().FirstOrDefault(one => one.Motions != null);
}
