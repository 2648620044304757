namespace Simulation;

/// <summary>Records that are lent again and again, so that a step allocates nothing once the match is warm. Whoever took one
/// gives it back by resetting it.</summary>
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

    /// <summary>Records that are still lent stay valid, but never come back.</summary>
    public void Clear() => items.Clear();
}
