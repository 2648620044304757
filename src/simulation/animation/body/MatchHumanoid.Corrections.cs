namespace Simulation;

public sealed partial class MatchHumanoid
{
    /// <summary>Starts a clip whose path is in `fittedPoints`.</summary>
    void StartClip(PlayerCommand command, int clipIndex, InterruptionReason reason, in ContactPlan plan)
    {
        BeginClip(command, clipIndex, reason);
        if (command.actionType == PlayerActionType.Sliding) team.OnSlide();
        var clip = currentAnim.anim;
        currentAnim.frame = currentAnim.startFrame = plan.entryFrame;
        currentAnim.time = plan.entryFrame * GameDefines.kAnimIntervalMS;
        currentAnim.timeScaled = plan.timeScaled;
        currentAnim.rate = footballer.GetAgilityFactor();
        currentAnim.clockMark = plan.contactTime;
        currentAnim.contactFrame = plan.contactFrame;
        currentAnim.fitValue = plan.fitValue;
        currentAnim.fitTarget = plan.fitTarget;
        currentAnim.fitOffset = plan.fitOffset;
        currentAnim.contactCorrectionTarget = plan.contactCorrection;
        if (clip.HasTag(ClipTags.Header)) currentAnim.touchValue = Math.Max(plan.fitOffset.z, 0);

        SFix limit = command.actionType == PlayerActionType.Movement
            ? StartRotationLimit
            : StartRotationLimit * SFix.kHalf;
        currentAnim.headingOffsets = (GetStartTurn(clip, startRotationGain, limit), plan.turnValue);
        currentAnim.driftCorrectionTarget = ComputeApproachCorrection();
    }

    /// <summary>Whether the player is the controlled one of his team and has the ball. Only his clips are corrected towards the
    /// ball.</summary>
    bool IsControlledCarrier() => team.GetControlledPlayer() == footballer && match.GetPossessionPlayer() == footballer;

    /// <summary>Offset that moves the end of a clip without a touch onto the path of the loose ball, so that the dribbler reaches
    /// it.</summary>
    FixVector3 ComputeApproachCorrection()
    {
        var clip = currentAnim.anim;
        if (!ApproachCorrectionOn || !IsControlledCarrier() || HasContactFrame() || currentAnim.HasSpecialState()
            || currentAnim.actionType == PlayerActionType.Trip && clip.Info.tripType != 1 || !match.IsHoldFlagSet()
            || match.IsPlayStopped() || match.GetHolder() != null)
            return default;

        const int margin = 80;
        SFix pace = footballer.GetInverseAgilityFactor();
        int duration = (int)(pace * (clip.GetFrameCount() * 10));
        int reach = Math.Max((int)footballer.Reach.GetReachTime(), footballer.Reach.GetClampedReachTime());
        int meeting = Math.Max((int)(duration + pace * margin), reach);

        bool endsMoving = AnimationLibrary.GetSpeedClassA(clip.GetEndSpeed()) != Gait.Idle;
        if (meeting - duration - margin > (endsMoving ? 130 : 2000))
        {
            MatchDebugLog.Log("<color=blue>larger than maxEffectTimeThresholdMS</color>");
            return default;
        }

        var velocity = GetEndVelocity(currentAnim.positions);
        CalculatePredictedSituation(out var end, out SFix heading);
        var ball = evaluator!.GetPredictedPosition((uint)meeting, player);
        var offset = BallBodyContact.GetDribbleBallOffset(SFix.FromInt(velocity.Magnitude()) / 10000, clip.GetEndFacingOffset(),
            SFix.FromInt(ball.z) / 10000);
        var target = end + FixVector3.FromSVector3(offset).RotateXY(heading);
        ball = ball.FlattenZ();

        FixVector3 correction;
        if (footballer.Reach.CanPlayBall)
        {
            correction = ball - target;
        }
        else
        {
            var ballNow = evaluator.GetPredictedPosition(0, player).FlattenZ();
            if ((ball - ballNow).Magnitude() < 5000) return default;
            approachSegment.SetPoint(0, ballNow);
            approachSegment.SetPoint(1, ball);
            correction = ballNow + (ball - ballNow) * approachSegment.ProjectionParameter(target) - target;
        }
        long needed = (velocity + correction * 1000 / duration).Magnitude();
        if (needed > velocity.Magnitude() && needed > 100000) return default;
        return LimitApproach(correction, clip, endsMoving);
    }

    [Scratch] readonly FixSegment approachSegment = new();

    static FixVector3 LimitApproach(FixVector3 correction, AnimClip clip, bool endsMoving)
    {
        const long deadZone = 600;
        SFix speed = new(16, 10);
        if (endsMoving) speed = SFix.Min(speed, clip.GetEndSpeed() / 10);
        long limit = (long)(speed * clip.EffectiveFrameCount * 100);
        correction = correction.ClampedMagnitude(limit);
        return correction.NormalizedOr(default) * Math.Max(0, correction.Magnitude() - deadZone) / 10000;
    }
}
