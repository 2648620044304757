namespace Simulation;

// How a team lines up for a restart. Players do not run there: they are placed in position, facing the ball.
public sealed partial class TeamPositioning
{
    /// <summary>Minimum distance of opponents from the ball.</summary>
    const long kOpponentDistance = 50000;
    /// <summary>Minimum distance of opponents at a throw-in. Closer ones would get between the thrower and his
    /// teammates.</summary>
    const long kThrowInDistance = 80000;
    /// <summary>Minimum distance of the taker's teammates from the ball.</summary>
    const long kTeammateDistance = 20000;

    /// <summary>Places the team's players for a restart. `awardedSide`: the team that takes it, 0 or 1. (None, -1, None) cancels
    /// the arrangement. `option` has no effect, as all lessons use the same arrangement.</summary>
    public void ArrangeForRestart(SetPieceType kind, int awardedSide, TutorialCheckType option)
    {
        setPieceKind = kind;
        if (kind == SetPieceType.None) return;
        bool awarded = team.GetIndex() == awardedSide;
        var ball = match.GetBall().PredictL(0).FlattenZ();
        team.SetControlRatio(awarded ? SFix.kOneAndHalf : SFix.kHalf);

        var outfield = scratchPlayers;
        outfield.Clear();
        foreach (var player in team.GetPlayers())
        {
            if (!player.IsOnPitch()) continue;
            // At a penalty, the goalkeeper has his heels on the line.
            long fromMiddle = kind == SetPieceType.Penalty && !awarded ? HalfLength - 3000 : HalfLength * 98 / 100;
            if (player.IsGoalkeeper()) player.PlaceAndFace(new(fromMiddle * DefendedSide, 0, 0), ball);
            else outfield.Add(player);
        }
        var positions = new RestartPositions(team, awarded, ball);
        foreach (var player in outfield)
        {
            var position = positions.Get(player, kind);
            player.PlaceAndFace(kind == SetPieceType.Recording ? position : FindFreePosition(player, position), ball);
        }
        if (kind == SetPieceType.FreeKick && !awarded) new FreeKickWall(team).Build(ball);

        if (!awarded) setPieceTaker = null;
        else if (kind != SetPieceType.Recording) setPieceTaker = SetPieceTakers.ChooseSetPieceTaker(team, kind);
        if (kind == SetPieceType.Corner) ArrangeCorner(outfield, awarded, ball);
        if (setPieceTaker != null)
        {
            PlaceTaker(setPieceTaker, kind, ball);
            match.GetStatistics().AddFreeKickOrCorner(team.GetIndex(), setPieceTaker.GetPlayerData());
        }
        bool makesRoom = kind == SetPieceType.ThrowIn && !match.Options.IsSmallPitch;
        KeepDistance(outfield, ball, awarded ? kTeammateDistance : makesRoom ? kThrowInDistance : kOpponentDistance);
    }

    /// <summary>Returns `position` or, if somebody already stands there, a position beside it, away from the middle.</summary>
    FixVector3 FindFreePosition(MatchPlayer player, FixVector3 position)
    {
        const long shoulders = 8000;
        long aside = position.y < 0 ? -shoulders : shoulders;
        while (Math.Abs(position.y) < HalfWidth && (IsTaken(team) || IsTaken(team.GetOpponent())))
            position = position.WithY(position.y + aside);
        return position;

        bool IsTaken(MatchTeam side) => DribbleEvaluator.FindNearestTeamPlayer(side, position, false, player) is { } other
            && FixVector3.Distance(other.GetPosition(), position) < shoulders;
    }

    void PlaceTaker(MatchPlayer taker, SetPieceType kind, FixVector3 ball)
    {
        long side = DefendedSide;
        var outward = ball.NormalizedOr(new(0, -10000 * side, 0));
        switch (kind)
        {
            case SetPieceType.KickOff or SetPieceType.Tutorial:
                candidates.Clear();
                DribbleEvaluator.CollectNearestTeamPlayers(team, ball, false, candidates, 2);
                if (candidates.Count > 0) candidates[0].PlaceAndFace(ball + new FixVector3(0, -3000 * side, 0), ball);
                if (candidates.Count > 1) candidates[1].PlaceAndFace(new(12000 * side, 89300 * side, 0), ball);
                break;
            case SetPieceType.GoalKick:
                taker.PlaceAndFace(ball + outward * 23 / 10, ball);
                break;
            case SetPieceType.Corner:
                // The taker stands beside the corner flag, not in it.
                taker.PlaceAndFace(ball + new FixVector3(0, SFixMath.SignLong(ball.y) * 23000, 0), ball);
                break;
            case SetPieceType.FreeKick:
                var fromGoal = (ball - team.AttackedGoal).Normalized();
                taker.PlaceAndFace(ball + fromGoal.RotateXY(-SFix.kHalf) * 3, ball);
                break;
            case SetPieceType.ThrowIn:
                taker.PlaceAndFace(ball + outward * 5 / 10, ball);
                taker.ArrangeBodyForRestart();
                break;
            case SetPieceType.Penalty:
                taker.PlaceAndFace(ball + new FixVector3(40000 * side, 20000, 0), ball);
                break;
            case SetPieceType.Recording:
                taker.PlaceAndFace(taker.GetPosition(), ball);
                break;
        }
    }

    /// <summary>Gives the restart to another taker, because the previous one has left the pitch.</summary>
    public void ReplaceTaker(MatchPlayer taker, FixVector3 ball)
    {
        setPieceTaker = taker;
        team.SetControlledPlayer(taker);
        PlaceTaker(taker, setPieceKind, ball);
    }

    /// <summary>Moves players who stand too close to the ball back by `distance`, but not off the pitch.</summary>
    void KeepDistance(List<MatchPlayer> outfield, FixVector3 ball, long distance)
    {
        foreach (var player in outfield)
        {
            if (player == setPieceTaker) continue;
            var position = player.GetPosition();
            var away = position - ball;
            if (away.Magnitude() >= distance) continue;
            var target = position + away.NormalizedOr(default).WithLength(distance);
            player.PlaceAndFace(target.WithX(SFixMath.ClampLong(target.x, -HalfLength, HalfLength)), ball);
        }
    }

    /// <summary>Sets the taker that a lesson or another prepared situation specifies, and makes him the team's controlled
    /// player.</summary>
    public void SetSetPieceTakerById(int databaseId)
    {
        scratchPlayers.Clear();
        team.AddActivePlayers(scratchPlayers);
        foreach (var player in scratchPlayers)
        {
            if (player.GetPlayerData().DatabaseID != databaseId) continue;
            setPieceTaker = player;
            team.SetControlledPlayer(player);
        }
    }
}
