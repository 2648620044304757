namespace Simulation;

/// <summary>A requested kick and how it is carried out: the direction and power of the ball, and its receiver.</summary>
public sealed class PlayerPairMotion
{
    public FixVector3 aimDirection;
    /// <summary>Requested power, from 0 to 1.</summary>
    public SFix power;
    /// <summary>How much the direction is corrected towards the receiver, from 0 to 1.</summary>
    internal SFix autoDirection;
    /// <summary>How much the length is corrected towards the receiver, from 0 to 1.</summary>
    internal SFix autoPower;
    /// <summary>Unit direction, including height.</summary>
    public FixVector3 kickDirection;
    /// <summary>Power of the kick, from 0 to 1.</summary>
    public SFix kickPower;
    internal MatchPlayer? receiver;
    internal MatchPlayer? requestedReceiver;

    internal PlayerPairMotion() { }
    internal PlayerPairMotion(PlayerPairMotion other) => CopyFrom(other);

    internal void CopyFrom(PlayerPairMotion other) => CopyPlan.CopyAll(other, this);

    internal void Reset()
    {
        aimDirection = kickDirection = default;
        power = autoDirection = autoPower = kickPower = default;
        receiver = requestedReceiver = null;
    }
}
