namespace Simulation;

/// <summary>How play has leaned over the last 6 s: below 0 towards the goal at negative x.</summary>
public sealed class PlayBalance
{
    readonly CircularBuffer<SFix> leans = new(600);
    SFix sum;

    public SFix GetAverageBalance() => leans.Count() == 0 ? default : sum / leans.Count();

    public void Add(SFix lean)
    {
        if (leans.IsFull()) sum -= leans.GetOldest();
        leans.Add(lean);
        sum += lean;
    }

    public void Clear()
    {
        leans.Clear();
        sum = default;
    }
}
