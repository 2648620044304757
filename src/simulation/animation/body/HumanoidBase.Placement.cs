namespace Simulation;

public partial class HumanoidBase
{
    const long MaxImpulse = 1000;

    /// <summary>Places the body, standing, and turned toward a point.</summary>
    public void SetPositionAndDirection(FixVector3 position, FixVector3 lookAtPoint)
    {
        var direction = (lookAtPoint - position).NormalizedOr(FixVector3.NegUnitY);
        SFix heading = AnimationLibrary.ToHeading(direction.HeadingAngle());

        clipStartPosition = predictedPosition = previousPosition = position;
        clipStartHeading = predictedHeading = heading;
        interruptCooldown = 0;

        motion.position = position;
        motion.heading = heading;
        motion.direction = FixVector3.NegUnitY.RotateXY(heading);
        motion.speed = default;
        motion.gait = Gait.Idle;
        motion.velocity = motion.measuredVelocity = default;
        motion.contactCorrectionVelocity = motion.driftCorrectionVelocity = motion.pushVelocity = default;
        motion.snappedLocalFacing = motion.facing = motion.localFacing = FixVector3.NegUnitY;
        motion.footSide = FootSide.Right;

        int idle = FindIdleClip();
        var clip = library.GetClip(idle);
        currentAnim.Restart(clip, idle, match.GetMatchTimeMs());
        // Players who are placed together must not breathe in step. Whoever starts in the middle of the clip still stands
        // on his place; hips sink and rise in it, the body's place stays on the ground.
        var path = clip.GetClipPoints();
        currentAnim.frame = match.Random.RandomInt(0, clip.GetFrameCount() - 1);
        currentAnim.time = currentAnim.frame * GameDefines.kAnimIntervalMS;
        foreach (var point in path) currentAnim.positions.Add((point - path[currentAnim.frame]).FlattenZ());

        previousActionType = PlayerActionType.None;
        interruption = InterruptionReason.None;
        tripType = 0;
        tripDirection = default;
        impulse = default;
        exertion = default;

        animPlayback.position = position;
        animPlayback.heading = heading;
        PublishPlacement();
    }

    /// <summary>The next picture already shows the new place.</summary>
    protected void PublishPlacement()
    {
        WriteClipPlayback();
        publishedPlayback.CopyFrom(animPlayback);
    }

    /// <summary>Turns the body toward a point where it stands.</summary>
    public void SetDirection(FixVector3 lookAtPoint)
    {
        ForgetPerception();
        SetPositionAndDirection(motion.position, lookAtPoint);
    }

    protected virtual void ForgetPerception() => evaluator = null;

    /// <summary>He stands there from now on, and goes on with what he does.</summary>
    public void OverridePosition(FixVector3 position) => clipStartPosition = motion.position = position;

    /// <summary>Pushes the body by an offset; the clip goes on.</summary>
    public void ApplyTargetPoint(FixVector3 offset)
    {
        predictedPosition += offset;
        clipStartPosition += offset;
        motion.position += offset;
        motion.pushVelocity += offset * 100;
        impulse += offset;
        if (impulse.Magnitude() > MaxImpulse) impulse = impulse.Normalized() * SFix.kDotOne;
        currentAnim.touchOffset += offset;
    }

    /// <summary>A path that starts faster than the clip by `extraSpeed` (10000 = 1 m/s) and falls back to it by the
    /// touch.</summary>
    public void BuildBoostedPath(AnimClip clip, List<FixVector3> output, List<FixVector3> clipPoints, long currentSpeed,
        long extraSpeed, int startFrame, int contactFrame, int endFrame)
    {
        int fade = Math.Min(9, contactFrame - startFrame);
        SFix slope = SFix.FromInt(-extraSpeed) / (fade * fade);
        SFix pace = GetPace();
        FixVector3 place = default;
        for (int i = 0; i < endFrame - startFrame; i++)
        {
            var velocity = GetPathVelocity(clipPoints, startFrame + i, 0).RotateXY(selectionHeading);
            int faded = Math.Min(fade, i);
            long speed = (long)(slope * (faded * faded) + SFix.FromInt(extraSpeed) + SFix.FromInt(velocity.Magnitude()));
            var step = velocity.NormalizedOr(default) * speed / 1000000;
            // The first point is reached in one step whatever his pace; a longer one would read as a sprint.
            place += i == 0 ? step : step * pace;
            output.Add(place);
        }
    }

    /// <summary>Steps of an agile player are shorter: 1 over his agility factor.</summary>
    SFix GetPace() => (player is MatchPlayer footballer ? footballer.GetInverseAgilityFactor() : SFix.kOne) / agilityFactor;
}
