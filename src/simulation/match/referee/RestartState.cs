namespace Simulation;

/// <summary>The restart that is under way, or the last one. A match has one and hands it out by reference. Times in ms of match
/// time.</summary>
public sealed class RestartState
{
    /// <summary>Awarded, and play does not run again yet.</summary>
    public bool active;
    public SetPieceType kind;
    public int takerSide;
    public ulong awardTime;
    /// <summary>When a side may get the pause it asked for; 0: not this time.</summary>
    public ulong pauseCheckTime;
    /// <summary>When players and ball are put in place.</summary>
    public ulong startTime;
    /// <summary>When the taker may play.</summary>
    public ulong beginTime;
    /// <summary>When somebody has to play; 0 until the taker may.</summary>
    public ulong takeDeadline;
    public FixVector3 position;
    public MatchPlayer? taker;
    /// <summary>This kick-off opens a period.</summary>
    public bool periodStart;
    public bool afterGoal;

    public void CopyFrom(RestartState other) => CopyPlan.CopyAll(other, this);
}
