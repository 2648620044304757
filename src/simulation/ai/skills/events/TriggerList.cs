namespace Simulation;

/// <summary>The handlers of a match event, in the order in which they were added. The array is replaced, never modified, so
/// handlers may subscribe and unsubscribe while they are being called, and snapshots can keep a reference.</summary>
public abstract class TriggerList
{
    protected internal abstract Delegate[] Sequence { get; set; }

    public bool IsEmpty => Sequence.Length == 0;

    public void Clear() => Sequence = [];
}

public sealed class TriggerList<T> : TriggerList where T : Delegate
{
    T[] handlers = [];

    public T[] Handlers => handlers;

    protected internal override Delegate[] Sequence
    {
        get => handlers;
        set => handlers = value as T[] ?? [];
    }

    public void Add(T handler)
    {
        while (true)
        {
            T[] before = handlers;
            T[] after = new T[before.Length + 1];
            before.CopyTo(after, 0);
            after[^1] = handler;
            if (Interlocked.CompareExchange(ref handlers, after, before) == before) return;
        }
    }

    /// <summary>Removes the handler. If it was added several times, removes the last one.</summary>
    public void Remove(T handler)
    {
        while (true)
        {
            T[] before = handlers;
            int at = Array.LastIndexOf(before, handler);
            if (at < 0) return;
            T[] after = before.Length == 1 ? [] : new T[before.Length - 1];
            Array.Copy(before, after, at);
            Array.Copy(before, at + 1, after, at, before.Length - at - 1);
            if (Interlocked.CompareExchange(ref handlers, after, before) == before) return;
        }
    }
}
