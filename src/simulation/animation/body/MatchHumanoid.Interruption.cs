namespace Simulation;

// Decides when the current clip may be interrupted, and for which command. Lengths: 10000 = 1 m, velocities per second.
public sealed partial class MatchHumanoid
{
    /// <summary>Whether the current clip may be interrupted now if there is a better one.</summary>
    bool ShouldInterrupt(ulong now)
    {
        if (!InterruptionOn || interruption != InterruptionReason.None || currentAnim.HasSpecialState()
            || !IsInterruptionTested(now)) return false;
        return currentAnim.actionType switch
        {
            PlayerActionType.Movement => footballer.Reach.CanPlayBall || IsStandingMovementClip() || IsBallNearSoon()
                || footballer.Reach.IsBallHighAtReach(),
            PlayerActionType.Trap => true,
            // After the touch, only a kick that the user has requested can interrupt the rest of the clip.
            PlayerActionType.BallControl => IsContactPending() || player.GetActiveController().IsKickDue,
            _ => false,
        };
    }

    /// <summary>Whether to search for a better clip in this step. Because this is expensive, only users' players and goalkeepers
    /// under threat do so in every step. The others search less often, with the two teams taking turns, and not at all when they
    /// are far from the ball.</summary>
    bool IsInterruptionTested(ulong now)
    {
        long distance = ((motion.position + motion.velocity / 10).FlattenZ()
            - match.GetBall().PredictL(100).FlattenZ()).Magnitude();
        if (footballer.IsGoalkeeper() && (distance <= 199999 || player.GetActiveController().SaveAlert)) return true;
        if (team.IsPlayerControlled(player.GetPlayerIndex())) return true;
        ulong teamIndex = (ulong)team.GetIndex();
        if (match.GetPossessionPlayer() == footballer) return (now + 10 * teamIndex) % (distance < 30000 ? 20u : 30u) == 0;
        if (team.GetControlledPlayer() == footballer) return (now + 20 * teamIndex) % 40 == 0;
        if (distance < 50000 || IsStandingMovementClip()) return (now + 20 * teamIndex) % 50 == 0;
        return distance <= 99999 && (now + 40 * teamIndex) % 80 == 0;
    }

    bool IsBallNearSoon()
    {
        const long near = 160000;
        var ball = PredictBall(500).FlattenZ();
        return (ball - motion.position).Magnitude() < near;
    }

    const int trapRequeueMinFrames = 6;
    const int ballControlRequeueMaxFrame = 80;

    bool CanAcceptRequest(PlayerCommand command, InterruptionReason reason)
    {
        PlayerActionType wanted = command.actionType;
        bool tackles = wanted is PlayerActionType.Sliding or PlayerActionType.Charge;
        if (!tackles && footballer.IsGoalkeeper() && footballer.GetActiveController().SaveAlert) return true;
        bool playsBall = !tackles
            && wanted is not (PlayerActionType.Movement or PlayerActionType.Trip or PlayerActionType.Special);
        if (playsBall && !IsBallWithinReach(wanted)) return false;
        return reason != InterruptionReason.Interruption || IsWorthInterrupting(command);
    }

    /// <summary>Whether the command differs enough from what the player does now to interrupt his clip. Without this check, he
    /// would restart similar clips over and over, and get nowhere.</summary>
    bool IsWorthInterrupting(PlayerCommand command)
    {
        FixVector3 velocity = command.desiredDirection * command.desiredVelocity;
        return (currentAnim.actionType, command.actionType) switch
        {
            (PlayerActionType.Movement, PlayerActionType.Movement) => MovementRequeueOn && (footballer.Reach.CanPlayBall
                ? HasToTurnWithHeldBall(command)
                : CanRestartMovement() && ChangesVelocity(velocity)),
            (_, PlayerActionType.Movement) or (PlayerActionType.BallControl, PlayerActionType.Trap) => false,
            (PlayerActionType.Movement, PlayerActionType.BallControl) => CanInterruptForBallControl(command, velocity),
            (PlayerActionType.BallControl, PlayerActionType.BallControl) =>
                BallControlRequeueOn && currentAnim.frame <= ballControlRequeueMaxFrame && ChangesVelocity(velocity),
            (PlayerActionType.Trap, PlayerActionType.Trap) =>
                TrapRequeueOn && currentAnim.contactFrame >= currentAnim.frame + trapRequeueMinFrames
                && ChangesVelocity(velocity),
            _ => true,
        };
    }

