namespace Simulation;

/// The restart that is under way, or the last one. A match has one and hands it out by reference. Times in ms of match time.
public sealed class RestartState
{
    /// Awarded, and play does not run again yet.
    public bool active;
    public SetPieceType kind;
    public int takerSide;
    public ulong awardTime;
    /// When a side may get the pause it asked for; 0: not this time.
    public ulong pauseCheckTime;
    /// When players and ball are put in place.
    public ulong startTime;
    /// When the taker may play.
    public ulong beginTime;
    /// When somebody has to play; 0 until the taker may.
    public ulong takeDeadline;
    public FixVector3 position;
    public MatchPlayer? taker;
    /// This kick-off opens a period.
    public bool periodStart;
    public bool afterGoal;

    public void CopyFrom(RestartState other)
    {
        active = other.active;
        kind = other.kind;
        takerSide = other.takerSide;
        awardTime = other.awardTime;
        pauseCheckTime = other.pauseCheckTime;
        startTime = other.startTime;
        beginTime = other.beginTime;
        takeDeadline = other.takeDeadline;
        position = other.position;
        taker = other.taker;
        periodStart = other.periodStart;
        afterGoal = other.afterGoal;
    }
}
