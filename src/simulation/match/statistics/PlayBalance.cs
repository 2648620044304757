namespace Simulation;

/// <summary>Which way play has gone over the last 6 s: negative while the team that defends the goal at negative x was on
/// top.</summary>
public sealed class PlayBalance
{
    readonly CircularBuffer<SFix> balanceWindow = new(600);
    SFix balanceSum;

    public SFix GetAverageBalance() => balanceWindow.Count() == 0 ? default : balanceSum / balanceWindow.Count();

    public void Add(SFix lean)
    {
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
