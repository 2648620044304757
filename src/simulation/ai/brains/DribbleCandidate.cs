namespace Simulation;

/// <summary>A player of some list, to be sorted by whatever `key` measures. Sort with `StableSort`: equal keys keep the list's
/// order.</summary>
public readonly record struct DribbleCandidate(long key, int index) : IComparable<DribbleCandidate>
{
    public int CompareTo(DribbleCandidate other) => key.CompareTo(other.key);
}
