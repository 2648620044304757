namespace Simulation;

// The movement command: where the player wants to run, blended with a run that the situation calls for.
public partial class PlayerController
{
    /// <summary>Value of `takeOverTime` that lies too far back to have any effect.</summary>
    const ulong NoTakeOver = unchecked((ulong)-1000);
    /// <summary>How far ahead players predict the ball's position, in ms.</summary>
    protected const uint kLookAheadMs = 40;
    /// <summary>How long a player keeps running towards the ball after he has taken it, in ms.</summary>
    const int kRecentTouchMs = 2000;
    const long kAirborne = 9999;

    static readonly SFix kClosenessExponent = new(12, 10);
    static readonly SFix kNearlyFirst = new(99, 100);

    /// <summary>A run that the situation calls for. `weight`: its share in the final movement, from 0 to 1. `look`: the direction
    /// in which the player looks.</summary>
    struct RunAssist
    {
        public SFix weight;
        public FixVector3 look;
        public FixVector3 direction;
        public SFix speed;
    }

    /// <summary>Returns 1 when a user has just taken over this player, and falls to 0 within `takeOverFadeMs`.</summary>
    public SFix GetTakeOverFade()
    {
        if (!match.IsClockRunning()) takeOverTime = NoTakeOver;
        if (takeOverFadeMs == 0) return SFix.kZero;
        SFix elapsed = match.GetMatchTimeMs() - takeOverTime;
        return SFix.kOne - SFix.Clamp(elapsed / SFix.FromInt(takeOverFadeMs), SFix.kZero, SFix.kOne);
    }

    bool TookBallRecently() => Me.GetTimerRemainingFraction(kRecentTouchMs) > SFix.kDot01;

    bool IsAheadForBall() => ownTeam.GetControlledPlayer() == owner
        && ((TookBallRecently() || !opponentCanPlayBall) && reachAdvantage > SFix.kHalf
            || reachAdvantage > kNearlyFirst || winsBall);

    /// <summary>Adds the movement command: the desired run, blended with one that the situation calls for. `autoChase`: runs to
    /// the ball, whatever the desired direction is. `urgent`: at full speed. `keepOwnMove`: keeps the desired run; the situation
    /// only determines where the player looks.</summary>
    public void BuildMovementCommand(PlayerCommandList commands, bool autoChase, bool urgent, bool keepOwnMove)
    {
        MatchPlayer me = Me;
        FixVector3 direction = moveDirection;
        SFix speed = moveSpeed;

        // The faster he runs, the less he looks towards the ball.
        long pace = SFix.Min(speed, me.GetMoveStateVelocity()).FromMetres();
        SFix turn = SFix.kOne - SFixMath.InverseLerpLong(pace, 17999, 80000) * 3 / 10;
        FixVector3 position = me.GetPosition();
        FixVector3 ball = evaluator.GetPredictedPosition(kLookAheadMs, me).FlattenZ() + me.GetFacing() / 2;
        SFix angle = (ball - position).NormalizedOr(direction).AngleTo(direction);

        RunAssist assist = new() { look = direction.RotateXY(angle * turn), direction = direction, speed = speed };
        PlanMovementAssist(ref assist, direction, autoChase, urgent);
        if (keepOwnMove) assist.weight = SFix.kZero;

        FixVector3 mix = direction * speed * (SFix.kOne - assist.weight) + assist.direction * assist.speed * assist.weight;
        SFix mixedSpeed = ToSpeed(AnimationLibrary.ClampSpeed(mix.Magnitude()));
        bool stands = mixedSpeed < GameDefines.kIdleDribbleSwitch;
        PlayerCommand command =
            commands.BeginCommand(PlayerActionType.Movement, stands ? assist.look : mix.NormalizedOr(direction), mixedSpeed);
        command.specialMoves |= me.Skills.GetTimedMoveCommand() & (SpecialMoveCommand.Pressure | SpecialMoveCommand.PowerDribble);
        command.LookAt(position + assist.look * 10);
        command.isFree = false;
    }

    void PlanMovementAssist(ref RunAssist assist, FixVector3 desired, bool autoChase, bool urgent)
    {
        MatchPlayer me = Me;
        me.Reach.SetCountdownMs(0);
        if (match.GetHolder() == me) return;

        MatchTeam team = me.GetTeam();
        // 1 when he wants to run straight back to his own goal.
        SFix retreat = SFixMath.InverseLerpLong(FixVector3.Dot(desired, team.GetOwnGoalDirection()), -10000, 10000);
        bool isReceiver = team.GetSameGroupPartner() == me;
        bool onBall = match.GetPossessionPlayer() == me;
        if (!autoChase && !onBall && !isReceiver && !IsAheadForBall()) PlanPress(ref assist, desired, retreat);
        else if (winsBall) FollowPlan(ref assist, DribbleEvaluator.EstimateRunToPrediction(evaluator, me, moveSpeed));
        else PlanInterception(ref assist, desired, retreat, autoChase, urgent, isReceiver, onBall);
    }

