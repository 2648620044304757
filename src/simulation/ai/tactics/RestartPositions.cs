namespace Simulation;

/// <summary>Calculates where the outfield players of a team stand at a restart. `awarded`: whether the team takes it.</summary>
readonly struct RestartPositions(MatchTeam team, bool awarded, FixVector3 ball)
{
    readonly MatchSimulation match = team.GetMatch();
    readonly long side = team.GetDefendedSide();
    readonly long halfLength = team.GetMatch().Defines.pitchHalfWL, halfWidth = team.GetMatch().Defines.pitchHalfHL;
    /// <summary>x of the own goal line.</summary>
    readonly long own = team.GetDefendedSide() * team.GetMatch().Defines.pitchHalfWL;

    public FixVector3 Get(MatchPlayer player, SetPieceType kind) => kind switch
    {
        SetPieceType.GoalKick => DribbleEvaluator.ComputeZoneTargetPosition(player, GetGoalKickArea()),
        SetPieceType.FreeKick => GetFreeKickPosition(player),
        SetPieceType.Corner => DribbleEvaluator.ComputeZoneTargetPosition(player, GetCornerArea(player.GetFormationEntry().role)),
        SetPieceType.ThrowIn => DribbleEvaluator.ComputeZoneTargetPosition(player, GetThrowInArea()),
        SetPieceType.Penalty => GetPenaltyPosition(player),
        SetPieceType.Recording => player.GetPosition(),
        _ => GetKickOffPosition(player),
    };

    /// <summary>Returns the player's position at a kick-off: in the own half, outside the centre circle, with some random
    /// variation.</summary>
    FixVector3 GetKickOffPosition(MatchPlayer player)
    {
        const long circle = 98000, offLine = 5000, aside = 30000;
        var slot = FixVector3.FromSVector3(player.GetFormationEntry().position);
        var position = FixVector3.Scale(slot, new(-side * halfLength * 5 / 10, -side * halfWidth * (awarded ? 9 : 6) / 10, 0));
        long y = position.y + match.Random.RandomFixRange(-2, 2).FromMetres();
        // On a small pitch all players have central positions, and two of them could end up in the same one.
        if (match.Options.IsSmallPitch) y += player.GetPlayerIndex() % 2 == 0 ? aside : -aside;
        long depth = Math.Max((position.x / 2 + halfLength / 5 * side) * side, offLine);
        position = new(depth * side, y, 0);
        return position.Magnitude() < circle ? position.NormalizedOr(new(10000 * side, 0, 0)) * new SFix(98, 10) : position;
    }

    static long Scale(long length, SFix factor) => (long)(SFix.FromInt(length) * factor);
    static long Shift(long x, long length, SFix factor) => (long)(SFix.FromInt(x) + SFix.FromInt(length) * factor);
    long ClampToPitch(long x) => SFixMath.ClampLong(x, -halfLength, halfLength);

    /// <summary>Returns `position` or, if it is closer to the ball than `closest`, a position `distance` metres from the
    /// ball.</summary>
    FixVector3 KeepAway(FixVector3 position, long closest, SFix distance)
    {
        var away = position - ball;
        return away.Magnitude() < closest ? ball + away.NormalizedOr(default) * distance : position;
    }

    FormationArea GetGoalKickArea() => new()
    {
        back = Scale(own, awarded ? SFix.kDotSix : SFix.kDotThree),
        front = Scale(-own, awarded ? SFix.kDotOne : SFix.kDotThree),
        low = Scale(-halfWidth, SFix.kDotSeven),
        high = Scale(halfWidth, SFix.kDotSeven),
    };

    FixVector3 GetFreeKickPosition(MatchPlayer player)
    {
        // Where the free kick is taken: 0 at the own goal line, 1 at the opponents'.
        SFix advance = SFix.Clamp(SFix.FromInt(-ball.x * side) / halfLength, -1, 1) / 2 + SFix.kHalf;
        SFix backShare = (awarded ? SFix.kDotSeven : SFix.kOne) - advance * SFix.kDotSeven;
        SFix frontShare = awarded ? -SFix.kDotOne - advance * SFix.kDotSeven : SFix.kHalf - advance * SFix.kDotEight;
        var position = DribbleEvaluator.ComputeZoneTargetPosition(player, new()
        {
            back = ClampToPitch(Scale(own, backShare)),
            front = ClampToPitch(Scale(own, frontShare)),
            low = halfWidth * -7 / 10,
            high = halfWidth * 7 / 10,
            depthPoint = ClampToPitch(ball.x + side * (awarded ? -100000 : 200000)),
            depthPull = awarded ? SFix.kHalf + advance * 2 / 10 : SFix.kDotSix - advance * SFix.kDotFour,
            lateralPoint = awarded ? ball.y * 4 / 10 : ball.y / 5,
            lateralPull = awarded ? SFix.kDotSix + advance * 2 / 10 : SFix.kDotEight - advance * SFix.kDotFour,
            focus = ball,
            focusPull = SFix.kDotFour,
        });
        return awarded
            ? new FreeKickWall(team.GetOpponent()).GetPositionOutside(KeepAway(position, 88000, new SFix(85, 10)), ball)
            : KeepAway(position, 91500, FreeKickWall.kDistance);
    }

    FormationArea GetCornerArea(PlayerRole role)
    {
        var area = new FormationArea
        {
            depthPull = SFix.kDotEight,
            focus = new(Scale(ball.x, SFix.kDotNine), Scale(ball.y, SFix.kHalf), 0),
            focusPull = SFix.kDotSix,
            middleTarget = SFix.kDotEight,
        };
        if (awarded)
        {
            // Defenders get a wider area than the others. `AssignCornerTasks` then moves most players again.
            SFix width = role is PlayerRole.CB or PlayerRole.LB or PlayerRole.RB ? SFix.kDotSeven : SFix.kDotTwo;
            area.back = Scale(-own, role is PlayerRole.LB or PlayerRole.RB ? SFix.kDotSix : SFix.kDotOne);
            area.front = Scale(-own, new SFix(93, 100));
            area.low = Scale(-halfWidth, width);
            area.high = Scale(halfWidth, width);
            area.depthPoint = Scale(area.front, SFix.kDotNine);
            area.lateralPoint = Scale(-ball.y, SFix.kDotOne);
            area.lateralPull = SFix.kDotSeven;
            area.middlePull = SFix.kHalf;
        }
        else
        {
            SFix towardsBall = TeamPositioning.IsWinger(role) ? SFix.FromInt(ball.y) * SFix.kDotOne : SFix.kZero;
            area.back = Scale(own, new SFix(95, 100));
            area.front = Scale(own, role == PlayerRole.CF ? SFix.kDotThree : SFix.kHalf);
            area.low = (long)(SFix.FromInt(-halfWidth) * SFix.kDotFour + towardsBall);
            area.high = (long)(SFix.FromInt(halfWidth) * SFix.kDotFour + towardsBall);
            area.depthPoint = Scale(area.back, new SFix(92, 100));
            area.lateralPoint = Scale(ball.y, SFix.kDotTwo);
            area.lateralPull = SFix.kDotNine;
            area.middlePull = SFix.kDotSeven;
        }
        return area;
    }

    FormationArea GetThrowInArea()
    {
        long end = Scale(halfLength, SFix.kDotNine), near = Scale(halfLength, SFix.kDotEight);
        long x = SFixMath.ClampLong(ball.x, -near, near);
        long ClampInside(long value) => SFixMath.ClampLong(value, -end, end);
        var area = new FormationArea
        {
            back = ClampInside(Shift(x, own, awarded ? SFix.kDotSix : SFix.kHalf)),
            front = ClampInside(Shift(x, -own, awarded ? SFix.kDotFour : SFix.kDotThree)),
            low = ball.y * 25 / 100 + halfWidth * -60 / 100,
            high = ball.y * 25 / 100 + halfWidth * 60 / 100,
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
            if (beyondFront > 0) area.back += beyondFront * side * 5 / 10;
            if (beyondBack > 0) area.front += beyondBack * -side * 6 / 10;
            return area;
        }
        if (beyondFront > 0)
        {
            area.back = Shift(area.back + beyondFront * side, own, SFix.kDotTwo);
            area.front = Shift(area.front, own, SFix.kDotTwo);
            area.depthPoint = Shift(area.depthPoint, own, SFix.kDotTwo);
        }
        if (beyondBack > 0)
        {
            area.front += beyondBack * -side * 5 / 10;
            area.lateralPoint = Scale(ball.y, SFix.kDotTwo);
        }
        return area;
    }

    /// <summary>Returns a position outside the penalty area, away from the penalty spot, and out of the taker's path.</summary>
    FixVector3 GetPenaltyPosition(MatchPlayer player)
    {
        const long box = 160000, edge = 165000, farOut = 200000, aside = 50000;
        long end = SFixMath.SignLong(ball.x);
        var position = DribbleEvaluator.ComputeZoneTargetPosition(player, new()
        {
            back = ClampToPitch(ball.x + side * (awarded ? 550000 : 110000)),
            front = ClampToPitch(ball.x - side * (awarded ? 100000 : 450000)),
            low = halfWidth * -7 / 10,
            high = halfWidth * 7 / 10,
            depthPoint = ball.x,
            depthPull = awarded ? SFix.kDotSix : SFix.kOne,
            lateralPull = SFix.kOne,
        });
        if (end * position.x > halfLength - box) position = position.WithX(end * (halfLength - edge));
        position = KeepAway(position, 96499, new SFix(965, 100));
        return end * position.x < halfLength - farOut ? position.WithY(position.y + (position.y < 1 ? -aside : aside)) : position;
    }
}
