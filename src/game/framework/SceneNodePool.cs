/*
 * Keeps idle nodes in a stack and parks them under `poolRoot`. `ObjectPoolManager` asks
 * `NextAvailableObject` first and calls `NewObjectInstance` when that returns `null`. Nodes in use
 * are not tracked, so the pool gets them back only through `ReturnObjectToPool`.
 */
namespace LuaFramework;

/// <summary>A pool of scene nodes that are created from the same layout, such as visual effects.</summary>
public sealed class SceneNodePool
{
    readonly string poolName;
    readonly string poolObjectMould;
    readonly Node poolRoot;
    readonly Stack<Node> availableObjStack = new();

    /// <summary>
    /// Stops at the first node that can't be made, so the pool may start with fewer than
    /// `poolSize`.
    /// </summary>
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
        // Idle nodes may have been destroyed meanwhile; they are dropped here until a live one
        // turns up.
        while (availableObjStack.TryPop(out Node? node))
            if (node.IsAlive) return node;
        return null;
    }

    public void ReturnObjectToPool(string name, Node node)
    {
        if (name != poolName) Log.Error($"Trying to add object to incorrect pool {poolName} ");
        else if (availableObjStack.Contains(node))
            Log.Error("Internal error. Trying to destroy object that is already released to pool.");
        else ReturnToPool(node);
    }

    void ReturnToPool(Node node)
    {
        node.Find<ParticalMgr>()?.Stop();
        node.Move(poolRoot);
        node.Position = default;
        availableObjStack.Push(node);
    }
}
