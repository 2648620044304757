namespace Simulation;

// The area that a team occupies at each kind of restart.
public sealed partial class TeamPositioning
{
    static readonly SFix kWallDistance = new(915, 100);
    /// <summary>Free kicks from further away need no wall.</summary>
    const long kWallRange = 400000;

    /// <summary>The area over which the formation is spread, from `back` to `front` and from `low` to `high`. A line across the
    /// pitch, a line along it and a point then attract the players near them.</summary>
    struct RestartBand
    {
        public long back;
        public long front;
        public long low;
        public long high;
        public long depthPoint;
        public SFix depthPull;
        public long lateralPoint;
        public SFix lateralPull;
        public FixVector3 focus;
        public SFix focusPull;
        /// <summary>Moves the middle of the formation towards its front (1) or back (0).</summary>
        public SFix slotTarget;
        public SFix slotPull;
    }

    FixVector3 GetBandPosition(MatchPlayer player, in RestartBand band) =>
        DribbleEvaluator.ComputeZoneTargetPosition(match, player, band.back, band.front,
        band.low, band.high, band.depthPoint, band.depthPull, band.lateralPoint, band.lateralPull, band.focus, band.focusPull,
        band.slotTarget, band.slotPull, false);

    static long Scale(long length, SFix factor) => (long)(SFix.FromInt(length) * factor);
    static long Shift(long x, long length, SFix factor) => (long)(SFix.FromInt(x) + SFix.FromInt(length) * factor);
    long ClampToPitch(long x) => SFixMath.ClampLong(x, -HalfLength, HalfLength);

    /// <summary>Moves a position that is closer to the ball than `closest` to `distance` metres from it.</summary>
    static FixVector3 KeepAway(FixVector3 position, FixVector3 ball, long closest, SFix distance)
    {
        var away = position - ball;
        return away.Magnitude() < closest ? ball + away.NormalizedOr(default) * distance : position;
    }

    RestartBand GetGoalKickBand(bool awarded)
    {
        long own = DefendedSide * HalfLength;
        return new()
        {
            back = Scale(own, awarded ? SFix.kDotSix : SFix.kDotThree),
            front = Scale(-own, awarded ? SFix.kDotOne : SFix.kDotThree),
            low = Scale(-HalfWidth, SFix.kDotSeven),
            high = Scale(HalfWidth, SFix.kDotSeven),
        };
    }

    FixVector3 GetFreeKickPosition(MatchPlayer player, bool awarded, FixVector3 ball)
    {
        long side = DefendedSide, own = side * HalfLength;
        // 0 at the own goal line, 1 at the opponents'.
        SFix advance = SFix.Clamp(SFix.FromInt(-ball.x * side) / HalfLength, -1, 1) / 2 + SFix.kHalf;
        SFix backShare = (awarded ? SFix.kDotSeven : SFix.kOne) - advance * SFix.kDotSeven;
        SFix frontShare = awarded ? -SFix.kDotOne - advance * SFix.kDotSeven : SFix.kHalf - advance * SFix.kDotEight;
        var position = GetBandPosition(player, new()
        {
            back = ClampToPitch(Scale(own, backShare)),
            front = ClampToPitch(Scale(own, frontShare)),
            low = HalfWidth * -7 / 10,
            high = HalfWidth * 7 / 10,
            depthPoint = ClampToPitch(ball.x + side * (awarded ? -100000 : 200000)),
            depthPull = awarded ? SFix.kHalf + advance * 2 / 10 : SFix.kDotSix - advance * SFix.kDotFour,
            lateralPoint = awarded ? ball.y * 4 / 10 : ball.y / 5,
            lateralPull = awarded ? SFix.kDotSix + advance * 2 / 10 : SFix.kDotEight - advance * SFix.kDotFour,
            focus = ball,
            focusPull = SFix.kDotFour,
        });
        return awarded
            ? StepOutOfWall(KeepAway(position, ball, 88000, new SFix(85, 10)), ball)
            : KeepAway(position, ball, 91500, kWallDistance);
    }

    /// <summary>Keeps the taker's teammates out of the opponents' wall.</summary>
    FixVector3 StepOutOfWall(FixVector3 position, FixVector3 ball)
    {
        const long behind = 115000, halfWidth = 40000;
        var toGoal = team.AttackedGoal - ball;
        if (toGoal.Magnitude() >= kWallRange) return position;
        var direction = toGoal.NormalizedOr(default);
        var aside = new FixVector3(-direction.y, direction.x, 0);
        long along = FixVector3.Dot(position - ball, direction), lateral = FixVector3.Dot(position - ball, aside);
        if (along < 0 || along > behind || Math.Abs(lateral) > halfWidth) return position;
        return position + aside * (lateral < 0 ? -4 : 4);
    }

