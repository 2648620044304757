namespace LuaFramework;

/// <summary>Keeps pools of scene nodes by name, and pools of other objects by type.</summary>
public sealed class ObjectPoolManager : Manager
{
    // Outside the visible area.
    static readonly Vector3 poolPosition = new(10000, -10000, 10000);

    readonly Dictionary<Type, object> m_ObjectPools = [];
    readonly Dictionary<string, SceneNodePool> m_SceneNodePools = [];
    Node? m_PoolRootObject, m_PoolRootUI;

    public Node PoolRootObject => m_PoolRootObject = m_PoolRootObject.Alive() ?? CreateRoot("ObjectPool", false);
    public Node UIRootObject => m_PoolRootUI = m_PoolRootUI.Alive() ?? CreateRoot("UIPool", true);

    Node CreateRoot(string name, bool active) => new(name, Node) { Position = poolPosition, Active = active };

    /// <summary>Creates a pool with `initSize` nodes. It grows if more are needed. `mould`: address of the layout from which the
    /// nodes are created.</summary>
    public SceneNodePool CreatePool(string poolName, int initSize, string mould) =>
        m_SceneNodePools[poolName] = new(poolName, mould, initSize, PoolRootObject);

    public SceneNodePool? GetPool(string poolName) => m_SceneNodePools.GetValueOrDefault(poolName);

    /// <summary>Returns an unused node from a pool. The caller has to move it to another parent, since the pool's own is
    /// invisible.</summary>
    public Node? Get(string poolName)
    {
        if (GetPool(poolName) is not { } pool)
        {
            Log.Error("Invalid pool name specified: " + poolName);
            return null;
        }
        Node? node = pool.NextAvailableObject() ?? pool.NewObjectInstance();
        node?.Find<ParticalMgr>()?.Play();
        return node;
    }

    public void Release(string poolName, Node node)
    {
        node.Name = poolName;
        if (GetPool(poolName) is { } pool) pool.ReturnObjectToPool(poolName, node);
        else Log.Warn("No pool available with name: " + poolName);
    }

    public ObjectPool<T> CreatePool<T>(Action<T>? actionOnGet = null, Action<T>? actionOnRelease = null) where T : class, new()
    {
        ObjectPool<T> pool = new(actionOnGet, actionOnRelease);
        m_ObjectPools[typeof(T)] = pool;
        return pool;
    }

    public ObjectPool<T>? GetPool<T>() where T : class, new() => m_ObjectPools.GetValueOrDefault(typeof(T)) as ObjectPool<T>;
    public T? Get<T>() where T : class, new() => GetPool<T>()?.Get();
    public void Release<T>(T element) where T : class, new() => GetPool<T>()?.Release(element);

    /// <summary>Destroys all pools and their unused nodes.</summary>
    public void Clear()
    {
        m_ObjectPools.Clear();
        m_SceneNodePools.Clear();
        m_PoolRootObject?.Destroy();
        m_PoolRootUI?.Destroy();
    }
}
