namespace LuaFramework;

/// <summary>All pools by their names.</summary>
public sealed class ObjectPoolManager : Manager
{
    // Far from everything: nothing that is parked may stand in a picture.
    static readonly Vector3 aside = new(10000, -10000, 10000);

    readonly Dictionary<Type, object> m_ObjectPools = [];
    readonly Dictionary<string, SceneNodePool> m_SceneNodePools = [];
    Node? m_PoolRootObject, m_PoolRootUI;

    public Node PoolRootObject => m_PoolRootObject = m_PoolRootObject.Alive() ?? Root("ObjectPool", false);
    public Node UIRootObject => m_PoolRootUI = m_PoolRootUI.Alive() ?? Root("UIPool", true);

    Node Root(string name, bool active) => new(name, Node) { Position = aside, Active = active };

    /// <summary>Mould: the address of a layout. The pool grows when more are asked for.</summary>
    public SceneNodePool CreatePool(string poolName, int initSize, string mould) =>
        m_SceneNodePools[poolName] = new(poolName, mould, initSize, PoolRootObject);

    public SceneNodePool? GetPool(string poolName) => m_SceneNodePools.GetValueOrDefault(poolName);

    /// <summary>It still hangs below the pool: whoever takes it moves it to where it shows.</summary>
    public Node? Get(string poolName)
    {
        if (GetPool(poolName) is not { } pool)
        {
            Log.Error("Invalid pool name specified: " + poolName);
            return null;
        }
        Node? one = pool.NextAvailableObject() ?? pool.NewObjectInstance();
        one?.Find<ParticalMgr>()?.Play();
        return one;
    }

    public void Release(string poolName, Node one)
    {
        one.Name = poolName;
        if (GetPool(poolName) is { } pool) pool.ReturnObjectToPool(poolName, one);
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

    /// <summary>What is out of its pool at this moment stays.</summary>
    public void Clear()
    {
        m_ObjectPools.Clear();
        m_SceneNodePools.Clear();
        m_PoolRootObject?.Destroy();
        m_PoolRootUI?.Destroy();
    }
}
