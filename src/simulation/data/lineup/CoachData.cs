namespace Simulation;

public sealed class CoachData : IComparable<CoachData>
{
    public int DatabaseID;

    /// His special tactic routine, a key of the line-up's `CoachTacticRoutine`; 0 or less: none.
    public int SPTactic;

    /// Coaches have no order.
    public int CompareTo(CoachData? other) => 0;
}
