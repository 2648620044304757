using static Simulation.ButtonFunction;

namespace Simulation;

// The commands from which the player's body chooses its next animation clip.
public sealed partial class HumanPlayerController
{
    public override void Step(PlayerCommandList commands)
    {
        Me.Reach.SetCountdownMs(0);
        RefreshReachInfo();
        ReadStick(out var direction, out long speed);
        SetMoveIntent(direction, speed);

        // Cancel a kick if the opponents have touched the ball and the user has released the button. An opponent nearby is not
        // enough.
        bool isLost = !ownTeam.HasBallToPlay && match.GetPossessionTeamIndex() != ownTeam.GetIndex();
        bool isCancelled = isLost && !IsDown(userCommandButton);
        if (Buttons.IsCommandOver(userCommandMode, userCommandButton, userCommandReleaseMs, commandTime, isCancelled))
            CancelUserCommand();
        if (userCommandMode == UserCommandMode.Defence) IssueDefence(commands);
        else if (userCommandMode == UserCommandMode.Ball) IssueBallCommand(commands);

        // Goalkeepers stand still to throw the ball or kick it out of their hands.
        if (match.IsPlayStopped() && WaitsForRestart() || userCommandMode == UserCommandMode.Ball && match.GetHolder() == owner)
        {
            IssueIdleMovement(commands);
            return;
        }

        var savedDirection = moveDirection;
        moveDirection = lastInputDirection;
        if (match.IsClockRunning()) IssueBallCarrying(commands);
        IssueMovement(commands);
        if (IsDown(e_ButtonFunction_Dribble) && IsDown(e_ButtonFunction_Sprint) && !winsBall) FollowStick(commands);
        moveDirection = savedDirection;
    }

    bool WaitsForRestart()
    {
        var holder = match.GetHolder();
        if (!IsTaker) return holder == null;
        return userCommandMode != UserCommandMode.Ball || IsDown(userCommandButton) || holder == owner;
    }

    /// <summary>After the user has requested a slide, the player runs on until the slide would reach the ball, but at most for
    /// this time, in ms. Then he slides anyway.</summary>
    const ulong slideTimeoutMs = 500;

    void IssueDefence(PlayerCommandList commands)
    {
        var special = Me.Skills.GetTimedMoveCommand();
        if (special is SpecialMoveCommand.Charge or SpecialMoveCommand.PowerSliding)
            TrySlidingTackle(commands, false, special);
        else if (IsAboutToSlide)
            TrySlidingTackle(commands, false, SpecialMoveCommand.None);
        else if (!IsDown(userCommandButton) && special == SpecialMoveCommand.None && !IsSlidePending)
            userCommandMode = UserCommandMode.None;
        else if (IsDown(e_ButtonFunction_TeamPressure))
            ownTeam.GetPositioning().AssignPresser();
    }

    /// <summary>Whether a slide that the user has requested may still begin. The request stays valid even if the player's team
    /// seems to have the ball for a moment, because an opponent has pushed it ahead.</summary>
    bool IsSlidePending =>
        userCommandButton == e_ButtonFunction_Sliding && match.GetMatchTimeMs() < commandTime + slideTimeoutMs;

    protected override void TrySlidingTackle(PlayerCommandList commands, bool forced, SpecialMoveCommand specialMoves)
    {
        const uint ahead = 200;
        var position = Me.GetPosition();
        var toBall = (DribbleEvaluator.PredictDribble(Me, evaluator, ahead) - position).FlattenZ();
        var command = specialMoves == SpecialMoveCommand.Charge
            ? commands.BeginCommand(PlayerActionType.Movement, Me.GetFacing(), GameDefines.kSprintVelocity)
            : commands.BeginCommand(PlayerActionType.Sliding, toBall.NormalizedOr(GetAttackVector()), moveSpeed);
        command.specialMoves |= specialMoves;
        command.mustMeetBall = specialMoves == SpecialMoveCommand.None && match.GetMatchTimeMs() < commandTime + slideTimeoutMs;
        command.LookAt((position + Me.GetVelocity() / 10 + command.desiredDirection * 10).FlattenZ());
        command.isFree = false;
    }

    void IssueBallCarrying(PlayerCommandList commands)
    {
        bool slow = IsDown(e_ButtonFunction_Dribble);
        bool knockOn = slow && IsDown(e_ButtonFunction_Sprint)
            || Me.Skills.GetTimedMoveCommand() == SpecialMoveCommand.KnockOn;
        var (direction, speed) = (moveDirection, moveSpeed);
        moveDirection = LimitTurnAtFullSpeed(TurnFromOwnGoal(moveDirection));
        if (userCommandMode == UserCommandMode.Ball) PrepareForKick();
        // Only his first touch knocks the ball on. After that he runs after it.
        PlayBallControl(commands, slow, true, knockOn && match.GetPossessionTeamLeadPlayer() != owner);
        TryTrap(commands, slow, knockOn);
        (moveDirection, moveSpeed) = (direction, speed);
        // He does not poke at a ball that he dribbles or is about to kick.
        bool isOwnBall = match.GetPossessionTeamLeadPlayer() == owner || IsAboutToKick;
        if (!isOwnBall && ownTeam.GetSameGroupPartner() != owner) TryInterfere(commands, IsDown(e_ButtonFunction_Pressure));
    }

