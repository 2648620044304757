using Simulation;

namespace Game;

// Updates each view per frame.
public sealed partial class CameraFollow
{
    MatchPlayer? lastControlledPlayer;
    float possessionTimer, easedAttackSign;

    Vector3 targetLag;
    float easedLead, goalmouthWeight;
    /// <summary>Extra pan and tilt that keep the ball visible, in degrees, and the view's own rotation without them.</summary>
    Vector2 ballPan;
    Quaternion? viewRotation;
    /// <summary>Current zoom, eased towards `FOVOffset`.</summary>
    float zoom;

    protected override void OnLateUpdate()
    {
        if (stopped || Match is not { } match || match.IsGameOver()) return;
        // Time step after a cut, in seconds: long enough for all eased values to reach their targets.
        const float cutDelta = 10;
        float delta = isCut ? cutDelta : App.Delta;
        // The ball's displayed position is only up to date now.
        if (isCut) BallAverage.Ins?.Reset();
        isCut = false;
        if (viewRotation is { } rotation) Node.Rotation = rotation;
        viewRotation = null;
        zoom = Maths.Lerp(zoom, FOVOffset, FOVChangeSpeed * delta);
        switch (CameraMoveType)
        {
            case ECameraMove.classic: FollowClassic(match, delta); break;
            case ECameraMove.TV: FollowTV(match, delta); break;
            case ECameraMove.dynamic: FollowDynamic(match, delta); break;
            case ECameraMove.follow: FollowPlayer(match, delta); break;
            case ECameraMove.entergame: Enter(); break;
            case ECameraMove.backview: FollowFromBehindGoal(delta); break;
            case ECameraMove.followview: FollowScorer(match, delta); break;
            case ECameraMove.closeview: FollowClose(match, delta); break;
            case ECameraMove.goalview: FollowFromGoal(match, delta); break;
            case ECameraMove.Penaltyview: FollowPenalty(); break;
        }
        PosSide = Node.WorldPosition.X > 0 ? 1 : -1;
        if (IsForPlay(CameraMoveType)) KeepBallVisible(match, delta);
        else if (CameraMoveType is ECameraMove.followview or ECameraMove.closeview) SwayHandheld();
    }

    readonly PerlinNoise handheldNoise = new(2, 0.7f, 0.9f, 1);

    /// <summary>Close-ups sway slightly, like a camera carried on a shoulder.</summary>
    void SwayHandheld()
    {
        // Two unrelated rows of the noise.
        const float tiltRow = 0.5f, panRow = 9.5f;
        viewRotation = Node.Rotation;
        Vector3 angles = Maths.ToAngles(Node.Rotation);
        float now = (float)App.Now;
        Node.Rotation = Euler(angles.X + handheldNoise.Get(now, tiltRow), angles.Y + handheldNoise.Get(now, panRow));
    }

    /// <summary>Pans so that a high or fast ball may leave the centre of the image, but never the image.</summary>
    void KeepBallVisible(MatchSimulation match, float delta)
    {
        // Fractions of the distance from centre to edge that the ball may reach. The players around it must be visible, too.
        const float maxUp = 0.86f, maxDown = 0.6f, maxAcross = 0.74f;
        // Stop following when the ball passes the camera or is this far behind the goal line.
        const float tooNear = 5, tooFar = 4;
        const float pace = 8;
        viewRotation = Node.Rotation;
        Vector3 ballInView = Vector3.Transform(targetball.WorldPosition - Node.Position, Quaternion.Conjugate(Node.Rotation));
        float halfHeight = MathF.Tan(viewCamera.Fov * MathF.PI / 360), halfWidth = halfHeight * App.Width / App.Height;
        // Before a corner the players in front of goal matter more, and a ball out of play need not be followed.
        bool isOut = Math.Abs(targetball.WorldPosition.X) > GoalLine + tooFar
            || Math.Abs(targetball.WorldPosition.Z) > TouchLine + 1;
        bool follows = ballInView.Z > tooNear && !isOut && !WaitsForCorner(match);
        Vector2 beyond = !follows ? default : new(Beyond(ballInView.X / ballInView.Z, halfWidth * maxAcross),
            Beyond(ballInView.Y / ballInView.Z, halfHeight * maxUp));
        // However high the ball is, keep the grass below it in the image instead of showing the stands.
        Vector3 below = Vector3.Transform(Flat(targetball.WorldPosition) - Node.Position, Quaternion.Conjugate(Node.Rotation));
        beyond.Y = Math.Min(beyond.Y, Math.Max(0, Degrees(MathF.Atan(below.Y / below.Z) + MathF.Atan(halfHeight * maxDown))));
        ballPan = Maths.Lerp(ballPan, beyond, pace * delta);
        Vector3 angles = Maths.ToAngles(Node.Rotation);
        Node.Rotation = Euler(angles.X - ballPan.Y, angles.Y + ballPan.X);

        static float Beyond(float slope, float maxSlope) =>
            Degrees(MathF.Atan(slope) - MathF.Atan(Math.Clamp(slope, -maxSlope, maxSlope)));
    }

