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
    const float approach = 0.05f, nearestPart = 0.85f;
    /// <summary>Limits of the camera position: on the grass inside the advertising boards, and higher up for distant players, to
    /// look over the others.</summary>
    const float cameraZ = -38.4f, farthestX = 61, lowest = 1.3f;
    /// <summary>Camera height for portraits: low, so that the background shows people instead of the lettering on the
    /// boards.</summary>
    const float portraitFrom = 0.35f;
    /// <summary>Players closer to the camera than this fraction of the distance are left out.</summary>
    const float nearest = 0.72f;
    /// <summary>Minimum distance of the player over whose shoulder the camera looks, as a fraction of the distance to the
    /// other.</summary>
    const float halfway = 0.55f;
    /// <summary>Blur of the boards in the background, in mipmap levels.</summary>
    const float softBoards = 4.4f;

    MatchScene scene = null!;
    MatchSimulation match = null!;
    Camera camera = null!;
    LongLens? lens;
    Texture[] boards = [];
    /// <summary>Positions of the people who work beside the pitch.</summary>
    Vector3[] onlookers = [];
    ulong placedFor = ulong.MaxValue, goalTime;
    ulong whistle, cardFor;
    int scorer = -1, unlucky = -1;
    readonly int[] lastScorers = [-1, -1];

    float GoalLine => (float)match.Defines.pitchHalfW;

    BodyView? shown;
    /// <summary>Person over whose shoulder the camera looks while a card is shown.</summary>
    BodyView? nearer;
    float until, height, leastHeight, sunk, shotUntil;
    Vector3? spot;
    /// <summary>Side of the ball from which the taker starts his run-up: 1 or -1.</summary>
    float runsFrom;
    MatchPlayer? shooter;
    Vector3 place, aim;
    bool fresh, panorama, ended, cheers, rests, people;
    ECameraMove chosen;
    readonly List<BodyView> spoiling = [];
    MatchPlayer? introduced;

    /// <summary>Camera state of the selected view while another shot is displayed.</summary>
    (Vector3 At, Quaternion Turn, float Fov, float Near, float Far)? waiting;
    /// <summary>Camera state with which the user aimed a penalty or a free kick.</summary>
    (Vector3 At, Quaternion Turn, float Fov, float Near, float Far)? aimed;

    public bool IsAway => waiting != null;

    /// <summary>After the camera, before the names above the players.</summary>
    public override int Order => 52;

    internal static void Make(Node node, MatchScene scene, MatchSimulation match) =>
        node.Add<MatchDirector>(director => (director.scene, director.match) = (scene, match));

    protected override void OnStart()
    {
        camera = Node.Need<Camera>();
        lens = new(camera);
        boards = [.. App.Scene.All<Model>().Where(one => one.Material.Shader is "Board" or "Banner")
            .Select(one => one.Material.Texture).OfType<Texture>().Distinct()];
        onlookers = [.. App.Scene.All<Onlookers>().SelectMany(one => one.Node.Children).Select(one => one.WorldPosition)];
        MatchSignalHub signals = Launch.Instance!.Signals;
        signals.On(MatchSignalKind.Goal, this, signal =>
        {
            goalTime = signal.Time;
            // There is no celebration of an own goal.
            (scorer, unlucky) = signal.C == 1 ? (-1, signal.Player) : (signal.Player, -1);
            if (signal.Side is 0 or 1 && scorer >= 0) lastScorers[signal.Side] = scorer;
        });
        signals.On(MatchSignalKind.Whistle, this, signal => whistle = signal.A == 3 ? signal.Time : 0);
        signals.On(MatchSignalKind.PlayResumes, this, signal => shotUntil = signal.Time + shotShown * 1000);
        signals.On(MatchSignalKind.MatchEnds, this, _ => ended = true);
        signals.On(MatchSignalKind.ReplayBegins, this, _ => Return());
        // The time-out panel decides whom to show.
        signals.On(MatchSignalKind.PauseWindow, this, _ => Return());
        // The clock may have been set back, which invalidates all stored times.
        signals.On(MatchSignalKind.SituationBegins, this, _ =>
        {
            Return();
            (until, shotUntil, goalTime, whistle, scorer, cardFor) = (0, 0, 0, 0, -1, 0);
            CameraFollow.Instance?.Cut();
        });
    }

    protected override void OnUpdate()
    {
        if (sunk != 0) scene.Ball.WorldPosition += new Vector3(0, sunk, 0);
        sunk = 0;
        // Restore the selected view, which keeps following play during a cutaway.
        if (waiting is not { } view) return;
        (Node.Position, Node.Rotation, camera.Fov, camera.Near, camera.Far) = view;
        waiting = null;
        foreach (MatchPlayerView player in scene.Players) player.BringBack();
        scene.Referee?.BringBack();
        Soften(false);
        if (!match.IsPlayback()) LightMgr.Instance?.SetPlayScene();
    }

    /// <summary>The next match uses the same textures.</summary>
    protected override void OnDestroy() => Soften(false);

    /// <summary>Blurs the boards and people in the background.</summary>
    internal void Soften(bool on)
    {
        foreach (Texture picture in boards) picture.Softness = on ? softBoards : 0;
        lens?.Use(on);
    }

    protected override void OnLateUpdate()
    {
        Direct();
        SizeBall();
    }

    /// <summary>Enlarges the ball, which would be too small to see from the stand. The closer the camera, the less it is
    /// enlarged. It stays on the grass.</summary>
    void SizeBall()
    {
        const float nearBy = 90, farAway = 45, bulk = 0.107f;
        Node ball = scene.Ball;
        Vector3 at = ball.WorldPosition;
        // Pixels per metre at 720p.
        float pixels = 360 / MathF.Tan(camera.Fov * MathF.PI / 360) / Math.Max(1, Vector3.Distance(at, Node.Position));
        float near = Math.Clamp((pixels - farAway) / (nearBy - farAway), 0, 1);
        ball.Scale = Vector3.Lerp(GameDefines.kBallNormalScale, GameDefines.kBallCloseScale, near);
        // At the end of a period, the list of scorers may cover the ball, so hide it.
        if (rests && shown != null) ball.Scale *= 0.001f;
        sunk = (GameDefines.kBallNormalScale.Y - ball.Scale.Y) * bulk * Math.Clamp(1.2f - at.Y, 0, 1);
        ball.WorldPosition = at with { Y = at.Y - sunk };
    }

    void Direct()
    {
        if (people) FilmPeople();
        if (people || CameraFollow.Instance is not { } view) return;
        if (match.IsPlayback())
        {
            // Online, the opponent is watching a replay that was not recorded here.
            if (scene.Replay is { IsShowing: false }) FilmStadium(0);
            return;
        }
        // If the user changed the camera while paused, cut to the new view immediately.
        if (view.CameraMoveType != chosen) (shown, panorama, chosen) = (null, false, view.CameraMoveType);
        if (ended || view.GetStop() || match.IsGameOver())
        {
            // The result is displayed over the last frame.
            if (shown != null) Film();
        }
        else if (introduced != null) FilmIntroduced(introduced);
        else
        {
            RestartState restart = match.GetReferee().GetRestartState();
            float now = scene.PresentTime;
            ChooseWhom(view, restart, now);
            FilmPlay(view, restart, now);
        }
    }

    void FilmIntroduced(MatchPlayer man)
    {
        if (shown?.Figure != man) Show(man, float.MaxValue, portrait);
        if (shown == null) return;
        Film();
        // Hide all others, so that nobody can be mistaken for him.
        foreach (MatchPlayerView other in scene.Players)
            if (other != shown) other.HideModel();
    }

    /// <summary>Selects the player to show if something has just happened.</summary>
    void ChooseWhom(CameraFollow view, RestartState restart, float now)
    {
        if (restart.active && restart.startTime != placedFor && now >= restart.startTime)
        {
            placedFor = restart.startTime;
            view.Cut();
            Return();
            ShowRestart(restart, now);
            scorer = -1;
        }
        else if (goalTime != 0 && now > goalTime + beforeCheering * 1000)
        {
            if (match.FindPlayerById(scorer) is { } happy) Show(happy, now + cheering * 1000, running);
            else if (match.FindPlayerById(unlucky) is { } sorry) Show(sorry, now + cheering * 1000, standing);
            (cheers, goalTime) = (scorer >= 0, 0);
        }
        else if (whistle != 0 && now > whistle + afterWhistle * 1000)
        {
            whistle = 0;
            if (ManOfTheMoment() is { } man) Show(man, now + cheering * 1000, standing);
            rests = true;
        }
        else if (cardFor != restart.awardTime && restart.active && now > restart.awardTime + beforeCard * 1000)
        {
            cardFor = restart.awardTime;
            if (match.GetReferee().Booked is { } sinner) ShowCard(sinner, restart);
        }
        // A player who was sent off is no longer on the pitch, but stays visible while the card is shown.
        if (now >= until || shown is MatchPlayerView { Player: var filmed } && !filmed.IsOnPitch()
            && match.GetReferee().Booked != filmed)
            (shown, panorama) = (null, false);
    }

    /// <summary>Called when players have just been repositioned.</summary>
    void ShowRestart(RestartState restart, float now)
    {
        if (match.GetOfficialsCrew().WhoFlags is { } linesman) Show(scene.Find(linesman), now + takerShown * 1000, running);
        else if (restart.kind != SetPieceType.KickOff && restart.taker is { } taker)
        {
            Show(taker, now + takerShown * 1000, standing);
            // A user who plays needs the normal view again, except for a penalty, when everybody waits.
            if (shown != null && (match.GetUserSide() < 0 || restart.kind == SetPieceType.Penalty))
                spot = ShotAtGoal(restart);
        }
        // Show the scorer once more before the kick-off.
        else if (restart.beginTime > now + 2500)
        {
            if (match.FindPlayerById(scorer) is { } happy)
            {
                Show(happy, now + scorerShown * 1000, portrait);
                if (shown is MatchPlayerView face) face.GladUntil = until;
            }
            else (panorama, until) = (true, now + panoramaShown * 1000);
        }
    }

    /// <summary>Looks over the shoulder of the booked player or, if there is no grass left behind him, of the referee. Restarts
    /// after a card come a second later.</summary>
    void ShowCard(MatchPlayer sinner, RestartState restart)
    {
        BodyView? booked = scene.Find(sinner), referee = scene.Referee;
        if (booked != null && referee != null && IsTooNear(booked, referee, BehindShoulder(booked, referee.Place)))
            (booked, referee) = (referee, booked);
        // In the foreground, the raised arm with the card needs more height.
        Show(referee ?? booked, restart.startTime + 100, booked == scene.Referee ? running : standing);
        nearer = referee == null ? null : booked;
    }

    /// <summary>Whether a player is so close to the camera that little of him would be visible.</summary>
    static bool IsTooNear(BodyView man, BodyView other, Vector3 from) =>
        Vector3.Distance(from, man.Place) < Vector3.Distance(from, other.Place) * halfway;

    /// <summary>Films the selected player or a shot at goal, or leaves the selected view as it is.</summary>
    void FilmPlay(CameraFollow view, RestartState restart, float now)
    {
        if (view.CameraMoveType is ECameraMove.Penaltyview or ECameraMove.FreeKickview)
        {
            aimed = (Node.Position, Node.Rotation, camera.Fov, camera.Near, camera.Far);
            (shotUntil, shooter) = (float.MaxValue, restart.taker);
            return;
        }
        // After a goal, the view stays until the scorer is shown.
        if (now >= shotUntil && goalTime == 0) (spot, aimed) = (null, null);
        if (panorama) FilmStadium((until - now) / 1000);
        else if (shown != null) Film();
        else if (spot is { } from) FilmShot(from);
        else if (aimed is { } pose)
        {
            // Users who took the kick themselves follow it from the same position.
            Leave();
            (Node.Position, Node.Rotation, camera.Fov, camera.Near, camera.Far) = pose;
            if (IsShotOver()) aimed = null;
        }
    }

    void Show(MatchPlayer player, float until, float height) => Show(scene.Find(player), until, height);

    void Show(BodyView? body, float until, float height)
    {
        if (CameraFollow.Instance is not { } view || !CameraFollow.IsForPlay(view.CameraMoveType)) return;
        (shown, panorama, nearer) = (body, false, null);
        (this.until, this.height, leastHeight) = (until, height, height * nearestPart);
        (fresh, cheers, rests) = (true, false, false);
    }

    /// <summary>Shows the player that a lesson is about, until it is called with `null`.</summary>
    internal void Introduce(MatchPlayer? man)
    {
        if (introduced != null) Return();
        introduced = man;
    }

    /// <summary>After the match, shows only the crowd behind the result.</summary>
    internal void ShowPeople() => people = true;

    void FilmPeople()
    {
        Soften(true);
        Node.Position = new(-6, 5, 8);
        Node.Rotation = Maths.Look(new Vector3(0, 9, 60) - Node.Position);
        (camera.Fov, camera.Near, camera.Far) = (15, 1, 260);
        foreach (MatchPlayerView player in scene.Players) player.HideModel();
        if (scene.Referee is { } referee) referee.HideModel();
    }

    /// <summary>The player to show at the end of a period: the last scorer of the leading team, or another player if it leads
    /// only through own goals.</summary>
    MatchPlayer? ManOfTheMoment()
    {
        int lead = match.GetStatistics().GetLead(0), side = lead < 0 ? 1 : 0;
        return match.FindPlayerById(lastScorers[side])
            ?? (lead != 0 ? match.GetTeam(side)!.GetControlledPlayer() : match.FindPlayerById(lastScorers[1 - side]))
            ?? match.GetPossessionPlayer();
    }

    void Return() => (shown, panorama, spot, aimed) = (null, false, null, null);

    /// <summary>Position of a penalty or of a free kick near the goal, otherwise `null`.</summary>
    Vector3? ShotAtGoal(RestartState restart)
    {
        const float longest = 30;
        (shotUntil, shooter) = (float.MaxValue, restart.taker);
        Vector3 at = restart.position.ToSceneVector();
        int attack = match.GetTeam(restart.takerSide)!.GetAttackDirection();
        Vector3 goal = new(GoalLine * attack, 0, 0);
        Vector3 taker = restart.taker?.GetPosition().ToSceneVector() ?? at;
        runsFrom = Vector3.Dot(taker - at, Beside(goal - at)) < 0 ? -1 : 1;
        bool near = Vector3.Distance(at, goal) < longest;
        return near && restart.kind is SetPieceType.Penalty or SetPieceType.FreeKick ? at : null;
    }

    /// <summary>A perpendicular vector of the same length.</summary>
    static Vector3 Beside(Vector3 way) => new(-way.Z, 0, way.X);

    /// <summary>Films a shot over the taker's shoulder until the ball has arrived.</summary>
    void FilmShot(Vector3 at)
    {
        const float behind = 15, margin = 0.07f;
        Vector3 goal = new(at.X < 0 ? -GoalLine : GoalLine, 2.9f, 0);
        Vector3 way = Vector3.Normalize(goal with { Y = 0 } - at);
        Leave();
        Vector3 eye = at - way * behind + Beside(way) * 1.6f * runsFrom + new Vector3(0, 2.8f, 0);
        // Fit the ball at the lower edge and the crossbar at the upper one.
        float low = Below(at), high = Below(goal), middle = (low + high) / 2;
        Vector3 level = Vector3.Normalize((goal - eye) with { Y = 0 });
        Node.Position = eye;
        Node.Rotation = Maths.Look(level - new Vector3(0, MathF.Tan(middle), 0));
        (camera.Fov, camera.Near, camera.Far) = ((low - high + margin) * 180 / MathF.PI, 1, 260);
        foreach (MatchPlayerView other in scene.Players)
            if (other.Player != shooter) LeaveOut(other);
        if (scene.Referee is { } referee) LeaveOut(referee);
        if (IsShotOver()) spot = null;

        // Players waiting behind the taker must not hide him.
        void LeaveOut(BodyView other)
        {
            const float beside = 3.6f;
            if (Vector3.Dot(other.Place - eye, way) < behind - beside) other.HideModel();
        }

        float Below(Vector3 point) => MathF.Atan((eye.Y - point.Y) / Vector3.Distance(eye with { Y = 0 }, point with { Y = 0 }));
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
        Leave();
        Node.Position = new(side * (42 + 2 * left), 17 + left, -35);
        Node.Rotation = Maths.Look(new Vector3(side * -14, 5, 16) - Node.Position);
        (camera.Fov, camera.Near, camera.Far) = (50, 1, 400);
    }

    void Leave() => waiting = (Node.Position, Node.Rotation, camera.Fov, camera.Near, camera.Far);

    /// <summary>Distance between the line of sight and the nearest other player, up to one metre.</summary>
    float Clearance(Vector3 from, Vector3 to)
    {
        const float enough = 1;
        float least = enough, length = Vector3.Distance(from, to);
        Vector3 way = (to - from) / length;
        foreach (MatchPlayerView other in scene.Players)
        {
            if (other == shown || !other.Player.IsOnPitch()) continue;
            Vector3 body = other.Place with { Y = to.Y };
            float along = Vector3.Dot(body - from, way);
            if (along < length * nearest || along > length + 1) continue;
            least = Math.Min(least, Vector3.Distance(body, from + way * along));
        }
        return least;
    }

    /// <summary>Whether posts or netting are in front of the player.</summary>
    bool LooksThroughGoal(Vector3 from, Vector3 to)
    {
        const float halfWidth = 4.2f;
        float front = GoalLine - 0.8f, back = GoalLine + 2.2f;
        for (float along = nearest; along < 1; along += 0.02f)
        {
            Vector3 point = Vector3.Lerp(from, to, along);
            if (Math.Abs(point.X) > front && Math.Abs(point.X) < back && Math.Abs(point.Z) < halfWidth) return true;
        }
        return false;
    }

    bool IsPortrait => height < standing - 0.5f;

    void Film()
    {
        Vector3 body = shown!.GetHumanoidInfo().Bones[SHumanoidInfo.Middle].WorldPosition, ball = scene.Ball.WorldPosition - body;
        bool takes = !cheers && match.GetReferee().GetRestartState().taker == shown.Figure;
        // Include the ball that he is about to play.
        if (takes && ball.Length() < 4.8f && !ended) body += ball * 0.5f;
        body.Y = IsPortrait ? 1.25f : height * 0.36f;
        height = Math.Max(leastHeight, height * (1 - approach * App.Delta));
        if (fresh)
        {
            (fresh, aim) = (false, body);
            place = nearer != null ? BehindShoulder(nearer, body) : BestPlace(body, takes);
            FindWhoSpoils(body, takes);
        }
        // Follow players who move, or they would be cut off at the edge.
        else if (nearer != null) place = Maths.Lerp(place, BehindShoulder(nearer, body), pace * App.Delta);
        aim = Maths.Lerp(aim, body, pace * App.Delta);
        Leave();
        LightMgr.Instance?.LightUp(aim, place.Z > 0);
        float distance = Vector3.Distance(place, aim);
        Node.Position = place;
        // Leave space on his left for the caption with his name and the score.
        Vector3 right = Vector3.Normalize(Vector3.Cross(aim - place, Vector3.UnitY));
        Vector3 aside = IsPortrait || rests ? right * height * 0.32f : default;
        Node.Rotation = Maths.Look(aim + aside - place);
        camera.Fov = 2 * MathF.Atan(height / 2 / distance) * 180 / MathF.PI;
        // Clip everything in front of him.
        float from = distance * nearest;
        if (nearer != null) from = Math.Min(from, Vector3.Distance(place, nearer.Place) - 1.5f);
        (camera.Near, camera.Far) = (Math.Max(1, from), 260);
        Soften(true);
        Vector3 way = shown.Place with { Y = aim.Y } - place,
            toBall = scene.Ball.WorldPosition with { Y = aim.Y } - place;
        // Teammates who run up to embrace him may be in the image, players waiting beside the ball may not.
        StepAside(Vector3.Normalize(way), way.Length(), takes ? 0.2f : 0.8f);
        if (takes) StepAside(Vector3.Normalize(toBall), toBall.Length(), 0);
        foreach (BodyView other in spoiling) other.HideModel();
        if (nearer != null && IsTooNear(nearer, shown, place)) nearer.HideModel();
    }

    /// <summary>Finds players who spoil the shot: opponents in front of or beside a scorer, in a portrait also teammates, and at
    /// the end of a period everybody who does not embrace him. They stay hidden until the next cut, so that nobody vanishes on
    /// screen.</summary>
    void FindWhoSpoils(Vector3 body, bool takes)
    {
        const float embrace = 2.5f;
        // After a draw, there are no embraces.
        bool isAlone = IsPortrait || rests && match.GetStatistics().GetLead(0) == 0;
        // A long lens makes players far behind him appear at his side.
        float beside = isAlone ? 15 : 1.5f;
        spoiling.Clear();
        if (takes)
            spoiling.AddRange(scene.Players.Where(one => one != shown && LooksOverShoulder(one.Place, place, shown!.Place)));
        // A card only involves two people.
        if (nearer != null) spoiling.AddRange(scene.Players.Where(one => one != nearer && IsBefore(one)));
        else if (takes && scene.Referee is { } referee && IsBefore(referee)) spoiling.Add(referee);
        if (!cheers && !rests && !IsPortrait || shown is not MatchPlayerView { Player: var happy }) return;
        Vector3 way = Vector3.Normalize(body - place);
        float distance = Vector3.Distance(place, body);
        foreach (MatchPlayerView other in scene.Players)
            if (other != shown && (isAlone || other.Player.GetTeamIndex() != happy.GetTeamIndex()
                    || rests && Vector3.Distance(other.Place with { Y = body.Y }, body) > embrace)
                && (Vector3.Dot(other.Place - place, way) < distance + beside
                    || IsPortrait && LooksOverShoulder(other.Place, place, body))) spoiling.Add(other);

        bool IsBefore(BodyView one) =>
            one != shown && Vector3.DistanceSquared(place, one.Place) < Vector3.DistanceSquared(place, shown!.Place);
    }

    /// <summary>Whether somebody behind him, however far away, appears right beside his head, like a second one.</summary>
    static bool LooksOverShoulder(Vector3 other, Vector3 from, Vector3 man)
    {
        const float shoulders = 1.2f;
        Vector3 way = (man - from) with { Y = 0 }, far = (other - from) with { Y = 0 };
        float distance = way.Length(), along = Vector3.Dot(far, way) / distance;
        return along > distance && (far - way / distance * along).Length() * distance < shoulders * along;
    }

    /// <summary>Camera position beside the pitch with the best view of a player: from the front, with nobody in
    /// between.</summary>
    Vector3 BestPlace(Vector3 body, bool takes)
    {
        float most = float.MinValue, inward = body.X < 0 ? 1 : -1;
        Vector3 best = default, face = shown!.Figure.GetStateVectorC().ToSceneVector();
        FilmFrom(cameraZ);
        // Takers of restarts are always filmed from the side of the main camera.
        if (takes) return best;
        FilmFrom(-cameraZ);
        // Players celebrate at the corner flag, where another camera waits.
        Try(new(-inward * 59, lowest, body.Z < 0 ? cameraZ : -cameraZ));
        return best;

        // From the middle of the pitch outwards, so that the stands and the corner flag are behind him.
        void FilmFrom(float z)
        {
            float far = Math.Clamp(Math.Abs(body.Z - z) / 70, 0, 1);
            foreach (float side in (ReadOnlySpan<float>)[1, 2.2f, 0.4f, -0.5f, -1.2f, -2.2f])
                Try(new(Math.Clamp(body.X + inward * (7 + 20 * far) * side, -farthestX, farthestX),
                    IsPortrait ? portraitFrom : lowest + 1.2f * far, z));
        }

        void Try(Vector3 from)
        {
            float seen = Clearance(from, body) + 2 * Vector3.Dot(face, Vector3.Normalize(from - body));
            if (LooksThroughGoal(from, body)) seen -= 4;
            if ((IsPortrait || takes) && onlookers.Any(one => LooksOverShoulder(one, from, body))) seen -= 1;
            if (seen > most + 0.1f) (best, most) = (from, seen);
        }
    }

    /// <summary>Camera position behind one person, looking at another: as far away as the grass extends, and slightly to the
    /// side, so that both are visible.</summary>
    Vector3 BehindShoulder(BodyView man, Vector3 other)
    {
        // The referee is on the right of the image: on the left, the scoreboard would hide his card.
        float aside = man == scene.Referee ? -0.9f : 0.9f;
        Vector3 between = Vector3.Normalize((man.Place - other) with { Y = 0 });
        Vector3 way = man.Place + new Vector3(-between.Z, 0, between.X) * aside - other;
        float far = Math.Min(Room(other.X, way.X, farthestX), Room(other.Z, way.Z, -cameraZ));
        return (other + way * far) with { Y = lowest + 0.5f };

        static float Room(float from, float way, float end) =>
            Math.Abs(way) < 0.01f ? float.MaxValue : (end - from * Math.Sign(way)) / Math.Abs(way);
    }

    /// <summary>Hides players who stand in front of something at this distance, and those who would be cut off. `OnUpdate` shows
    /// them again.</summary>
    void StepAside(Vector3 way, float to, float space)
    {
        const float slim = 0.7f, wide = 0.9f;
        foreach (MatchPlayerView other in scene.Players) Hide(other);
        if (scene.Referee is not { } referee) return;
        // Celebrations are shown without the referee.
        if (cheers && shown != referee) referee.HideModel();
        else Hide(referee);

        void Hide(BodyView other)
        {
            if (other == shown) return;
            Vector3 body = other.Place - Node.Position;
            float along = Vector3.Dot(body, way), aside = ((body - way * along) with { Y = 0 }).Length();
            bool isCut = Math.Abs(along - camera.Near) < wide,
                isBefore = along > camera.Near && along < to - space && aside < slim;
            if (isCut || isBefore) other.HideModel();
        }
    }
}
