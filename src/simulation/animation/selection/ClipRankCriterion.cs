namespace Simulation;

/// <summary>Sort key for choosing a clip: the lower, the better the clip suits the body's next action. The values to compare with
/// are fields of the body, which must be set before sorting.</summary>
public abstract class ClipRankCriterion(HumanoidBase owner)
{
    protected readonly HumanoidBase owner = owner;

    public abstract long ComputeKey(int clipIndex);

    /// <summary>A lower bound of the key that is quick to calculate.</summary>
    public virtual long ComputeKeyLowerBound(int clipIndex) => long.MinValue;

    protected AnimClip Clip(int clipIndex) => owner.GetClip(clipIndex);
}

/// <summary>Heading error at the end of the clip, plus the angle between the final facing and the look-at point.</summary>
public sealed class EndDirectionCriterion(HumanoidBase owner) : ClipRankCriterion(owner)
{
    const long endAngleTolerance = 3141;

    public override long ComputeKey(int clipIndex)
    {
        ref readonly var end = ref owner.GetClipEnd(clipIndex);
        long headingError = GetHeadingError(end);
        long turn = SFixMath.ClampLong(headingError, -endAngleTolerance, endAngleTolerance);
        var toLookAt = (owner.localLookAt - end.rootDisplacement).NormalizedOr(FixVector3.NegUnitY);
        long facingError = SFixMath.WrapLong(-SFixMath.RawPi, SFixMath.RawPi,
            end.moveDirection + turn + end.facingOffset - toLookAt.AngleToRaw(FixVector3.NegUnitY));
        return Math.Abs(headingError) / 30 + Math.Abs(facingError) / 20;
    }

    public override long ComputeKeyLowerBound(int clipIndex) => Math.Abs(GetHeadingError(owner.GetClipEnd(clipIndex))) / 30;

    long GetHeadingError(in AnimationLibrary.ClipEnd end) =>
        SFixMath.WrapLong(-SFixMath.RawPi, SFixMath.RawPi, owner.desiredMoveAngle - end.moveDirection);
}

/// <summary>Difference between the clip's final velocity and the expected one.</summary>
public sealed class EndOffsetCriterion(HumanoidBase owner) : ClipRankCriterion(owner)
{
    public override long ComputeKey(int clipIndex) => owner.GetEndOffsetKey(clipIndex, owner.desiredMove);
}

/// <summary>Puts clips that start on the wrong foot last, unless they start from a standstill.</summary>
public sealed class LeadFootCriterion(HumanoidBase owner) : ClipRankCriterion(owner)
{
    public override long ComputeKey(int clipIndex)
    {
        var clip = Clip(clipIndex);
        return clip.Foot != owner.sortFootSide && AnimationLibrary.GetSpeedBand(clip.GetStartSpeedRaw()) != Gait.Idle ? 1 : 0;
    }
}

/// <summary>Difference between the clip's "idlelevel" or "priority" and the requested value.</summary>
public sealed class ClipVariableCriterion(HumanoidBase owner) : ClipRankCriterion(owner)
{
    public override long ComputeKey(int clipIndex) =>
        SFix.Abs(Clip(clipIndex).GetVariable(owner.sortVariableName) - owner.sortVariableTarget).rawValue;
}

/// <summary>Angle between the clip's initial facing and that of the body.</summary>
public sealed class StartFacingCriterion(HumanoidBase owner) : ClipRankCriterion(owner)
{
    public override long ComputeKey(int clipIndex)
    {
        var clip = Clip(clipIndex);
        if (AnimationLibrary.GetSpeedBand(clip.GetStartSpeedRaw()) == Gait.Idle) return 0;
        var start = HumanoidBase.SnapToDirectionSet(clip.GetStartFacingVector());
        var wanted = HumanoidBase.SnapToDirectionSet(owner.wantedLocalFacing);
        return (SFix.Abs(start.AngleTo(wanted)) / SFix.kPi).rawValue;
    }
}

/// <summary>Number of gaits between the start of the clip and the body, plus a half unless the clip's start lies between the
/// body's gait and the end of the clip.</summary>
public sealed class SpeedBandCriterion(HumanoidBase owner) : ClipRankCriterion(owner)
{
    public override long ComputeKey(int clipIndex)
    {
        var clip = Clip(clipIndex);
        int gait = GameplayTuning.GaitRank(owner.sortGait, false);
        int start = GameplayTuning.GaitRank(AnimationLibrary.GetSpeedBand(clip.GetStartSpeedRaw()), false);
        int end = GameplayTuning.GaitRank(AnimationLibrary.GetSpeedBand(clip.GetEndSpeedRaw()), false);
        SFix key = Math.Abs(start - gait);
        if (start > Math.Max(gait, end) || start < Math.Min(gait, end)) key += SFix.kHalf;
        return key.rawValue;
    }
}

/// <summary>Prefers falls and stumbles in the direction of the push.</summary>
public sealed class BumpDirectionCriterion(HumanoidBase owner) : ClipRankCriterion(owner)
{
    public override long ComputeKey(int clipIndex) =>
        -FixVector3.Dot(Clip(clipIndex).Info.bumpDirection, owner.localBumpDirection);
}

/// <summary>Prefers kicks that swing in the direction that the ball is meant to go.</summary>
public sealed class BallDirectionCriterion(HumanoidBase owner) : ClipRankCriterion(owner)
{
    public override long ComputeKey(int clipIndex) =>
        -FixVector3.Dot(Clip(clipIndex).Info.ballDirection, owner.localBallDirection);
}

public sealed class BaseAnimCriterion(HumanoidBase owner) : ClipRankCriterion(owner)
{
    public override long ComputeKey(int clipIndex) => Clip(clipIndex).Info.baseAnim ? 0 : 1;
}

/// <summary>Prefers clips that end with the ball in the hands.</summary>
public sealed class RetainStateCriterion(HumanoidBase owner) : ClipRankCriterion(owner)
{
    public override long ComputeKey(int clipIndex) => Clip(clipIndex).Info.outgoingRetainState.Length > 0 ? 0 : 1;
}

/// <summary>For idle clips: angle between the final facing and the look-at point, in whole radians.</summary>
public sealed class IdleFacingCriterion(HumanoidBase owner) : ClipRankCriterion(owner)
{
    // 0.1 π.
    static readonly SFix maxTurn = SFix.FromRaw(20586);

    public override long ComputeKey(int clipIndex)
    {
        var clip = Clip(clipIndex);
        var toLookAt = owner.GetLookAtInFront() - clip.GetRootDisplacement();
        var look = FixVector3.FromSVector3(toLookAt.NormalizedOr(FixVector3.NegUnitY).ToSVector3());
        var endMove = clip.GetEndMoveDirectionVector();
        var turned = endMove.RotateXY(SFix.Clamp(owner.desiredMove.AngleTo(endMove), -maxTurn, maxTurn));
        var endFacing = clip.GetEndFacingOffsetVector().RotateXY(turned.AngleTo(FixVector3.NegUnitY));
        SFix wholeRadians = (int)endFacing.AngleTo(look);
        return (SFix.Abs(wholeRadians) + SFix.Abs(clip.GetEndFacingOffset()) / 20).rawValue;
    }
}
