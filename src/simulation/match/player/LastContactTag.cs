namespace Simulation;

/// <summary>The last opponent who hit a player hard, and when.</summary>
sealed class LastContactTag
{
    public ulong time;
    public MatchPlayer? player;

    public void CopyFrom(LastContactTag source) => CopyPlan.CopyAll(source, this);

    public void Clear()
    {
        time = 0;
        player = null;
    }
}
