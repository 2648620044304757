namespace Simulation;

/// <summary>What `idlelevel` in a clip file says: how somebody stands. Clips without it are no stands for a while: they lead
/// elsewhere.</summary>
public static class IdleLevel
{
    public const int None = 0, Relaxed = 1, BeforeKickOff = 2, Ready = 3, HandsOnThighs = 4, LooksRound = 5, LowWithArmsOut = 6,
        InWall = 7;
}
