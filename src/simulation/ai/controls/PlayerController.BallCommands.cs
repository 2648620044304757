namespace Simulation;

// Commands to take the ball on the run, to trap it or to clear it. The first two are only given when the situation allows them.
public partial class PlayerController
{
    const long kControllableSpeed = 150000;

    static readonly SFix kSmallTurn = SFix.kPi / 8;
    static readonly SFix kLargeTurn = SFix.kPi * 7 / 10;
    static readonly SFix kLimitedTurn = SFix.kPi / 4;

    bool IsBallOutOfReach() =>
        FixVector3.Distance(match.GetBall().PredictL(200), Me.GetPosition()) > GameDefines.kBallDistanceOptimizeThresholdL;

    protected FixVector3 GetAttackVector() => new(10000 * ownTeam.GetAttackDirection(), 0, 0);

    /// <summary>Returns how well the opponent shields the ball: 1 if he stands between this player and the ball, -1 if the ball
    /// is between the two players.</summary>
    SFix GetShieldCosine()
    {
        MatchPlayer opponent = opponentTeam.GetControlledPlayer();
        FixVector3 opponentAhead = opponent.GetPosition() + opponent.GetVelocity() / 10;
        FixVector3 playerAhead = Me.GetPosition() + Me.GetVelocity() / 10;
        FixVector3 ball = evaluator.GetPredictedPosition(100, owner).FlattenZ();
        FixVector3 toOpponent = (opponentAhead - playerAhead).NormalizedOr(default);
        return SFix.FromInt(FixVector3.Dot(toOpponent, (ball - opponentAhead).NormalizedOr(default))) / 10000;
    }

    /// <summary>Returns how promising a challenge is: from 0, if the opponent shields the ball with his body, to 1.</summary>
    SFix GetChallengeFactor() => SFix.kOne - (GetShieldCosine() * SFix.kHalf + SFix.kHalf);

    /// <summary>Whether the command asks the player to stand still.</summary>
    static bool IsStanding(PlayerCommand command) => AnimationLibrary.GetSpeedClassA(command.desiredVelocity) == Gait.Idle;

    protected void PlayBallControl(PlayerCommandList commands, bool faceAttackWhenIdle, bool limitTurn,
        bool knockOn = false)
    {
        MatchPlayer me = Me;
        if (IsBallOutOfReach() || match.GetHolder() != null) return;
        if (!me.Reach.CanPlayBall && !me.Reach.IsReachTooSlow(true))
        {
            FixVector3 ball = match.GetBall().GetMovementL();
            if (Math.Abs(ball.z) > kControllableSpeed
                || FixVector3.Distance(ball.FlattenZ(), me.GetVelocity()) > kControllableSpeed)
                return;
        }
        if (match.GetPossessionPlayer() != me
            && (me.GetTeam().GetControlledPlayer() != me || GetChallengeFactor() < SFix.kOneFourth))
            return;

        PlayerCommand command = commands.BeginCommand(PlayerActionType.BallControl, moveDirection, moveSpeed);
        if (faceAttackWhenIdle && IsStanding(command)) command.desiredDirection = GetAttackVector();
        SpecialMoveCommand moves = me.Skills.GetTimedMoveCommand();
        command.specialMoves |= moves & SpecialMoveCommand.PowerDribble;
        if (knockOn) command.specialMoves |= SpecialMoveCommand.KnockOn;

        if (winsBall && moveSpeed > GameDefines.kWalkSprintSwitch
            && me.GetMoveStateVelocity() > GameDefines.kDribbleWalkSwitch && limitTurn)
        {
            FixVector3 facing = me.GetFacing();
            SFix turn = command.desiredDirection.AngleTo(facing);
            SFix size = SFix.Abs(turn);
            if (size > kSmallTurn && size < kLargeTurn)
                command.desiredDirection = facing.RotateXY(turn > SFix.kZero ? kLimitedTurn : -kLimitedTurn);
        }

        command.LookAt(me.GetPosition() + me.GetVelocity() / 5 + command.desiredDirection * 10);
        if ((moves & SpecialMoveCommand.CrossOver) != 0)
        {
            command.actionType = PlayerActionType.FakeShot;
            command.specialMoves |= SpecialMoveCommand.CrossOver;
            command.LookAt(me.GetTeam().AttackedGoal);
        }
        command.isFree = false;
    }

    protected void TryTrap(PlayerCommandList commands, bool faceAttackWhenIdle, bool knockOn)
    {
        MatchPlayer me = Me;
        MatchTeam team = me.GetTeam();
        if (match.GetBall().GetMovement().Get2D().GetLength() < SFix.kTwo || IsBallOutOfReach()
            || match.GetHolder() != null || canPlayBall)
            return;
        if (match.GetPossessionPlayer() != me
            && (team.GetControlledPlayer() != me || me.Reach.GetEarliestReachTime() > 999 || opponentMinReachTime < 401
                || opponentCanPlayBall || GetChallengeFactor() < SFix.kHalf))
            return;

        PlayerCommand command = commands.BeginCommand(PlayerActionType.Trap, moveDirection, moveSpeed);
        if (me.IsGoalkeeper() && !team.IsPlayerControlled(me.GetPlayerIndex()))
        {
            command.desiredDirection = GetAttackVector();
            command.desiredVelocity = GameDefines.kIdleVelocity;
        }
        if (faceAttackWhenIdle && IsStanding(command)) command.desiredDirection = GetAttackVector();
        if (knockOn) command.specialMoves |= SpecialMoveCommand.KnockOn;
        command.LookAt(me.GetPosition() + me.GetVelocity() * 3 / 10 + command.desiredDirection * 10);
        command.isFree = false;
    }

    /// <summary>Adds commands that clear the ball away from the own goal, roughly in the direction in which the player
    /// faces.</summary>
    protected void BuildClearance(PlayerCommandList commands, SFix highPower)
    {
        FixVector3 facing = Me.GetFacing();
        FixVector3 ahead = FixVector3.Scale(facing, new(5000, 3000, 0))
            .NormalizedOr(default) * match.Random.Random(SFix.kZero, SFix.kHalf);
        long sideways = SFixMath.SignLong(facing.y) * (long)(match.Random.Random(SFix.kZero, SFix.kDotThree) * 10000);
        Clear(commands, ahead + new FixVector3(Me.GetTeam().GetDefendedSide() * -5000, sideways, 0), highPower);
    }

    /// <summary>Adds commands that clear the ball: high, or low if no clip allows a high kick.</summary>
    protected void Clear(PlayerCommandList commands, FixVector3 groundDirection, SFix highPower)
    {
        FixVector3 direction = (groundDirection.NormalizedOr(default) + new FixVector3(0, 0, 3000)).NormalizedOr(Me.GetFacing());
        AddClearance(PlayerActionType.HighPass, highPower);
        AddClearance(PlayerActionType.ThroughPass, SFix.kDotEight);

        void AddClearance(PlayerActionType kind, SFix power)
        {
            PlayerCommand command = commands.AcquireCommand();
            command.actionType = kind;
            PlayerPairMotion kick = command.kickMotion;
            kick.aimDirection = kick.kickDirection = direction;
            kick.power = kick.kickPower = power;
            command.isFree = false;
        }
    }
}
