namespace Simulation;

// The goalkeeper's position while nobody shoots. How far he comes out depends on the attackers who threaten the goal, and on who
// covers them.
public sealed partial class GoalkeeperBrain
{
    /// <summary>Where the line that bisects the angle between the posts ends: 0.7 m in front of the goal line, at most 3.7 m from
    /// the middle of the goal.</summary>
    const long kFrontLineDistance = 6999;
    const long kMaxSideOffset = 37000;
    /// <summary>While the ball is higher than this, the goalkeeper stays close to his goal.</summary>
    const long kLowBall = 4999;
    const long kWalkSpeed = 50000;
    /// <summary>Used as the distance to the nearest teammate if there is none.</summary>
    const long kNoCover = 999990000;
    const long kCoverTolerance = 10000;
    const long kMinAdvance = 20000;

    FixVector3 GetStandingPoint(MatchThreadedEvaluator evaluator, FixVector3 ball, ref long maxSpeed)
    {
        int side = team.GetDefendedSide();
        GameDefines defines = match.Defines;
        long goalLine = defines.pitchHalfWL;
        FixVector3 goal = team.OwnGoal;

        SetBisector(GetReferencePoint(evaluator, ball.FlattenZ()), goal, side);
        SFix fraction = GetAdvanceFraction(evaluator, ball.z, goal, ref maxSpeed);

        long lineLength = Math.Max(workSegment.GetLength() - 5000, 0);
        long advance = SFixMath.ClampLong((long)(SFix.FromInt(lineLength) * fraction), kMinAdvance, goalLine);
        FixVector3 goalEnd = workSegment.GetPoint(1);
        FixVector3 target = goalEnd + (workSegment.GetPoint(0) - goalEnd).NormalizedOr(default).WithLength(advance);

        // The goalkeeper need not hurry while he falls back along the bisector.
        FixVector3 position = player.GetPosition();
        if (workSegment.DistanceToPoint(position, out SFix along) <= 9999 && along > SFix.kZero
            && (target - goal).Magnitude() < (position - goal).Magnitude())
            maxSpeed = kWalkSpeed;
        return target;
    }

    /// <summary>Returns a point between the ball and the player who has it, closer to the player.</summary>
    FixVector3 GetReferencePoint(MatchThreadedEvaluator evaluator, FixVector3 ball)
    {
        MatchPlayer possessor = match.GetPossessionPlayer()!;
        // The player on the ball may have just left the pitch.
        if (!possessor.IsOnPitch()) return ball;
        return ball * 3 / 10 + evaluator.GetPlayerImage(possessor).Position * 7 / 10;
    }

    /// <summary>Sets `workSegment` to the line that begins at `from`, bisects the angle between the posts and ends in the
    /// goal.</summary>
    void SetBisector(FixVector3 from, FixVector3 goal, int side)
    {
        long post = match.Defines.goalHalfWidthL;
        FixVector3 toPlus = goal.WithY(post) - from;
        FixVector3 toMinus = goal.WithY(-post) - from;
        FixVector3 middle = toPlus.RotateXY(toMinus.AngleTo(toPlus) / 2).NormalizedOr(new FixVector3(side * 10000, 0, 0));
        workSegment.SetPoint(0, from);
        workSegment.SetPoint(1, from + middle);
        SetFrontLine((match.Defines.pitchHalfWL - kFrontLineDistance) * side, match.Defines.pitchHalfHL);
        FixVector3 end = workSegment.IntersectLines(frontLine);
        workSegment.SetPoint(1, new FixVector3(end.x, SFixMath.ClampLong(end.y, -kMaxSideOffset, kMaxSideOffset), 0));
    }

    static FixVector3 GetFuturePosition(MatchPlayer player, int hundredths) =>
        player.GetPosition() + player.GetVelocity() * hundredths / 100;

    /// <summary>Returns how far the goalkeeper comes out along `workSegment`: 0 at the goal, 1 at its outer end. Moves the outer
    /// end to where the opponent on the ball will be.</summary>
    SFix GetAdvanceFraction(MatchThreadedEvaluator evaluator, long ballHeight, FixVector3 goal, ref long maxSpeed)
    {
        SFix control = controller.GetControlFactor();
        SFix fraction = SFix.kDotThree * SFixMath.InverseLerp(control, SFix.kOne, SFix.kOneAndHalf);
        if (ballHeight > kLowBall || control >= SFix.kOne)
        {
            maxSpeed = kWalkSpeed;
            return fraction;
        }

        MatchPlayer threat = controller.GetOpponentTeam().GetControlledPlayer();
        FixVector3 threatAhead = GetFuturePosition(threat, 32);
        bool outsideBox = controller.IsBallOutsideOwnBoxAhead();
        if (threat.Reach.CanPlayBall)
        {
            uint later = (uint)(long)(SFix.FromInt(GetMatchPlayer()!.Reach.GetReachTime()) * SFix.kDotTwo) + 600;
            FixVector3 ballLater = evaluator.GetPredictedPosition(later, player).FlattenZ();
            workSegment.SetPoint(0, threatAhead * 6 / 10 + ballLater * 4 / 10);
            if (outsideBox) maxSpeed = kWalkSpeed;
        }
        else
        {
            workSegment.SetPoint(0, evaluator.GetPredictedPosition(threat.Reach.GetReachTime(), player).FlattenZ());
        }

        long cover = GetCoverDistance(threatAhead, goal, 200000, out long uncovered);
        if (uncovered <= cover + kCoverTolerance) return fraction;
        if (DribbleEvaluator.FindNearestTeamPlayer(controller.GetOpponentTeam(), goal, false, threat) is not { } second)
            return SFix.kOne;

        long secondCover = GetCoverDistance(GetFuturePosition(second, 32), goal, 240000, out uncovered);
        SFix open = uncovered > secondCover ? SFixMath.InverseLerpLong(uncovered - secondCover, 0, 20000) : SFix.kZero;
        SFix depth = SFixMath.InverseLerp(SFix.FromInt(secondCover) / (cover + 1), SFix.kOne, SFix.kOneAndHalf);
        fraction = SFix.Clamp(SFix.kOne - open * ((SFix.kOne - depth) * SFix.kDotSeven), SFix.kZero, SFix.kDotNine);
        if (outsideBox)
            fraction = SFix.Min(fraction, SFix.FromInt(match.Defines.boxWidthL - 10000) / workSegment.GetLength());
        return fraction;
    }

    /// <summary>Returns how far from an opponent, towards the goal, a teammate should stand to cover him. `gap`: distance from
    /// there to the nearest teammate.</summary>
    long GetCoverDistance(FixVector3 opponent, FixVector3 goal, long maxCover, out long gap)
    {
        long toGoal = (goal - opponent).Magnitude();
        SFix depth = SFix.FromInt(toGoal) - SFix.FromInt(maxCover) * SFixMath.InverseLerpLong(toGoal, 0, 2 * maxCover);
        long cover = SFixMath.ClampLong((long)depth, 0, match.Defines.pitchHalfWL);
        FixVector3 point = opponent + (goal - opponent).NormalizedOr(default).WithLength(cover);
        MatchPlayer? teammate = DribbleEvaluator.FindNearestTeamPlayer(team, point, false, GetMatchPlayer());
        gap = teammate != null ? (point - GetFuturePosition(teammate, 24)).Magnitude() : kNoCover;
        return cover;
    }
}
