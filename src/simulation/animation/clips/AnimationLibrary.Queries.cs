using System.Runtime.InteropServices;

namespace Simulation;

public sealed partial class AnimationLibrary
{
    // In 1/10000 radians.
    /// <summary>Directions that differ by at most this angle count as equal.</summary>
    internal const long TurnTolerance = 1884;
    const long maxTurn = 33300;
    const long defaultAngleToleranceRaw = 7854;
    static readonly SFix defaultAngleTolerance = SFix.Lerp(SFix.kPi, 25, 100);

    /// <summary>The properties by which most clips are rejected, kept together in memory because a query checks hundreds of
    /// clips.</summary>
    readonly struct ClipTraits(AnimClip clip)
    {
        public readonly Gait startGait = GetSpeedBand(clip.GetStartSpeedRaw());
        public readonly Gait endGait = GetSpeedBand(clip.GetEndSpeedRaw());
        public readonly bool lastDitch = clip.Info.lastDitch;
        public readonly int skill = clip.Info.skill;
        public readonly bool startsHolding = clip.Info.incomingRetainState.Length > 0;
        public readonly bool endsHolding = clip.Info.outgoingRetainState.Length > 0;
        public readonly string startState = clip.Info.incomingSpecialState;
        public readonly FixVector3 startFacing = clip.GetStartFacingVector();
        public readonly FixVector3 endFacing = clip.GetEndFacingFromMoveVector();
        // Angles from the initial to the final facing, and from the final to the initial one.
        public readonly long turn = clip.GetEndFacingFromMoveVector().AngleToRaw(clip.GetStartFacingVector());
        public readonly long turnBack = clip.GetStartFacingVector().AngleToRaw(clip.GetEndFacingVector());
    }

    /// <summary>The end of a clip. Kept together in memory, because clip selection compares the ends of all candidates.</summary>
    internal readonly struct ClipEnd(AnimClip clip)
    {
        public readonly FixVector3 velocity = clip.GetEndVelocity();
        /// <summary>The direction from `ClipDirections` that is closest to the final direction of travel.</summary>
        public readonly FixVector3 nearestDirection = clip.GetNearestEndDirection();
        /// <summary>The direction that the body faces at the end, rounded to the angles in `ClipDirections`.</summary>
        public readonly SFix lookDirection = ClipDirections.SnapToFacingOffsetAngle(clip.GetEndFacingOffset())
            + ClipDirections.SnapToListedAngle(clip.GetEndMoveDirection());
        public readonly int velocityClass = clip.Info.endVelocityClass;
        // In 1/10000 radians.
        public readonly long moveDirection = (long)(clip.GetEndMoveDirection() * 10000);
        public readonly long facingOffset = (long)(clip.GetEndFacingOffset() * 10000);
        public readonly FixVector3 rootDisplacement = clip.GetRootDisplacement();
    }

    readonly List<ClipTraits> traits = new();

    readonly List<ClipEnd> ends = new();

    internal ref readonly ClipEnd GetEnd(int clip) => ref CollectionsMarshal.AsSpan(ends)[clip];

    /// <summary>Appends to `results` the indexes of the clips that match the query.</summary>
    public void QueryClips(List<int> results, PlayerDecisionFlags query)
    {
        int kept = results.Count;
        lookupTree.Query(results, query);

        FixVector3 away = query.targetOffset.RotateXY(SFix.kPi);
        long awayFromFacing = away.AngleToRaw(query.direction);
        bool needsFullCheck = NeedsFullCheck(query);
        ReadOnlySpan<ClipTraits> all = CollectionsMarshal.AsSpan(traits);
        Span<int> found = CollectionsMarshal.AsSpan(results);
        for (int i = kept; i < found.Length; i++)
        {
            int clip = found[i];
            if (PassesQuickCheck(all[clip], query, away, awayFromFacing)
                && (!needsFullCheck || PassesFullCheck(clips[clip], query)))
                found[kept++] = clip;
        }
        results.RemoveRange(kept, results.Count - kept);
    }

    static bool PassesQuickCheck(in ClipTraits clip, PlayerDecisionFlags query, FixVector3 away, long awayFromFacing)
    {
        if (query.useEndGait && clip.endGait != query.endGait) return false;
        if (query.excludeSprint && clip.endGait == Gait.Sprint) return false;
        if (query.touchOutcome == BallTouchOutcome.HoldBall && !clip.endsHolding) return false;
        if (clip.lastDitch && !query.allowLastDitch) return false;
        if (clip.skill != 0 && clip.skill != query.skill) return false;
        if (query.incomingSpecialState != clip.startState) return false;
        // Players who hold the ball need clips that start with it in the hands, all others need clips that do not.
        if (query.incomingRetainState.Length > 0 != clip.startsHolding) return false;
        return (!query.useTargetOffset || !TurnsPastTarget(clip, away, awayFromFacing)) && !TurnsBackAndForth(clip, query);
    }

