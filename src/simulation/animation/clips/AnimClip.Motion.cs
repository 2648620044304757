namespace Simulation;

public sealed partial class AnimClip
{
    // About 0.95 π and 0.99 π, in 1/10000 radians.
    const long backwardsThresholdRaw = 29842;
    const long maxTurnRaw = 31101;

    /// <summary>Root displacement, speeds and facings of a clip, by which clips are found and compared.</summary>
    sealed class Motion
    {
        public FixVector3 rootDisplacement, startVelocity, endVelocity;
        public long startSpeedRaw, endSpeedRaw;
        public SFix startFacing, endMoveDirection, endFacingOffset;
        public long startFacingRaw, endMoveDirectionRaw, endFacingOffsetRaw;
        public FixVector3 startFacingVector, endMoveDirectionVector, endFacingOffsetVector;
        public FixVector3 endFacingVector, endFacingFromMoveVector;
    }

    Motion? motion;
    FixVector3 nearestEndDirection;

    /// <summary>Calculated when the library loads the clip, and read-only from then on.</summary>
    Motion Summary => motion ??= Summarise();

    /// <summary>Returns the horizontal velocity of the root at the start of the clip.</summary>
    internal FixVector3 GetStartVelocity() => Summary.startVelocity;
    internal FixVector3 GetEndVelocity() => Summary.endVelocity;
    /// <summary>Returns the speed at the start of the clip in 1/10000 m/s, rounded to that of one of the four gaits.</summary>
    public long GetStartSpeedRaw() => Summary.startSpeedRaw;
    public long GetEndSpeedRaw() => Summary.endSpeedRaw;
    internal SFix GetStartSpeed() => Summary.startSpeedRaw.ToMetres();
    internal SFix GetEndSpeed() => Summary.endSpeedRaw.ToMetres();
    internal FixVector3 GetRootDisplacement() => Summary.rootDisplacement;

    // Angles are relative to straight ahead, positive to the left.
    internal SFix GetStartFacing() => Summary.startFacing;
    internal long GetStartFacingRaw() => Summary.startFacingRaw;
    internal SFix GetEndMoveDirection() => Summary.endMoveDirection;
    internal long GetEndMoveDirectionRaw() => Summary.endMoveDirectionRaw;
    /// <summary>Returns the angle between the direction of travel and the direction that the body faces, at the end of the
    /// clip.</summary>
    internal SFix GetEndFacingOffset() => Summary.endFacingOffset;
    internal long GetEndFacingOffsetRaw() => Summary.endFacingOffsetRaw;

    internal FixVector3 GetStartFacingVector() => Summary.startFacingVector;
    internal FixVector3 GetEndMoveDirectionVector() => Summary.endMoveDirectionVector;
    internal FixVector3 GetEndFacingOffsetVector() => Summary.endFacingOffsetVector;
    internal FixVector3 GetEndFacingVector() => Summary.endFacingVector;
    /// <summary>Returns the same direction as `GetEndFacingVector`, with other rounding errors: it is calculated by two
    /// rotations.</summary>
    internal FixVector3 GetEndFacingFromMoveVector() => Summary.endFacingFromMoveVector;

    /// <summary>Returns the direction from `ClipDirections` that is closest to the clip's final direction of travel.</summary>
    internal FixVector3 GetNearestEndDirection() => nearestEndDirection;

    /// <summary>Converts an angle from +x to an angle from straight ahead.</summary>
    internal static SFix ToHeading(SFix angle, bool wrap)
    {
        SFix heading = angle + SFix.kPiOver2;
        return wrap ? Wrap(heading) : heading;
    }

    internal static long ToHeadingRaw(long angle, bool wrap)
    {
        long heading = angle + SFixMath.RawPiOver2;
        return wrap ? WrapRaw(heading) : heading;
    }

    internal void SelectNearestEndDirection() =>
        nearestEndDirection = ClipDirections.SnapToListedDirection(GetEndMoveDirectionVector());

    internal void BuildClipPoints(Rig rig)
    {
        this.rig = rig;
        var points = new List<FixVector3>(frameCount);
        rootYaws = new SFix[frameCount];
        bodyYaws = new SFix[frameCount];
        for (int frame = 0; frame < frameCount; frame++)
        {
            points.Add(SampleRoot(frame));
            rootYaws[frame] = SampleYaw("player", frame);
            bodyYaws[frame] = SampleYaw("body", frame);
        }
        clipPoints = points;
    }

    SFix SampleYaw(string track, int frame)
    {
        FixQuaternion rotation = default;
        FixVector3 position = default;
        SampleTrack(track, frame, ref rotation, ref position, wantPosition: false);
        rotation.ToEulerAngles(out _, out _, out SFix yaw);
        return yaw;
    }

