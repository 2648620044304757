namespace Simulation;

/// <summary>Object pools for a match and the code that displays it. A record sent with a signal returns to its pool after all
/// listeners have received it.</summary>
public sealed class MatchObjectPools
{
    readonly Dictionary<Type, object> pools = [];

    /// <summary>Messages for the strip below the scoreboard.</summary>
    public readonly PooledList<StrategyEventMessage> hudTags = new();

    /// <summary>Returns the pool for a type that only the displaying code knows.</summary>
    public PooledList<T> Of<T>() where T : ResettableItem, new()
    {
        if (pools.TryGetValue(typeof(T), out object? known)) return (PooledList<T>)known;
        PooledList<T> pool = new();
        pools[typeof(T)] = pool;
        return pool;
    }

    /// <summary>Discards all pools at the end of the match.</summary>
    internal void ClearAll()
    {
        hudTags.Clear();
        pools.Clear();
    }
}
