namespace Simulation;

public partial class HumanoidBase
{
    static readonly SFix sprintTwistFrom = SFix.kPi / 8;
    static readonly SFix sprintTwist = new SFix(12, 100) * SFix.kPi;
    static readonly SFix walkTwist = new SFix(495, 1000) * SFix.kPi;

    /// <summary>Updates position, velocity and facing from the current frame of the clip.</summary>
    protected void UpdateMotionFromClip()
    {
        var clip = currentAnim.anim;
        var position = clipStartPosition + GetPathOffset() + currentAnim.Correction;

        if (currentAnim.frame > 12 || currentAnim.time > 120)
            motion.footSide = clip.EndsOnRightFoot() ? FootSide.Right : FootSide.Left;

        motion.measuredVelocity = (position - previousPosition) * 100;
        // Converts to the velocity at normal playback speed. The first step of a clip needs no conversion: it covers 10 ms at any
        // speed.
        if (currentAnim.timeScaled && currentAnim.frame != currentAnim.startFrame) motion.measuredVelocity /= currentAnim.rate;
        motion.velocity = motion.measuredVelocity - motion.contactCorrectionVelocity - motion.driftCorrectionVelocity -
            motion.pushVelocity * SFix.kHalf;
        long speed = motion.velocity.Magnitude();
        motion.speed = speed.ToMetres();
        motion.gait = AnimationLibrary.GetSpeedClassA(motion.speed);

        var bodyFacing = FixVector3.NegUnitY.RotateXYRaw(
            ToRawAngle(GetClipYaw() + clipStartHeading + currentAnim.headingOffset));
        if (clip.Info.EndsFaceDown)
            motion.direction = GetDirectionToNeck();
        else
            motion.direction = motion.gait != Gait.Idle ? motion.velocity.NormalizedBy(speed) : bodyFacing;
        motion.position = position;
        motion.heading = AnimationLibrary.ToHeading(motion.direction.HeadingAngle());

        UpdateFacing(bodyFacing);
        previousPosition = position;
    }

    FixVector3 GetPathOffset()
    {
        int index = currentAnim.frame - currentAnim.startFrame;
        if (index >= 0 && index < currentAnim.positions.Count) return currentAnim.InterpolatePath();
        var rotation = default(FixQuaternion);
        var offset = default(FixVector3);
        currentAnim.anim.SampleTrack("player", currentAnim.frame, ref rotation, ref offset, true, true);
        return offset.FlattenZ().RotateXYRaw(ToRawAngle(clipStartHeading));
    }

    SFix GetClipYaw()
    {
        var clip = currentAnim.anim;
        if (currentAnim.actionType == PlayerActionType.Deflect && clip.HasTag(ClipTags.KeepsFacing))
            return clip.GetEndMoveDirection();
        if (!currentAnim.timeScaled) return clip.GetBodyYaw(currentAnim.frame);
        var rotation = default(FixQuaternion);
        var position = default(FixVector3);
        clip.SampleTrackAtTime("body", currentAnim.time, ref rotation, ref position, true, false);
        rotation.ToEulerAngles(out _, out _, out SFix yaw);
        return yaw;
    }

    /// <summary>Returns the direction of a body that lies face down: horizontal, from its root to its neck.</summary>
    FixVector3 GetDirectionToNeck()
    {
        var neck = SVector3.zero * GetBoneMatrix("neck");
        return FixVector3.FromSVector3((neck - motion.position.ToSVector3()).Get2D().GetNormalized());
    }

    /// <summary>Updates the direction that the body faces. At higher speeds, it stays closer to the direction of
    /// travel.</summary>
    void UpdateFacing(FixVector3 bodyFacing)
    {
        var facing = FixVector3.NegUnitY;
        var snapped = FixVector3.NegUnitY;
        if (motion.gait != Gait.Idle)
        {
            facing = bodyFacing.RotateXYRaw(ToRawAngle(-motion.heading));
            // Most players face roughly where they run: skip the angle calculation for them.
            bool looksAside = Math.Abs(facing.x) * 3 > -facing.y;
            SFix twist = looksAside ? facing.AngleTo(FixVector3.NegUnitY) : SFix.kZero;
            if (motion.gait == Gait.Sprint && SFix.Abs(twist) >= sprintTwistFrom)
                facing = FixVector3.NegUnitY.RotateXYRaw(ToRawAngle(sprintTwist * SFixMath.Sign(twist)));
            else if (motion.gait == Gait.Walk && SFix.Abs(twist) >= SFix.kPiOver2)
                facing = FixVector3.NegUnitY.RotateXYRaw(ToRawAngle(walkTwist * SFixMath.Sign(twist)));
            snapped = ClipDirections.SnapToDirectionSet(facing);
        }
        motion.localFacing = facing;
        motion.snappedLocalFacing = snapped;
        motion.facing = snapped.RotateXYRaw(ToRawAngle(motion.heading));
    }
}
