using Simulation;

namespace Game;

/// <summary>While play is stopped, cuts away from the selected view to the player who matters: the taker of a restart as soon as
/// players have been repositioned, the scorer who runs off to celebrate, or the player who is booked.</summary>
public sealed class MatchDirector : Component
{
    /// <summary>In seconds of match time. After a goal the net is shown first, and before a restart viewers need a moment to find
    /// their bearings.</summary>
    const float beforeCheering = 0.9f, cheering = 4, takerShown = 0.72f, scorerShown = 1.8f, panoramaShown = 1.9f,
        afterWhistle = 0.35f, beforeCard = 0.8f, shotShown = 1.7f;
    /// <summary>Height of the visible area around a player in metres, and how quickly the camera follows him.</summary>
    const float standing = 3.1f, running = 3.6f, portrait = 2.1f, pace = 7;
    /// <summary>The camera slowly moves in, but stops at this part of the height: a player may be shown until the user answers a
    /// question.</summary>
    const float approach = 0.05f, minHeightPart = 0.85f;
    /// <summary>Limits of the camera position: on the grass inside the advertising boards, and higher up for distant players, to
    /// look over the others.</summary>
    const float cameraZ = -38.4f, maxCameraX = 61, minCameraY = 1.3f;
    /// <summary>Camera height for portraits: low, so that the background shows people instead of the lettering on the
    /// boards.</summary>
    const float portraitCameraY = 0.35f;
    /// <summary>Players closer to the camera than this fraction of the distance are left out.</summary>
    const float minDistancePart = 0.72f;
    /// <summary>Minimum distance of the player over whose shoulder the camera looks, as a fraction of the distance to the
    /// other.</summary>
    const float minShoulderDistancePart = 0.55f;
    /// <summary>Blur of the boards in the background, in mipmap levels.</summary>
    const float boardBlur = 4.4f;

    MatchScene scene = null!;
    MatchSimulation match = null!;
    Camera camera = null!;
    LongLens? lens;
    Texture[] boards = [];
    /// <summary>Positions of the people who work beside the pitch.</summary>
    Vector3[] onlookers = [];
    ulong shownRestartTime = ulong.MaxValue, goalTime;
    ulong whistleTime, cardRestartTime;
    int scorer = -1, ownGoalScorer = -1;
    readonly int[] lastScorers = [-1, -1];

    float GoalLine => (float)match.Defines.pitchHalfW;

    BodyView? target;
    /// <summary>Person over whose shoulder the camera looks while a card is shown.</summary>
    BodyView? foreground;
    float shownUntil, viewHeight, minViewHeight, ballOffset, shotUntil;
    Vector3? shotPosition;
    /// <summary>Side of the ball from which the taker starts his run-up: 1 or -1.</summary>
    float runUpSide;
    MatchPlayer? shooter;
    Vector3 cameraPosition, aim;
    bool isNewShot, showsStadium, hasEnded, isCelebration, isPeriodOver, showsCrowd;
    ECameraMove lastView;
    readonly List<BodyView> hidden = [];
    MatchPlayer? introduced;

    /// <summary>Camera state of the selected view while another shot is displayed.</summary>
    (Vector3 At, Quaternion Turn, float Fov, float Near, float Far)? storedView;
    /// <summary>Camera state with which the user aimed a penalty or a free kick.</summary>
    (Vector3 At, Quaternion Turn, float Fov, float Near, float Far)? aimView;

    public bool IsCutaway => storedView != null;

    /// <summary>After the camera, before the names above the players.</summary>
    public override int Order => 52;

    internal static void Make(Node node, MatchScene scene, MatchSimulation match) =>
        node.Add<MatchDirector>(director => (director.scene, director.match) = (scene, match));