    static bool WaitsForCorner(MatchSimulation match) => !match.IsPlayback()
        && match.GetReferee().GetRestartState() is { active: true, kind: SetPieceType.Corner };

    /// <summary>Point that the view looks at. `target` lags behind a moving ball, but viewers want to see where the ball is
    /// going.</summary>
    Vector3 LookAhead(MatchSimulation match, float delta)
    {
        // Metres left free in front of the ball, towards the goal being attacked; more as soon as a player prepares a long ball.
        const float lead = 4, longBallLead = 8;
        // Above 1, the camera is ahead of a moving ball.
        const float anticipation = 1.5f, trailPace = 2.2f;
        // Fraction of the way to the middle of the goal by which the view shifts before a corner, and speeds of shifting there
        // and back.
        const float toGoalmouth = 0.65f, therePace = 3, backPace = 0.9f;
        targetLag = Maths.Lerp(targetLag, Flat(targetball.WorldPosition - target.Position), trailPace * delta);
        // After a goal the opponents have the ball, but it is still in the net. Replays show a shot or a fouled player, whoever
        // has the ball by now.
        bool isReplay = match.IsPlayback();
        float attack = isReplay && TargetGoal != 0 ? 0 : isReplay || match.GetRestartFlag() ? EventDirection(match)
            : match.GetTeam(match.GetControlSide())?.GetAttackDirection() ?? 0;
        float ahead = !isReplay && match.GetPossessionPlayer()?.IsAboutToHitLongBall == true ? lead + longBallLead : lead;
        easedLead = Maths.Lerp(easedLead, attack * ahead, delta);
        // The players in front of goal are the target of a corner.
        bool corner = WaitsForCorner(match);
        goalmouthWeight = Maths.Lerp(goalmouthWeight, corner ? toGoalmouth : 0, (corner ? therePace : backPace) * delta);
        Vector3 at = target.Position + targetLag * anticipation;
        return new(at.X + easedLead, 0, at.Z * (1 - goalmouthWeight));
    }

    void FollowClassic(MatchSimulation match, float delta)
    {
        const float beyondEnd = 1, smallPitchEnd = 19.5f;
        Vector3 at = LookAhead(match, delta);
        float x = Math.Clamp(at.X, PosXFollow.X - beyondEnd, PosXFollow.Y + beyondEnd);
        if (match.Options.IsSmallPitch)
        {
            x = Math.Clamp(at.X, -smallPitchEnd, smallPitchEnd);
            (RotZPositiveChangePercent, RotZNagetiveChangePercent) = (0.03f, 0.1f);
        }
        Node.Position = broadcastPosition = classicBasePosition + new Vector3(x, 0, Math.Clamp(at.Z, PosZFollow.X, PosZFollow.Y));
        if (match.IsPlayback())
        {
            FrameReplay(at.Z);
            return;
        }

        var (turn, fovZ) = ClassicLens(at.Z);
        broadcastRotation.X = Maths.Lerp(broadcastRotation.X, turn, RotZChangeSpeed * delta);
        Node.Rotation = broadcastRotation;

        float fovX = fovZ, width = (float)match.Defines.pitchHalfW;
        if (at.X < FOVChangePos.X || at.X > FOVChangePos.Y)
            fovX *= 1 - Math.Min((Math.Abs(at.X) - FOVChangePos.Y) / (width - FOVChangePos.Y), 1) * FOVChangePercent_Pos;
        float fov = Math.Min(fovX, ZoomOnPlayer(match, fovX, fovZ, delta));
        currentFov = dynamicState ? Maths.Lerp(currentFov, FOVOffset + fov, FOVChangeSpeed * delta) : classicBaseFov;
        viewCamera.Fov = currentFov;
    }

