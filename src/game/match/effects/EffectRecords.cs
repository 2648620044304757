using Simulation;

namespace Game;

/// <summary>An effect attached to a player or to the ball.</summary>
public class TimedEffectRecord : TimedRecord
{
    public string effectName = "";
    /// <summary>Key of the player in replays; empty for the ball.</summary>
    public string tag = "";
    public Node? effectTransform;
    /// <summary>Start time in ms of live play.</summary>
    public ulong shownAt;
    /// <summary>Name of the player who caused the effect.</summary>
    public string label = "";
    /// <summary>Number in the match of the player to whom the effect belongs.</summary>
    public int variant;
    /// <summary>Whether the effect ends with the next frame.</summary>
    public bool viewFlag;
    /// <summary>Whether replays show the effect.</summary>
    public bool requestFlag = true;

    public override void Reset()
    {
        (effectName, tag, label, effectTransform, shownAt) = ("", "", "", null, 0);
        (variant, viewFlag, requestFlag) = (0, false, true);
        base.Reset();
    }
}

/// <summary>A skill's effect at a player's feet.</summary>
public sealed class PooledEffectInstance : ResettableItem
{
    public string effectName = "";
    /// <summary>10: original size.</summary>
    public int scaleTenths;
    /// <summary>In ms of live play.</summary>
    public ulong startClock, endClock;
    public Node? effectTransform;

    public override void Reset()
    {
        PlayerEffects.ReleaseEffectObject(effectName, effectTransform);
        (effectName, scaleTenths, startClock, endClock, effectTransform) = ("", 0, 0, 0, null);
        base.Reset();
    }
}

/// <summary>A callback after a certain time of live play.</summary>
public sealed class PooledTimedEntry : ResettableItem
{
    /// <summary>When the waiting time begins and ends.</summary>
    public ulong startClock, otherClock;
    /// <summary>The skill event that requested the callback.</summary>
    public SkillDefine? skill;
    public event Action<PooledTimedEntry>? callback;

    /// <summary>Whether the waiting time is over, or the clock was set back, as by a lesson that restarts.</summary>
    internal bool IsDue(ulong now) => now >= otherClock || now < startClock;

    /// <summary>Returns the entry to its pool afterwards.</summary>
    internal void Finish()
    {
        callback?.Invoke(this);
        Reset();
    }

    public override void Reset()
    {
        (startClock, otherClock, skill, callback) = (0, 0, null, null);
        base.Reset();
    }
}
