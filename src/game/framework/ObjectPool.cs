namespace LuaFramework;

/// <summary>A pool of reusable objects. `create`: creates a new object; required for types without a default
/// constructor.</summary>
public sealed class ObjectPool<T>(Action<T>? actionOnGet = null, Action<T>? actionOnRelease = null, Func<T>? create = null)
    where T : class
{
    readonly Stack<T> m_Stack = new();
    readonly HashSet<T> pooled = new(ReferenceEqualityComparer.Instance);

    public int countAll { get; private set; }
    public int countInactive => m_Stack.Count;
    public int countActive => countAll - countInactive;

    public T Get()
    {
        if (m_Stack.TryPop(out T? element)) pooled.Remove(element);
        else
        {
            element = create?.Invoke() ?? Activator.CreateInstance<T>();
            countAll++;
        }
        actionOnGet?.Invoke(element);
        return element;
    }

    public void Release(T element)
    {
        // Otherwise, two callers would later get the same object.
        if (!pooled.Add(element))
        {
            Log.Error("Internal error. Trying to destroy object that is already released to pool.");
            return;
        }
        actionOnRelease?.Invoke(element);
        m_Stack.Push(element);
    }

    public void Clear()
    {
        m_Stack.Clear();
        pooled.Clear();
    }
}