    Motion Summarise()
    {
        AnimClipTrack root = tracks[0], facing = tracks[1];
        int last = root.keyFrames.Length - 1, lastFacing = facing.keyFrames.Length - 1;
        var result = new Motion();

        if (last >= 0) result.rootDisplacement = (root.PositionAt(last) - root.PositionAt(0)).FlattenZ();
        if (last > 0)
        {
            result.startVelocity = StepVelocity(0);
            result.endVelocity = StepVelocity(last - 1);
        }
        result.startSpeedRaw = AnimationLibrary.SnapSpeed(result.startVelocity.Magnitude());
        result.endSpeedRaw = AnimationLibrary.SnapSpeed(result.endVelocity.Magnitude());

        SFix startYaw = default, endYaw = default;
        long startYawRaw = 0, endYawRaw = 0;
        if (lastFacing >= 0)
        {
            facing.RotationAt(0).ToEulerAngles(out _, out _, out startYaw);
            facing.RotationAt(0).ToEulerAnglesRaw(out _, out _, out startYawRaw);
            facing.RotationAt(lastFacing).ToEulerAngles(out _, out _, out endYaw);
            facing.RotationAt(lastFacing).ToEulerAnglesRaw(out _, out _, out endYawRaw);
        }
        result.startFacing = Wrap(startYaw);
        result.startFacingRaw = WrapRaw(startYawRaw);
        result.startFacingVector = FixVector3.NegUnitY.RotateXY(result.startFacing);

        bool moves = result.endSpeedRaw > 0;
        if (moves)
        {
            FixVector3 step = root.PositionAt(last) - root.PositionAt(last - 1);
            result.endMoveDirection = MoveDirection(ToHeading(step.HeadingAngle(), true), endYaw);
            result.endMoveDirectionRaw = MoveDirectionRaw(ToHeadingRaw(step.HeadingRaw(), true), endYawRaw);
            if (lastFacing >= 0)
            {
                result.endFacingOffset = Wrap(endYaw - result.endMoveDirection);
                result.endFacingOffsetRaw = WrapRaw(endYawRaw - result.endMoveDirectionRaw);
            }
        }
        else
        {
            result.endMoveDirection = DeflectsOnTheSpot() ? DisplacementDirection(result) : Wrap(endYaw);
            result.endMoveDirectionRaw = WrapRaw(endYawRaw);
        }

        result.endMoveDirectionVector = FixVector3.NegUnitY.RotateXY(result.endMoveDirection);
        result.endFacingOffsetVector = FixVector3.NegUnitY.RotateXY(result.endFacingOffset);
        result.endFacingVector = FixVector3.NegUnitY.RotateXY(result.endFacingOffset + result.endMoveDirection);
        result.endFacingFromMoveVector = result.endMoveDirectionVector.RotateXY(result.endFacingOffset);
        return result;

        FixVector3 StepVelocity(int index)
        {
            FixVector3 displacement = root.PositionAt(index + 1) - root.PositionAt(index);
            return (displacement * 100 / (root.keyFrames[index + 1] - root.keyFrames[index])).FlattenZ();
        }
    }

    /// <summary>Returns `heading`, limited to 0.99 π to either side. If it points almost straight backwards, the side that the
    /// body faces (`yaw`) decides between a left and a right turn.</summary>
    static SFix MoveDirection(SFix heading, SFix yaw)
    {
        if (heading >= SFix.kPi * new SFix(-95, 100) && heading <= SFix.kPi * new SFix(95, 100)) return heading;
        SFix limit = SFix.kPi * new SFix(99, 100);
        int side = SFixMath.Sign(yaw);
        return SFixMath.Sign(heading) == side ? SFix.Clamp(heading, SFix.kPi * new SFix(-99, 100), limit) : limit * side;
    }

    /// <summary>The same as `MoveDirection`, for angles in 1/10000 radians.</summary>
    static long MoveDirectionRaw(long heading, long yaw)
    {
        if (SFixMath.InRange(heading, -backwardsThresholdRaw, backwardsThresholdRaw)) return heading;
        int side = SFixMath.SignLong(yaw);
        return SFixMath.SignLong(heading) == side
            ? SFixMath.ClampLong(heading, -maxTurnRaw, maxTurnRaw)
            : maxTurnRaw * side;
    }

    bool DeflectsOnTheSpot() => actionType == AnimActionType.deflect && HasTag(ClipTags.KeepsFacing);

    /// <summary>Returns the angle from the body's initial facing to the displacement of the root.</summary>
    static SFix DisplacementDirection(Motion motion)
    {
        FixVector3 direction = motion.rootDisplacement.NormalizedOr(default);
        FixVector3 start = motion.startFacingVector;
        long turn =
            SFixMath.Atan2Raw(start.x * direction.y - start.y * direction.x, start.x * direction.x + start.y * direction.y);
        return -Wrap(SFix.FromInt(-turn) / 10000);
    }

    static SFix Wrap(SFix angle) => SFixMath.Wrap(-SFix.kPi, SFix.kPi, angle);
    static long WrapRaw(long angle) => SFixMath.WrapLong(-SFixMath.RawPi, SFixMath.RawPi, angle);
}
