namespace Simulation;

/// <summary>The kick with which an AI player restarts play, or plays the ball out of his hands.</summary>
readonly record struct RestartKick(PlayerActionType Type, FixVector3 Target);

/// <summary>Chooses the kick of an AI player who restarts play.</summary>
readonly struct RestartKickChooser(MatchPlayer taker)
{
    readonly MatchSimulation match = taker.GetMatch();
    readonly MatchTeam team = taker.GetTeam();
    readonly long side = taker.GetTeam().GetDefendedSide();
    readonly long halfLength = taker.GetMatch().Options.PitchWidth / 2, width = taker.GetMatch().Options.PitchHeight;

    /// <summary>Chooses the kick for a type of restart. Returns null while a goalkeeper waits for a teammate to be
    /// free.</summary>
    public RestartKick? Choose(SetPieceType kind) => kind switch
    {
        SetPieceType.GoalKick => ChooseGoalKick(),
        SetPieceType.KickOff => KickTo(PlayerActionType.ShortPass, RandomBetween(0, halfLength / 3) * side,
            side == 1 ? RandomBetween(0, width / 4) : RandomBetween(-width / 4, 0)),
        SetPieceType.Corner => ChooseCorner(),
        SetPieceType.FreeKick => ChooseFreeKick(),
        SetPieceType.ThrowIn => KickTo(PlayerActionType.ShortPass, taker.GetPosition().x, taker.GetPosition().y),
        _ => match.GetHolder() == taker ? ChooseKickFromHands() : KickForward(),
    };

    static RestartKick KickTo(PlayerActionType type, long targetX, long targetY) => new(type, new(targetX, targetY, 0));

    RestartKick KickForward() => KickTo(PlayerActionType.HighPass, (long)(SFix.FromInt(halfLength * -side) * SFix.kDotNine),
        RandomOffset(10));

    RestartKick ChooseGoalKick() => RandomFraction() <= SFix.kDotFour || team.IsUserTeam()
        ? KickTo(PlayerActionType.ShortPass, taker.GetPosition().x * 9 / 10, RandomBetween(-width / 2, width / 2))
        : KickTo(PlayerActionType.HighPass, RandomBetween(0, halfLength / 5) * side, RandomBetween(-width / 2, width / 2));

    /// <summary>Chooses the target of a corner: mostly the near or far post, sometimes the penalty spot or a teammate close
    /// by.</summary>
    RestartKick ChooseCorner()
    {
        const int scatter = 3;
        SFix roll = RandomFraction();
        var aim = roll < SFix.kDotFour ? CornerTask.NearPost
            : roll < SFix.kDotSix ? CornerTask.FarPost
            : roll < new SFix(75, 100) ? CornerTask.PenaltySpot
            : CornerTask.Short;
        team.GetPositioning().GetCornerTarget(aim, out var target);
        return aim == CornerTask.Short ? new(PlayerActionType.ShortPass, target)
            : new(PlayerActionType.HighPass, target + new FixVector3(RandomOffset(scatter), RandomOffset(scatter), 0));
    }

    RestartKick ChooseFreeKick()
    {
        var position = taker.GetPosition();
        if (IsShootingDistance(match.GetBall().CurrentPos().FlattenZ()) && RandomFraction() <= SFix.kDotEight)
            return KickTo(PlayerActionType.Shot, halfLength * -side, RandomOffset(3));
        return RandomFraction() <= SFix.kHalf
            ? KickTo(PlayerActionType.ShortPass, position.x - side * 100000, position.y + RandomOffset(10))
            : KickTo(PlayerActionType.HighPass, halfLength * -side, RandomOffset(10));
    }

    /// <summary>Whether a free kick is close and central enough for a direct shot.</summary>
    bool IsShootingDistance(FixVector3 ball)
    {
        const long maxDistance = 300000, maxOffset = 150000;
        return FixVector3.Distance(ball, team.AttackedGoal) < maxDistance && Math.Abs(ball.y) < maxOffset;
    }

    /// <summary>Chooses a kick out of the goalkeeper's hands. Each call considers another teammate, and returns null if he is not
    /// free. If nobody is free in time, the ball goes into the opponents' half.</summary>
    RestartKick? ChooseKickFromHands()
    {
        const int patienceMs = 2200;
        var target = new FixVector3((long)(SFix.FromInt(halfLength * side) * SFix.kDotSix),
            RandomBetween(-width / 2, width / 2), 0);
        if (DribbleEvaluator.FindNearestTeamPlayer(team, target, false, taker) is not { } receiver) return KickForward();
        if (IsFree(receiver)) return new(PlayerActionType.HighPass, target);
        if (taker.Reach.GetFlagHeldTime() <= patienceMs) return null;
        return KickTo(PlayerActionType.HighPass, RandomBetween(0, halfLength / 4) * -side,
            RandomBetween(-width / 4, width / 4));
    }

    /// <summary>Whether the goalkeeper can pass to this teammate: no opponent can intercept, and he is not so close that the
    /// ball would hit him.</summary>
    bool IsFree(MatchPlayer receiver)
    {
        const long tooClose = 120000;
        var target = receiver.GetPosition();
        if (FixVector3.Distance(target, taker.GetPosition()) <= tooClose) return false;
        var opponents = match.Scratch.laneImages;
        opponents.Clear();
        match.Perception.GetEvaluatorAtTime(10).FillPlayerImages(team.GetOpponent().GetIndex(), opponents);
        SFix safety = DribbleEvaluator.EvaluatePassLane(taker, target, target, PlayerActionType.ShortPass, opponents, -3);
        opponents.Clear();
        return safety == SFix.kOne;
    }

    SFix RandomFraction() => match.Random.Random(SFix.kZero, SFix.kOne);
    long RandomBetween(long min, long max) => match.Random.RandomLong(min, max);
    /// <summary>Returns a random offset of up to `max` metres to either side.</summary>
    long RandomOffset(int max) => match.Random.RandomFixRange(-max, max).FromMetres();
}
