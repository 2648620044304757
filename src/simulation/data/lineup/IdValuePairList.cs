namespace Simulation;

/// <summary>The ID of a property with its value.</summary>
public readonly record struct IdValuePair(int id, int value);

public sealed class IdValuePairList
{
    public List<IdValuePair> Pairs { get; } = [];

    public void Add(int id, int value) => Pairs.Add(new(id, value));

    /// <summary>Adds pairs from two columns of a table.</summary>
    public void Add(IEnumerable<int> ids, IEnumerable<int> values)
    {
        foreach (var (id, value) in ids.Zip(values)) Add(id, value);
    }
}
