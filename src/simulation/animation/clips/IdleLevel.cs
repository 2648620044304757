namespace Simulation;

/// <summary>Stances of a standing player: the values of the clip property "idlelevel". `None`: the clip shows no stance but, for
/// example, a turn on the spot.</summary>
public static class IdleLevel
{
    public const int None = 0, Relaxed = 1, BeforeKickOff = 2, Ready = 3, HandsOnThighs = 4, LookingAround = 5,
        CrouchingArmsOut = 6, InWall = 7;
}
