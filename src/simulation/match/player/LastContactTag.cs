namespace Simulation;

/// <summary>The last opponent who hit a player hard, and when.</summary>
public sealed class LastContactTag
{
    public ulong time;
    public MatchPlayer? player;

    public void CopyFrom(LastContactTag source)
    {
        time = source.time;
        player = source.player;
    }

    public void Clear()
    {
        time = 0;
        player = null;
    }
}
