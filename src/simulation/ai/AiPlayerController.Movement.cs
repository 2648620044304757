namespace Simulation;

// His run without the ball, once it is known what he wants: pressing, falling back, and the order itself.
public sealed partial class AiPlayerController
{
    void IssueMovement(PlayerCommandList commands, in Decision decision, bool fallsBack)
    {
        const long high = 10000;
        var position = Me.GetPosition();
        if (decision.isKeeperRun || !match.IsClockRunning())
        {
            const uint perceivedMs = 40;
            var ball = evaluator.GetPredictedPosition(perceivedMs, Me).FlattenZ();
            AddMovement(commands, decision.keeperDirection, ToSpeed(decision.keeperSpeed),
                position + (ball - position).NormalizedOr(default) * 10);
            return;
        }

        bool sprint = fallsBack, press = false;
        if (match.GetPossessionPlayer() != owner)
        {
            if (fallsBack)
            {
                moveDirection = (new FixVector3(match.Options.PitchWidth * Team.GetDefendedSide() / 2, 0, 0) - position)
                    .NormalizedOr(Me.GetFacing());
                moveSpeed = GameDefines.kIdleVelocity;
            }
            else if (match.GetHolder() == null && IsNear(Opponents.GetControlledPlayer(), (long)(GetPressDistance() * 10000)))
            {
                sprint = press = ShouldPressControlled();
                CutTowardsGoal(Opponents.GetControlledPlayer());
            }
        }
        // Under a high ball that only he can reach he does not wait.
        if (!opponentCanPlayBall && reachAdvantage > SFix.kDotNine && match.GetBall().CurrentPos().z > high
            && Team.GetControlledPlayer() == owner && !IsKeeper) sprint = true;
        if (pressureHeld) sprint = press = true;
        moveSpeed = AnimationLibrary.QuantizeToGaitVelocity(moveSpeed);
        BuildMovementCommand(commands, sprint, press, false);
    }

    /// Where he last wanted to be.
    FixVector3 runPlace;

    /// The way to a place without the ball, and how much of it is worth a run. Places shift all the time: who followed every
    /// change would start, stop and turn several times a second. The further the ball, the calmer he is.
    public FixVector3 GetWayTo(FixVector3 place, out long distance)
    {
        const long near = 80000, far = 250000, mostSlack = 15000, nearStart = 20000, farStart = 40000;
        const long jog = 10000;
        const int stopping = 20;
        var position = Me.GetPosition();
        SFix calm = SFixMath.InverseLerpLong(FixVector3.Distance(position, match.GetBall().PredictL(0).FlattenZ()), near, far);
        var before = runPlace;
        runPlace = place + (runPlace - place).ClampedMagnitude((long)(calm * mostSlack));

        var way = runPlace - position;
        var velocity = Me.GetVelocity();
        long speed = velocity.Magnitude(), approach = FixVector3.Dot(way.NormalizedOr(default), velocity);
        distance = way.Magnitude();
        if (speed < GameDefines.kIdleDribbleSwitchL || approach <= 0)
        {
            // For a few steps he does not set off, and does not turn back.
            if (distance < nearStart + (long)(calm * (farStart - nearStart))) distance = 0;
        }
        else
        {
            // He brakes before he is there, unless the place moves on.
            distance = Math.Max(FixVector3.Dot(runPlace - before, way) > 0 ? jog : 0, distance - approach * stopping / 100);
        }
        distance = Math.Max(Math.Min(distance, jog), (long)(SFix.FromInt(distance) * (SFix.kOne - calm / 2)));
        if (distance >= jog || speed < GameDefines.kWalkSprintSwitchL) return way;
        // Nobody stops dead from a sprint.
        distance = jog;
        return velocity;
    }

    /// A little more or less of a hurry is no reason to change the gait.
    public long KeepPace(long speed)
    {
        var (slowest, fastest) = Me.GetMoveState() switch
        {
            Gait.Dribble => (GameDefines.kIdleDribbleSwitchL, GameDefines.kDribbleWalkSwitchL),
            Gait.Walk => (GameDefines.kDribbleWalkSwitchL, GameDefines.kWalkSprintSwitchL),
            Gait.Sprint => (GameDefines.kWalkSprintSwitchL, GameDefines.kSprintVelocityL),
            _ => (0L, 0L),
        };
        return speed >= slowest * 8 / 10 && speed <= fastest * 12 / 10 ? SFixMath.ClampLong(speed, slowest + 1, fastest - 1) : speed;
    }

    /// The one nearest to the opponent on the ball steps between him and the goal.
    void CutTowardsGoal(MatchPlayer opponent)
    {
        const long high = 14999;
        if (match.GetBall().CurrentPos().z > high) return;
        var ahead = opponent.GetPosition() + opponent.GetVelocity() / 10;
        if (DribbleEvaluator.FindNearestTeamPlayer(Team, ahead, false, null) != owner) return;
        var position = Me.GetPosition();
        var cover = GetGoalSideMarkPoint(opponent, 0);
        if (!BallBodyContact.IsOutsideForwardCone(Team.GetDefendedSide(), position.ToSVector3(), cover.ToSVector3()) || !Reacts()) return;
        var way = cover - position;
        moveDirection = way.NormalizedOr(moveDirection);
        long speed = (long)(SFix.FromInt(way.Magnitude()) * GameDefines.kDistanceToVelocityMultiplier);
        moveSpeed = ToSpeed(SFixMath.ClampLong(speed, 0, GameDefines.kSprintVelocityL));
    }

    /// In metres: fresh defenders press from further away.
    SFix GetPressDistance()
    {
        SFix reach = 10 + 10 * (SFix.kOne - AttackWeight);
        SFix stamina = Me.GetFatigueFactorInv() / Me.GetFatigueFactorInvMax() * SFix.kHalf;
        SFix rested = (SFix.kOne - SFixMath.InverseLerpLong(Me.GetRecentAverageStep(10), 0, 80000)) / 2;
        SFix distance = reach * (stamina + rested);
        return Team.IsUserTeam() ? distance : distance * (new SFix(1, 10) + Me.GetFatigueScaledAiLevel() * 9 / 10);
    }

    bool IsNear(MatchPlayer opponent, long distance)
    {
        if (ownSideInControl || Me.GetAssignedIndex() != -1) return false;
        var other = opponent.GetPosition() + opponent.GetVelocity() * 12 / 100;
        return FixVector3.Distance(other, Me.GetPosition() + Me.GetVelocity() * 4 / 100) < distance;
    }

    /// The one whom his side has put on the ball goes for it, the sooner the more aggressive he is.
    bool ShouldPressControlled()
    {
        if (Team.GetControlledPlayer() != owner) return false;
        SFix weakness = SFix.kOne - Me.GetFatigueScaledAiLevel();
        SFix limit = SFix.kDotEight + (SFix.kOne - SFix.Abs(AttackWeight - SFix.kHalf)) / 5
            - SFix.kDotTwo * Me.GetStat(PlayerProperty.PhyAggres) + weakness * weakness;
        return reachAdvantage > limit;
    }
}
