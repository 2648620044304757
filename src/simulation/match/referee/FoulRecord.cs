namespace Simulation;

/// <summary>A foul that is being judged, or a card that still has to be shown.</summary>
public sealed class FoulRecord
{
    public MatchPlayer? offender;
    public MatchPlayer? victim;
    /// <summary>0: no foul, 1: foul, 2: yellow card, 3: red card.</summary>
    public int severity;
    /// <summary>Play goes on for now.</summary>
    public bool advantage;
    public bool advantageShown;
    public ulong time;
    public FixVector3 position;
    /// <summary>Awarded, or nothing happened since.</summary>
    public bool handled;
}
