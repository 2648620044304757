using Simulation;

namespace Game;

/// <summary>Looks along the pitch from behind the controlled player and the ball, or from behind the ball when no user plays.
/// Always faces the goal that the user attacks, so that the direction keys keep their meaning.</summary>
sealed class BehindPlayerView(CameraFollow camera) : CameraView(camera)
{
    internal const float followFov = 40;
    /// <summary>Limits of the camera position: inside the advertising boards beside the pitch and behind the goals.</summary>
    const float maxCameraZ = 38, maxCameraX = 59;
    /// <summary>Seconds until a corner kick comes down in the box. Until then, the view of the corner is kept.</summary>
    const float cornerFlightTime = 1.1f;

    float cornerViewLeft;
    Vector3 speed;

    public override bool Begin(MatchSimulation match)
    {
        if (GetGroundPosition(match.GetPossessionPlayer()) is not { } carrier) return false;
        Vector3 ball = Camera.targetball.Position;
        sideSign = match.GetLocalTeam().GetAttackDirection();
        targetPosition = carrier + 3 * Unit(carrier - ball);
        targetRotation = Look(targetPosition, ball, 15);
        targetPosition.Y = 2.5f;
        ApplyView(followFov);
        return true;
    }

    public override void Follow(MatchSimulation match, float delta)
    {
        RestartState restart = match.GetReferee().GetRestartState();
        // Keep the view until the players have been repositioned after the whistle: teams may change ends, and players move up
        // for a corner.
        bool isRepositioned = !restart.active || match.GetMatchTimeMs() > restart.startTime;
        if (isRepositioned) sideSign = match.GetLocalTeam().GetAttackDirection();
        Vector3 at = Camera.GetAimPoint(match, delta);
        at.X = Math.Clamp(at.X, -GoalLine, GoalLine);
        bool waits = isRepositioned && restart is { active: true, kind: SetPieceType.Corner };
        if (waits) LookAtCorner(restart.position.ToSceneVector());
        cornerViewLeft = waits ? cornerFlightTime : cornerViewLeft - delta;
        if (cornerViewLeft <= 0)
        {
            if (match.GetUserSide() < 0) LookBehindBall(at);
            else LookBehindPlayer(match, at);
        }
        // Back away quickly when the ball is played back, so that it does not roll under the camera.
        const float tooClose = 3, backsWithin = 0.12f;
        bool backs = (Node.Position.X - targetPosition.X) * sideSign > tooClose;
        // Leave the view of a corner slowly.
        const float calm = 1.5f, brisk = 4, quickens = 2;
        float pace = Math.Clamp(calm - quickens * cornerViewLeft, calm, brisk);
        Node.Rotation = Maths.Slerp(Node.Rotation, targetRotation, pace * delta);
        Node.Position = Maths.Damp(Node.Position, targetPosition, ref speed, backs ? backsWithin : 1 / pace, delta);
        // At this short distance, a zoom must be stronger to be noticed.
        Fov = followFov + 2 * Camera.CurrentFovOffset;
    }

    void LookBehindBall(Vector3 at)
    {
        const float behind = 17, high = 5.5f, aimsAhead = 3, aimsAbove = 0.8f;
        // Look well behind the goal line, so that the view does not swing round near the goal.
        Vector3 goal = new(75 * sideSign, 0, 0), forward = Unit(goal - at);
        targetPosition = at - behind * forward;
        targetPosition = new(Math.Clamp(targetPosition.X, -maxCameraX, maxCameraX), high,
            Math.Clamp(targetPosition.Z, -maxCameraZ, maxCameraZ));
        targetRotation = Maths.Look(at + aimsAhead * forward + new Vector3(0, aimsAbove, 0) - targetPosition);
    }

    void LookBehindPlayer(MatchSimulation match, Vector3 at)
    {
        // In metres: distance behind the player or the ball, and height of the camera. Both grow for each metre between player
        // and ball across the pitch.
        const float behind = 9, behindForApart = 0.7f, high = 5, highForApart = 0.1f;
        // Distance in metres from the camera to the centre of the view.
        const float aimsAhead = 20, aimsAheadOfGoalKick = 18;
        MatchTeam team = match.GetLocalTeam();
        Vector3 player = GetGroundPosition(team.GetActiveSlotPlayer() ?? team.GetControlledPlayer()) ?? at;
        float apart = Math.Abs(player.Z - at.Z), last = Math.Min(player.X * sideSign, at.X * sideSign),
            across = (player.Z + at.Z) / 2;
        float from = Math.Max(last - behind - behindForApart * apart, -maxCameraX);
        // From behind the user's own goal, look over the crossbar instead of through the net, and down at the players in front of
        // it. A goal kick needs a longer view.
        const float overCrossbar = 3.5f, rises = 0.6f;
        float above = Math.Clamp((-from - GoalLine) * rises, 0, overCrossbar);
        bool isFar = match.GetReferee().GetRestartState() is { active: true, kind: SetPieceType.GoalKick };
        targetPosition = new(from * sideSign, high + highForApart * apart + above, Math.Clamp(across, -maxCameraZ, maxCameraZ));
        // Turn slightly towards the goal.
        const float towardsGoal = 0.85f;
        float ahead = isFar ? aimsAheadOfGoalKick : aimsAhead - above;
        targetRotation = Maths.Look(new Vector3((from + ahead) * sideSign, 0, towardsGoal * across) - targetPosition);
    }

    /// <summary>Shows the corner flag at one edge of the image and the far post at the other. A corner against the user's team is
    /// shown from behind the goal, so that the up key does not send defenders backwards.</summary>
    void LookAtCorner(Vector3 flag)
    {
        int goalSide = Math.Sign(flag.X);
        // Axes: from the goal line into the pitch, up, and along the goal line, where 1 is this corner flag and -1 the other one.
        (Vector3 position, Vector3 aim) = goalSide != sideSign ? (new Vector3(-6.5f, 9, -0.42f), new Vector3(11, 0, 0.25f))
            : (new Vector3(38, 7, 0.35f), new Vector3(0, 0, 0.37f));
        targetPosition = At(position);
        targetRotation = Maths.Look(At(aim) - targetPosition);

        Vector3 At(Vector3 from) => new(flag.X - from.X * goalSide, from.Y, from.Z * flag.Z);
    }
}