    protected override void OnStart()
    {
        camera = Node.Require<Camera>();
        lens = new(camera);
        boards = [.. App.Scene.All<Model>().Where(model => model.Material.Shader is "Board" or "Banner")
            .Select(model => model.Material.Texture).OfType<Texture>().Distinct()];
        onlookers = [.. App.Scene.All<Onlookers>().SelectMany(group => group.Node.Children)
            .Select(person => person.WorldPosition)];
        MatchSignalHub signals = Launch.Instance!.Signals;
        signals.On(MatchSignalKind.Goal, this, signal =>
        {
            goalTime = signal.Time;
            // There is no celebration of an own goal.
            (scorer, ownGoalScorer) = signal.C == 1 ? (-1, signal.Player) : (signal.Player, -1);
            if (signal.Side is 0 or 1 && scorer >= 0) lastScorers[signal.Side] = scorer;
        });
        signals.On(MatchSignalKind.Whistle, this, signal => whistleTime = signal.A == 3 ? signal.Time : 0);
        signals.On(MatchSignalKind.PlayResumes, this, signal => shotUntil = signal.Time + shotShown * 1000);
        signals.On(MatchSignalKind.MatchEnds, this, _ => hasEnded = true);
        signals.On(MatchSignalKind.ReplayBegins, this, _ => EndCutaway());
        // The time-out panel decides whom to show.
        signals.On(MatchSignalKind.PauseWindow, this, _ => EndCutaway());
        // The clock may have been set back, which invalidates all stored times.
        signals.On(MatchSignalKind.SituationBegins, this, _ =>
        {
            EndCutaway();
            (shownUntil, shotUntil, goalTime, whistleTime, scorer, cardRestartTime) = (0, 0, 0, 0, -1, 0);
            CameraFollow.Instance?.Cut();
        });
    }

    protected override void OnUpdate()
    {
        if (ballOffset != 0) scene.Ball.WorldPosition += new Vector3(0, ballOffset, 0);
        ballOffset = 0;
        // Restore the selected view, which keeps following play during a cutaway.
        if (storedView is not { } view) return;
        (Node.Position, Node.Rotation, camera.Fov, camera.Near, camera.Far) = view;
        storedView = null;
        foreach (MatchPlayerView player in scene.Players) player.RestoreModel();
        scene.Referee?.RestoreModel();
        BlurBackground(false);
        if (!match.IsPlayback()) LightMgr.Instance?.SetPlayScene();
    }

    /// <summary>The next match uses the same textures.</summary>
    protected override void OnDestroy() => BlurBackground(false);

    /// <summary>Blurs the boards and people in the background.</summary>
    internal void BlurBackground(bool on)
    {
        foreach (Texture texture in boards) texture.MinMipmap = on ? boardBlur : 0;
        lens?.Use(on);
    }

    protected override void OnLateUpdate()
    {
        ChooseView();
        ScaleBall();
    }

    /// <summary>Enlarges the ball, which would be too small to see from the stand. The closer the camera, the less it is
    /// enlarged. It stays on the grass.</summary>
    void ScaleBall()
    {
        const float nearBy = 90, farAway = 45, bulk = 0.107f;
        Node ball = scene.Ball;
        Vector3 at = ball.WorldPosition;
        // Pixels per metre at 720p.
        float pixels = 360 / MathF.Tan(camera.Fov * MathF.PI / 360) / Math.Max(1, Vector3.Distance(at, Node.Position));
        float near = Math.Clamp((pixels - farAway) / (nearBy - farAway), 0, 1);
        ball.Scale = Vector3.Lerp(GameDefines.kBallNormalScale, GameDefines.kBallCloseScale, near);
        // At the end of a period, the list of scorers may cover the ball, so hide it.
        if (isPeriodOver && target != null) ball.Scale *= 0.001f;
        ballOffset = (GameDefines.kBallNormalScale.Y - ball.Scale.Y) * bulk * Math.Clamp(1.2f - at.Y, 0, 1);
        ball.WorldPosition = at with { Y = at.Y - ballOffset };
    }

    void ChooseView()
    {
        if (showsCrowd) FilmCrowd();
        if (showsCrowd || CameraFollow.Instance is not { } view) return;
        if (match.IsPlayback())
        {
            // Online, the opponent is watching a replay that was not recorded here.
            if (scene.Replay is { IsShowing: false }) FilmStadium(0);
            return;
        }
        // If the user changed the camera while paused, cut to the new view immediately.
        if (view.CameraMoveType != lastView) (target, showsStadium, lastView) = (null, false, view.CameraMoveType);
        if (hasEnded || view.GetStop() || match.IsGameOver())
        {
            // The result is displayed over the last frame.
            if (target != null) Film();
        }
        else if (introduced != null) FilmIntroduced(introduced);
        else
        {
            RestartState restart = match.GetReferee().GetRestartState();
            float now = scene.PresentTime;
            ChooseTarget(view, restart, now);
            FilmPlay(view, restart, now);
        }
    }

