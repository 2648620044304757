namespace Simulation;

// He takes a restart, or has the ball in his hands.
public sealed partial class AiPlayerController
{
    void TakeSetPiece(PlayerCommandList commands)
    {
        FixVector3 kickDirection = default;
        var kind = Team.GetPositioning().GetSetPieceKind();
        if (kind == SetPieceType.Penalty) kickDirection = TakePenalty(commands);
        else if (ChooseRestartKick(kind, out var receiver)) kickDirection = PlayRestartKick(commands, receiver);

        var position = Me.GetPosition();
        var heading = Me.GetRunDirection();
        if (match.GetHolder() == owner)
        {
            var direction = (kickDirection == default ? -position : kickDirection).FlattenZ().NormalizedOr(heading);
            AddMovement(commands, direction, GameDefines.kIdleVelocity, position + direction * 10);
            return;
        }
        DribbleEvaluator.EstimateRunToPrediction(evaluator, Me, GameDefines.kWalkVelocity, out var run, out SFix speed, out var lookAt);
        AddMovement(commands, run, speed, lookAt);
    }

    FixVector3 TakePenalty(PlayerCommandList commands)
    {
        // The foot pulls the ball back towards the middle: into a corner he has to aim far beyond its post.
        const long beyond = 90000;
        long side = Team.GetDefendedSide(), aside = DrawMetres(5);
        var target = new FixVector3(match.Options.PitchWidth / 2 * -side, aside + beyond * SFixMath.SignLong(aside), 0);
        var command = commands.AcquireCommand();
        command.actionType = PlayerActionType.Shot;
        var kick = command.kickMotion;
        kick.Reset();
        kick.kickDirection = kick.aimDirection = (target - Me.GetPosition()).NormalizedOr(new(-side * 10000, 0, 0));
        kick.kickPower = match.Random.Random(SFix.kDotTwo, SFix.kDotSix);
        command.isFree = false;
        return kick.kickDirection;
    }

    FixVector3 PlayRestartKick(PlayerCommandList commands, MatchPlayer? receiver)
    {
        receiver ??= DribbleEvaluator.FindNearestTeamPlayer(Team, lastActionTarget, false, Me);
        var command = commands.AcquireCommand();
        command.actionType = lastActionType;
        var kick = command.kickMotion;
        kick.Reset();
        kick.aimDirection = Me.GetRunDirection();
        kick.power = SFix.kHalf;
        kick.autoDirection = kick.autoPower = SFix.kOne;
        kick.requestedReceiver = receiver;
        DribbleEvaluator.EvaluatePassTarget(Me, SpecialMoveCommand.None, lastActionType, kick, receiver, false);
        command.isFree = false;
        return kick.kickDirection;
    }

    /// Once chosen, a kick stays the same until it is taken; only a kick-off is always chosen anew. False: he waits.
    bool ChooseRestartKick(SetPieceType kind, out MatchPlayer? receiver)
    {
        receiver = null;
        if (lastActionType != PlayerActionType.None && kind != SetPieceType.KickOff) return true;

        long side = Team.GetDefendedSide(), halfWidth = match.Options.PitchWidth / 2, height = match.Options.PitchHeight;
        var position = Me.GetPosition();
        switch (kind)
        {
            case SetPieceType.GoalKick:
                if (DrawShare() <= SFix.kDotFour || Team.IsUserTeam())
                    Choose(PlayerActionType.ShortPass, position.x * 9 / 10, DrawBetween(-height / 2, height / 2));
                else
                    Choose(PlayerActionType.HighPass, DrawBetween(0, halfWidth / 5) * side, DrawBetween(-height / 2, height / 2));
                return true;
            case SetPieceType.KickOff:
                long x = DrawBetween(0, halfWidth / 3) * side;
                Choose(PlayerActionType.ShortPass, x, side == 1 ? DrawBetween(0, height / 4) : DrawBetween(-height / 4, 0));
                return true;
            case SetPieceType.FreeKick:
                if (DrawShare() <= SFix.kHalf)
                    Choose(PlayerActionType.ShortPass, position.x - side * 100000, position.y + DrawMetres(10));
                else
                    Choose(PlayerActionType.HighPass, halfWidth * -side, DrawMetres(10));
                return true;
            case SetPieceType.ThrowIn:
                Choose(PlayerActionType.ShortPass, position.x, position.y);
                return true;
            case not SetPieceType.Corner when match.GetHolder() == owner:
                var place = new FixVector3((long)(SFix.FromInt(halfWidth * side) * SFix.kDotSix), DrawBetween(-height / 2, height / 2), 0);
                receiver = DribbleEvaluator.FindNearestTeamPlayer(Team, place, false, Me);
                if (receiver == null) break;
                if (WaitsWithBall(receiver)) return false;
                Choose(PlayerActionType.HighPass, place.x, place.y);
                return true;
        }
        SFix depth = new SFix(99, 100) - match.Random.Random(SFix.kZero, new SFix(12, 100));
        Choose(PlayerActionType.HighPass, (long)(SFix.FromInt(halfWidth * -side) * depth), DrawMetres(10));
        return true;

        void Choose(PlayerActionType type, long targetX, long targetY)
        {
            lastActionType = type;
            lastActionTarget = new(targetX, targetY, 0);
        }
    }

    /// A keeper keeps the ball until the way to his team-mate is clear, for 5 s at most, and twice as long while that one stands
    /// close by.
    bool WaitsWithBall(MatchPlayer receiver)
    {
        const int patience = 3000, longest = 5000;
        const long tooClose = 120000;
        int held = Me.GetFlagHeldTime();
        opponentImages.Clear();
        match.GetEvaluatorAtTime(10).FillPlayerImages(Opponents.GetIndex(), -1, opponentImages);
        var target = receiver.GetPosition();
        SFix safety = DribbleEvaluator.EvaluatePassLane(Me, target, target, PlayerActionType.ShortPass, opponentImages, -3);
        opponentImages.Clear();
        return safety != SFix.kOne && (safety <= SFix.kHalf || held <= patience) && held <= longest
            || held <= 2 * longest && FixVector3.Distance(target, Me.GetPosition()) <= tooClose;
    }

    SFix DrawShare() => match.Random.Random(SFix.kZero, SFix.kOne);
    long DrawBetween(long min, long max) => match.Random.RandomLong(min, max);
    /// So many metres to either side.
    long DrawMetres(int most) => (long)(match.Random.RandomFixRange(-most, most) * 10000);
}
