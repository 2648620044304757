namespace Simulation;

/// A player to pick, by his place in the caller's list (-1: nobody) and what he is picked by. Sort with StableSort: equal
/// keys must fall alike on every machine.
public sealed class DribbleCandidate(long key, int index) : IComparable<DribbleCandidate>
{
    public long key = key;
    public int index = index;

    public int CompareTo(DribbleCandidate? other) => key.CompareTo(other!.key);
}