    /// <summary>Places the wall between ball and goal, shoulder to shoulder. The closer the ball, the more players it
    /// has.</summary>
    void BuildWall(FixVector3 ball)
    {
        const long far = 280000, near = 220000, beside = 160000;
        const long shoulder = 700;
        var toGoal = team.OwnGoal - ball;
        long distance = toGoal.Magnitude();
        if (distance >= kWallRange) return;
        int size = distance > far || HalfLength - beside < Math.Abs(ball.x) ? 3 : distance > near ? 5 : 6;
        runCandidates.Clear();
        DribbleEvaluator.CollectNearestTeamPlayers(team, ball, false, runCandidates, size);
        var direction = toGoal.NormalizedOr(default);
        var aside = new FixVector3(-direction.y, direction.x, 0) * (direction.x < 0 ? -1 : 1);
        for (int i = 0; i < runCandidates.Count; i++)
        {
            if (runCandidates[i].IsGoalkeeper()) continue;
            var playerDirection = (direction + aside * ((1 - i) * shoulder) / 10000).NormalizedOr(default);
            runCandidates[i].PlaceAndFace(ball + playerDirection * kWallDistance, ball);
        }
    }

    /// <summary>Whether he stands in the wall and the free kick has not been taken yet.</summary>
    public bool IsInWall(MatchPlayer player) => match.GetReferee().GetRestartState().active && StandsInWall(player);

    /// <summary>Whether he stands in the wall and somebody has just shot.</summary>
    public bool JumpsInWall(MatchPlayer player)
    {
        const ulong reaction = 300;
        return WasFreeKickShot(reaction) && StandsInWall(player);
    }

    /// <summary>Goalkeepers do not see a free kick until it has come over the wall.</summary>
    public bool WallHidesBall()
    {
        const ulong hidden = 180;
        RestartState restart = match.GetReferee().GetRestartState();
        return WasFreeKickShot(hidden) && restart.takerSide != team.GetIndex()
            && FixVector3.Distance(team.OwnGoal, restart.position) < kWallRange;
    }

    bool WasFreeKickShot(ulong within) => match.GetSetPieceType() == SetPieceType.FreeKick && match.IsClockRunning()
        && match.GetMatchTimeMs() - match.GetHistoryBaseTime() <= within
        && match.GetBall().GetBallTouchType() == PlayerActionType.Shot;

    bool StandsInWall(MatchPlayer player)
    {
        const long beside = 3000;
        SFix aside = new(35, 100);
        RestartState restart = match.GetReferee().GetRestartState();
        if (restart.kind != SetPieceType.FreeKick || restart.takerSide == team.GetIndex()) return false;
        FixVector3 toGoal = team.OwnGoal - restart.position, toPlayer = player.GetPosition() - restart.position;
        return toGoal.Magnitude() < kWallRange && Math.Abs(toPlayer.Magnitude() - (long)(kWallDistance * 10000)) < beside
            && SFix.Abs(toPlayer.AngleTo(toGoal)) < aside;
    }

    RestartBand GetCornerBand(PlayerRole role, bool awarded, FixVector3 ball)
    {
        long own = DefendedSide * HalfLength;
        var band = new RestartBand
        {
            depthPull = SFix.kDotEight,
            focus = new(Scale(ball.x, SFix.kDotNine), Scale(ball.y, SFix.kHalf), 0),
            focusPull = SFix.kDotSix,
            slotTarget = SFix.kDotEight,
        };
        if (awarded)
        {
            // Full backs stay behind, the others go into the box.
            SFix width = role is PlayerRole.CB or PlayerRole.LB or PlayerRole.RB ? SFix.kDotSeven : SFix.kDotTwo;
            band.back = Scale(-own, role is PlayerRole.LB or PlayerRole.RB ? SFix.kDotSix : SFix.kDotOne);
            band.front = Scale(-own, new SFix(93, 100));
            band.low = Scale(-HalfWidth, width);
            band.high = Scale(HalfWidth, width);
            band.depthPoint = Scale(band.front, SFix.kDotNine);
            band.lateralPoint = Scale(-ball.y, SFix.kDotOne);
            band.lateralPull = SFix.kDotSeven;
            band.slotPull = SFix.kHalf;
        }
        else
        {
            SFix towardsBall = IsWinger(role) ? SFix.FromInt(ball.y) * SFix.kDotOne : SFix.kZero;
            band.back = Scale(own, new SFix(95, 100));
            band.front = Scale(own, role == PlayerRole.CF ? SFix.kDotThree : SFix.kHalf);
            band.low = (long)(SFix.FromInt(-HalfWidth) * SFix.kDotFour + towardsBall);
            band.high = (long)(SFix.FromInt(HalfWidth) * SFix.kDotFour + towardsBall);
            band.depthPoint = Scale(band.back, new SFix(92, 100));
            band.lateralPoint = Scale(ball.y, SFix.kDotTwo);
            band.lateralPull = SFix.kDotNine;
            band.slotPull = SFix.kDotSeven;
        }
        return band;
    }

