namespace Simulation;

// Decides whether a clip reaches the ball. Vectors are in body coordinates.
public sealed partial class MatchHumanoid
{
    /// <summary>The point closest to the limb on the ball's path, from 6 ms before to 3 ms after the given moment.</summary>
    FixVector3 SnapToBallPath(FixVector3 ball, FixVector3 velocity, FixVector3 limb)
    {
        FixVector3 before = ball - velocity * 6 / 1000;
        FixVector3 after = ball + velocity * 3 / 1000;
        scratchSegment.SetPoint(0, before);
        scratchSegment.SetPoint(1, after);
        SFix t = SFix.Clamp(scratchSegment.ProjectionParameter(limb), 0, 1);
        return before + (after - before) * t;
    }

    static FixVector3 IdealBallOffset(FixVector3 rootVelocity, SFix yaw, long ballHeight)
    {
        SFix speed = (SFix)rootVelocity.Magnitude() / 10000;
        FixVector3 offset = FixVector3.FromSVector3(BallBodyContact.GetDribbleBallOffset(speed, yaw, (SFix)ballHeight / 10000));
        if (AnimationLibrary.GetSpeedClassA(speed) == Gait.Idle) return offset;
        SFix heading = AnimClip.ToHeading(rootVelocity.NormalizedOr(FixVector3.NegUnitY).HeadingAngle(), true);
        return offset.RotateXY(heading);
    }

    void AdjustContactTolerance(PlayerCommand command, PlayerActionType action, ref SFix reach, ref SFix slack, long ballHeight,
        bool reducedReach, int contactFrame)
    {
        switch (action)
        {
            case PlayerActionType.ShortPass or PlayerActionType.ThroughPass or PlayerActionType.ChipPass
                or PlayerActionType.HighPass or PlayerActionType.CrossPass or PlayerActionType.Shot or PlayerActionType.ChipShot:
                reach *= new SFix(13, 10);
                slack += new SFix(15, 100);
                if (footballer.GetActiveController().IsKickDue) slack += new SFix(15, 100);
                break;
            case PlayerActionType.Interfere or PlayerActionType.Sliding or PlayerActionType.FakeShot:
                reach *= new SFix(14, 10);
                // Sliding players can stretch for the last bit.
                slack += action == PlayerActionType.Sliding ? SFix.kDotEight : SFix.kDotTwo;
                break;
            case PlayerActionType.Deflect:
                {
                    SFix skill = 1 + (footballer.GetStat(PlayerProperty.KeeperAssault) * 100 - 70) / 100;
                    reach *= new SFix(12, 10) * skill;
                    slack = (slack + SFix.kDotTwo) * skill;
                    break;
                }
        }
        if (action != PlayerActionType.Deflect && ballHeight > 15000)
        {
            reach *= new SFix(13, 10);
            slack += SFix.kOneFourth;
        }
        if (command.specialMoves != SpecialMoveCommand.None)
        {
            reach *= new SFix(15, 10);
            slack += new SFix(15, 10);
        }
        if (reducedReach && action is PlayerActionType.BallControl or PlayerActionType.Trap) reach *= SFix.kDotThree;

        // Shortly after taking the ball, a player has less time for the next touch.
        SFix hurry = SFixMath.SineEaseBlend(
            footballer.GetTimerRemainingFraction(GameDefines.kStandStableMS, false,
            match.GetMatchTimeMs() + (ulong)contactFrame * 10), 1);
        if (hurry <= 0) return;
        SFix calm = 1 - hurry * new SFix(97, 100) * (1 - footballer.GetStat(PlayerProperty.TechBallControl) * SFix.kDotOne);
        reach *= calm;
        slack *= calm;
    }

    // In metres.
    static readonly SFix reachRadiusFactor = SFix.kHalf;
    static readonly SFix reachRadiusBase = SFix.kDotOne;

    /// <summary>Returns 1 if the ball is reached, 0 if not. For goalkeepers who cannot reach it: 0.5 if a dive has to start now,
    /// 0.3 or 0.4 if it may, 0.1 or 0.2 if it is too early.</summary>
    internal SFix EvaluateBallControl(AnimClip clip, PlayerActionType action, BallTouchOutcome wanted, FixVector3 entryVelocity,
        FixVector3 contactVelocity, FixVector3 followVelocity, FixVector3 ballVelocity, FixVector3 ball, FixVector3 contact,
        FixVector3 ideal, SFix endHeading, SFix reach, SFix slack)
    {
        SFix radius = (ScoreBallControl(reach, entryVelocity, contactVelocity, ballVelocity, ball, contact, ideal) + slack)
            * reachRadiusFactor + reachRadiusBase;
        if (clip.HasTag(ClipTags.Walk) && clip.HasTag(ClipTags.BallControl) && !clip.HasTag(ClipTags.Straight))
            radius *= new SFix(23, 10);
        if (action == PlayerActionType.BallControl && clip.HasTag(ClipTags.StraightFar)) radius *= SFix.kHalf;

        // A running body cannot catch up with the ball, but can wait for it: balls behind the limb count as closer.
        FixVector3 offset = -(entryVelocity / 10 + followVelocity / 5 + contactVelocity * 6999 / 10000);
        FixVector3 back = offset.NormalizedOr(FixVector3.Zero);
        SFix ahead = (SFix)FixVector3.Dot(back, FixVector3.NegUnitY) / 10000;
        SFix length = SFix.Sqrt(SFixMath.InverseLerpLong(offset.Magnitude(), 0, 80000))
            * (SFix.kHalf + SFix.kHalf * SFix.Clamp(SFix.kHalf * ahead + SFix.kHalf, 0, 1));
        FixVector3 lag = back * length;
        if (FixVector3.Distance(ball, contact + lag) <= (long)(radius * 10000)) return 1;
        rejectedTouchCount++;

        if (clip.GetActionType() == AnimActionType.ballcontrol
            && AnimationLibrary.GetSpeedClassA(clip.GetStartSpeed()) == Gait.Walk && clip.HasTag(ClipTags.Close)
            && followVelocity.SqrMagnitude() >= entryVelocity.SqrMagnitude())
            return 1;
        if (action != PlayerActionType.Deflect || wanted == BallTouchOutcome.HoldBall || clip.HasTag(ClipTags.Straight))
            return SFix.kZero;
        return ClassifyMissedControl(clip, entryVelocity, ball, contact, endHeading);
    }