    /// <summary>Whether the new clip would only continue the current movement.</summary>
    bool ContinuesAsBefore(AnimClip next, PlayerCommand command)
    {
        if (currentAnim.positions.Count < 2 || currentAnim.actionType != command.actionType) return false;
        AnimClip running = currentAnim.anim;
        // A player with the ball in his hands finishes a turn that he has begun. If he started it again in every step, he would
        // never face the receiver of his throw. If one turn is not enough, he starts another one afterwards.
        if (match.GetHolder() == footballer)
            return running.GetEndMoveDirection() != SFix.kZero || !HasToTurnWithHeldBall(command);
        Gait endGait = AnimationLibrary.GetSpeedClassA(running.GetEndSpeed());
        if (endGait != Gait.Idle && running.Info.endVelocityClass == next.Info.endVelocityClass) return true;
        if (endGait != Gait.Idle || AnimationLibrary.GetSpeedClassA(next.GetEndSpeed()) != Gait.Idle) return false;
        SFix difference = ClipDirections.SnapToListedAngle(running.GetEndMoveDirection())
            - ClipDirections.SnapToListedAngle(next.GetEndMoveDirection());
        return SFix.Abs(difference) < new SFix(6, 100) * SFix.kPi;
    }

    bool IsNearPlay() => FixVector3.Distance(match.GetPossessionPlayer()!.GetPosition(), motion.position) <= 120000;

    bool IsClipOver => currentAnim.frame > currentAnim.anim.EffectiveFrameCount;

    /// <summary>Whether a movement can be interrupted by another one. Far from play, this is only possible for goalkeepers and
    /// standing players.</summary>
    bool CanRestartMovement() => !IsClipOver && interruptCooldown == 0
        && (IsStandingMovementClip() || IsNearPlay() || footballer.IsGoalkeeper());

    /// <summary>Whether the requested velocity differs by at least 2 m/s from the final velocity of the current clip. False if
    /// the clip already brings the player closer to the requested velocity; if it hardly does, the difference has to be 4
    /// m/s.</summary>
    bool ChangesVelocity(FixVector3 velocity)
    {
        long agreement = FixVector3.Dot(velocity - motion.velocity, currentAnim.endVelocity - motion.velocity);
        return agreement <= 8000 && (velocity - currentAnim.endVelocity).Magnitude() >= (agreement > 0 ? 40000 : 20000);
    }

    bool CanInterruptForBallControl(PlayerCommand command, FixVector3 velocity)
    {
        bool canPlayBall = footballer.Reach.CanPlayBall;
        bool walksOn = AnimationLibrary.GetSpeedClassA(currentAnim.anim.GetEndSpeed()) == Gait.Walk
            && AnimationLibrary.GetSpeedClassA(command.desiredVelocity) == Gait.Walk
            && SFix.Abs(command.desiredDirection.AngleTo(ToPitchFrame(FixVector3.NegUnitY))) < new SFix(8, 100);
        if (walksOn && (canPlayBall || IsClipOver || !IsNearPlay())) return false;
        bool hasJustKicked = canPlayBall && footballer.GetTouchKind() == BallTouchKind.IntentionalKicked
            && match.GetMatchTimeMs() - footballer.GetBallTakenTime() <= 599;
        return !hasJustKicked || (velocity - motion.velocity).Magnitude() >= 10000;
    }

    /// <summary>Whether the player stands with the ball in his hands and has to turn to play it, and the current clip does not
    /// turn him far enough.</summary>
    bool HasToTurnWithHeldBall(PlayerCommand command)
    {
        if (match.GetHolder() != player || !IsStandingMovementClip()) return false;
        FixVector3 end = FixVector3.NegUnitY.RotateXY(GetEndFacing());
        return SFix.Abs(end.AngleTo(command.desiredDirection)) > SFix.kPi / 18;
    }

    /// <summary>Whether the body can still get to the ball.</summary>
    bool IsBallWithinReach(PlayerActionType action)
    {
        if (FixVector3.Distance(PredictBall(200).FlattenZ(), motion.position) > 100000) return false;
        if (action == PlayerActionType.Deflect) return true;

        uint lead = action == PlayerActionType.ShortPass ? 100u : 80u;
        FixVector3 ballSoon = PredictBall(lead).FlattenZ();
        if ((ballSoon - motion.position).SqrMagnitude() > 100000000)
        {
            FixVector3 direction = footballer.GetVelocity().NormalizedOr(FixVector3.Zero);
            FixVector3 sprintPoint = footballer.GetPosition() + direction * footballer.GetSprintSpeed() * lead / 1000;
            if ((ballSoon - sprintPoint).SqrMagnitude() > (PredictBall(0).FlattenZ() - footballer.GetPosition()).SqrMagnitude())
                return false;
        }
        return match.GetHolder() == footballer
            || FixVector3.Distance(PredictBall(1000), match.GetBall().PredictL(1000)) <= 20000;
    }
}
