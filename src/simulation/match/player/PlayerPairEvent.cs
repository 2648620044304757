namespace Simulation;

/// A shot on target that waits for its outcome: if the keeper deals with it, he is credited with a save.
public sealed class PlayerPairEvent : ResettableItem
{
    public MatchPlayer? shooter;
    public ulong shotTime;
    /// How long after the shot, in ms, a touch of the keeper still counts as a save.
    public ulong window = 3000;
    /// Shots on target of the shooter's side when this one was counted.
    public int sideCounter;
    public int side;
    public ulong keeperTime;
    public MatchPlayer? keeper;

    public override void Reset()
    {
        base.Reset();
        shooter = keeper = null;
        shotTime = keeperTime = 0;
        sideCounter = side = 0;
    }

    public void CopyFrom(PlayerPairEvent other)
    {
        isFree = other.isFree;
        shooter = other.shooter;
        shotTime = other.shotTime;
        window = other.window;
        sideCounter = other.sideCounter;
        side = other.side;
        keeperTime = other.keeperTime;
        keeper = other.keeper;
    }
}
