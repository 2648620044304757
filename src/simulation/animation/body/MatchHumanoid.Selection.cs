/*
 * Carries a command from request to running clip by handing the work to helpers. The selector
 * gathers the candidates, contacts plans how a ball action meets the ball, and paths evaluates the
 * clips of other actions. The resulting ContactPlan holds the clip, its entry frame and its
 * corrections, and StartClip copies it into currentAnim. Until the old special move is ended,
 * SelectAnim can still return false and let the current clip run on.
 */
namespace Simulation;

public sealed partial class MatchHumanoid
{
    /// <summary>Starts the clip that carries out the command best. Returns false if there is none, or if the current clip should
    /// continue.</summary>
    internal override bool SelectAnim(PlayerCommand command, InterruptionReason reason, bool kickRequested)
    {
        if (!CanAcceptRequest(command, reason)) return false;
        if (command.desiredLookAt.z != 0) MatchDebugLog.Log("desired look at direction height != 0");
        ApplyClipStartState(reason);
        if (!selector.FindCandidates(command, reason)) return false;

        FixVector3 lookDirection = GetWantedLook(command);
        bool playsBall = command.actionType is not (PlayerActionType.Movement or PlayerActionType.Trip
            or PlayerActionType.Special or PlayerActionType.Charge);
        // Both branches give a plan. A ball action without a usable clip has clip -1, while other
        // actions take the first candidate and leave the rest of the plan at None.
        ContactPlan plan = playsBall
            ? contacts.ChooseBallActionClip(command, kickRequested, lookDirection)
            : ContactPlan.None with { clip = candidates.Clips[0] };
        if (plan.clip == -1) return false;
        AnimClip clip = library.GetClip(plan.clip);
        if (reason == InterruptionReason.Interruption && ContinuesAsBefore(clip, command))
        {
            MatchDebugLog.LogTrace("clip refused: same end direction (type: {0})", command.actionType);
            return false;
        }
        // Ball actions already have their turn value from the plan; for the others it is worked
        // out only once the clip has been accepted.
        if (!playsBall)
            plan.turnValue = paths.EvaluateClipForCommand(clip, command, command.desiredDirection * command.desiredVelocity,
                lookDirection);

        // Read before StartClip, while currentAnim still has the old command. A PowerDribble
        // counts as ended only if the old clip was BallControl.
        SpecialMoveCommand ending = currentAnim.command.specialMoves;
        bool dribbles = currentAnim.command.actionType == PlayerActionType.BallControl;
        if (ending != SpecialMoveCommand.None && ((ending & SpecialMoveCommand.PowerDribble) == 0 || dribbles))
            footballer.OnAnimationEnd(ending);
        StartClip(command, reason, plan);
        return true;
    }

    /// <summary>Returns the direction from where the body will be in 0.1 s to the point to look at, in body
    /// coordinates.</summary>
    FixVector3 GetWantedLook(PlayerCommand command)
    {
        // He looks straight ahead, negative y in body coordinates, if no point is given or if it
        // coincides with the body's coming position.
        if (!command.hasDesiredLookAt) return FixVector3.NegUnitY;
        FixVector3 bodySoon = motion.position + motion.velocity / 10;
        FixVector3 direction = (command.desiredLookAt - bodySoon).NormalizedOr(FixVector3.Zero);
        return direction == FixVector3.Zero ? FixVector3.NegUnitY : ToBodyFrame(direction);
    }

    /// <summary>
    /// BeginClip has to come first, as the lines after it fill in currentAnim for the new clip.
    /// </summary>
    void StartClip(PlayerCommand command, InterruptionReason reason, in ContactPlan plan)
    {
        BeginClip(command, plan.clip, reason);
        currentAnim.frame = currentAnim.startFrame = plan.entryFrame;
        // Frame and time must agree: a clip entered at frame 5 starts with five frame intervals
        // already elapsed.
        currentAnim.time = plan.entryFrame * GameDefines.kAnimIntervalMS;
        currentAnim.timeScaled = plan.timeScaled;
        currentAnim.rate = footballer.GetAgilityFactor();
        currentAnim.clockMark = plan.contactTime;
        currentAnim.contactFrame = plan.contactFrame;
        currentAnim.fitValue = plan.fitValue;
        currentAnim.fitTarget = plan.fitTarget;
        currentAnim.fitOffset = plan.fitOffset;
        currentAnim.contactCorrectionTarget = plan.contactCorrection;
        // For headers, a contact below the planned height counts as zero, so touchValue is not
        // negative.
        if (currentAnim.anim.HasTag(ClipTags.Header)) currentAnim.touchValue = Math.Max(plan.fitOffset.z, 0);
        if (HasContactFrame())
        {
            touchOnFixedPath = plan.isHopeless;
            footballer.SetHandsClipActive(plan.letsBallIn);
        }

        // Only movements may use the full limit for the turn at the start; every other action gets
        // half.
        SFix limit = command.actionType == PlayerActionType.Movement
            ? StartRotationLimit
            : StartRotationLimit * SFix.kHalf;
        currentAnim.headingOffsets = (GetStartTurn(limit), plan.turnValue);
        currentAnim.driftCorrectionTarget = ComputeApproachCorrection();
    }

    protected override int PlacedIdleLevel => selector.PlacedIdleLevel;
}
