namespace Simulation;

/// <summary>The wall of the team that defends against a free kick.</summary>
readonly struct FreeKickWall(MatchTeam team)
{
    /// <summary>Distance between wall and ball, in metres.</summary>
    internal static readonly SFix kDistance = new(915, 100);
    /// <summary>Distance from the goal beyond which a free kick needs no wall.</summary>
    const long kMaxBallDistance = 400000;

    readonly MatchSimulation match = team.GetMatch();

    /// <summary>Places the wall between ball and goal, shoulder to shoulder: 3 to 6 players, more the closer the ball is, but
    /// only 3 if it lies near the goal line.</summary>
    public void Build(FixVector3 ball)
    {
        const long far = 280000, near = 220000, beside = 160000;
        const long shoulder = 700;
        var toGoal = team.OwnGoal - ball;
        long distance = toGoal.Magnitude();
        if (distance >= kMaxBallDistance) return;
        int size = distance > far || match.Defines.pitchHalfWL - beside < Math.Abs(ball.x) ? 3 : distance > near ? 5 : 6;
        var players = match.Scratch.wall;
        players.Clear();
        DribbleEvaluator.CollectNearestTeamPlayers(team, ball, false, players, size);
        var direction = toGoal.NormalizedOr(default);
        var aside = new FixVector3(-direction.y, direction.x, 0) * (direction.x < 0 ? -1 : 1);
        for (int i = 0; i < players.Count; i++)
        {
            if (players[i].IsGoalkeeper()) continue;
            var playerDirection = (direction + aside.WithLength((1 - i) * shoulder)).NormalizedOr(default);
            players[i].PlaceAndFace(ball + playerDirection * kDistance, ball);
        }
    }

    /// <summary>Returns `position` or, if it is too close to the wall, a position beside it. Keeps the taker's teammates away
    /// from the wall.</summary>
    public FixVector3 GetPositionOutside(FixVector3 position, FixVector3 ball)
    {
        const long behind = 115000, halfWidth = 40000;
        var toGoal = team.OwnGoal - ball;
        if (toGoal.Magnitude() >= kMaxBallDistance) return position;
        var direction = toGoal.NormalizedOr(default);
        var aside = new FixVector3(-direction.y, direction.x, 0);
        long along = FixVector3.Dot(position - ball, direction), lateral = FixVector3.Dot(position - ball, aside);
        if (along < 0 || along > behind || Math.Abs(lateral) > halfWidth) return position;
        return position + aside * (lateral < 0 ? -4 : 4);
    }

    /// <summary>Whether a player stands in the wall and the free kick has not been taken yet.</summary>
    public bool IsWaiting(MatchPlayer player) => match.GetReferee().GetRestartState().active && Contains(player);

    /// <summary>Whether a player stands in the wall and somebody has just shot.</summary>
    public bool IsJumping(MatchPlayer player)
    {
        const ulong reaction = 300;
        return WasShot(reaction) && Contains(player);
    }

    /// <summary>Whether the goalkeeper cannot see the ball yet, because a free kick has not come over the wall.</summary>
    public bool HidesBall()
    {
        const ulong hidden = 180;
        var restart = match.GetReferee().GetRestartState();
        return WasShot(hidden) && restart.takerSide != team.GetIndex()
            && FixVector3.Distance(team.OwnGoal, restart.position) < kMaxBallDistance;
    }

    bool WasShot(ulong within) => match.GetSetPieceType() == SetPieceType.FreeKick && match.IsClockRunning()
        && match.GetMatchTimeMs() - match.GetHistoryBaseTime() <= within
        && match.GetBall().GetBallTouchType() == PlayerActionType.Shot;

    bool Contains(MatchPlayer player)
    {
        const long beside = 3000;
        SFix aside = new(35, 100);
        var restart = match.GetReferee().GetRestartState();
        if (restart.kind != SetPieceType.FreeKick || restart.takerSide == team.GetIndex()) return false;
        FixVector3 toGoal = team.OwnGoal - restart.position, toPlayer = player.GetPosition() - restart.position;
        return toGoal.Magnitude() < kMaxBallDistance && Math.Abs(toPlayer.Magnitude() - kDistance.FromMetres()) < beside
            && SFix.Abs(toPlayer.AngleTo(toGoal)) < aside;
    }
}

public sealed partial class MatchScratch
{
    internal readonly List<MatchPlayer> wall = new(6);
}
