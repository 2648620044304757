namespace Simulation;

/// <summary>Sort key for choosing a clip: the lower, the better the clip suits the body's next action.</summary>
abstract class ClipRankCriterion(AnimationLibrary library)
{
    protected readonly AnimationLibrary library = library;

    public abstract long ComputeKey(int clipIndex);

    /// <summary>Returns a lower bound of the key that is quick to calculate.</summary>
    public virtual long ComputeKeyLowerBound(int clipIndex) => long.MinValue;

    protected AnimClip Clip(int clipIndex) => library.GetClip(clipIndex);
}

/// <summary>Difference between the final direction of travel and the requested one, plus the angle between the final facing and
/// the point to look at.</summary>
sealed class EndDirectionCriterion(AnimationLibrary library) : ClipRankCriterion(library)
{
    const long endAngleTolerance = 3141;

    /// <summary>Requested direction of travel: its angle from straight ahead, in 1/10000 radians.</summary>
    public long desiredMoveAngle;
    /// <summary>In body coordinates.</summary>
    public FixVector3 localLookAt;

    public override long ComputeKey(int clipIndex)
    {
        ref readonly var end = ref library.GetEnd(clipIndex);
        long headingError = GetHeadingError(end);
        long turn = SFixMath.ClampLong(headingError, -endAngleTolerance, endAngleTolerance);
        var toLookAt = (localLookAt - end.rootDisplacement).NormalizedOr(FixVector3.NegUnitY);
        long facingError = SFixMath.WrapLong(-SFixMath.RawPi, SFixMath.RawPi,
            end.moveDirection + turn + end.facingOffset - toLookAt.AngleToRaw(FixVector3.NegUnitY));
        return Math.Abs(headingError) / 30 + Math.Abs(facingError) / 20;
    }

    public override long ComputeKeyLowerBound(int clipIndex) => Math.Abs(GetHeadingError(library.GetEnd(clipIndex))) / 30;

    long GetHeadingError(in AnimationLibrary.ClipEnd end) =>
        SFixMath.WrapLong(-SFixMath.RawPi, SFixMath.RawPi, desiredMoveAngle - end.moveDirection);
}

/// <summary>Difference between the clip's final velocity and the expected one.</summary>
sealed class EndOffsetCriterion(AnimationLibrary library) : ClipRankCriterion(library)
{
    /// <summary>Requested direction of travel, and the velocity that the body can have at the end of the clip. Both are relative
    /// to the body's current direction of travel.</summary>
    public FixVector3 desiredMove, expectedEndOffset;

    public override long ComputeKey(int clipIndex) => GetEndOffsetKey(library.GetEnd(clipIndex));

    long GetEndOffsetKey(in AnimationLibrary.ClipEnd end)
    {
        long distance = (expectedEndOffset - end.velocity).Magnitude();
        return distance - 4 * Math.Abs(FixVector3.Dot(desiredMove, end.nearestDirection));
    }
}

/// <summary>Puts clips that start on the wrong foot last, unless they start from a standstill.</summary>
sealed class LeadFootCriterion(AnimationLibrary library) : ClipRankCriterion(library)
{
    /// <summary>Foot on which clips should start.</summary>
    public FootSide sortFootSide;

    public override long ComputeKey(int clipIndex)
    {
        var clip = Clip(clipIndex);
        return clip.Foot != sortFootSide && AnimationLibrary.GetSpeedBand(clip.GetStartSpeedRaw()) != Gait.Idle ? 1 : 0;
    }
}

/// <summary>Difference between the clip's "idlelevel" or "priority" and the requested value.</summary>
sealed class ClipVariableCriterion(AnimationLibrary library) : ClipRankCriterion(library)
{
    public string sortVariableName = "";
    public SFix sortVariableTarget;

    public override long ComputeKey(int clipIndex) =>
        SFix.Abs(Clip(clipIndex).GetVariable(sortVariableName) - sortVariableTarget).rawValue;
}

/// <summary>Angle between the clip's initial facing and that of the body.</summary>
sealed class StartFacingCriterion(AnimationLibrary library) : ClipRankCriterion(library)
{
    /// <summary>Direction in which the body faces, relative to its direction of travel.</summary>
    public FixVector3 wantedLocalFacing;