    /// <summary>Returns `reach`, increased the better ball, limb and speed suit each other.</summary>
    static SFix ScoreBallControl(SFix reach, FixVector3 entryVelocity, FixVector3 contactVelocity, FixVector3 ballVelocity,
        FixVector3 ball, FixVector3 contact, FixVector3 ideal)
    {
        FixVector3 point = contact + ballVelocity.NormalizedOr(FixVector3.Zero) / 10;
        SFix nearBall = 1 - SFixMath.SineEaseBlend(
            SFixMath.InverseLerp((SFix)FixVector3.Distance(point, ball) / 10000, 0, SFix.kDotSeven), SFix.kDotSeven);
        SFix nearIdeal = 1 - SFixMath.SineEaseBlend(
            SFixMath.InverseLerp((SFix)FixVector3.Distance(point, ideal) / 10000, 0, SFix.kDotSeven), SFix.kDotFour);
        SFix meanSpeed = (SFix)((entryVelocity + contactVelocity).Magnitude() / 2) / 10000;
        SFix slowness = 1 - SFixMath.InverseLerp(meanSpeed, GameDefines.kIdleVelocity, GameDefines.kSprintVelocity);
        return reach * (1 + nearBall + SFix.kDotSix * nearIdeal + SFix.kDotEight * nearBall * nearIdeal + slowness);
    }

    /// <summary>Decides whether and when a goalkeeper dives for a ball that his hands cannot reach.</summary>
    static SFix ClassifyMissedControl(AnimClip clip, FixVector3 entryVelocity, FixVector3 ball, FixVector3 contact,
        SFix endHeading)
    {
        const long farAway = 20000;
        bool stands = AnimationLibrary.GetSpeedClassA((SFix)entryVelocity.Magnitude() / 10000) == Gait.Idle;
        FixVector3 course = stands ? FixVector3.NegUnitY.RotateXY(endHeading) : entryVelocity.NormalizedOr(FixVector3.NegUnitY);
        if (SFixMath.SignLong(GroundCross(course, ball)) != SFixMath.SignLong(GroundCross(course, contact))) return SFix.kZero;

        bool far = ball.SqrMagnitude() > farAway * farAway;
        if (IsBallOnOtherSide(clip, ball, contact, new(-course.y, course.x, 0)))
            return IsWorthDiving(ball, contact, far) ? SFix.kDotFive : far ? SFix.kDotFour : SFix.kDotThree;
        if (!far) return SFix.kDotOne;
        return IsJustOutOfReach(ball - contact, contact, entryVelocity) ? SFix.kDotFive : SFix.kDotTwo;
    }

    /// <summary>Whether the ball has already passed the body while the hands are still in front of it. `across`: direction of the
    /// line that separates the two.</summary>
    static bool IsBallOnOtherSide(AnimClip clip, FixVector3 ball, FixVector3 hands, FixVector3 across)
    {
        if (AnimationLibrary.GetSpeedClassA(clip.GetStartSpeed()) == Gait.Idle) return ball.y >= 1 && hands.y < 0;
        return SFixMath.SignLong(GroundCross(ball, across)) != SFixMath.SignLong(GroundCross(hands, across));
    }

    /// <summary>Whether a ball that has passed the body was close enough to be worth a dive.</summary>
    static bool IsWorthDiving(FixVector3 ball, FixVector3 hands, bool far) =>
        FixVector3.Distance(ball, hands) <= (far ? 20000 : 3000);

    /// <summary>Whether the ball passes just out of reach of the fully stretched hands, so that waiting would not help. The
    /// distance beyond the hands counts a tenth, the distance to the side ten times.</summary>
    static bool IsJustOutOfReach(FixVector3 gap, FixVector3 hands, FixVector3 velocity)
    {
        const long maxGap = 20000, fullStretch = 18000;
        // At a shorter distance, a longer dive may still save the ball.
        if (hands.SqrMagnitude() < fullStretch * fullStretch) return false;
        FixVector3 localGap = gap.RotateXY(-hands.AngleTo(FixVector3.NegUnitY));
        // Running goalkeepers dive slightly further.
        SFix pace = SFixMath.InverseLerpLong(velocity.Magnitude(), 0, GameDefines.kSprintVelocityL);
        SFix stretch = 10 + SFix.kHalf * SFixMath.SineEaseBlend(pace, 1);
        long length = Math.Abs(localGap.y);
        SFix along = Math.Min(length, maxGap) / stretch + Math.Max(length - maxGap, 0) / (5 * stretch);
        return new FixVector3(localGap.x * 10, (long)along, 0).SqrMagnitude() <= maxGap * maxGap;
    }

    static long GroundCross(FixVector3 a, FixVector3 b) => a.x * b.y - a.y * b.x;
}
