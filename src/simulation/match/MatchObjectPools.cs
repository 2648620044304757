namespace Simulation;

/// <summary>Pools of records that a match reuses: in its steps, and between two ticks in the code that displays it. A record that
/// is sent with a signal returns to its pool after all listeners have received it.</summary>
public sealed class MatchObjectPools
{
    readonly Dictionary<Type, object> pools = [];

    /// <summary>Messages for the strip below the scoreboard.</summary>
    public readonly PooledList<StrategyEventMessage> hudTags = new();

    /// <summary>For types that only the displaying code knows.</summary>
    public PooledList<T> Of<T>() where T : ResettableItem, new()
    {
        if (pools.TryGetValue(typeof(T), out object? known)) return (PooledList<T>)known;
        PooledList<T> pool = new();
        pools[typeof(T)] = pool;
        return pool;
    }

    /// <summary>Called at the end of the match.</summary>
    public void ClearAll()
    {
        hudTags.Clear();
        pools.Clear();
    }
}
