using Simulation;

namespace Game;

/// <summary>An effect that hangs on a player or on the ball.</summary>
public class TimedEffectRecord : TimedRecord
{
    public string effectName = "";
    /// <summary>On whom it is, as replays call him; empty on the ball.</summary>
    public string tag = "";
    public Node? effectTransform;
    /// <summary>Since when, in ms of live play.</summary>
    public ulong shownAt;
    /// <summary>From whom he has it, by name.</summary>
    public string label = "";
    /// <summary>Whose it is, by his number in the match.</summary>
    public int variant;
    /// <summary>It goes in the next picture.</summary>
    public bool viewFlag;
    /// <summary>Replays show it too.</summary>
    public bool requestFlag = true;

    public override void Reset()
    {
        (effectName, tag, label, effectTransform, shownAt) = ("", "", "", null, 0);
        (variant, viewFlag, requestFlag) = (0, false, true);
        base.Reset();
    }
}

/// <summary>What a skill shows at somebody's feet.</summary>
public sealed class PooledEffectInstance : ResettableItem
{
    public string effectName = "";
    /// <summary>10: as large as it was made.</summary>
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

/// <summary>Something that is to happen when so much of live play has gone by.</summary>
public sealed class PooledTimedEntry : ResettableItem
{
    /// <summary>From when it waits, and until when.</summary>
    public ulong startClock, otherClock;
    /// <summary>The event of a skill that asked for it.</summary>
    public SkillDefine? skill;
    public event Action<PooledTimedEntry>? callback;

    /// <summary>A lesson that begins anew sets the clock back.</summary>
    internal bool IsDue(ulong now) => now >= otherClock || now < startClock;

    /// <summary>Then it is free for the next one.</summary>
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
