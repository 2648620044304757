namespace Simulation;

// Decides whether a command may interrupt what the body is doing.
public sealed partial class MatchHumanoid
{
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

    /// <summary>Prevents players from restarting similar clips over and over, which would get them nowhere.</summary>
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

    bool IsNearPlay() => FixVector3.Distance(match.GetPossessionPlayer()!.GetPosition(), motion.position) <= 120000;

    bool IsClipOver => currentAnim.frame > currentAnim.anim.EffectiveFrameCount;

    /// <summary>Far from play, only goalkeepers and standing players may change their movement before the clip is over.</summary>
    bool CanRestartMovement() => !IsClipOver && interruptCooldown == 0
        && (IsStandingMovementClip() || IsNearPlay() || footballer.IsGoalkeeper());

    /// <summary>Whether the requested velocity differs enough from the one that the current clip ends with. If the clip already
    /// changes it in the right direction, the difference has to be larger.</summary>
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
        FixVector3 end = FixVector3.NegUnitY.RotateXY(GetContactHeading());
        return SFix.Abs(end.AngleTo(command.desiredDirection)) > SFix.kPi / 18;
    }

    /// <summary>Whether the body can still get to the ball.</summary>
    bool IsBallWithinReach(PlayerActionType action)
    {
        if (FixVector3.Distance(PredictBallOnGround(200), motion.position) > 100000) return false;
        if (action == PlayerActionType.Deflect) return true;

        uint lead = action == PlayerActionType.ShortPass ? 100u : 80u;
        FixVector3 ballSoon = PredictBallOnGround(lead);
        if ((ballSoon - motion.position).SqrMagnitude() > 100000000)
        {
            FixVector3 direction = footballer.GetVelocity().NormalizedOr(FixVector3.Zero);
            FixVector3 sprintPoint = footballer.GetPosition() + direction * footballer.GetSprintSpeed() * lead / 1000;
            if ((ballSoon - sprintPoint).SqrMagnitude() > (PredictBallOnGround(0) - footballer.GetPosition()).SqrMagnitude())
                return false;
        }
        return match.GetHolder() == footballer
            || FixVector3.Distance(PredictBall(1000), match.GetBall().PredictL(1000)) <= 20000;
    }
}
