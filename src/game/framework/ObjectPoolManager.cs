namespace LuaFramework;

/// <summary>All pools, by name or type.</summary>
public sealed class ObjectPoolManager : Manager
{
    // Far away, so that unused objects are never visible.
    static readonly Vector3 poolPosition = new(10000, -10000, 10000);

    readonly Dictionary<Type, object> m_ObjectPools = [];
    readonly Dictionary<string, SceneNodePool> m_SceneNodePools = [];
    Node? m_PoolRootObject, m_PoolRootUI;

    public Node PoolRootObject => m_PoolRootObject = m_PoolRootObject.Alive() ?? CreateRoot("ObjectPool", false);
    public Node UIRootObject => m_PoolRootUI = m_PoolRootUI.Alive() ?? CreateRoot("UIPool", true);

    Node CreateRoot(string name, bool active) => new(name, Node) { Position = poolPosition, Active = active };

    /// <summary>`mould`: address of the layout from which the objects are created. The pool grows when necessary.</summary>
    public SceneNodePool CreatePool(string poolName, int initSize, string mould) =>
        m_SceneNodePools[poolName] = new(poolName, mould, initSize, PoolRootObject);

    public SceneNodePool? GetPool(string poolName) => m_SceneNodePools.GetValueOrDefault(poolName);

    /// <summary>The object is still a child of the pool: the caller moves it to where it should appear.</summary>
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

    /// <summary>Objects in use are kept.</summary>
    public void Clear()
    {
        m_ObjectPools.Clear();
        m_SceneNodePools.Clear();
        m_PoolRootObject?.Destroy();
        m_PoolRootUI?.Destroy();
    }
}
