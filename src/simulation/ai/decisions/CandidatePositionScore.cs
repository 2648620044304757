namespace Simulation;

/// <summary>Rates a position that a player could run to. Sorts by total, highest first.</summary>
public sealed class CandidatePositionScore : IComparable<CandidatePositionScore>
{
    public int index;
    public SFix total;

    public int CompareTo(CandidatePositionScore? other) => other is null ? 1 : other.total.CompareTo(total);
}
