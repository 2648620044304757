namespace Simulation;

/// <summary>Decides where a goalkeeper goes: into the path of a shot, otherwise onto the line that bisects the angle between the
/// posts, seen from the ball.</summary>
public sealed partial class GoalkeeperBrain(AiPlayerController controller) : RoleBrain(controller, "goalie default")
{
    /// <summary>How far in front of his goal line the goalkeeper waits while the ball is in the other half: 10 m, growing to 20 m
    /// when the ball is 40 m beyond the halfway line.</summary>
    const long kNearWaitingDistance = 100000;
    const long kFarWaitingDistance = 200000;
    const long kBallAtOtherEnd = 400000;
    const long kGoalLineMargin = 2000;
    const long kShotRange = 319999;
    const long kFarFromBall = 350000;
    /// <summary>A shot that crosses the goal line within this time, in ms, is out of the goalkeeper's reach. The second value is
    /// for slow shots.</summary>
    const int kUnreachableMs = 700, kUnreachableSlowMs = 400;
    static readonly SFix kShotMargin = new(13, 10);

    bool shotOnGoal;
    /// <summary>Where the shot will cross the goal line.</summary>
    long shotCrossingY;

    [Scratch] readonly FixSegment workSegment = new();
    [Scratch] readonly FixSegment frontLine = new();

    public bool IsShotOnGoal() => shotOnGoal;
    public void ForgetShot() => shotOnGoal = false;

    /// <summary>Checks whether a shot is on target. The worse the goalkeeper reads the game, the more shots he wrongly considers
    /// dangerous.</summary>
    public void AssessShot(MatchThreadedEvaluator evaluator)
    {
        shotOnGoal = false;
        shotCrossingY = 0;
        GameDefines defines = match.Defines;
        int side = team.GetDefendedSide();
        SFix reading = player.GetStat(PlayerProperty.MentalDefensive) * 6 / 10
            + player.GetStat(PlayerProperty.MentalVision) * 4 / 10;
        SFix margin = kShotMargin + (SFix.kOne - reading) / 2;
        if (evaluator.GetPredictedPosition(1200, player).x * side <= defines.pitchHalfWL
            || FixVector3.Distance(player.GetPosition(), evaluator.GetPredictedPosition(250, player)) > kShotRange
            || FliesHighOverBar(evaluator, side))
            return;

        workSegment.SetPoint(0, evaluator.GetPredictedPosition(0, player).FlattenZ());
        workSegment.SetPoint(1, evaluator.GetPredictedPosition(800, player).FlattenZ());
        SetFrontLine(defines.pitchHalfWL * side, defines.pitchHalfHL);
        long y = workSegment.IntersectLines(frontLine).y;
        if (SFix.FromInt(Math.Abs(y)) > SFix.FromInt(defines.goalHalfWidthL) * margin) return;
        shotCrossingY = y;
        shotOnGoal = true;
    }

    /// <summary>Whether the ball passes so far above the bar that nobody would jump for it.</summary>
    bool FliesHighOverBar(MatchThreadedEvaluator evaluator, int side)
    {
        const long overBar = 10000;
        const uint lastMs = 1200, stepMs = 60;
        for (uint ms = 0; ms <= lastMs; ms += stepMs)
        {
            FixVector3 ball = evaluator.GetPredictedPosition(ms, player);
            if (ball.x * side > match.Defines.pitchHalfWL) return ball.z > match.Defines.goalHeightL + overBar;
        }
        return false;
    }

    void SetFrontLine(long x, long halfWidth)
    {
        frontLine.SetPoint(0, new FixVector3(x, -halfWidth, 0));
        frontLine.SetPoint(1, new FixVector3(x, halfWidth, 0));
    }

