namespace Simulation;

// Optional behaviour of players' bodies. While `./play --watch` runs, change a value and save the file to see its effect.
public sealed partial class MatchHumanoid
{
    /// <summary>Whether the current clip may be interrupted by a better one.</summary>
    static bool InterruptionOn => true;
    /// <summary>Whether movement, dribble touches and traps may also be interrupted by a clip of the same kind.</summary>
    static bool MovementRequeueOn => true;
    static bool BallControlRequeueOn => true;
    static bool TrapRequeueOn => true;

    /// <summary>Whether a body that runs into the ball plays it.</summary>
    internal static bool ControlledCollisionOn => true;

    /// <summary>Whether a dribbler's clips are corrected to end where the ball will be.</summary>
    static bool ApproachCorrectionOn => true;
    /// <summary>Whether the body is moved only part of the way to the ball, and the foot reaches for the rest.</summary>
    internal static bool ContactCorrectionOn => true;
    /// <summary>Whether the body is not moved towards the ball at all.</summary>
    internal static bool ContactCorrectionZeroOn => false;
    /// <summary>Whether the heading correction at the end of a clip starts with the clip instead of after the touch.</summary>
    static bool EndRotationFromStartOn => false;
}