    /// <summary>Largest turn with a single touch at full speed, in radians.</summary>
    static readonly SFix kMaxTurn = SFix.kOneAndHalf;

    /// <summary>Limits how far a player turns with one touch of the ball at full speed. To turn back he needs two touches, the
    /// first one sideways.</summary>
    FixVector3 LimitTurnAtFullSpeed(FixVector3 direction)
    {
        const long fullRun = 55000;
        if (Me.GetVelocity().Magnitude() < fullRun) return direction;
        FixVector3 heading = Me.GetFacing();
        SFix turn = heading.AngleTo(direction);
        return SFix.Abs(turn) <= kMaxTurn ? direction : heading.RotateXY(kMaxTurn * SFixMath.Sign(turn));
    }

    /// <summary>Reverses a direction that would carry the ball into the own goal. After a pass back to the goalkeeper, the user's
    /// stick still points that way, but now steers the goalkeeper.</summary>
    FixVector3 TurnFromOwnGoal(FixVector3 direction)
    {
        const long near = 120000, besidePost = 20000;
        var position = Me.GetPosition();
        long side = ownTeam.GetDefendedSide();
        bool isBeforeGoal = position.x * side > match.Defines.pitchHalfWL - near
            && Math.Abs(position.y) < match.Defines.goalHalfWidthL + besidePost;
        return isBeforeGoal && direction.x * side > 0 ? direction.WithX(-direction.x) : direction;
    }

    /// <summary>Keeps the player running while a kick is being charged. The more he would have to turn, the slower he
    /// gets.</summary>
    void PrepareForKick()
    {
        var heading = Me.GetFacing();
        SFix agreement = SFix.FromInt(FixVector3.Dot(heading, moveDirection)) / 10000 / 2 + SFix.kHalf;
        if (Me.GetMoveState() != Gait.Idle) moveDirection = heading;
        SFix speedFactor = (SFix.Pow(agreement, SFix.kOneAndHalf) * SFix.kDotEight + SFix.kDotTwo) * SFix.kDotNine;
        moveSpeed = Me.GetMoveStateVelocity() * speedFactor;
    }

    void IssueMovement(PlayerCommandList commands)
    {
        const long closeToBall = 40000;
        var toBall = match.GetBall().PredictL(0) - Me.GetPosition();
        bool press = IsDown(e_ButtonFunction_Pressure) || IsAboutToSlide;
        bool heldByHands = match.GetHolder() != null;
        bool kicks = userCommandMode == UserCommandMode.Ball;
        bool followsStick = heldByHands || !kicks && (Me.Skills.GetTimedMoveCommand() & SpecialMoveCommand.Pressure) == 0
            && !IsCounterPressing() && !IsPassReceiver() && (!Me.HeldBySlot || toBall.Magnitude() >= closeToBall);
        bool presses = followsStick && press && !kicks && !heldByHands;

        bool chase = !followsStick || presses;
        // Near the ball the player goes for it by himself, but never against the stick or into a goalkeeper's arms. He also
        // fetches a ball that he has lost and nobody else has taken.
        bool othersHaveIt = presses || match.GetPossessionPlayer() != owner;
        bool keepOwnMove = heldByHands || chase && othersHaveIt && !kicks && !stickIdle && !canPlayBall && SteersAwayFrom(toBall);
        BuildMovementCommand(commands, chase, chase, keepOwnMove);

        if (presses && ownTeam.GetSmoothedControlRatio() < SFix.kOne)
            shownRoute.ShowPress(Me, opponentTeam.GetControlledPlayer());
        else shownRoute.HidePress(ownTeam);
    }

    /// <summary>Whether a teammate's pass is meant for this player. He then runs to meet it, even if an opponent might get there
    /// first.</summary>
    bool IsPassReceiver() => match.GetPossessionTeamIndex() == ownTeam.GetIndex() && match.GetPossessionTeamLeadPlayer() != owner
        && ownTeam.GetControlledPlayer() == owner;

    bool SteersAwayFrom(FixVector3 toBall)
    {
        SFix limit = SFix.kPiOver2 - SFix.kHalf;
        return SFix.Abs(toBall.AngleTo(moveDirection)) > limit;
    }

    /// <summary>Whether this player lost the ball a moment ago and fights to win it back.</summary>
    bool IsCounterPressing()
    {
        const int memoryMs = 2000;
        const long range = 50000;
        return Me.GetTimerRemainingFraction(memoryMs) > default(SFix) && match.GetControlSide() != ownTeam.GetIndex()
            && FixVector3.Distance(match.GetBall().PredictL(0), Me.GetPosition()) < range
            && ownTeam.GetSmoothedControlRatio() >= new SFix(11, 10);
    }

    /// <summary>Replaces direction and speed of the movement command, which is always the last one, by those of the
    /// stick.</summary>
    void FollowStick(PlayerCommandList commands)
    {
        for (int i = commands.commands.Count - 1; i >= 0; i--)
        {
            var command = commands.commands[i];
            if (command.isFree) continue;
            command.desiredDirection = lastInputDirection;
            command.desiredVelocity = moveSpeed;
            return;
        }
    }
}
