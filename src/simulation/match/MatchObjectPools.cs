namespace Simulation;

/// <summary>Records that one match lends again and again: to its steps, and between two ticks to those who show it. What goes out
/// with a signal comes back when everybody has heard it.</summary>
public sealed class MatchObjectPools
{
    readonly Dictionary<Type, object> pools = [];

    /// <summary>Words for the strip under the score board.</summary>
    public readonly PooledList<StrategyEventMessage> hudTags = new();

    /// <summary>Those of whoever shows the match: it knows nothing of them.</summary>
    public PooledList<T> Of<T>() where T : ResettableItem, new()
    {
        if (pools.TryGetValue(typeof(T), out object? known)) return (PooledList<T>)known;
        PooledList<T> made = new();
        pools[typeof(T)] = made;
        return made;
    }

    /// <summary>The match is over.</summary>
    public void ClearAll()
    {
        hudTags.Clear();
        pools.Clear();
    }
}