    /// <summary>Replays need no grass in the foreground: the shot and the goal fill the image.</summary>
    void FrameReplay(float z)
    {
        const float visibleHeight = 14.5f, aimHeight = 1;
        Vector3 direction = new(0, aimHeight - Node.Position.Y, z - Node.Position.Z);
        Node.Rotation = Maths.Look(direction);
        viewCamera.Fov = 2 * Degrees(MathF.Atan(visibleHeight / 2 / direction.Length()));
    }

    /// <summary>Tilts down for play close to the camera; tilts up and zooms in for the far side.</summary>
    (float Turn, float Fov) ClassicLens(float z)
    {
        // Metres from the pitch's long axis at which each of the two adjustments begins, and metres from the touchline at which
        // it is complete.
        const float nearFrom = 1, nearEnds = 5, farFrom = 5, farEnds = 5;
        float half = (float)GameDefines.pitchHalfH_Eleven;
        float near = Math.Clamp((-z - nearFrom) / (half - nearFrom - nearEnds), 0, 1),
            far = Math.Clamp((z - farFrom) / (half - farFrom - farEnds), 0, 1);
        float turn = near * (RotZNagetiveChangePercent + 0.01f) - far * (RotZPositiveChangePercent + 0.04f),
            widens = near * (2 * RotZNagetiveChangePercent - 0.2f) - far * (RotZPositiveChangePercent + 0.1f);
        return (classicBaseRotation.X * (1 + turn), classicBaseFov * (1 + widens));
    }

    float ZoomOnPlayer(MatchSimulation match, float fovX, float fovZ, float delta)
    {
        MatchPlayer? player = match.GetLocalTeam().GetActiveSlotPlayer();
        bool same = player != null && player == lastControlledPlayer;
        lastControlledPlayer = player;
        possessionTimer = same ? possessionTimer + delta : 0;
        return same && possessionTimer >= PossessionTimeMax ? fovZ * (1 - FOVChangePercent_Player) : fovX;
    }

    /// <summary>Stands high beside the halfway line and pans with play, so that the stands behind the goals are visible when play
    /// is there.</summary>
    void FollowTV(MatchSimulation match, float delta)
    {
        // Limits of the point it looks at: distance from the goal line, and z towards the near and the far touchline.
        const float beforeEnd = 7, nearest = -24, farthest = 15;
        // Height of the visible area at that point, in metres.
        const float defaultSpread = 19.5f, reductionAtEnd = 2.5f, forFarBall = 28, forNearCorner = 22;
        // At this distance from the near touchline, both the corner flag and the players in front of goal are visible.
        const float insideNearLine = 13;
        const float aimTime = 0.5f, wideningPace = 2, narrowingPace = 0.8f;
        // The camera slides along the pitch with play, and keeps the ball slightly below the centre of the image.
        const float slideRatio = 0.45f, above = 0.07f;
        Vector3 at = LookAhead(match, delta);
        RestartState restart = match.GetReferee().GetRestartState();
        bool near = restart is { active: true, kind: SetPieceType.Corner, position.y: < 0 };
        float tvEnd = GoalLine - beforeEnd;
        at = new(Math.Clamp(at.X, -tvEnd, tvEnd), 0, near ? insideNearLine - TouchLine : Math.Clamp(at.Z, nearest, farthest));
        tvAim = Maths.Damp(tvAim, at, ref tvSpeed, aimTime, delta);
        // Goal kicks and kick-offs travel far.
        bool far = restart.active && !match.GetRestartFlag() && restart.kind is SetPieceType.GoalKick or SetPieceType.KickOff;
        tvSpread = Maths.Lerp(tvSpread,
            far ? forFarBall : near ? forNearCorner : defaultSpread - reductionAtEnd * Math.Abs(tvAim.X) / tvEnd,
            (far ? wideningPace : narrowingPace) * delta);
        Node.Position = broadcastPosition = tvBasePosition + new Vector3(slideRatio * tvAim.X, 0, 0);
        Vector3 direction = tvAim + new Vector3(0, tvSpread * above, 0) - Node.Position;
        Node.Rotation = Maths.Look(direction);
        viewCamera.Fov = 2 * Degrees(MathF.Atan(tvSpread / 2 / direction.Length())) + zoom;
    }

