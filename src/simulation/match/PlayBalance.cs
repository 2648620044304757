namespace Simulation;

/// <summary>How play has leaned over the last 6 s: below 0 towards the goal at negative x.</summary>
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
