namespace Simulation;

/// <summary>A requested kick and how it is carried out: the direction and power of the ball, and its receiver.</summary>
public sealed class PlayerPairMotion
{
    public FixVector3 aimDirection;
    /// <summary>Requested power, from 0 to 1.</summary>
    public SFix power;
    /// <summary>How far the direction is corrected towards the receiver or, for shots, the goal: from 0 (not at all) to
    /// 1.</summary>
    internal SFix autoDirection;
    /// <summary>How far the length of a pass is adjusted to the distance of the receiver: from 0 (not at all) to 1.</summary>
    internal SFix autoPower;
    /// <summary>Unit vector of the kick in three dimensions.</summary>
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