    void FilmIntroduced(MatchPlayer player)
    {
        if (target?.Figure != player) Show(player, float.MaxValue, portrait);
        if (target == null) return;
        Film();
        // Hide all others, so that nobody can be mistaken for him.
        foreach (MatchPlayerView other in scene.Players)
            if (other != target) other.HideModel();
    }

    /// <summary>Selects the player to show if something has just happened.</summary>
    void ChooseTarget(CameraFollow view, RestartState restart, float now)
    {
        if (restart.active && restart.startTime != shownRestartTime && now >= restart.startTime)
        {
            shownRestartTime = restart.startTime;
            view.Cut();
            EndCutaway();
            ShowRestart(restart, now);
            scorer = -1;
        }
        else if (goalTime != 0 && now > goalTime + beforeCheering * 1000)
        {
            if (match.FindPlayerById(scorer) is { } celebrating) Show(celebrating, now + cheering * 1000, running);
            else if (match.FindPlayerById(ownGoalScorer) is { } ownGoalPlayer)
                Show(ownGoalPlayer, now + cheering * 1000, standing);
            (isCelebration, goalTime) = (scorer >= 0, 0);
        }
        else if (whistleTime != 0 && now > whistleTime + afterWhistle * 1000)
        {
            whistleTime = 0;
            if (ChooseKeyPlayer() is { } player) Show(player, now + cheering * 1000, standing);
            isPeriodOver = true;
        }
        else if (cardRestartTime != restart.awardTime && restart.active && now > restart.awardTime + beforeCard * 1000)
        {
            cardRestartTime = restart.awardTime;
            if (match.GetReferee().BookedPlayer is { } bookedPlayer) ShowCard(bookedPlayer, restart);
        }
        // A player who was sent off is no longer on the pitch, but stays visible while the card is shown.
        if (now >= shownUntil || target is MatchPlayerView { Player: var filmed } && !filmed.IsOnPitch()
            && match.GetReferee().BookedPlayer != filmed)
            (target, showsStadium) = (null, false);
    }

    /// <summary>Called when players have just been repositioned.</summary>
    void ShowRestart(RestartState restart, float now)
    {
        if (match.GetOfficialsCrew().FlaggingLinesman is { } linesman)
            Show(scene.Find(linesman), now + takerShown * 1000, running);
        else if (restart.kind != SetPieceType.KickOff && restart.taker is { } taker)
        {
            Show(taker, now + takerShown * 1000, standing);
            // A user who plays needs the normal view again, except for a penalty, when everybody waits.
            if (target != null && (match.GetUserSide() < 0 || restart.kind == SetPieceType.Penalty))
                shotPosition = ShotAtGoal(restart);
        }
        // Show the scorer once more before the kick-off.
        else if (restart.beginTime > now + 2500)
        {
            if (match.FindPlayerById(scorer) is { } lastScorer)
            {
                Show(lastScorer, now + scorerShown * 1000, portrait);
                if (target is MatchPlayerView view) view.CelebratesUntil = shownUntil;
            }
            else (showsStadium, shownUntil) = (true, now + panoramaShown * 1000);
        }
    }

    /// <summary>Looks over the shoulder of the booked player or, if there is no grass left behind him, of the referee. Restarts
    /// after a card come a second later.</summary>
    void ShowCard(MatchPlayer offender, RestartState restart)
    {
        BodyView? booked = scene.Find(offender), referee = scene.Referee;
        if (booked != null && referee != null && IsTooNear(booked, referee, BehindShoulder(booked, referee.GroundPosition)))
            (booked, referee) = (referee, booked);
        // In the foreground, the raised arm with the card needs more height.
        Show(referee ?? booked, restart.startTime + 100, booked == scene.Referee ? running : standing);
        foreground = referee == null ? null : booked;
    }

    /// <summary>Whether a player is so close to the camera that little of him would be visible.</summary>
    static bool IsTooNear(BodyView person, BodyView other, Vector3 from) =>
        Vector3.Distance(from, person.GroundPosition) < Vector3.Distance(from, other.GroundPosition) * minShoulderDistancePart;

