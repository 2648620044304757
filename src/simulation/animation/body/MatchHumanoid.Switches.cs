namespace Simulation;

// What a footballer's body does beside playing its clips, each to be switched off by itself: saved under `./play --watch`, the
// match that runs shows at once what it is good for.
public sealed partial class MatchHumanoid
{
    /// <summary>A clip that runs may be cut short for a better one.</summary>
    static bool InterruptionOn => true;
    /// <summary>Also for one of the same kind: a run, a touch of the dribbler, a trap.</summary>
    static bool MovementRequeueOn => true;
    static bool BallControlRequeueOn => true;
    static bool TrapRequeueOn => true;

    /// <summary>A body that has run into the ball plays it.</summary>
    static bool ControlledCollisionOn => true;

    /// <summary>A dribbler's steps end where his ball will be.</summary>
    static bool ApproachCorrectionOn => true;
    /// <summary>The body is moved only part of the way to the ball; the foot makes up for the rest.</summary>
    static bool ContactCorrectionOn => true;
    /// <summary>It is not moved at all.</summary>
    static bool ContactCorrectionZeroOn => false;

    /// <summary>A clip takes over the pose and the turn that the last one left.</summary>
    static bool SmoothClipTransitions => true;
    static readonly SFix startRotationGain = SFix.kOne;
    static SFix StartRotationLimit => SmoothClipTransitions ? headingCorrectionLimit : SFix.kZero;
    /// <summary>The turn at the end of a clip with a touch begins with the clip, not after the touch.</summary>
    static bool EndRotationFromStartOn => false;
}
