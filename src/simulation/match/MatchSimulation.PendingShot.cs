namespace Simulation;

public sealed partial class MatchSimulation
{
    /// A shot is on target; now it is the keeper's.
    public void SetPendingShot(MatchPlayer shooter, int side)
    {
        pairEvent ??= new PlayerPairEvent();
        pairEvent.isFree = false;
        pairEvent.shooter = shooter;
        pairEvent.shotTime = stepClock;
        pairEvent.sideCounter = statistics.GetGoalCount(side);
        pairEvent.side = side;
        pairEvent.keeper = null;
    }
}
