namespace Simulation;

/// <summary>Object pool, so that a running match allocates nothing per step. `Reset` returns an object to the pool.</summary>
public sealed class PooledList<T> where T : ResettableItem, new()
{
    [Scratch] readonly List<T> items = new();

    public T Acquire()
    {
        for (int i = 0; i < items.Count; i++)
        {
            if (!items[i].isFree) continue;
            items[i].Reset();
            items[i].isFree = false;
            return items[i];
        }
        var item = new T { isFree = false };
        items.Add(item);
        return item;
    }

    /// <summary>Removes all objects. Those still in use stay valid, but never return to the pool.</summary>
    internal void Clear() => items.Clear();
}
