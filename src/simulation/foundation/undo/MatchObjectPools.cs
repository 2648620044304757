namespace Simulation;

/// The records that steps of one match use again and again.
public sealed class MatchObjectPools
{
    public readonly PooledList<StrategyEventMessage> HudTags = new();

    public void ClearAll()
    {
        HudTags.Clear();
    }
}