    void FollowDynamic(MatchSimulation match, float delta)
    {
        const float pace = 1.5f, leansForward = 6;
        Vector3 ball = targetball.WorldPosition;
        float attack = match.GetTeam(match.GetControlSide())?.GetAttackDirection() ?? 0;
        easedAttackSign = Maths.Lerp(easedAttackSign, attack, pace * delta);
        float along = GetFraction(ball.X, -dynamicReach, dynamicReach);
        // Moves less for a ball on the far side.
        float x = (2 * along - 1) * dynamicReach * (1 - GetFraction(ball.Z, -30, 30) / 3) + leansForward * easedAttackSign;
        goalPosition = new(x, 20, -71);
        (goalRotation, float fov) = DynamicLens(GetFraction(ball.Z, -20, 15), along);
        dynamicFov = Maths.Lerp(dynamicFov, fov, pace * delta);
        viewCamera.Fov = dynamicFov + zoom;
        Ease(pace * delta);
    }

    /// <summary>Looks along the pitch from behind the controlled player and the ball, or from behind the ball when no user plays.
    /// Always faces the same way, so that the direction keys keep their meaning.</summary>
    void FollowPlayer(MatchSimulation match, float delta)
    {
        RestartState restart = match.GetReferee().GetRestartState();
        // Keep the view until the players have been repositioned after the whistle: teams may change ends, and players move up
        // for a corner.
        bool isRepositioned = !restart.active || match.GetMatchTimeMs() > restart.startTime;
        if (isRepositioned) sideSign = match.GetLocalTeam().GetAttackDirection();
        Vector3 at = LookAhead(match, delta);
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
        bool backs = (Node.Position.X - goalPosition.X) * sideSign > tooClose;
        // Leave the view of a corner slowly.
        const float calm = 1.5f, brisk = 4, quickens = 2;
        float pace = Math.Clamp(calm - quickens * cornerViewLeft, calm, brisk);
        Node.Rotation = Maths.Slerp(Node.Rotation, goalRotation, pace * delta);
        Node.Position = Maths.Damp(Node.Position, goalPosition, ref followSpeed, backs ? backsWithin : 1 / pace, delta);
        // At this short distance, a zoom must be stronger to be noticed.
        viewCamera.Fov = followFov + 2 * zoom;
    }

    /// <summary>Limits of the camera position: inside the advertising boards beside the pitch and behind the goals.</summary>
    const float maxCameraZ = 38, maxCameraX = 59;
    /// <summary>Seconds until a corner kick comes down in the box. Until then, the view of the corner is kept.</summary>
    const float cornerFlightTime = 1.1f;
    float cornerViewLeft;
    Vector3 followSpeed;

    void LookBehindBall(Vector3 at)
    {
        const float behind = 17, high = 5.5f, aimsAhead = 3, aimsAbove = 0.8f;
        // Look well behind the goal line, so that the view does not swing round near the goal.
        Vector3 goal = new(75 * sideSign, 0, 0), forward = Unit(goal - at);
        goalPosition = at - behind * forward;
        goalPosition = new(Math.Clamp(goalPosition.X, -maxCameraX, maxCameraX), high,
            Math.Clamp(goalPosition.Z, -maxCameraZ, maxCameraZ));
        goalRotation = Maths.Look(at + aimsAhead * forward + new Vector3(0, aimsAbove, 0) - goalPosition);
    }

