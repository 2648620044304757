namespace Simulation;

// Taking restarts, and playing the ball out of the hands.
public sealed partial class AiPlayerController
{
    void TakeSetPiece(PlayerCommandList commands)
    {
        FixVector3 kickDirection = default;
        var kind = ownTeam.GetPositioning().GetSetPieceKind();
        if (kind == SetPieceType.Penalty) kickDirection = TakePenalty(commands);
        else if (ChooseRestartKick(kind, out var receiver)) kickDirection = PlayRestartKick(commands, kind, receiver);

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
        DribbleEvaluator.EstimateRunToPrediction(evaluator, Me, GameDefines.kWalkVelocity, out var run, out SFix speed,
            out var lookAt);
        commands.AddMovement(run, speed, lookAt);
    }

    /// <summary>While he looks for a receiver, the goalkeeper may walk on, but has to stop inside his penalty area.</summary>
    bool MayStepForward(FixVector3 position, FixVector3 direction)
    {
        const int stoppingDistance = 3;
        return match.Defines.IsInBox(position + direction * stoppingDistance, ownTeam.GetDefendedSide());
    }

    /// <summary>The taker chooses a corner of the goal before his run-up, and sticks to it.</summary>
    FixVector3 TakePenalty(PlayerCommandList commands)
    {
        // The kick pulls the ball back towards the middle, so a shot into the corner has to be aimed far beyond the post.
        const long beyondPost = 75000;
        if (lastActionType != PlayerActionType.Shot)
        {
            long offset = RandomOffset(5);
            lastActionType = PlayerActionType.Shot;
            lastActionTarget = ownTeam.AttackedGoal.WithY(offset + beyondPost * SFixMath.SignLong(offset));
        }
        return Shoot(commands, lastActionTarget, match.Random.Random(SFix.kDotTwo, SFix.kDotSix));
    }

    FixVector3 Shoot(PlayerCommandList commands, FixVector3 target, SFix power)
    {
        var command = commands.AcquireCommand();
        command.actionType = PlayerActionType.Shot;
        var kick = command.kickMotion;
        kick.Reset();
        kick.kickDirection = kick.aimDirection = (target - Me.GetPosition())
            .NormalizedOr(new(ownTeam.GetAttackDirection() * 10000, 0, 0));
        kick.kickPower = power;
        command.isFree = false;
        return kick.kickDirection;
    }

