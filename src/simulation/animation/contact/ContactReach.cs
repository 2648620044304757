namespace Simulation;

/// <summary>A touch of the ball as a clip would make it, in body coordinates.</summary>
struct ContactMoment
{
    public AnimClip clip;
    /// <summary>Position of the limb at the touch: `limb` is relative to the root at that time, `touch` to the body's current
    /// position.</summary>
    public FixVector3 limb, touch;
    /// <summary>Velocities of the root now, at the touch and after it.</summary>
    public FixVector3 entryVelocity, contactVelocity, followVelocity;
    public SFix endHeading;
}

public enum ContactOutcome
{
    OutOfReach, Reached,

    // The goalkeeper misses the ball with this dive:
    /// <summary>The ball is near but has not passed the goalkeeper yet: he waits for a better chance.</summary>
    Wait,
    /// <summary>The ball is still more than 2 m away: it is too early for a dive.</summary>
    TooEarly,
    /// <summary>The ball passes the goalkeeper: he dives if no other dive comes closer.</summary>
    MayDive,
    /// <summary>The goalkeeper misses the ball by little, and waiting would not help: he dives.</summary>
    MustDive,
}

/// <summary>Decides whether a player reaches the ball with a clip. Vectors are in body coordinates. Lengths:
/// 10000 = 1 m.</summary>
[Scratch]
sealed class ContactReach(MatchPlayer footballer)
{
    /// <summary>Factor for the tolerance, by contact frame: early contacts have to be more precise.</summary>
    static readonly SFix[] contactWeights = [.. Enumerable.Range(0, 400).Select(static frame =>
    {
        SFix weight = SFix.Pow((SFix)frame / 15, SFix.kDotSeven);
        return weight > 1 ? 1 + (weight - 1) / 2 : weight;
    })];

    // The ball is reached within a radius of the tolerance times this factor, plus this base, in metres.
    static readonly SFix reachRadiusFactor = SFix.kHalf;
    static readonly SFix reachRadiusBase = SFix.kDotOne;

    /// <summary>Touches that were out of reach so far. For debugging.</summary>
    public int RejectedTouchCount { get; private set; }

    public ContactOutcome Judge(in ContactRequest request, in ContactMoment moment, in ContactCandidate contact, FixVector3 ball,
        FixVector3 ballVelocity)
    {
        SFix reach = SFix.kDotThree, slack = SFix.kZero;
        AdjustContactTolerance(request, ref reach, ref slack, ball.z, contact.contactFrame);
        FixVector3 ideal = moment.touch - moment.limb + IdealBallOffset(moment.contactVelocity, contact.contactYaw, ball.z);
        SFix weight = contactWeights[Math.Min(contact.contactFrame, contactWeights.Length - 1)];
        ContactOutcome outcome = EvaluateBallControl(request.command, moment, ballVelocity.FlattenZ(), ball.FlattenZ(),
            ideal.FlattenZ(), reach * weight, slack);
        if (outcome != ContactOutcome.Reached) RejectedTouchCount++;
        return outcome;
    }

    static FixVector3 IdealBallOffset(FixVector3 rootVelocity, SFix yaw, long ballHeight)
    {
        SFix speed = rootVelocity.Magnitude().ToMetres();
        FixVector3 offset = FixVector3.FromSVector3(BallBodyContact.GetDribbleBallOffset(speed, yaw, ballHeight.ToMetres()));
        if (AnimationLibrary.GetSpeedClassA(speed) == Gait.Idle) return offset;
        SFix heading = AnimClip.ToHeading(rootVelocity.NormalizedOr(FixVector3.NegUnitY).HeadingAngle(), true);
        return offset.RotateXY(heading);
    }

