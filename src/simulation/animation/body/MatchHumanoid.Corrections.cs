namespace Simulation;

// Moves the path of the current clip towards the ball.
public sealed partial class MatchHumanoid
{
    /// <summary>Whether the player does not have the ball, or is not the controlled player of his team. Clips of such players are
    /// not corrected towards the ball.</summary>
    bool IsNotControlledCarrier() => team.GetControlledPlayer() != footballer || match.GetPossessionPlayer() != footballer;

    /// <summary>Returns the offset that moves the end of a clip without a touch onto the path of the loose ball, so that the
    /// dribbler reaches it.</summary>
    FixVector3 ComputeApproachCorrection()
    {
        var clip = currentAnim.anim;
        if (!ApproachCorrectionOn || IsNotControlledCarrier() || HasContactFrame() || currentAnim.HasSpecialState()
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
        var ball = PredictBall((uint)meeting);
        var offset = BallBodyContact.GetDribbleBallOffset(velocity.Magnitude().ToMetres(), clip.GetEndFacingOffset(),
            ball.z.ToMetres());
        var target = end + FixVector3.FromSVector3(offset).RotateXY(heading);
        ball = ball.FlattenZ();

        FixVector3 correction;
        if (footballer.Reach.CanPlayBall)
        {
            correction = ball - target;
        }
        else
        {
            var ballNow = PredictBall(0).FlattenZ();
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
        return correction.NormalizedOr(default).WithLength(Math.Max(0, correction.Magnitude() - deadZone));
    }

    /// <summary>Steers a sliding tackle towards the predicted position of the ball until the touch.</summary>
    void SlideAfterBall(ulong now)
    {
        // 0.07 m per step, which is 7 m/s.
        const long maxOffset = 700;
        if (currentAnim.clockMark <= now) return;
        FixVector3 ball = PredictDribbledBall((uint)(currentAnim.clockMark - now)).FlattenZ();
        ApplyTargetPoint((ball - currentAnim.fitTarget - currentAnim.touchOffset).FlattenZ().ClampedMagnitude(maxOffset));
    }

    /// <summary>Applies this step's share of the corrections that move the body to the ball during the clip.</summary>
    void UpdateContactCorrections()
    {
        var running = currentAnim;
        int frameCount = running.anim.GetFrameCount();
        motion.contactCorrectionVelocity = motion.driftCorrectionVelocity = default;
        if (running.HasContactFrame() && running.contactFrame >= running.frame)
        {
            int duration = (running.contactFrame - running.startFrame + 1) * 10;
            var correction = running.contactCorrectionTarget * (running.time - running.startFrame * 10) / duration;
            motion.contactCorrectionVelocity = (correction - running.contactCorrection) * 100;
            running.contactCorrection = correction;
        }
        else if (!running.HasContactFrame() && running.frame < frameCount && running.driftCorrectionTarget != default)
        {
            // The correction is applied 10% faster than average in the middle of the clip, and 10% slower at its ends.
            int duration = frameCount * 10;
            SFix bell = (SFix.Cos((running.time / duration - SFix.kHalf) * SFix.kPiTimes2) + SFix.kOne) * SFix.kDotOne
                + SFix.kDotNine;
            motion.driftCorrectionVelocity = running.driftCorrectionTarget * bell * 1000 / duration;
            running.driftCorrection += motion.driftCorrectionVelocity / 100;
        }
        BlendHeadingOffsets(frameCount);
    }

    /// <summary>Updates `headingOffset`. In a clip with a touch, the correction at the start of the clip fades out before the
    /// touch, within 16 frames at most, and the correction at the end fades in after the touch. In other clips, the second
    /// replaces the first within 16 frames.</summary>
    void BlendHeadingOffsets(int frameCount)
    {
        var running = currentAnim;
        SFix start = SFix.Min(1, running.time / (Math.Min(16, frameCount) * 10));
        SFix end = start;
        if (running.HasContactFrame())
        {
            start = SFix.Min(1, running.time / (Math.Min(16, running.contactFrame + 1) * 10));
            if (!EndRotationFromStartOn) end = running.contactFrame < running.frame
                ? (running.time - running.contactFrame * 10) / ((running.anim.EffectiveFrameCount - running.contactFrame) * 10)
                : SFix.kZero;
        }
        running.headingOffset = running.headingOffsets.first * (SFix.kOne - start) + running.headingOffsets.second * end;
    }
}