    void LookBehindPlayer(MatchSimulation match, Vector3 at)
    {
        // The further the ball is to the player's side, the further back and up the camera moves, in metres per metre.
        const float behind = 9, behindForApart = 0.7f, high = 5, highForApart = 0.1f;
        // Distance from the camera to the centre of the view.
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
        goalPosition = new(from * sideSign, high + highForApart * apart + above, Math.Clamp(across, -maxCameraZ, maxCameraZ));
        // Turn slightly towards the goal.
        const float towardsGoal = 0.85f;
        float ahead = isFar ? aimsAheadOfGoalKick : aimsAhead - above;
        goalRotation = Maths.Look(new Vector3((from + ahead) * sideSign, 0, towardsGoal * across) - goalPosition);
    }

    /// <summary>Shows the corner flag at one edge of the image and the far post at the other. A corner against the user's team is
    /// shown from behind the goal, so that the up key does not send defenders backwards.</summary>
    void LookAtCorner(Vector3 flag)
    {
        int goalSide = Math.Sign(flag.X);
        // Axes: from the goal line into the pitch, up, and along the goal line, where 1 is this corner flag and -1 the other one.
        (Vector3 position, Vector3 aim) = goalSide != sideSign ? (new Vector3(-6.5f, 9, -0.42f), new Vector3(11, 0, 0.25f))
            : (new Vector3(38, 7, 0.35f), new Vector3(0, 0, 0.37f));
        goalPosition = At(position);
        goalRotation = Maths.Look(At(aim) - goalPosition);

        Vector3 At(Vector3 from) => new(flag.X - from.X * goalSide, from.Y, from.Z * flag.Z);
    }

    void Enter()
    {
        if (enterPath.Count == 0) return;
        float t = enterStep / (enterStepCount - 1f);
        Node.Position = broadcastPosition = enterPath[enterStep];
        Node.Rotation = Maths.Slerp(enterStartRotation, enterEndRotation, t);
        viewCamera.Fov = Maths.Lerp(enterStartFov, enterEndFov, t);
        if (++enterStep >= enterStepCount) FinishEntering();
    }

    void FollowPenalty()
    {
        const float beforeGoal = 35, high = 6;
        sideSign = target.Position.X < 0 ? -1 : 1;
        Node.Position = broadcastPosition = new((GoalLine - beforeGoal) * sideSign, high, 0);
    }

    void FollowFromBehindGoal(float delta)
    {
        Vector3 at = target.Position;
        (Quaternion turn, float fov) = AimFromBehindGoal(at, true);
        // Ignore a ball that has flown past the camera.
        const float past = 12, pace = 8;
        if (at.X * sideSign >= GoalLine + past) return;
        goalRotation = turn;
        Node.Rotation = Maths.Slerp(Node.Rotation, goalRotation, pace * delta);
        viewCamera.Fov = backviewFov = Maths.Lerp(backviewFov, fov, pace * delta);
    }

    void FollowScorer(MatchSimulation match, float delta)
    {
        if (FocusPlayer(match) is not { } player) return;
        Vector3 ball = targetball.Position, aim = new((GoalLine + behindGoal) * (sideSign < 1 ? -1 : 1), 0, 0);
        goalPosition = player + FollowViewOff1 * Unit(player - ball);
        Quaternion toBall = Look(goalPosition, ball, FollowViewRotX1);
        Quaternion toGoal = Look(player + FollowViewOff1 * Unit(player - aim), aim, FollowViewRotX1);
        // Between ball and goal, closer to the ball the further they are apart.
        const float forAngle = 0.9f, min = 0.1f, max = 0.8f;
        Vector3 point = Vector3.Lerp(aim, ball, Math.Clamp(forAngle * Math.Abs(toBall.Y - toGoal.Y), min, max));
        goalPosition = player + FollowViewOff1 * Unit(player - point);
        goalRotation = Look(goalPosition, point, FollowViewRotX1);
        goalPosition.Y = FollowViewPosY1;
        goalPosition.Z += FollowViewOffset3;
        Ease(delta);
    }