    /// <summary>Films the selected player or a shot at goal, or leaves the selected view as it is.</summary>
    void FilmPlay(CameraFollow view, RestartState restart, float now)
    {
        if (view.CameraMoveType is ECameraMove.Penaltyview or ECameraMove.FreeKickview)
        {
            aimView = (Node.Position, Node.Rotation, camera.Fov, camera.Near, camera.Far);
            (shotUntil, shooter) = (float.MaxValue, restart.taker);
            return;
        }
        // After a goal, the view stays until the scorer is shown.
        if (now >= shotUntil && goalTime == 0) (shotPosition, aimView) = (null, null);
        if (showsStadium) FilmStadium((shownUntil - now) / 1000);
        else if (target != null) Film();
        else if (shotPosition is { } from) FilmShot(from);
        else if (aimView is { } pose)
        {
            // Users who took the kick themselves follow it from the same position.
            StoreView();
            (Node.Position, Node.Rotation, camera.Fov, camera.Near, camera.Far) = pose;
            if (IsShotOver()) aimView = null;
        }
    }

    void Show(MatchPlayer player, float until, float height) => Show(scene.Find(player), until, height);

    void Show(BodyView? body, float until, float height)
    {
        if (CameraFollow.Instance is not { } view || !CameraFollow.IsForPlay(view.CameraMoveType)) return;
        (target, showsStadium, foreground) = (body, false, null);
        (this.shownUntil, this.viewHeight, minViewHeight) = (until, height, height * minHeightPart);
        (isNewShot, isCelebration, isPeriodOver) = (true, false, false);
    }

    /// <summary>Shows the player that a lesson is about, until it is called with `null`.</summary>
    internal void Introduce(MatchPlayer? player)
    {
        if (introduced != null) EndCutaway();
        introduced = player;
    }

    /// <summary>After the match, shows only the crowd behind the result.</summary>
    internal void ShowCrowd() => showsCrowd = true;

    void FilmCrowd()
    {
        BlurBackground(true);
        Node.Position = new(-6, 5, 8);
        Node.Rotation = Maths.Look(new Vector3(0, 9, 60) - Node.Position);
        (camera.Fov, camera.Near, camera.Far) = (15, 1, 260);
        foreach (MatchPlayerView player in scene.Players) player.HideModel();
        if (scene.Referee is { } referee) referee.HideModel();
    }

    /// <summary>The player to show at the end of a period: the last scorer of the leading team, or another player if it leads
    /// only through own goals.</summary>
    MatchPlayer? ChooseKeyPlayer()
    {
        int lead = match.GetStatistics().GetLead(0), side = lead < 0 ? 1 : 0;
        return match.FindPlayerById(lastScorers[side])
            ?? (lead != 0 ? match.GetTeam(side)!.GetControlledPlayer() : match.FindPlayerById(lastScorers[1 - side]))
            ?? match.GetPossessionPlayer();
    }

    void EndCutaway() => (target, showsStadium, shotPosition, aimView) = (null, false, null, null);

    /// <summary>Position of a penalty or of a free kick near the goal, otherwise `null`.</summary>
    Vector3? ShotAtGoal(RestartState restart)
    {
        const float maxDistance = 30;
        (shotUntil, shooter) = (float.MaxValue, restart.taker);
        Vector3 at = restart.position.ToSceneVector();
        int attack = match.GetTeam(restart.takerSide)!.GetAttackDirection();
        Vector3 goal = new(GoalLine * attack, 0, 0);
        Vector3 taker = restart.taker?.GetPosition().ToSceneVector() ?? at;
        runUpSide = Vector3.Dot(taker - at, GetPerpendicular(goal - at)) < 0 ? -1 : 1;
        bool near = Vector3.Distance(at, goal) < maxDistance;
        return near && restart.kind is SetPieceType.Penalty or SetPieceType.FreeKick ? at : null;
    }

    /// <summary>A perpendicular vector of the same length.</summary>
    static Vector3 GetPerpendicular(Vector3 vector) => new(-vector.Z, 0, vector.X);

