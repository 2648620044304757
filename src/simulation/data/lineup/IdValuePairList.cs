namespace Simulation;

/// <summary>A property of the tables, and how much of it.</summary>
public readonly record struct IdValuePair(int id, int value);

public sealed class IdValuePairList
{
    public List<IdValuePair> Pairs { get; } = [];

    public void Add(int id, int value) => Pairs.Add(new(id, value));

    /// <summary>From two columns of a table.</summary>
    public void Add(IEnumerable<int> ids, IEnumerable<int> values)
    {
        foreach (var (id, value) in ids.Zip(values)) Add(id, value);
    }
}