    void FollowClose(MatchSimulation match, float delta)
    {
        const float pace = 1.5f;
        sideSign = EventDirection(match);
        goalPosition = GetClosePosition(targetball.Position, match);
        goalRotation = AimClose(match);
        viewCamera.Fov = closeviewFov;
        Ease(pace * delta);
    }

    /// <summary>Moves the view ahead by this time, to find out which players it will run into.</summary>
    internal void FastForward(MatchSimulation match, float seconds)
    {
        if (CameraMoveType == ECameraMove.followview) FollowScorer(match, seconds);
        else if (CameraMoveType == ECameraMove.closeview) FollowClose(match, seconds);
    }

    /// <summary>Whether a player is large at the edge of the image and only partly visible.</summary>
    internal bool IsCutOff(Vector3 feet)
    {
        const float tall = 1.8f, wide = 0.4f, large = 0.3f;
        Quaternion turn = Quaternion.Conjugate(Node.Rotation);
        Vector3 low = Vector3.Transform(feet - Node.Position, turn),
            high = Vector3.Transform(feet + new Vector3(0, tall, 0) - Node.Position, turn);
        float halfHeight = MathF.Tan(viewCamera.Fov * MathF.PI / 360), halfWidth = halfHeight * App.Width / App.Height,
            far = low.Z;
        if (far < viewCamera.Near / 2 || tall < large * 2 * halfHeight * far) return false;
        float aside = Math.Abs(low.X);
        bool isSeen = high.Y > -halfHeight * high.Z && aside - wide < halfWidth * far;
        return isSeen && (low.Y < -halfHeight * far || aside + wide > halfWidth * far);
    }

    /// <summary>Field of view from inside the goal: narrow for long shots, wide for a ball close to the goal.</summary>
    float GetGoalViewFov(Vector3 ball)
    {
        const float visibleHeight = 8, minFov = 20;
        return Math.Clamp(2 * Degrees(MathF.Atan(visibleHeight / 2 / Vector3.Distance(ball, goalPosition))), minFov, goalviewFov);
    }

    /// <summary>Limits how high the view from inside the goal looks: a shot over the bar leaves the image, since there is only
    /// sky.</summary>
    Vector3 LimitHeight(Vector3 ball)
    {
        const float steepest = 0.14f;
        return ball with { Y = Math.Min(ball.Y, goalPosition.Y + steepest * Flat(ball - goalPosition).Length()) };
    }

    void FollowFromGoal(MatchSimulation match, float delta)
    {
        Vector3 ball = targetball.Position;
        const float chest = 1.2f, around = 8.5f, pace = 2, paceToScorer = 4;
        // Once the ball is past the goal line, look at the scorer instead.
        bool isIn = ball.X * sideSign >= (float)match.Defines.pitchHalfW;
        Vector3? scorer = isIn ? FocusPlayer(match) : null;
        // If nobody scored, don't turn to a player who is hidden by others.
        if (scorer is { } shooter && !match.GetRestartFlag() && IsHidden(shooter, goalPosition)) return;
        Vector3 aim = scorer is { } scorerPosition ? scorerPosition with { Y = chest } : LimitHeight(ball);
        if (!isIn || scorer != null) goalRotation = Maths.Look(aim - goalPosition);
        Node.Rotation = Maths.Slerp(Node.Rotation, goalRotation, (isIn ? paceToScorer : pace) * delta);
        if (!isIn) viewCamera.Fov = Maths.Lerp(viewCamera.Fov, GetGoalViewFov(ball), pace * delta);
        if (scorer == null) return;
        float fov = 2 * Degrees(MathF.Atan(around / 2 / Vector3.Distance(aim, goalPosition)));
        viewCamera.Fov = Maths.Lerp(viewCamera.Fov, Math.Min(goalviewFov, fov), paceToScorer * delta);
    }

    void Ease(float t)
    {
        Node.Rotation = Maths.Slerp(Node.Rotation, goalRotation, t);
        Node.Position = Maths.Lerp(Node.Position, goalPosition, t);
    }
}
