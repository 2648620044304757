namespace Simulation;

/// <summary>Gives every clip a number that says how well it suits what its body is about to do; small numbers go first.
/// What a criterion compares with stands in the body and has to be set before sorting.</summary>
public abstract class ClipRankCriterion(HumanoidBase owner)
{
    protected readonly HumanoidBase owner = owner;

    public abstract long ComputeKey(int clipIndex);

    /// <summary>The key is never below this, which is quickly known.</summary>
    public virtual long ComputeLeastKey(int clipIndex) => long.MinValue;

    protected AnimClip Clip(int clipIndex) => owner.GetClip(clipIndex);
}

/// <summary>Heading error at the clip's end, and how far it will then look away from the point to look at.</summary>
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

    public override long ComputeLeastKey(int clipIndex) => Math.Abs(GetHeadingError(owner.GetClipEnd(clipIndex))) / 30;

    long GetHeadingError(in AnimationLibrary.ClipEnd end) =>
        SFixMath.WrapLong(-SFixMath.RawPi, SFixMath.RawPi, owner.desiredMoveAngle - end.moveDirection);
}

/// <summary>How far the clip's last velocity is from the expected one.</summary>
public sealed class EndOffsetCriterion(HumanoidBase owner) : ClipRankCriterion(owner)
{
    public override long ComputeKey(int clipIndex) => owner.GetEndOffsetKey(clipIndex, owner.desiredMove);
}

/// <summary>Clips whose leading foot is the wrong one go last, unless they start standing.</summary>
public sealed class LeadFootCriterion(HumanoidBase owner) : ClipRankCriterion(owner)
{
    public override long ComputeKey(int clipIndex)
    {
        var clip = Clip(clipIndex);
        return clip.Foot != owner.sortFootSide && AnimationLibrary.GetSpeedBand(clip.GetStartSpeedRaw()) != Gait.Idle ? 1 : 0;
    }
}

/// <summary>Distance of "idlelevel" or "priority" from a wanted value.</summary>
public sealed class ClipVariableCriterion(HumanoidBase owner) : ClipRankCriterion(owner)
{
    public override long ComputeKey(int clipIndex) =>
        SFix.Abs(Clip(clipIndex).GetVariable(owner.sortVariableName) - owner.sortVariableTarget).rawValue;
}

/// <summary>Angle between the clip's first facing and the body's own.</summary>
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

/// <summary>Gaits between the clip's start and the body; half a gait more where the clip does not run toward the body's
/// gait.</summary>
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

/// <summary>Falls and stumbles that go where the body was pushed.</summary>
public sealed class BumpDirectionCriterion(HumanoidBase owner) : ClipRankCriterion(owner)
{
    public override long ComputeKey(int clipIndex) =>
        -FixVector3.Dot(Clip(clipIndex).Info.bumpDirection, owner.localBumpDirection);
}

/// <summary>Kicks whose leg swings the way that the ball is to go.</summary>
public sealed class BallDirectionCriterion(HumanoidBase owner) : ClipRankCriterion(owner)
{
    public override long ComputeKey(int clipIndex) => -FixVector3.Dot(Clip(clipIndex).Info.ballDirection, owner.localBallWay);
}

public sealed class BaseAnimCriterion(HumanoidBase owner) : ClipRankCriterion(owner)
{
    public override long ComputeKey(int clipIndex) => Clip(clipIndex).Info.baseAnim ? 0 : 1;
}

/// <summary>Clips that end with the ball in the hands go first.</summary>
public sealed class RetainStateCriterion(HumanoidBase owner) : ClipRankCriterion(owner)
{
    public override long ComputeKey(int clipIndex) => Clip(clipIndex).Info.outgoingRetainState.Length > 0 ? 0 : 1;
}

/// <summary>For standing clips: whole radians by which the clip ends looking away from the point to look at.</summary>
public sealed class IdleFacingCriterion(HumanoidBase owner) : ClipRankCriterion(owner)
{
    // A tenth of a half turn.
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
