namespace Simulation;

/// A foul that is being judged, or a card that still has to be shown.
public sealed class FoulRecord
{
    public MatchPlayer? offender;
    public MatchPlayer? victim;
    /// 0: no foul, 1: foul, 2: yellow card, 3: red card.
    public int severity;
    /// Play goes on for now.
    public bool advantage;
    public bool advantageShown;
    public ulong time;
    public FixVector3 position;
    /// Awarded, or nothing happened since.
    public bool handled;
}
