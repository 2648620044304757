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

    /// <summary>Returns whether the player presses the opponent on the ball. Only his team's controlled player does. The more
    /// aggressive he is, the sooner he starts.</summary>
    bool ShouldPressControlled()
    {
        if (ownTeam.GetControlledPlayer() != owner) return false;
        SFix weakness = SFix.kOne - Me.GetFatigueScaledAiLevel();
        SFix limit = SFix.kDotEight + (SFix.kOne - SFix.Abs(AttackWeight - SFix.kHalf)) / 5
            - SFix.kDotTwo * Me.GetStat(PlayerProperty.PhyAggres) + weakness * weakness;
        return reachAdvantage > limit;
    }

    /// <summary>See `OffBallTarget.Find`.</summary>
    public FixVector3 ComputeOffBallTarget(MatchThreadedEvaluator evaluator, FixVector3 desiredPosition, OffBallRunKind run) =>
        new OffBallTarget(Me, evaluator).Find(desiredPosition, run);

    /// <summary>Reduces the desired speed of a run to save energy. The reduction grows with the distance to the ball and with the
    /// player's tiredness.</summary>
    public long ChooseRunSpeed(long desiredSpeed)
    {
        const long topSpeed = GameDefines.kSprintVelocityL;
        SFix stamina = Me.Stamina.GetFatigueFactorInv();
        long near = (long)((SFix.kDotEight * stamina + SFix.kDotTwo) * 200000),
            far = (long)((stamina + SFix.kOne) * SFix.kHalf * 650000);
        long distance = FixVector3.Distance(Me.GetPosition(), opponentTeam.GetControlledPlayer().GetPosition());

        // Defenders ease off while their team has the ball, forwards while it has not.
        SFix attack = AttackWeight, control = SFix.Clamp(GetControlFactor() - SFix.kHalf, SFix.kZero, SFix.kOne);
        SFix ease = attack + control * (SFix.kOne - 2 * attack) + SFix.kOne
            - GameplayTuning.BiasedUnitFactor(Me.GetFatigueScaledAiLevel());
        ease = SFixMath.InverseLerpLong(distance, near, far)
            * (SFix.kHalf + SFix.kHalf * SFix.Clamp(ease, SFix.kZero, SFix.kOne));

        long speed = desiredSpeed <= topSpeed ? desiredSpeed : (desiredSpeed - topSpeed) / 10 + topSpeed;
        speed = (long)(SFix.FromInt(speed) * (SFix.kOne - ease));
        if (desiredSpeed >= GameDefines.kDribbleVelocityL) speed = Math.Max(speed, GameDefines.kDribbleVelocityL);

        SFix rested = SFix.kOne - SFixMath.InverseLerpLong(Me.GetRecentAverageStep(10), 0, 80000);
        rested = SFix.Pow(rested, SFix.kDotEight - SFix.kDotTwo * Me.GetStat(PlayerProperty.MentalWorkrate)) * 12 / 10;
        SFix limit = SFix.Clamp(rested, SFix.kZero, SFix.kOne) * ease + SFix.kOne - ease;
        return Math.Min(speed, (long)(limit * topSpeed));
    }
}
