namespace Simulation;

/// <summary>How good a place on the pitch would be for a player to run to. Sorts the best first.</summary>
public sealed class CandidatePositionScore : IComparable<CandidatePositionScore>
{
    public int index;
    public SFix score1;
    public SFix score2;
    public SFix score3;
    public SFix score4;
    public SFix score5;
    public SFix total;

    public int CompareTo(CandidatePositionScore? other) => other is null ? 1 : other.total.CompareTo(total);
}