    /// <summary>Films a shot over the taker's shoulder until the ball has arrived.</summary>
    void FilmShot(Vector3 at)
    {
        const float behind = 15, margin = 0.07f;
        Vector3 goal = new(at.X < 0 ? -GoalLine : GoalLine, 2.9f, 0);
        Vector3 direction = Vector3.Normalize(goal with { Y = 0 } - at);
        StoreView();
        Vector3 viewpoint = at - direction * behind + GetPerpendicular(direction) * 1.6f * runUpSide + new Vector3(0, 2.8f, 0);
        // Fit the ball at the lower edge and the crossbar at the upper one.
        float low = Below(at), high = Below(goal), middle = (low + high) / 2;
        Vector3 level = Vector3.Normalize((goal - viewpoint) with { Y = 0 });
        Node.Position = viewpoint;
        Node.Rotation = Maths.Look(level - new Vector3(0, MathF.Tan(middle), 0));
        (camera.Fov, camera.Near, camera.Far) = ((low - high + margin) * 180 / MathF.PI, 1, 260);
        foreach (MatchPlayerView other in scene.Players)
            if (other.Player != shooter) LeaveOut(other);
        if (scene.Referee is { } referee) LeaveOut(referee);
        if (IsShotOver()) shotPosition = null;

        // Players waiting behind the taker must not hide him.
        void LeaveOut(BodyView other)
        {
            const float beside = 3.6f;
            if (Vector3.Dot(other.GroundPosition - viewpoint, direction) < behind - beside) other.HideModel();
        }

        float Below(Vector3 point) =>
            MathF.Atan((viewpoint.Y - point.Y) / Vector3.Distance(viewpoint with { Y = 0 }, point with { Y = 0 }));
    }

    /// <summary>Whether it was a pass, or the ball has left the image.</summary>
    bool IsShotOver()
    {
        if (goalTime != 0) return false;
        bool received = shotUntil < float.MaxValue && match.GetPossessionTeamLeadPlayer() is { } taker
            && taker != shooter && !taker.IsGoalkeeper();
        return received || camera.ToScreen(scene.Ball.WorldPosition).X is var across && (across < 0 || across > App.Width);
    }

    /// <summary>Opens a period with a view of the whole stadium from under the roof.</summary>
    void FilmStadium(float left)
    {
        float side = match.GetPeriod() <= MatchPeriod.FirstHalf ? -1 : 1;
        StoreView();
        Node.Position = new(side * (42 + 2 * left), 17 + left, -35);
        Node.Rotation = Maths.Look(new Vector3(side * -14, 5, 16) - Node.Position);
        (camera.Fov, camera.Near, camera.Far) = (50, 1, 400);
    }

    void StoreView() => storedView = (Node.Position, Node.Rotation, camera.Fov, camera.Near, camera.Far);

    /// <summary>Distance between the line of sight and the nearest other player, up to one metre.</summary>
    float Clearance(Vector3 from, Vector3 to)
    {
        const float enough = 1;
        float clearance = enough, length = Vector3.Distance(from, to);
        Vector3 direction = (to - from) / length;
        foreach (MatchPlayerView other in scene.Players)
        {
            if (other == target || !other.Player.IsOnPitch()) continue;
            Vector3 body = other.GroundPosition with { Y = to.Y };
            float along = Vector3.Dot(body - from, direction);
            if (along < length * minDistancePart || along > length + 1) continue;
            clearance = Math.Min(clearance, Vector3.Distance(body, from + direction * along));
        }
        return clearance;
    }

    /// <summary>Whether posts or netting are in front of the player.</summary>
    bool LooksThroughGoal(Vector3 from, Vector3 to)
    {
        const float halfWidth = 4.2f;
        float front = GoalLine - 0.8f, back = GoalLine + 2.2f;
        for (float along = minDistancePart; along < 1; along += 0.02f)
        {
            Vector3 point = Vector3.Lerp(from, to, along);
            if (Math.Abs(point.X) > front && Math.Abs(point.X) < back && Math.Abs(point.Z) < halfWidth) return true;
        }
        return false;
    }

    bool IsPortrait => viewHeight < standing - 0.5f;