    FixVector3 PlayRestartKick(PlayerCommandList commands, SetPieceType kind, MatchPlayer? receiver)
    {
        if (lastActionType == PlayerActionType.Shot) return Shoot(commands, lastActionTarget, GetFreeKickPower());
        receiver ??= DribbleEvaluator.FindNearestTeamPlayer(ownTeam, lastActionTarget, false, Me);
        var command = commands.AcquireCommand();
        command.actionType = lastActionType;
        var kick = command.kickMotion;
        kick.Reset();
        // Without any teammate left he plays the ball into the pitch. If he aimed in the direction he faces, he would keep
        // turning.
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

    /// <summary>Aims at the position that the receiver is going to reach, not at where he stands.</summary>
    void AimAtTarget(PlayerPairMotion kick)
    {
        const int fullPower = 60;
        var toTarget = lastActionTarget - match.GetBall().PredictL(0).FlattenZ();
        kick.aimDirection = toTarget.NormalizedOr(Me.GetFacing());
        kick.power = SFix.FromInt(toTarget.Magnitude()) / 10000 / fullPower;
        kick.autoDirection = kick.autoPower = SFix.kZero;
    }

    /// <summary>A kick is chosen once and then stays the same until it is taken, except for kick-offs. Returns false if he
    /// waits.</summary>
    bool ChooseRestartKick(SetPieceType kind, out MatchPlayer? receiver)
    {
        receiver = null;
        if (lastActionType != PlayerActionType.None && kind != SetPieceType.KickOff) return true;

        long side = ownTeam.GetDefendedSide(), halfWidth = match.Options.PitchWidth / 2, height = match.Options.PitchHeight;
        var position = Me.GetPosition();
        switch (kind)
        {
            case SetPieceType.GoalKick:
                if (RandomFraction() <= SFix.kDotFour || ownTeam.IsUserTeam())
                    Choose(PlayerActionType.ShortPass, position.x * 9 / 10, RandomBetween(-height / 2, height / 2));
                else
                    Choose(PlayerActionType.HighPass, RandomBetween(0, halfWidth / 5) * side,
                        RandomBetween(-height / 2, height / 2));
                return true;
            case SetPieceType.KickOff:
                long x = RandomBetween(0, halfWidth / 3) * side;
                Choose(PlayerActionType.ShortPass, x, side == 1 ? RandomBetween(0, height / 4) : RandomBetween(-height / 4, 0));
                return true;
            case SetPieceType.Corner:
                ChooseCorner();
                return true;
            case SetPieceType.FreeKick:
                if (IsShootingDistance(BallOnGround) && RandomFraction() <= SFix.kDotEight)
                    Choose(PlayerActionType.Shot, halfWidth * -side, RandomOffset(3));
                else if (RandomFraction() <= SFix.kHalf)
                    Choose(PlayerActionType.ShortPass, position.x - side * 100000, position.y + RandomOffset(10));
                else
                    Choose(PlayerActionType.HighPass, halfWidth * -side, RandomOffset(10));
                return true;
            case SetPieceType.ThrowIn:
                Choose(PlayerActionType.ShortPass, position.x, position.y);
                return true;
            case var _ when match.GetHolder() == owner:
                // He considers another teammate each time. If nobody is free in time, he kicks the ball into the opponents' half.
                const int patienceMs = 2200;
                var target = new FixVector3((long)(SFix.FromInt(halfWidth * side) * SFix.kDotSix),
                    RandomBetween(-height / 2, height / 2), 0);
                receiver = DribbleEvaluator.FindNearestTeamPlayer(ownTeam, target, false, Me);
                if (receiver == null) break;
                if (IsFreeForKeeper(receiver)) Choose(PlayerActionType.HighPass, target.x, target.y);
                else if (Me.Reach.GetFlagHeldTime() <= patienceMs) return false;
                else
                {
                    receiver = null;
                    long far = RandomBetween(0, halfWidth / 4) * -side;
                    Choose(PlayerActionType.HighPass, far, RandomBetween(-height / 4, height / 4));
                }
                return true;
        }
        Choose(PlayerActionType.HighPass, (long)(SFix.FromInt(halfWidth * -side) * SFix.kDotNine), RandomOffset(10));
        return true;

        void Choose(PlayerActionType type, long targetX, long targetY)
        {
            lastActionType = type;
            lastActionTarget = new(targetX, targetY, 0);
        }
    }

    /// <summary>Mostly to the near or far post, sometimes to the penalty spot or short.</summary>
    void ChooseCorner()
    {
        const int scatter = 3;
        SFix roll = RandomFraction();
        var aim = roll < SFix.kDotFour ? CornerTask.NearPost
            : roll < SFix.kDotSix ? CornerTask.FarPost
            : roll < new SFix(75, 100) ? CornerTask.PenaltySpot
            : CornerTask.Short;
        ownTeam.GetPositioning().GetCornerTarget(aim, out lastActionTarget);
        lastActionType = aim == CornerTask.Short ? PlayerActionType.ShortPass : PlayerActionType.HighPass;
        if (aim != CornerTask.Short) lastActionTarget += new FixVector3(RandomOffset(scatter), RandomOffset(scatter), 0);
    }

    /// <summary>Whether a free kick is close and central enough for a direct shot.</summary>
    bool IsShootingDistance(FixVector3 ball)
    {
        const long maxDistance = 300000, maxOffset = 150000;
        return FixVector3.Distance(ball, ownTeam.AttackedGoal) < maxDistance && Math.Abs(ball.y) < maxOffset;
    }

    /// <summary>Air resistance slows the ball down, so free kicks from further out have to be hit harder to reach the
    /// goal.</summary>
    SFix GetFreeKickPower()
    {
        const long minPowerDistance = 120000, fullPowerDistance = 320000;
        long distance = FixVector3.Distance(BallOnGround, ownTeam.AttackedGoal);
        return SFixMath.InverseLerpLong(distance, minPowerDistance, fullPowerDistance);
    }

    /// <summary>Whether the goalkeeper can pass to this teammate: no opponent can intercept, and he is not so close that the ball
    /// would hit him.</summary>
    bool IsFreeForKeeper(MatchPlayer receiver)
    {
        const long tooClose = 120000;
        var target = receiver.GetPosition();
        if (FixVector3.Distance(target, Me.GetPosition()) <= tooClose) return false;
        opponentImages.Clear();
        match.Memory.GetEvaluatorAtTime(10).FillPlayerImages(opponentTeam.GetIndex(), opponentImages);
        SFix safety = DribbleEvaluator.EvaluatePassLane(Me, target, target, PlayerActionType.ShortPass, opponentImages, -3);
        opponentImages.Clear();
        return safety == SFix.kOne;
    }

    SFix RandomFraction() => match.Random.Random(SFix.kZero, SFix.kOne);
    long RandomBetween(long min, long max) => match.Random.RandomLong(min, max);
    /// <summary>A random offset of up to `max` metres to either side.</summary>
    long RandomOffset(int max) => (long)(match.Random.RandomFixRange(-max, max) * 10000);
}