    /// <summary>Plans a run that closes down the opponent who gets to the ball first. Only helps users who have just taken over
    /// this player.</summary>
    void PlanPress(ref RunAssist assist, FixVector3 desired, SFix retreat)
    {
        MatchPlayer me = Me;
        MatchTeam team = me.GetTeam();
        if (match.GetPossessionPlayer()?.GetTeamIndex() == team.GetIndex() || team.GetControlledPlayer() != me
            || opponentFirstToBall is not { } opponent)
            return;

        FixVector3 press = opponent.GetPosition() + opponent.GetVelocity() * 14 / 100 + opponent.GetFacing() * 6 / 10;
        SFix help = team.IsPlayerControlled(me.GetPlayerIndex()) ? GetTakeOverFade() * 3 / 10 : SFix.kZero;
        assist.weight = help * (SFix.kOne - retreat);
        if (assist.weight <= SFix.kZero) return;

        FixVector3 position = me.GetPosition();
        long distance = (press - position).Magnitude();
        SFix followWeight = SFix.Pow(
            SFix.kOne - SFixMath.SineEaseBlend(SFixMath.InverseLerpLong(distance, 0, 70000), SFix.kDotSeven), kClosenessExponent);
        SFix coverWeight = SFix.kOne - followWeight;

        FixVector3 cover = press + (team.OwnGoal - press).NormalizedOr(default) * distance * 3 / 10 / 10000;
        FixVector3 toCover = cover - position;
        long topSpeed = me.GetTopSpeedL();
        long coverSpeed = GameplayTuning.GetRunSpeed(toCover.Magnitude(), topSpeed);
        assist.direction = (opponent.GetVelocity().NormalizedOr(desired) * followWeight
            + toCover.NormalizedOr(desired) * coverWeight).NormalizedOr(desired);
        SFix speed = opponent.GetMoveStateVelocity() * 10000 * followWeight + SFix.FromInt(coverSpeed) * coverWeight;
        assist.speed = ToSpeed(SFixMath.ClampLong((long)speed, 0, topSpeed));

        assist.look = (match.GetBall().PredictL((int)kLookAheadMs).FlattenZ() - position).NormalizedOr(default);
    }

    void FollowPlan(ref RunAssist assist, in PlannedRun run)
    {
        Me.Reach.SetCountdownMs((int)run.Time);
        assist.direction = run.Direction;
        assist.speed = run.Speed;
        assist.look = (run.LookAt - Me.GetPosition()).NormalizedOr(default);
        assist.weight = SFix.kOne;
    }

    void PlanInterception(ref RunAssist assist, FixVector3 desired, SFix retreat, bool autoChase, bool urgent,
        bool isReceiver, bool onBall)
    {
        MatchPlayer me = Me;
        SFix urgency = autoChase || urgent || reachAdvantage < kComfortableAdvantage ? SFix.kOne : SFix.kZero;
        var perceived = isReceiver ? match.Perception.GetEvaluatorAtTime(0) : evaluator;
        FollowPlan(ref assist, DribbleEvaluator.PlanBallInterception(perceived, me, desired, moveSpeed, urgency));
        if (evaluator.GetPredictedPosition(0, null).z > kAirborne || onBall || autoChase || isReceiver) return;

        // How well the desired direction agrees with the plan: from 0.5 (opposite) to 1 (the same).
        SFix deviation = SFix.Clamp(SFix.Abs(assist.direction.AngleTo(desired)) / SFix.kPi, SFix.kZero, SFix.kOne);
        SFix agreement = (SFix.kOne - deviation) / 2 + SFix.kHalf;
        assist.weight = SFix.kZero;
        SFix recent = me.GetTimerRemainingFraction(kRecentTouchMs);
        if (recent > SFix.kDot01 && me.Reach.GetReachTime() <= 1699)
            assist.weight = SFix.Pow(recent, SFix.kDotFour) * SFix.Pow(agreement, SFix.kHalf);

        if (!me.GetTeam().IsPlayerControlled(me.GetPlayerIndex()) || opponentCanPlayBall || reachAdvantage <= SFix.kHalf) return;
        SFix help = SFix.Max(SFixMath.SineEaseBlend(agreement, SFix.kDotEight), SFix.Pow(GetTakeOverFade(), SFix.kHalf)) *
            (SFix.kOne - retreat);
        help = SFix.Pow((reachAdvantage - SFix.kHalf) * 2, SFix.kHalf) * help;
        assist.weight = SFix.Clamp(help, assist.weight, SFix.kOne);
    }
}
