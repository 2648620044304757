namespace Simulation;

// How a player takes a restart, or plays the ball out of his hands.
public sealed partial class AiPlayerController
{
    void TakeSetPiece(PlayerCommandList commands)
    {
        var kind = ownTeam.GetPositioning().GetSetPieceKind();
        var kickDirection = kind == SetPieceType.Penalty ? AddPenaltyShot(commands) : PlayRestartKick(commands, kind);

        var position = Me.GetPosition();
        var heading = Me.GetFacing();
        if (match.GetHolder() == owner)
        {
            var direction = (kickDirection == default ? -position : kickDirection).FlattenZ().NormalizedOr(heading);
            bool walks = kickDirection == default && MayStepForward(position, direction);
            commands.AddMovement(direction, walks ? GameDefines.kDribbleVelocity : GameDefines.kIdleVelocity,
                position + direction * 10);
            return;
        }
        var run = DribbleEvaluator.EstimateRunToPrediction(evaluator, Me, GameDefines.kWalkVelocity);
        commands.AddMovement(run.Direction, run.Speed, run.LookAt);
    }

    /// <summary>Returns whether a goalkeeper who looks for a receiver may walk on in this direction. He has to stop inside his
    /// penalty area.</summary>
    bool MayStepForward(FixVector3 position, FixVector3 direction)
    {
        const int stoppingDistance = 3;
        return match.Defines.IsInBox(position + direction * stoppingDistance, ownTeam.GetDefendedSide());
    }

    /// <summary>Adds the shot of a penalty, and returns its direction. The taker chooses a corner of the goal before his run-up,
    /// and sticks to it.</summary>
    FixVector3 AddPenaltyShot(PlayerCommandList commands)
    {
        // The kick pulls the ball back towards the middle, so a shot into the corner has to be aimed far beyond the post.
        const long beyondPost = 75000;
        if (lastActionType != PlayerActionType.Shot)
        {
            long offset = match.Random.RandomFixRange(-5, 5).FromMetres();
            lastActionType = PlayerActionType.Shot;
            lastActionTarget = ownTeam.AttackedGoal.WithY(offset + beyondPost * SFixMath.SignLong(offset));
        }
        return ShootAtTarget(commands, match.Random.Random(SFix.kDotTwo, SFix.kDotSix));
    }

    FixVector3 ShootAtTarget(PlayerCommandList commands, SFix power)
    {
        var direction = (lastActionTarget - Me.GetPosition()).NormalizedOr(GetAttackVector());
        AddShot(commands, direction, power);
        return direction;
    }

    /// <summary>Adds the kick of a restart. It is chosen once and then stays the same until it is taken, except for kick-offs.
    /// Returns its direction, or zero while the taker waits.</summary>
    FixVector3 PlayRestartKick(PlayerCommandList commands, SetPieceType kind)
    {
        if (lastActionType == PlayerActionType.None || kind == SetPieceType.KickOff)
        {
            if (new RestartKickChooser(Me).Choose(kind) is not { } chosen) return default;
            lastActionType = chosen.Type;
            lastActionTarget = chosen.Target;
        }
        if (lastActionType == PlayerActionType.Shot) return ShootAtTarget(commands, GetFreeKickPower());
        var receiver = DribbleEvaluator.FindNearestTeamPlayer(ownTeam, lastActionTarget, false, Me);
        var command = commands.AcquireCommand();
        command.actionType = lastActionType;
        var kick = command.kickMotion;
        kick.Reset();
        // Without any teammate left, the taker plays the ball towards the middle of the pitch. If he aimed in the direction he
        // faces, he would keep turning.
        kick.aimDirection = receiver != null ? Me.GetFacing()
            : (-Me.GetPosition()).FlattenZ().NormalizedOr(Me.GetFacing());
        kick.power = SFix.kHalf;
        kick.autoDirection = kick.autoPower = SFix.kOne;
        kick.requestedReceiver = receiver;
        if (kind == SetPieceType.Corner && lastActionType == PlayerActionType.HighPass) AimAtTarget(kick);
        DribbleEvaluator.EvaluatePassTarget(Me, SpecialMoveCommand.None, lastActionType, kick, receiver, false);
        command.isFree = false;
        return kick.kickDirection;
    }

    /// <summary>Aims a corner at the position that the receiver is going to reach, not at where he stands.</summary>
    void AimAtTarget(PlayerPairMotion kick)
    {
        var toTarget = lastActionTarget - match.GetBall().PredictL(0).FlattenZ();
        kick.aimDirection = toTarget.NormalizedOr(Me.GetFacing());
        kick.power = toTarget.Magnitude().ToMetres() / DribbleEvaluator.GetFullPowerRange(PlayerActionType.HighPass);
        kick.autoDirection = kick.autoPower = SFix.kZero;
    }

    /// <summary>Returns the power of a free kick at goal. Air resistance slows the ball down, so shots from further out have to
    /// be hit harder.</summary>
    SFix GetFreeKickPower()
    {
        const long minPowerDistance = 120000, fullPowerDistance = 320000;
        long distance = FixVector3.Distance(BallOnGround, ownTeam.AttackedGoal);
        return SFixMath.InverseLerpLong(distance, minPowerDistance, fullPowerDistance);
    }
}
