namespace Simulation;

/// <summary>Penalty shoot-out: five penalties per team in turn, fewer if one team can no longer catch up, then one each until
/// only one of them scores.</summary>
public sealed class ShootOut
{
    const int kRegularKicks = 5;

    readonly int[] taken = new int[2], scored = new int[2];

    /// <summary>Whether the shoot-out has begun and is not decided yet.</summary>
    public bool IsOn { get; private set; }

    public bool HasBegun => IsOn || taken[0] > 0;

    /// <summary>Team whose turn it is. All penalties are taken at one goal, which the other team defends.</summary>
    public int Side { get; private set; }

    internal int GetTaken(int side) => taken[side];
    public int GetScored(int side) => scored[side];
    public int GetLead(int side) => scored[side] - scored[1 - side];

    internal bool IsDecided
    {
        get
        {
            int kicksPerTeam = Math.Max(kRegularKicks, Math.Max(taken[0], taken[1])), lead = GetLead(0);
            return lead > kicksPerTeam - taken[1] || -lead > kicksPerTeam - taken[0];
        }
    }

    internal void NextTurn()
    {
        IsOn = true;
        Side = taken[0] > taken[1] ? 1 : 0;
    }

    public void Count(bool isGoal)
    {
        taken[Side]++;
        if (isGoal) scored[Side]++;
        if (IsDecided) IsOn = false;
    }

    public void Reset()
    {
        IsOn = false;
        Side = 0;
        Array.Clear(taken);
        Array.Clear(scored);
    }
}
