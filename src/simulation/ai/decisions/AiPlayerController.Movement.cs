namespace Simulation;

// Movement without the ball: pressing, winning the ball back, and the movement command itself.
public sealed partial class AiPlayerController
{
    void IssueMovement(PlayerCommandList commands, in Decision decision, bool chasesBall)
    {
        const long high = 10000;
        var position = Me.GetPosition();
        if (decision.isKeeperRun || !match.IsClockRunning())
        {
            var ball = evaluator.GetPredictedPosition(kLookAheadMs, Me).FlattenZ();
            commands.AddMovement(decision.keeperDirection, ToSpeed(decision.keeperSpeed),
                position + (ball - position).NormalizedOr(default) * 10);
            return;
        }

        if (IsPressingBySkill)
        {
            ownTeam.GetPositioning().AssignPresser();
            BuildMovementCommand(commands, true, true, false);
            return;
        }

        bool sprint = chasesBall, press = false;
        if (match.GetPossessionPlayer() != owner)
        {
            if (chasesBall)
            {
                moveDirection = (ownTeam.OwnGoal - position).NormalizedOr(Me.GetFacing());
                moveSpeed = GameDefines.kIdleVelocity;
            }
            else if (match.GetHolder() == null && IsNearControlledOpponent(GetPressDistance().FromMetres()))
            {
                sprint = press = ShouldPressControlled();
                MoveGoalSide(opponentTeam.GetControlledPlayer());
            }
        }
        // The player goes for a high ball at once if no opponent can reach it.
        if (!opponentCanPlayBall && reachAdvantage > SFix.kDotNine && match.GetBall().CurrentPos().z > high
            && ownTeam.GetControlledPlayer() == owner && !IsKeeper) sprint = true;
        if (pressureHeld) sprint = press = true;
        moveSpeed = AnimationLibrary.QuantizeToGaitVelocity(moveSpeed);
        BuildMovementCommand(commands, sprint, press, false);
    }

    /// <summary>Whether a skill has told this player to win the ball, whichever opponent has it.</summary>
    bool IsPressingBySkill => (Me.Skills.GetTimedMoveCommand() & SpecialMoveCommand.Pressure) != 0 && match.GetHolder() == null
        && match.GetPossessionTeamIndex() != ownTeam.GetIndex();

    /// <summary>Moves the player between the opponent on the ball and the own goal, if he is the nearest one to that
    /// opponent.</summary>
    void MoveGoalSide(MatchPlayer opponent)
    {
        const long high = 14999;
        if (match.GetBall().CurrentPos().z > high) return;
        var opponentAhead = opponent.GetPosition() + opponent.GetVelocity() / 10;
        if (DribbleEvaluator.FindNearestTeamPlayer(ownTeam, opponentAhead, false, null) != owner) return;
        var position = Me.GetPosition();
        var cover = GetGoalSideMarkPoint(opponent, 0);
        if (!BallBodyContact.IsOutsideForwardCone(ownTeam.GetDefendedSide(), position.ToSVector3(), cover.ToSVector3())
            || !RollReaction())
            return;
        var toCover = cover - position;
        moveDirection = toCover.NormalizedOr(moveDirection);
        moveSpeed = ToSpeed(GameplayTuning.GetRunSpeed(toCover.Magnitude(), GameDefines.kSprintVelocityL));
    }

    /// <summary>Returns the distance in metres from which the player presses. Fresh players, and defenders, press from further
    /// away.</summary>
    SFix GetPressDistance()
    {
        SFix maxDistance = 10 + 10 * (SFix.kOne - AttackWeight);
        SFix stamina = Me.Stamina.Fraction * SFix.kHalf;
        SFix rested = (SFix.kOne - SFixMath.InverseLerpLong(Me.GetRecentAverageStep(10), 0, 80000)) / 2;
        SFix distance = maxDistance * (stamina + rested);
        return ownTeam.IsUserTeam() ? distance : distance * (new SFix(1, 10) + Me.GetFatigueScaledAiLevel() * 9 / 10);
    }

    bool IsNearControlledOpponent(long distance)
    {
        if (ownSideInControl || Me.GetAssignedIndex() != -1) return false;
        var opponent = opponentTeam.GetControlledPlayer();
        var opponentAhead = opponent.GetPosition() + opponent.GetVelocity() * 12 / 100;
        return FixVector3.Distance(opponentAhead, Me.GetPosition() + Me.GetVelocity() * 4 / 100) < distance;
    }

    /// <summary>Returns whether the player presses the opponent on the ball. Only the one whom his team has chosen to go for the
    /// ball does. Aggressive players press sooner.</summary>
    bool ShouldPressControlled()
    {
        if (ownTeam.GetControlledPlayer() != owner) return false;
        SFix weakness = SFix.kOne - Me.GetFatigueScaledAiLevel();
        SFix limit = SFix.kDotEight + (SFix.kOne - SFix.Abs(AttackWeight - SFix.kHalf)) / 5
            - SFix.kDotTwo * Me.GetStat(PlayerProperty.PhyAggres) + weakness * weakness;
        return reachAdvantage > limit;
    }
}
