namespace Simulation;

public partial class HumanoidBase
{
    const long MaxImpulse = 1000;

    /// <summary>Places the body so that it stands and faces a point.</summary>
    internal void SetPositionAndDirection(FixVector3 position, FixVector3 lookAtPoint)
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

        int idle = candidates.FindIdleClip(PlacedIdleLevel);
        var clip = library.GetClip(idle);
        currentAnim.Restart(clip, idle, match.GetMatchTimeMs());
        // Starts at a random frame, so that players who are placed together do not move in sync. The path is relative to the
        // position at that frame, so the body stays where it has been placed, and leaves out the height, because the hips move up
        // and down in the clip.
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

    /// <summary>Publishes the body's new position, which views show from the next frame on.</summary>
    protected void PublishPlacement()
    {
        WriteClipPlayback();
        publishedPlayback.CopyFrom(animPlayback);
    }

    /// <summary>Turns the body towards a point without moving it.</summary>
    internal void SetDirection(FixVector3 lookAtPoint)
    {
        ResetPerception();
        SetPositionAndDirection(motion.position, lookAtPoint);
    }

    protected virtual void ResetPerception() { }

    /// <summary>Moves the body to a position. Its clip continues.</summary>
    internal void OverridePosition(FixVector3 position) => clipStartPosition = motion.position = position;

    /// <summary>Pushes the body by an offset. Its clip continues.</summary>
    internal void ApplyTargetPoint(FixVector3 offset)
    {
        predictedPosition += offset;
        clipStartPosition += offset;
        motion.position += offset;
        motion.pushVelocity += offset * 100;
        impulse += offset;
        if (impulse.Magnitude() > MaxImpulse) impulse = impulse.Normalized() * SFix.kDotOne;
        currentAnim.touchOffset += offset;
    }
}