    public override void Decide(MatchThreadedEvaluator evaluator, ref FixVector3 direction, ref long speed)
    {
        int side = team.GetDefendedSide();
        long goalLine = match.Defines.pitchHalfWL;
        FixVector3 ball = evaluator.GetPredictedPosition(0, player);
        long maxSpeed = GameDefines.kSprintVelocityL;
        FixVector3 target;

        bool isCalledOut = !shotOnGoal && team.IsButtonHeld(ButtonFunction.e_ButtonFunction_KeeperRush);
        if (ball.x * side < 1 && !isCalledOut)
        {
            SFix away = SFixMath.InverseLerpLong(-ball.x * side, 0, kBallAtOtherEnd);
            long ahead = kNearWaitingDistance + (long)((kFarWaitingDistance - kNearWaitingDistance) * away);
            target = new FixVector3((goalLine - ahead) * side, 0, 0);
        }
        else if (shotOnGoal && IsShotBeyondReach(goalLine, side))
        {
            target = ball.FlattenZ();
            maxSpeed = 0;
        }
        else
        {
            target = shotOnGoal ? GetPointOnShot(evaluator, goalLine * side)
                : isCalledOut ? GetRushPoint(evaluator)
                : CanClaimCross(evaluator, out FixVector3 meeting) ? meeting
                : GetStandingPoint(evaluator, ball, ref maxSpeed);
            target = target.WithX(SFixMath.ClampLong(target.x, kGoalLineMargin - goalLine, goalLine - kGoalLineMargin));
        }

        FixVector3 toTarget = target - player.GetPosition();
        long distance = toTarget.Magnitude();
        if (FixVector3.Distance(ball, player.GetPosition()) > kFarFromBall)
            toTarget = controller.runSmoothing.GetRunVector(GetMatchPlayer()!, target, out distance);
        speed = GameplayTuning.GetRunSpeed(distance, maxSpeed);
        direction = toTarget.NormalizedOr(player.GetFacing());
    }

    /// <summary>Returns whether a shot will be in the goal before the goalkeeper can get to it. He then stands still and
    /// watches.</summary>
    bool IsShotBeyondReach(long goalLine, int side)
    {
        Ball ball = match.GetBall();
        return ball.GetBallTouchType() is PlayerActionType.Shot or PlayerActionType.ChipShot
            && ball.PredictL(ball.IsSlow ? kUnreachableSlowMs : kUnreachableMs).x * side > goalLine
            && ball.PredictL((int)GetMatchPlayer()!.Reach.GetReachTime()).x * side > goalLine;
    }

    /// <summary>Returns the point on the shot's path that is nearest to the goalkeeper, but never behind the goal line.</summary>
    FixVector3 GetPointOnShot(MatchThreadedEvaluator evaluator, long goalX)
    {
        FixVector3 start = GetFirstPointInReach(evaluator, Math.Abs(goalX)).FlattenZ();
        FixVector3 crossing = new(goalX, shotCrossingY, 0);
        FixVector3 end = crossing + (start - crossing).NormalizedOr(default) * SFix.kDotFour;
        workSegment.SetPoint(0, start);
        workSegment.SetPoint(1, end);
        SFix along =
            SFix.Clamp(workSegment.ProjectionParameter(player.GetPosition() + player.GetVelocity() / 20), SFix.kZero, SFix.kOne);
        return start + (end - start) * along;
    }

    /// <summary>Returns the first position of the ball that is low enough for the goalkeeper to reach.</summary>
    FixVector3 GetFirstPointInReach(MatchThreadedEvaluator evaluator, long goalLine)
    {
        const long maxHeight = 23000;
        const uint firstMs = 10, lastMs = 1500, stepMs = 60;
        int side = team.GetDefendedSide();
        for (uint ms = firstMs; ms <= lastMs; ms += stepMs)
        {
            FixVector3 ball = evaluator.GetPredictedPosition(ms, player);
            if (ball.x * side > goalLine) break;
            // A ball that is still rising would be over his head before he caught it.
            if (ball.z <= maxHeight && evaluator.GetPredictedPosition(ms + stepMs, player).z <= maxHeight) return ball;
        }
        return evaluator.GetPredictedPosition(firstMs, player);
    }

    /// <summary>Returns where the goalkeeper goes when a user calls him out: to a loose ball, or towards an opponent on the ball,
    /// to narrow the angle. He keeps some distance from a dribbler, who would go round him otherwise, and never leaves his goal
    /// wide open.</summary>
    FixVector3 GetRushPoint(MatchThreadedEvaluator evaluator)
    {
        const long maxDistance = 250000, dribblerDistance = 50000;
        const uint maxLookAhead = 600;
        uint ms = Math.Min(GetMatchPlayer()!.Reach.GetReachTime(), maxLookAhead);
        FixVector3 fromGoal = evaluator.GetPredictedPosition(ms, player).FlattenZ() - team.OwnGoal;
        long distance = fromGoal.Magnitude();
        if (controller.GetOpponentTeam().CanPlayBall()) distance -= Math.Min(dribblerDistance, distance / 2);
        return team.OwnGoal + fromGoal.ClampedMagnitude(Math.Min(distance, maxDistance));
    }
}
