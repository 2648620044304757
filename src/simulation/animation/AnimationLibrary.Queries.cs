/*
 * Narrows the clip library down to the clips that can carry out a player's request. `QueryClips`
 * lets `lookupTree` propose candidates, then `Fits` tests each one and stops at the first failure.
 * Survivors keep the order of the tree, because that order decides between equal clips later. Raw
 * angles are ten-thousandths of a radian, `SFix` angles are radians, so the two need converting
 * before they are compared.
 */
namespace Simulation;

public sealed partial class AnimationLibrary
{
    // Ten-thousandths of a radian.
    const long turnTolerance = 1884;
    /// <summary>
    /// Half a turn plus `turnTolerance`, about 191 degrees. It limits the sum of two angle sizes:
    /// 20000 and -13000 give 33000 and pass, 20000 and -14000 give 34000 and do not.
    /// </summary>
    const long mostTurn = 33300;
    const long defaultAngleToleranceRaw = 7854;
    static readonly SFix defaultAngleTolerance = SFix.Lerp(SFix.kPi, 25, 100);

    /// Adds the numbers of the clips that can carry out the request; what the list holds already stays.
    public void QueryClips(List<int> results, PlayerDecisionFlags query)
    {
        int kept = results.Count;
        lookupTree.Query(results, query);

        FixVector3 away = query.targetOffset.RotateXY(SFix.kPi);
        long awayFromFacing = away.AngleToRaw(query.direction);
        // `kept` never passes `i`, so no unread entry is overwritten. With 3 old entries and 2 new
        // ones of which only the last fits, entry 4 moves to place 3 and one entry is cut off.
        for (int i = kept; i < results.Count; i++)
            if (Fits(clips[results[i]], query, away, awayFromFacing)) results[kept++] = results[i];
        results.RemoveRange(kept, results.Count - kept);
    }

    static bool Fits(AnimClip clip, PlayerDecisionFlags query, FixVector3 away, long awayFromFacing)
    {
        AnimClipInfo info = clip.Info;
        Gait endGait = GetSpeedBand(clip.GetEndSpeedRaw());
        if (query.useEndGait && endGait != query.endGait) return false;
        if (query.excludeSprint && endGait == Gait.Sprint) return false;
        if (query.useForcedFoot && !FootFits(clip, query.strongFoot)) return false;

        // Texts and numbers first: they cost less than angles, and the order changes no answer.
        if (query.touchOutcome == BallTouchOutcome.HoldBall && info.outgoingRetainState.Length == 0) return false;
        if (info.lastDitch && !query.allowLastDitch) return false;
        if (query.incomingSpecialState != info.incomingSpecialState) return false;
        if (!RetainStateFits(info, query)) return false;
        if (Differ(info.specialVar1, query.specialVar1) || Differ(info.specialVar2, query.specialVar2)) return false;
        // Only the clip's -1 leaves the trip type open here; with `useTripType` set, a -1 in the
        // query matches no clip of type 2.
        if (query.useTripType && info.tripType != -1 && info.tripType != query.tripType) return false;

        return (!query.useTargetOffset || !TurnsPastTarget(clip, away, awayFromFacing))
            && !TurnsAgainstDirection(clip, query)
            && (!query.useIncomingBallDirection || IncomingBallFits(info, query.incomingBallDirection))
            && (!query.useBallDirection || OutgoingBallFits(info, query.ballDirection));
    }

    /// <summary>
    /// -1 on either side means no demand: 2 against -1 passes, 2 against 3 does not.
    /// </summary>
    static bool Differ(int own, int wanted) => own != -1 && wanted != -1 && own != wanted;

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

    /// Whoever holds the ball goes on holding it. Only a save looks at which part of the body does.
    static bool RetainStateFits(AnimClipInfo info, PlayerDecisionFlags query)
    {
        // True for a deflection, or when exactly one side is empty, which the comparison below
        // then rejects. Two different non-empty states therefore still fit for every other action.
        bool compare = query.actionType == PlayerActionType.Deflect
            || query.incomingRetainState.Length == 0 != (info.incomingRetainState.Length == 0);
        return !compare || query.incomingRetainState == info.incomingRetainState;
    }

    /// The clip would turn the body through the direction opposite to what it is to look at.
    static bool TurnsPastTarget(AnimClip clip, FixVector3 away, long awayFromFacing)
    {
        FixVector3 start = clip.GetStartFacingVector(), end = clip.GetEndFacingFromMoveVector();
        long turn = end.AngleToRaw(start);
        if (Math.Abs(turn) <= turnTolerance) return false;
        // The turn splits at `away`. For a turn of 15708 with `away` halfway, both parts are 7854,
        // share its sign and add up to less than half a turn, so the body would sweep through
        // `away`.
        long first = away.AngleToRaw(start), second = end.AngleToRaw(away);
        if (turn <= 0 != second <= 0) return false;
        return turn <= 0 == first <= 0 && Math.Abs(first + second) < SFixMath.RawPi
            || turn <= 0 == awayFromFacing <= 0 && Math.Abs(second + (awayFromFacing <= 0 ? 1 : 0)) < SFixMath.RawPi;
    }

    /// A running body does not turn away from where it already looks.
    static bool TurnsAgainstDirection(AnimClip clip, PlayerDecisionFlags query)
    {
        if (!query.useDirection || !query.checkTurnDirection || query.useGait && query.gait == Gait.Idle) return false;
        if (GetSpeedBand(clip.GetStartSpeedRaw()) == Gait.Idle) return false;
        FixVector3 start = clip.GetStartFacingVector();
        long turn = start.AngleToRaw(clip.GetEndFacingVector()), wanted = start.AngleToRaw(query.direction);
        return turn > turnTolerance && wanted > turnTolerance
            || turn < -turnTolerance && wanted < -turnTolerance
            || Math.Abs(turn) + Math.Abs(wanted) > mostTurn;
    }

    static bool IncomingBallFits(AnimClipInfo info, FixVector3 ball)
    {
        // Without a direction on either side there is nothing to compare.
        if (ball.Magnitude() == 0 || info.incomingBallDirection.Magnitude() == 0) return true;
        long angle = Math.Abs(Flatter(ball).AngleToRaw(Flatter(info.incomingBallDirection)));
        SFix limit = SFix.Abs(info.incomingBallDirectionMaxDeviation * SFix.kPi);
        // Zero stands for the default tolerance, not for an exact match.
        if (limit == 0) limit = defaultAngleTolerance;
        // Multiplied crosswise to bring both scales together without the rounding of a division.
        return angle * SFix.kOneRaw <= limit.rawValue * 10000;

        static FixVector3 Flatter(FixVector3 v) => v.WithZ((long)(SFix.FromInt(v.z) * SFix.kDotFour)).NormalizedOr(default);
    }

    static bool OutgoingBallFits(AnimClipInfo info, FixVector3 ball)
    {
        FixVector3 own = info.ballDirection.NormalizedOr(default);
        // A ball direction without a ground part falls back to the clip's own, so it does not rule
        // the clip out.
        long angle = Math.Abs(ball.FlattenZ().NormalizedOr(own).AngleToRaw(own));
        // The deviation is a fraction of half a turn: 0.5 becomes 5000, then half of `RawPi`, 90
        // degrees. Fractions below 0.0001 are cut to zero and get the default.
        long limit = Math.Abs((long)(info.outgoingBallDirectionMaxDeviation * 10000) * SFixMath.RawPi / 10000);
        return angle <= (limit == 0 ? defaultAngleToleranceRaw : limit);
    }
}
