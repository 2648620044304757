namespace Simulation;

/// <summary>A list index and the value to sort it by. Sort with `StableSort`, so that equal keys keep the list's order.</summary>
public readonly record struct DribbleCandidate(long key, int index) : IComparable<DribbleCandidate>
{
    public int CompareTo(DribbleCandidate other) => key.CompareTo(other.key);
}