    public override long ComputeKey(int clipIndex)
    {
        var clip = Clip(clipIndex);
        if (AnimationLibrary.GetSpeedBand(clip.GetStartSpeedRaw()) == Gait.Idle) return 0;
        var start = ClipDirections.SnapToDirectionSet(clip.GetStartFacingVector());
        return (SFix.Abs(start.AngleTo(wantedLocalFacing)) / SFix.kPi).rawValue;
    }
}

/// <summary>Difference between the gait at the start of the clip and that of the body. The key is 0.5 higher if the gait at the
/// start does not lie between that of the body and that at the end of the clip.</summary>
sealed class SpeedBandCriterion(AnimationLibrary library) : ClipRankCriterion(library)
{
    /// <summary>Gait of the body.</summary>
    public Gait sortGait;

    public override long ComputeKey(int clipIndex)
    {
        var clip = Clip(clipIndex);
        int gait = GameplayTuning.GaitRank(sortGait, false);
        int start = GameplayTuning.GaitRank(AnimationLibrary.GetSpeedBand(clip.GetStartSpeedRaw()), false);
        int end = GameplayTuning.GaitRank(AnimationLibrary.GetSpeedBand(clip.GetEndSpeedRaw()), false);
        SFix key = Math.Abs(start - gait);
        if (start > Math.Max(gait, end) || start < Math.Min(gait, end)) key += SFix.kHalf;
        return key.rawValue;
    }
}

/// <summary>Prefers falls and stumbles in the direction of the push.</summary>
sealed class BumpDirectionCriterion(AnimationLibrary library) : ClipRankCriterion(library)
{
    /// <summary>In body coordinates.</summary>
    public FixVector3 localBumpDirection;

    public override long ComputeKey(int clipIndex) => -FixVector3.Dot(Clip(clipIndex).Info.bumpDirection, localBumpDirection);
}

/// <summary>Prefers kicks that swing in the direction that the ball is meant to go.</summary>
sealed class BallDirectionCriterion(AnimationLibrary library) : ClipRankCriterion(library)
{
    /// <summary>In body coordinates.</summary>
    public FixVector3 localBallDirection;

    public override long ComputeKey(int clipIndex) => -FixVector3.Dot(Clip(clipIndex).Info.ballDirection, localBallDirection);
}

sealed class BaseAnimCriterion(AnimationLibrary library) : ClipRankCriterion(library)
{
    public override long ComputeKey(int clipIndex) => Clip(clipIndex).Info.baseAnim ? 0 : 1;
}

/// <summary>Prefers clips that end with the ball in the hands.</summary>
sealed class RetainStateCriterion(AnimationLibrary library) : ClipRankCriterion(library)
{
    public override long ComputeKey(int clipIndex) => Clip(clipIndex).Info.outgoingRetainState.Length > 0 ? 0 : 1;
}

/// <summary>For idle clips: how far the body looks aside at the end, in whole radians.</summary>
sealed class IdleFacingCriterion(AnimationLibrary library) : ClipRankCriterion(library)
{
    // 0.1 π.
    static readonly SFix maxTurn = SFix.FromRaw(20586);

    public override long ComputeKey(int clipIndex)
    {
        var clip = Clip(clipIndex);
        var toLookAt = FixVector3.NegUnitY * 10 - clip.GetRootDisplacement();
        var look = FixVector3.FromSVector3(toLookAt.NormalizedOr(FixVector3.NegUnitY).ToSVector3());
        var endMove = clip.GetEndMoveDirectionVector();
        var turned = endMove.RotateXY(SFix.Clamp(FixVector3.NegUnitY.AngleTo(endMove), -maxTurn, maxTurn));
        var endFacing = clip.GetEndFacingOffsetVector().RotateXY(turned.AngleTo(FixVector3.NegUnitY));
        SFix wholeRadians = (int)endFacing.AngleTo(look);
        return (SFix.Abs(wholeRadians) + SFix.Abs(clip.GetEndFacingOffset()) / 20).rawValue;
    }
}