    /// <summary>Whether `PassesFullCheck` could reject a clip.</summary>
    static bool NeedsFullCheck(PlayerDecisionFlags query) =>
        query.useForcedFoot || query.useTripType || query.useIncomingBallDirection || query.useBallDirection
        || query.actionType == PlayerActionType.Deflect || query.specialVar1 != -1;

    static bool PassesFullCheck(AnimClip clip, PlayerDecisionFlags query)
    {
        AnimClipInfo info = clip.Info;
        if (query.useForcedFoot && !FootFits(clip, query.strongFoot)) return false;
        // Only saves depend on which part of the body holds the ball.
        if (query.actionType == PlayerActionType.Deflect && query.incomingRetainState != info.incomingRetainState) return false;
        if (query.specialVar1 != -1 && !SpecialVarsFit(info, query)) return false;
        if (query.useTripType && info.tripType != -1 && info.tripType != query.tripType) return false;
        return (!query.useIncomingBallDirection || IncomingBallFits(info, query.incomingBallDirection))
            && (!query.useBallDirection || OutgoingBallFits(info, query.ballDirection));
    }

    /// <summary>Whether the clip's special variables match the query. The second one is only checked if the query asks for the
    /// first one.</summary>
    static bool SpecialVarsFit(AnimClipInfo info, PlayerDecisionFlags query) =>
        (info.specialVar1 == -1 || info.specialVar1 == query.specialVar1)
        && (info.specialVar2 == -1 || info.specialVar2 == query.specialVar2);

    static bool FootFits(AnimClip clip, FootSide strongFoot)
    {
        FootSide foot = clip.Info.touchFoot == "left" && clip.Foot == FootSide.Left ? FootSide.Right : FootSide.Left;
        return clip.Info.forcedFoot switch
        {
            "strong" => foot == strongFoot,
            "weak" => foot != strongFoot,
            _ => true,
        };
    }

    /// <summary>Whether the clip would turn the body through the direction opposite to its look-at target.</summary>
    static bool TurnsPastTarget(in ClipTraits clip, FixVector3 away, long awayFromFacing)
    {
        long turn = clip.turn;
        if (Math.Abs(turn) <= TurnTolerance) return false;
        if (turn > 0 != clip.endFacing.LiesLeftOf(away)) return false;
        long second = clip.endFacing.AngleToRaw(away);
        if (turn <= 0 == awayFromFacing <= 0 && Math.Abs(second + (awayFromFacing <= 0 ? 1 : 0)) < SFixMath.RawPi) return true;
        long first = away.AngleToRaw(clip.startFacing);
        return turn <= 0 == first <= 0 && Math.Abs(first + second) < SFixMath.RawPi;
    }

    /// <summary>Whether a running body would have to turn back and forth: one way to match the start of the clip, then the other
    /// way with the clip. Also rejects turns of more than 190° in total.</summary>
    static bool TurnsBackAndForth(in ClipTraits clip, PlayerDecisionFlags query)
    {
        if (!query.useDirection || !query.checkTurnDirection || query.useGait && query.gait == Gait.Idle) return false;
        if (clip.startGait == Gait.Idle) return false;
        long turn = clip.turnBack, wanted = clip.startFacing.AngleToRaw(query.direction);
        return turn > TurnTolerance && wanted > TurnTolerance
            || turn < -TurnTolerance && wanted < -TurnTolerance
            || Math.Abs(turn) + Math.Abs(wanted) > maxTurn;
    }

    static bool IncomingBallFits(AnimClipInfo info, FixVector3 ball)
    {
        if (ball.Magnitude() == 0 || info.incomingBallDirection.Magnitude() == 0) return true;
        long angle = Math.Abs(Flatter(ball).AngleToRaw(Flatter(info.incomingBallDirection)));
        SFix limit = SFix.Abs(info.incomingBallDirectionMaxDeviation * SFix.kPi);
        if (limit == 0) limit = defaultAngleTolerance;
        return angle * SFix.kOneRaw <= limit.rawValue * 10000;

        static FixVector3 Flatter(FixVector3 v) => v.WithZ((long)(SFix.FromInt(v.z) * SFix.kDotFour)).NormalizedOr(default);
    }

    static bool OutgoingBallFits(AnimClipInfo info, FixVector3 ball)
    {
        FixVector3 own = info.ballDirection.NormalizedOr(default);
        long angle = Math.Abs(ball.FlattenZ().NormalizedOr(own).AngleToRaw(own));
        long limit = Math.Abs((long)(info.outgoingBallDirectionMaxDeviation * 10000) * SFixMath.RawPi / 10000);
        return angle <= (limit == 0 ? defaultAngleToleranceRaw : limit);
    }
}
