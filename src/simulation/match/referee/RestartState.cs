namespace Simulation;

/// <summary>The current restart, or the last one. A match has a single instance, which it hands out by reference. Times in ms of
/// match time.</summary>
public sealed class RestartState
{
    /// <summary>Whether a restart has been awarded and play has not resumed yet.</summary>
    public bool active;
    public SetPieceType kind;
    public int takerSide;
    public ulong awardTime;
    /// <summary>When a requested time-out may be granted; 0: not at this restart.</summary>
    internal ulong pauseCheckTime;
    /// <summary>When players and ball are placed.</summary>
    public ulong startTime;
    /// <summary>When the taker may play the ball.</summary>
    public ulong beginTime;
    /// <summary>When the taker must have played the ball; 0 until he may.</summary>
    public ulong takeDeadline;
    public FixVector3 position;
    public MatchPlayer? taker;
    /// <summary>Whether this kick-off starts a period.</summary>
    internal bool periodStart;
    public bool afterGoal;

    public void CopyFrom(RestartState other) => CopyPlan.CopyAll(other, this);
}