    void Film()
    {
        Vector3 body = target!.GetHumanoidInfo().Bones[SHumanoidInfo.Middle].WorldPosition,
            ball = scene.Ball.WorldPosition - body;
        bool takes = !isCelebration && match.GetReferee().GetRestartState().taker == target.Figure;
        // Include the ball that he is about to play.
        if (takes && ball.Length() < 4.8f && !hasEnded) body += ball * 0.5f;
        body.Y = IsPortrait ? 1.25f : viewHeight * 0.36f;
        viewHeight = Math.Max(minViewHeight, viewHeight * (1 - approach * App.Delta));
        if (isNewShot)
        {
            (isNewShot, aim) = (false, body);
            cameraPosition = foreground != null ? BehindShoulder(foreground, body) : FindBestPosition(body, takes);
            FindPlayersToHide(body, takes);
        }
        // Follow players who move, or they would be cut off at the edge.
        else if (foreground != null)
            cameraPosition = Maths.Lerp(cameraPosition, BehindShoulder(foreground, body), pace * App.Delta);
        aim = Maths.Lerp(aim, body, pace * App.Delta);
        StoreView();
        LightMgr.Instance?.LightUp(aim, cameraPosition.Z > 0);
        float distance = Vector3.Distance(cameraPosition, aim);
        Node.Position = cameraPosition;
        // Leave space to the left of him for the caption with his name and the score.
        Vector3 left = Vector3.Normalize(Vector3.Cross(aim - cameraPosition, Vector3.UnitY));
        Vector3 aside = IsPortrait || isPeriodOver ? left * viewHeight * 0.32f : default;
        Node.Rotation = Maths.Look(aim + aside - cameraPosition);
        camera.Fov = 2 * MathF.Atan(viewHeight / 2 / distance) * 180 / MathF.PI;
        // Clip everything in front of him.
        float from = distance * minDistancePart;
        if (foreground != null) from = Math.Min(from, Vector3.Distance(cameraPosition, foreground.GroundPosition) - 1.5f);
        (camera.Near, camera.Far) = (Math.Max(1, from), 260);
        BlurBackground(true);
        Vector3 toTarget = target.GroundPosition with { Y = aim.Y } - cameraPosition,
            toBall = scene.Ball.WorldPosition with { Y = aim.Y } - cameraPosition;
        // Teammates who run up to embrace him may be in the image, players waiting beside the ball may not.
        HideObstacles(Vector3.Normalize(toTarget), toTarget.Length(), takes ? 0.2f : 0.8f);
        if (takes) HideObstacles(Vector3.Normalize(toBall), toBall.Length(), 0);
        foreach (BodyView other in hidden) other.HideModel();
        if (foreground != null && IsTooNear(foreground, target, cameraPosition)) foreground.HideModel();
    }

    /// <summary>Finds players who spoil the shot: opponents in front of or beside a scorer, in a portrait also teammates, and at
    /// the end of a period everybody who does not embrace him. They stay hidden until the next cut, so that nobody vanishes on
    /// screen.</summary>
    void FindPlayersToHide(Vector3 body, bool takes)
    {
        const float embrace = 2.5f;
        // After a draw, there are no embraces.
        bool isAlone = IsPortrait || isPeriodOver && match.GetStatistics().GetLead(0) == 0;
        // A long lens makes players far behind him appear at his side.
        float beside = isAlone ? 15 : 1.5f;
        hidden.Clear();
        if (takes)
            hidden.AddRange(scene.Players.Where(player =>
                player != target && LooksOverShoulder(player.GroundPosition, cameraPosition, target!.GroundPosition)));
        // A card only involves two people.
        if (foreground != null) hidden.AddRange(scene.Players.Where(player => player != foreground && IsBefore(player)));
        else if (takes && scene.Referee is { } referee && IsBefore(referee)) hidden.Add(referee);
        if (!isCelebration && !isPeriodOver && !IsPortrait || target is not MatchPlayerView { Player: var shownPlayer }) return;
        Vector3 direction = Vector3.Normalize(body - cameraPosition);
        float distance = Vector3.Distance(cameraPosition, body);
        foreach (MatchPlayerView other in scene.Players)
            if (other != target && (isAlone || other.Player.GetTeamIndex() != shownPlayer.GetTeamIndex()
                    || isPeriodOver && Vector3.Distance(other.GroundPosition with { Y = body.Y }, body) > embrace)
                && (Vector3.Dot(other.GroundPosition - cameraPosition, direction) < distance + beside
                    || IsPortrait && LooksOverShoulder(other.GroundPosition, cameraPosition, body))) hidden.Add(other);

        bool IsBefore(BodyView person) => person != target
            && Vector3.DistanceSquared(cameraPosition, person.GroundPosition)
                < Vector3.DistanceSquared(cameraPosition, target!.GroundPosition);
    }

