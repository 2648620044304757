namespace Simulation;

/// <summary>A foul that the referee is judging, or a card that he still has to show.</summary>
sealed class FoulRecord
{
    public MatchPlayer? offender;
    public MatchPlayer? victim;
    /// <summary>0: no foul, 1: foul, 2: yellow card, 3: red card.</summary>
    internal int severity;
    /// <summary>Whether the referee is playing advantage.</summary>
    public bool advantage;
    internal bool advantageShown;
    public ulong time;
    public FixVector3 position;
    /// <summary>Whether a restart has been awarded for the foul, or there is no foul.</summary>
    public bool handled;
}
