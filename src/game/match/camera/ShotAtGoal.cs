using Simulation;

namespace Game;

/// <summary>Films a penalty or a free kick near the goal until the ball has arrived: over the taker's shoulder or, if the user
/// has aimed the kick, from the view used for aiming.</summary>
sealed class ShotAtGoal(MatchScene scene, MatchSimulation match, CutawayCamera camera)
{
    /// <summary>Maximum time in seconds for which the camera stays on the shot after the kick.</summary>
    const float maxShotTime = 1.7f;

    /// <summary>Position of the ball before the kick. `null`: no shot is filmed over the taker's shoulder.</summary>
    Vector3? ballPosition;
    /// <summary>Camera view in which the user aimed. `null`: the user did not aim.</summary>
    CameraPose? aimView;
    MatchPlayer? taker;
    /// <summary>Side of the ball from which the taker starts his run-up: 1 or -1.</summary>
    float runUpSide;
    /// <summary>Match time in ms at which the camera leaves the shot. `null` until the kick.</summary>
    float? end;

    float GoalLine => (float)match.Defines.pitchHalfW;

    /// <summary>Starts filming, with the taker's run-up, if this is a penalty or a free kick near the goal.</summary>
    public void Begin(RestartState restart)
    {
        const float maxDistance = 30;
        (taker, end) = (restart.taker, null);
        Vector3 at = restart.position.ToSceneVector();
        Vector3 goal = new(GoalLine * match.GetTeam(restart.takerSide)!.GetAttackDirection(), 0, 0);
        Vector3 start = taker?.GetPosition().ToSceneVector() ?? at;
        runUpSide = Vector3.Dot(start - at, GetPerpendicular(goal - at)) < 0 ? -1 : 1;
        bool isNear = Vector3.Distance(at, goal) < maxDistance;
        ballPosition = isNear && restart.kind is SetPieceType.Penalty or SetPieceType.FreeKick ? at : null;
    }

    /// <summary>Stores the taker and the view for aiming. Call in each frame while the user aims.</summary>
    public void StoreAimView(MatchPlayer? taker) => (this.taker, end, aimView) = (taker, null, camera.Pose);

    public void OnKick(ulong time) => end = time + maxShotTime * 1000;

    public void Stop() => (ballPosition, aimView) = (null, null);

    /// <summary>Shows the next frame of the shot, if there is one. After a goal, the view stays until the scorer is
    /// shown.</summary>
    public void Film(float now, bool isGoal)
    {
        if (now >= end && !isGoal) Stop();
        if (ballPosition is { } ball)
        {
            FilmOverShoulder(ball);
            if (!isGoal && IsOver()) ballPosition = null;
        }
        else if (aimView is { } pose)
        {
            camera.Show(pose);
            if (!isGoal && IsOver()) aimView = null;
        }
    }

    /// <summary>Whether another player has received the ball, or the ball has left the image.</summary>
    bool IsOver()
    {
        bool received = end != null && match.GetPossessionTeamLeadPlayer() is { } player && player != taker
            && !player.IsGoalkeeper();
        return received || !camera.IsInImage(scene.Ball.WorldPosition);
    }

    void FilmOverShoulder(Vector3 at)
    {
        const float behind = 15, margin = 0.07f;
        Vector3 goal = new(at.X < 0 ? -GoalLine : GoalLine, 2.9f, 0);
        Vector3 direction = Vector3.Normalize(goal with { Y = 0 } - at);
        Vector3 viewpoint = at - direction * behind + GetPerpendicular(direction) * 1.6f * runUpSide + new Vector3(0, 2.8f, 0);
        // Fit the ball at the lower edge and the crossbar at the upper one.
        float low = Below(at), high = Below(goal), middle = (low + high) / 2;
        Vector3 level = Vector3.Normalize((goal - viewpoint) with { Y = 0 });
        camera.Show(new(viewpoint, Maths.Look(level - new Vector3(0, MathF.Tan(middle), 0)),
            (low - high + margin) * 180 / MathF.PI, 1, 260));
        foreach (MatchPlayerView other in scene.Players)
            if (other.Player != taker) LeaveOut(other);
        if (scene.Referee is { } referee) LeaveOut(referee);

        // Hides a person who waits behind the taker, and could cover him.
        void LeaveOut(BodyView other)
        {
            const float beside = 3.6f;
            if (Vector3.Dot(other.GroundPosition - viewpoint, direction) < behind - beside) other.HideModel();
        }

        float Below(Vector3 point) =>
            MathF.Atan((viewpoint.Y - point.Y) / Vector3.Distance(viewpoint with { Y = 0 }, point with { Y = 0 }));
    }

    /// <summary>Returns a perpendicular vector of the same length.</summary>
    static Vector3 GetPerpendicular(Vector3 vector) => new(-vector.Z, 0, vector.X);
}
