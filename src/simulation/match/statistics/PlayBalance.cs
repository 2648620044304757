namespace Simulation;

/// <summary>Which team was on top over the last 6 s: below 0 the one that defends the goal at negative x, above 0 the other
/// one.</summary>
sealed class PlayBalance
{
    [Scratch] readonly MatchSimulation match;
    readonly CircularBuffer<SFix> balanceWindow = new(600);
    SFix balanceSum;

    internal PlayBalance(MatchSimulation match) => this.match = match;

    internal SFix GetAverageBalance() => balanceWindow.Count() == 0 ? default : balanceSum / balanceWindow.Count();

    /// <summary>Adds the current step, unless the ball is out of play or both teams are equally close to it.</summary>
    public void Update()
    {
        if (!match.IsHoldFlagSet() || match.GetControlSide() < 0) return;
        SFix lean = default;
        for (int side = 0; side < 2; side++)
        {
            MatchTeam team = match.GetTeam(side)!;
            lean += (team.GetSmoothedControlRatio() - SFix.kHalf) * team.GetDefendedSide();
        }
        if (balanceWindow.IsFull()) balanceSum -= balanceWindow.GetOldest();
        balanceWindow.Add(lean);
        balanceSum += lean;
    }

    public void Clear()
    {
        balanceWindow.Clear();
        balanceSum = default;
    }
}