    /// <summary>Adapts the tolerance, in metres, to the action and the situation. `reach` is the part that `ScoreBallControl`
    /// later increases, `slack` the constant part.</summary>
    void AdjustContactTolerance(in ContactRequest request, ref SFix reach, ref SFix slack, long ballHeight, int contactFrame)
    {
        PlayerActionType action = request.action;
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
                SFix skill = 1 + (footballer.GetStat(PlayerProperty.KeeperAssault) * 100 - 70) / 100;
                reach *= new SFix(12, 10) * skill;
                slack = (slack + SFix.kDotTwo) * skill;
                break;
        }
        if (action != PlayerActionType.Deflect && ballHeight > 15000)
        {
            reach *= new SFix(13, 10);
            slack += SFix.kOneFourth;
        }
        if (request.command.specialMoves != SpecialMoveCommand.None)
        {
            reach *= new SFix(15, 10);
            slack += new SFix(15, 10);
        }
        // With a pending kick, the player rarely takes another touch before it: the ball has to be closer.
        if (request.kickRequested && action is PlayerActionType.BallControl or PlayerActionType.Trap) reach *= SFix.kDotThree;

        // Shortly after taking the ball, a player has less time for the next touch, and reaches less far.
        ulong contactTime = footballer.GetMatch().GetMatchTimeMs() + (ulong)contactFrame * 10;
        SFix hurry = SFixMath.SineEaseBlend(
            footballer.GetTimerRemainingFraction(GameDefines.kStandStableMS, false, contactTime), 1);
        if (hurry <= 0) return;
        SFix calm = 1 - hurry * new SFix(97, 100) * (1 - footballer.GetStat(PlayerProperty.TechBallControl) * SFix.kDotOne);
        reach *= calm;
        slack *= calm;
    }

    internal static ContactOutcome EvaluateBallControl(PlayerCommand command, in ContactMoment moment, FixVector3 ballVelocity,
        FixVector3 ball, FixVector3 ideal, SFix reach, SFix slack)
    {
        AnimClip clip = moment.clip;
        FixVector3 contact = moment.touch.FlattenZ();
        // Radius around the limb within which the ball counts as reached, in metres.
        SFix radius = (ScoreBallControl(reach, moment, ballVelocity, ball, contact, ideal) + slack) * reachRadiusFactor
            + reachRadiusBase;
        if (clip.HasTag(ClipTags.Walk) && clip.HasTag(ClipTags.BallControl) && !clip.HasTag(ClipTags.Straight))
            radius *= new SFix(23, 10);
        if (command.actionType == PlayerActionType.BallControl && clip.HasTag(ClipTags.StraightFar)) radius *= SFix.kHalf;
        if (FixVector3.Distance(ball, contact + GetReachBehind(moment)) <= radius.FromMetres()) return ContactOutcome.Reached;

        if (clip.GetActionType() == AnimActionType.ballcontrol
            && AnimationLibrary.GetSpeedClassA(clip.GetStartSpeed()) == Gait.Walk && clip.HasTag(ClipTags.Close)
            && moment.followVelocity.SqrMagnitude() >= moment.entryVelocity.SqrMagnitude())
            return ContactOutcome.Reached;
        if (command.actionType != PlayerActionType.Deflect || command.touchOutcome == BallTouchOutcome.HoldBall
            || clip.HasTag(ClipTags.Straight))
            return ContactOutcome.OutOfReach;
        return ClassifyMissedControl(moment, ball, contact);
    }

    /// <summary>Returns the offset from the limb to the centre of the area in which a running body can play the ball. The offset
    /// points backwards and grows with the speed, up to 1 m: the body can wait for a ball behind it, but not catch up with one
    /// ahead.</summary>
    static FixVector3 GetReachBehind(in ContactMoment moment)
    {
        // Weighted mean of the velocities, mostly the one at the touch.
        FixVector3 offset = -(moment.entryVelocity / 10 + moment.followVelocity / 5 + moment.contactVelocity * 6999 / 10000);
        FixVector3 back = offset.NormalizedOr(FixVector3.Zero);
        SFix ahead = (SFix)FixVector3.Dot(back, FixVector3.NegUnitY) / 10000;
        SFix length = SFix.Sqrt(SFixMath.InverseLerpLong(offset.Magnitude(), 0, 80000))
            * (SFix.kHalf + SFix.kHalf * SFix.Clamp(SFix.kHalf * ahead + SFix.kHalf, 0, 1));
        return back * length;
    }

    /// <summary>Returns `reach` multiplied by a factor from 1 to 4.4: the closer the ball is to the limb and to its ideal
    /// position, and the slower the body, the higher.</summary>
    static SFix ScoreBallControl(SFix reach, in ContactMoment moment, FixVector3 ballVelocity, FixVector3 ball,
        FixVector3 contact, FixVector3 ideal)
    {
        FixVector3 point = contact + ballVelocity.NormalizedOr(FixVector3.Zero) / 10;
        SFix nearBall = 1 - SFixMath.SineEaseBlend(
            SFixMath.InverseLerp(FixVector3.Distance(point, ball).ToMetres(), 0, SFix.kDotSeven), SFix.kDotSeven);
        SFix nearIdeal = 1 - SFixMath.SineEaseBlend(
            SFixMath.InverseLerp(FixVector3.Distance(point, ideal).ToMetres(), 0, SFix.kDotSeven), SFix.kDotFour);
        SFix meanSpeed = ((moment.entryVelocity + moment.contactVelocity).Magnitude() / 2).ToMetres();
        SFix slowness = 1 - SFixMath.InverseLerp(meanSpeed, GameDefines.kIdleVelocity, GameDefines.kSprintVelocity);
        return reach * (1 + nearBall + SFix.kDotSix * nearIdeal + SFix.kDotEight * nearBall * nearIdeal + slowness);
    }

    // Goalkeepers who cannot reach the ball

    /// <summary>Decides whether and when a goalkeeper dives for a ball that his hands cannot reach.</summary>
    static ContactOutcome ClassifyMissedControl(in ContactMoment moment, FixVector3 ball, FixVector3 hands)
    {
        const long farAway = 20000;
        FixVector3 run = moment.entryVelocity;
        bool stands = AnimationLibrary.GetSpeedClassA(run.Magnitude().ToMetres()) == Gait.Idle;
        FixVector3 course = stands ? FixVector3.NegUnitY.RotateXY(moment.endHeading) : run.NormalizedOr(FixVector3.NegUnitY);
        if (SFixMath.SignLong(GroundCross(course, ball)) != SFixMath.SignLong(GroundCross(course, hands)))
            return ContactOutcome.OutOfReach;

        bool far = ball.SqrMagnitude() > farAway * farAway;
        if (IsBallOnOtherSide(moment.clip, ball, hands, new(-course.y, course.x, 0)))
            return CheckNearTouch(ball, hands, far) ? ContactOutcome.MustDive : ContactOutcome.MayDive;
        if (!far) return ContactOutcome.Wait;
        return ApplyLoftedTouch(ball - hands, hands, run) ? ContactOutcome.MustDive : ContactOutcome.TooEarly;
    }

    /// <summary>Whether the ball has already passed the body while the hands are still in front of it. `across`: direction of the
    /// line that separates the two.</summary>
    static bool IsBallOnOtherSide(AnimClip clip, FixVector3 ball, FixVector3 hands, FixVector3 across)
    {
        if (AnimationLibrary.GetSpeedClassA(clip.GetStartSpeed()) == Gait.Idle) return ball.y >= 1 && hands.y < 0;
        return SFixMath.SignLong(GroundCross(ball, across)) != SFixMath.SignLong(GroundCross(hands, across));
    }

    /// <summary>Whether a ball that has passed the body was close enough to be worth a dive.</summary>
    static bool CheckNearTouch(FixVector3 ball, FixVector3 hands, bool far) =>
        FixVector3.Distance(ball, hands) <= (far ? 20000 : 3000);

    /// <summary>Whether the ball passes just out of reach of the fully stretched hands, so that waiting would not help. `gap`
    /// leads from the hands to the ball: its part in the direction of the dive counts a tenth, its part to the side ten
    /// times.</summary>
    static bool ApplyLoftedTouch(FixVector3 gap, FixVector3 hands, FixVector3 velocity)
    {
        const long maxGap = 20000, fullStretch = 18000;
        // If the hands are less than 1.8 m away from the body, a longer dive may still save the ball.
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