    RestartBand GetThrowInBand(bool awarded, FixVector3 ball)
    {
        long side = DefendedSide, own = side * HalfLength, end = Scale(HalfLength, SFix.kDotNine),
            near = Scale(HalfLength, SFix.kDotEight);
        long x = SFixMath.ClampLong(ball.x, -near, near);
        long ClampInside(long value) => SFixMath.ClampLong(value, -end, end);
        var band = new RestartBand
        {
            back = ClampInside(Shift(x, own, awarded ? SFix.kDotSix : SFix.kHalf)),
            front = ClampInside(Shift(x, -own, awarded ? SFix.kDotFour : SFix.kDotThree)),
            low = ball.y * 25 / 100 + HalfWidth * -60 / 100,
            high = ball.y * 25 / 100 + HalfWidth * 60 / 100,
            depthPoint = ClampInside(awarded ? x - 40000 * side : Shift(x, own, SFix.kDotThree)),
            depthPull = awarded ? SFix.kDotSix : SFix.kHalf,
            lateralPoint = awarded ? ball.y * 92 / 100 : Scale(ball.y, SFix.kDotNine),
            lateralPull = awarded ? SFix.kDotSeven : SFix.kDotSix,
            focus = new(x, ball.y, 0),
            focusPull = SFix.kDotSix,
        };

        // Near an end of the pitch there is no room for the whole area, so it is moved or shortened.
        long beyondFront = Math.Abs(Shift(x, -own, SFix.kDotFour)) - end,
            beyondBack = Math.Abs(Shift(x, own, SFix.kDotSix)) - end;
        if (awarded)
        {
            if (beyondFront > 0) band.back += beyondFront * side * 5 / 10;
            if (beyondBack > 0) band.front += beyondBack * -side * 6 / 10;
            return band;
        }
        if (beyondFront > 0)
        {
            band.back = Shift(band.back + beyondFront * side, own, SFix.kDotTwo);
            band.front = Shift(band.front, own, SFix.kDotTwo);
            band.depthPoint = Shift(band.depthPoint, own, SFix.kDotTwo);
        }
        if (beyondBack > 0)
        {
            band.front += beyondBack * -side * 5 / 10;
            band.lateralPoint = Scale(ball.y, SFix.kDotTwo);
        }
        return band;
    }

    /// <summary>A position outside the penalty area, away from the penalty spot, and out of the taker's path.</summary>
    FixVector3 GetPenaltyPosition(MatchPlayer player, bool awarded, FixVector3 ball)
    {
        const long box = 160000, edge = 165000, farOut = 200000, aside = 50000;
        long side = DefendedSide, end = SFixMath.SignLong(ball.x);
        var position = GetBandPosition(player, new()
        {
            back = ClampToPitch(ball.x + side * (awarded ? 550000 : 110000)),
            front = ClampToPitch(ball.x - side * (awarded ? 100000 : 450000)),
            low = HalfWidth * -7 / 10,
            high = HalfWidth * 7 / 10,
            depthPoint = ball.x,
            depthPull = awarded ? SFix.kDotSix : SFix.kOne,
            lateralPull = SFix.kOne,
        });
        if (end * position.x > HalfLength - box) position = position.WithX(end * (HalfLength - edge));
        position = KeepAway(position, ball, 96499, new SFix(965, 100));
        return end * position.x < HalfLength - farOut ? position.WithY(position.y + (position.y < 1 ? -aside : aside)) : position;
    }
}
