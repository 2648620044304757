namespace Simulation;

public sealed class CoachData : IComparable<CoachData>
{
    public int DatabaseID;

    /// <summary>The coach's special tactic routine, a key of `TeamData.CoachTacticRoutine`; 0 or less: none.</summary>
    public int SPTactic;

    /// <summary>Always returns 0, because coaches have no order.</summary>
    public int CompareTo(CoachData? other) => 0;
}
