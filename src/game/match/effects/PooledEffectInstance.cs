using Simulation;

namespace Game;

/// <summary>A skill's effect at a player's feet.</summary>
public sealed class PooledEffectInstance : ResettableItem
{
    public string effectName = "";
    /// <summary>Size in tenths of the original.</summary>
    public int scaleTenths;
    /// <summary>Start and end of the effect, in ms of live play.</summary>
    public ulong startClock, endClock;
    public Node? effectTransform;

    public override void Reset()
    {
        PlayerEffects.ReleaseEffectObject(effectName, effectTransform);
        (effectName, scaleTenths, startClock, endClock, effectTransform) = ("", 0, 0, 0, null);
        base.Reset();
    }
}