    /// <summary>Whether somebody behind him, however far away, appears right beside his head, like a second one.</summary>
    static bool LooksOverShoulder(Vector3 other, Vector3 from, Vector3 person)
    {
        const float shoulders = 1.2f;
        Vector3 toPerson = (person - from) with { Y = 0 }, far = (other - from) with { Y = 0 };
        float distance = toPerson.Length(), along = Vector3.Dot(far, toPerson) / distance;
        return along > distance && (far - toPerson / distance * along).Length() * distance < shoulders * along;
    }

    /// <summary>Camera position beside the pitch with the best view of a player: from the front, with nobody in
    /// between.</summary>
    Vector3 FindBestPosition(Vector3 body, bool takes)
    {
        float bestScore = float.MinValue, inward = body.X < 0 ? 1 : -1;
        Vector3 best = default, face = target!.Figure.GetStateVectorC().ToSceneVector();
        FilmFrom(cameraZ);
        // Takers of restarts are always filmed from the side of the main camera.
        if (takes) return best;
        FilmFrom(-cameraZ);
        // Players celebrate at the corner flag, where another camera waits.
        Try(new(-inward * 59, minCameraY, body.Z < 0 ? cameraZ : -cameraZ));
        return best;

        // From the middle of the pitch outwards, so that the stands and the corner flag are behind him.
        void FilmFrom(float z)
        {
            float far = Math.Clamp(Math.Abs(body.Z - z) / 70, 0, 1);
            foreach (float side in (ReadOnlySpan<float>)[1, 2.2f, 0.4f, -0.5f, -1.2f, -2.2f])
                Try(new(Math.Clamp(body.X + inward * (7 + 20 * far) * side, -maxCameraX, maxCameraX),
                    IsPortrait ? portraitCameraY : minCameraY + 1.2f * far, z));
        }

        void Try(Vector3 from)
        {
            float score = Clearance(from, body) + 2 * Vector3.Dot(face, Vector3.Normalize(from - body));
            if (LooksThroughGoal(from, body)) score -= 4;
            if ((IsPortrait || takes) && onlookers.Any(onlooker => LooksOverShoulder(onlooker, from, body))) score -= 1;
            if (score > bestScore + 0.1f) (best, bestScore) = (from, score);
        }
    }

    /// <summary>Camera position behind one person, looking at another: as far away as the grass extends, and slightly to the
    /// side, so that both are visible.</summary>
    Vector3 BehindShoulder(BodyView person, Vector3 other)
    {
        // The referee is on the right of the image: on the left, the scoreboard would hide his card.
        float aside = person == scene.Referee ? -0.9f : 0.9f;
        Vector3 between = Vector3.Normalize((person.GroundPosition - other) with { Y = 0 });
        Vector3 offset = person.GroundPosition + new Vector3(-between.Z, 0, between.X) * aside - other;
        float far = Math.Min(Room(other.X, offset.X, maxCameraX), Room(other.Z, offset.Z, -cameraZ));
        return (other + offset * far) with { Y = minCameraY + 0.5f };

        static float Room(float from, float direction, float end) =>
            Math.Abs(direction) < 0.01f ? float.MaxValue : (end - from * Math.Sign(direction)) / Math.Abs(direction);
    }

    /// <summary>Hides players who stand in front of something at this distance, and those who would be cut off. `OnUpdate` shows
    /// them again.</summary>
    void HideObstacles(Vector3 direction, float to, float space)
    {
        const float slim = 0.7f, wide = 0.9f;
        foreach (MatchPlayerView other in scene.Players) Hide(other);
        if (scene.Referee is not { } referee) return;
        // Celebrations are shown without the referee.
        if (isCelebration && target != referee) referee.HideModel();
        else Hide(referee);

        void Hide(BodyView other)
        {
            if (other == target) return;
            Vector3 body = other.GroundPosition - Node.Position;
            float along = Vector3.Dot(body, direction), aside = ((body - direction * along) with { Y = 0 }).Length();
            bool isCut = Math.Abs(along - camera.Near) < wide,
                isBefore = along > camera.Near && along < to - space && aside < slim;
            if (isCut || isBefore) other.HideModel();
        }
    }
}
