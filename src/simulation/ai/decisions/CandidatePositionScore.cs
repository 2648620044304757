namespace Simulation;

/// <summary>Scores of a position that a player could run to. Sorts by total, highest first.</summary>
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
