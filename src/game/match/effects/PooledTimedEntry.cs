using Simulation;

namespace Game;

/// <summary>A callback after a certain time of live play.</summary>
public sealed class PooledTimedEntry : ResettableItem
{
    /// <summary>Start and end of the waiting time, in ms of live play.</summary>
    public ulong startClock, endClock;
    /// <summary>The skill event that requested the callback.</summary>
    public SkillDefine? skill;
    public event Action<PooledTimedEntry>? callback;

    /// <summary>Whether the waiting time is over, or the clock was set back, as by a lesson that restarts.</summary>
    internal bool IsDue(ulong now) => now >= endClock || now < startClock;

    /// <summary>Invokes the callback, and returns the entry to its pool.</summary>
    internal void Finish()
    {
        callback?.Invoke(this);
        Reset();
    }

    public override void Reset()
    {
        (startClock, endClock, skill, callback) = (0, 0, null, null);
        base.Reset();
    }
}
