using Simulation;

namespace Game;

/// <summary>While play rests, the picture cuts to whoever matters: to the man who takes the restart, in the moment in which
/// everybody is put in his place, to the scorer who runs away to cheer, to who sees a card. Then it cuts back to the view that
/// was chosen.</summary>
public sealed class MatchDirector : Component
{
    /// <summary>Seconds of match time. The net is seen first; before a restart the eye needs a moment to find its way
    /// around.</summary>
    const float beforeCheering = 0.9f, cheering = 4, takerShown = 0.72f, scorerShown = 1.8f, panoramaShown = 1.9f,
        afterWhistle = 0.35f, beforeCard = 0.8f, shotShown = 1.7f;
    /// <summary>Height of a picture of a man, in metres, and how quickly the camera goes along with him.</summary>
    const float standing = 3.1f, running = 3.6f, portrait = 2.1f, pace = 7;
    /// <summary>It comes slowly nearer, but never into the face of a man who waits for an answer.</summary>
    const float approach = 0.05f, nearestPart = 0.85f;
    /// <summary>On the grass inside the boards; who is far away is filmed from higher up, over the others.</summary>
    const float cameraZ = -38.4f, farthestX = 61, lowest = 1.3f;
    /// <summary>From the grass, so that people are behind his head and not the letters of the boards.</summary>
    const float portraitFrom = 0.35f;
    /// <summary>Who stands nearer than this part of the way is left out.</summary>
    const float nearest = 0.72f;
    /// <summary>Over whose shoulder the picture looks must be farther away than this part of it.</summary>
    const float halfway = 0.55f;
    /// <summary>How soft the background is behind him: steps between a picture's sizes.</summary>
    const float softBoards = 4.4f;

    MatchScene scene = null!;
    MatchSimulation match = null!;
    Camera camera = null!;
    LongLens? lens;
    Texture[] boards = [];
    /// <summary>Where those stand who work beside the pitch.</summary>
    Vector3[] onlookers = [];
    ulong placedFor = ulong.MaxValue, goalTime;
    ulong whistle, cardFor;
    int scorer = -1, unlucky = -1;
    readonly int[] lastScorers = [-1, -1];

    float GoalLine => (float)match.Defines.pitchHalfW;

    BodyView? shown;
    /// <summary>While a card is shown the picture looks over his shoulder.</summary>
    BodyView? nearer;
    float until, height, leastHeight, sunk, shotUntil;
    Vector3? spot;
    /// <summary>On which side of the ball he begins his run-up: 1 or -1.</summary>
    float runsFrom;
    MatchPlayer? shooter;
    Vector3 place, aim;
    bool fresh, panorama, ended, cheers, rests, people;
    ECameraMove chosen;
    readonly List<BodyView> spoiling = [];
    MatchPlayer? introduced;

    /// <summary>What the chosen view had, while another picture is shown.</summary>
    (Vector3 At, Quaternion Turn, float Fov, float Near, float Far)? waiting;
    /// <summary>With which the person has aimed a penalty or a free kick.</summary>
    (Vector3 At, Quaternion Turn, float Fov, float Near, float Far)? aimed;

    public bool IsAway => waiting != null;

    /// <summary>After the camera, before the names over the heads.</summary>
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
            // Nobody cheers for an own goal.
            (scorer, unlucky) = signal.C == 1 ? (-1, signal.Player) : (signal.Player, -1);
            if (signal.Side is 0 or 1 && scorer >= 0) lastScorers[signal.Side] = scorer;
        });
        signals.On(MatchSignalKind.Whistle, this, signal => whistle = signal.A == 3 ? signal.Time : 0);
        signals.On(MatchSignalKind.PlayResumes, this, signal => shotUntil = signal.Time + shotShown * 1000);
        signals.On(MatchSignalKind.MatchEnds, this, _ => ended = true);
        signals.On(MatchSignalKind.ReplayBegins, this, _ => Return());
        // Whoever shows it has somebody to film.
        signals.On(MatchSignalKind.PauseWindow, this, _ => Return());
        // The clock may be earlier than before: nothing waits for its time any more.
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
        // The chosen view goes along with play meanwhile.
        if (waiting is not { } view) return;
        (Node.Position, Node.Rotation, camera.Fov, camera.Near, camera.Far) = view;
        waiting = null;
        foreach (MatchPlayerView player in scene.Players) player.BringBack();
        scene.Referee?.BringBack();
        Soften(false);
        if (!match.IsPlayback()) LightMgr.Instance?.SetPlayScene();
    }

    /// <summary>The next match uses the same pictures.</summary>
    protected override void OnDestroy() => Soften(false);

    /// <summary>Boards and people behind him are out of focus.</summary>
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

    /// <summary>From the stand a ball of its true size would get lost. The nearer the camera, the less is added,
    /// and it stays on the grass.</summary>
    void SizeBall()
    {
        const float nearBy = 90, farAway = 45, bulk = 0.107f;
        Node ball = scene.Ball;
        Vector3 at = ball.WorldPosition;
        // That a metre takes in a picture 720 high.
        float pixels = 360 / MathF.Tan(camera.Fov * MathF.PI / 360) / Math.Max(1, Vector3.Distance(at, Node.Position));
        float near = Math.Clamp((pixels - farAway) / (nearBy - farAway), 0, 1);
        ball.Scale = Vector3.Lerp(GameDefines.kBallNormalScale, GameDefines.kBallCloseScale, near);
        // When a period is over the scorers are written where it may lie.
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
            // Nobody moves while the other one looks at what was missed here.
            if (scene.Replay is { IsShowing: false }) FilmStadium(0);
            return;
        }
        // Who chooses another view in the pause wants to see it.
        if (view.CameraMoveType != chosen) (shown, panorama, chosen) = (null, false, view.CameraMoveType);
        if (ended || view.GetStop() || match.IsGameOver())
        {
            // The result stands over the last picture.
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
        // Nobody takes somebody else for him.
        foreach (MatchPlayerView other in scene.Players)
            if (other != shown) other.HideModel();
    }

    /// <summary>Who matters now, if something has just happened.</summary>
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
        // Who sees a red card has left by then, and stands there for as long as it is shown.
        if (now >= until || shown is MatchPlayerView { Player: var filmed } && !filmed.IsOnPitch()
            && match.GetReferee().Booked != filmed)
            (shown, panorama) = (null, false);
    }

    /// <summary>Everybody has just been put in his place.</summary>
    void ShowRestart(RestartState restart, float now)
    {
        if (match.GetOfficialsCrew().WhoFlags is { } linesman) Show(scene.Find(linesman), now + takerShown * 1000, running);
        else if (restart.kind != SetPieceType.KickOff && restart.taker is { } taker)
        {
            Show(taker, now + takerShown * 1000, standing);
            // While somebody plays he needs his view back, unless all wait for a penalty.
            if (shown != null && (match.GetUserSide() < 0 || restart.kind == SetPieceType.Penalty))
                spot = ShotAtGoal(restart);
        }
        // Once more the man of the moment, before the ball lies in the middle again.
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

    /// <summary>Over the sinner's shoulder, or over the referee's where no grass is left behind the sinner. A card takes a second
    /// more.</summary>
    void ShowCard(MatchPlayer sinner, RestartState restart)
    {
        BodyView? booked = scene.Find(sinner), referee = scene.Referee;
        if (booked != null && referee != null && IsTooNear(booked, referee, BehindShoulder(booked, referee.Place)))
            (booked, referee) = (referee, booked);
        // The nearer arm with the card reaches higher.
        Show(referee ?? booked, restart.startTime + 100, booked == scene.Referee ? running : standing);
        nearer = referee == null ? null : booked;
    }

    /// <summary>So near to the camera that little of him would be in the picture.</summary>
    static bool IsTooNear(BodyView man, BodyView other, Vector3 from) =>
        Vector3.Distance(from, man.Place) < Vector3.Distance(from, other.Place) * halfway;

    /// <summary>The man of the moment, a shot from where it was taken, or what the chosen view shows.</summary>
    void FilmPlay(CameraFollow view, RestartState restart, float now)
    {
        if (view.CameraMoveType is ECameraMove.Penaltyview or ECameraMove.FreeKickview)
        {
            aimed = (Node.Position, Node.Rotation, camera.Fov, camera.Near, camera.Far);
            (shotUntil, shooter) = (float.MaxValue, restart.taker);
            return;
        }
        // After a goal until the scorer is shown.
        if (now >= shotUntil && goalTime == 0) (spot, aimed) = (null, null);
        if (panorama) FilmStadium((until - now) / 1000);
        else if (shown != null) Film();
        else if (spot is { } from) FilmShot(from);
        else if (aimed is { } pose)
        {
            // Whoever has taken it himself sees from there where it goes.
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

    /// <summary>A lesson shows whom it is about, until it is told null.</summary>
    internal void Introduce(MatchPlayer? man)
    {
        if (introduced != null) Return();
        introduced = man;
    }

    /// <summary>After the match its result stands before the people, and nobody else.</summary>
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

    /// <summary>When a period is over: of the side that leads, also where only the others' own goals have brought that
    /// about.</summary>
    MatchPlayer? ManOfTheMoment()
    {
        int lead = match.GetStatistics().GetLead(0), side = lead < 0 ? 1 : 0;
        return match.FindPlayerById(lastScorers[side])
            ?? (lead != 0 ? match.GetTeam(side)!.GetControlledPlayer() : match.FindPlayerById(lastScorers[1 - side]))
            ?? match.GetPossessionPlayer();
    }

    void Return() => (shown, panorama, spot, aimed) = (null, false, null, null);

    /// <summary>Where a penalty or a free kick before the goal is taken.</summary>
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

    /// <summary>To the side of a way, as long as it.</summary>
    static Vector3 Beside(Vector3 way) => new(-way.Z, 0, way.X);

    /// <summary>Over the shoulder of the man who takes it, until the ball is where it goes.</summary>
    void FilmShot(Vector3 at)
    {
        const float behind = 15, margin = 0.07f;
        Vector3 goal = new(at.X < 0 ? -GoalLine : GoalLine, 2.9f, 0);
        Vector3 way = Vector3.Normalize(goal with { Y = 0 } - at);
        Leave();
        Vector3 eye = at - way * behind + Beside(way) * 1.6f * runsFrom + new Vector3(0, 2.8f, 0);
        // From the ball at the lower edge to the crossbar at the upper one.
        float low = Below(at), high = Below(goal), middle = (low + high) / 2;
        Vector3 level = Vector3.Normalize((goal - eye) with { Y = 0 });
        Node.Position = eye;
        Node.Rotation = Maths.Look(level - new Vector3(0, MathF.Tan(middle), 0));
        (camera.Fov, camera.Near, camera.Far) = ((low - high + margin) * 180 / MathF.PI, 1, 260);
        foreach (MatchPlayerView other in scene.Players)
            if (other.Player != shooter) LeaveOut(other);
        if (scene.Referee is { } referee) LeaveOut(referee);
        if (IsShotOver()) spot = null;

        // Whoever waits behind the taker does not hide him.
        void LeaveOut(BodyView other)
        {
            const float beside = 3.6f;
            if (Vector3.Dot(other.Place - eye, way) < behind - beside) other.HideModel();
        }

        float Below(Vector3 point) => MathF.Atan((eye.Y - point.Y) / Vector3.Distance(eye with { Y = 0 }, point with { Y = 0 }));
    }

    /// <summary>It was a pass, or the ball has left the picture.</summary>
    bool IsShotOver()
    {
        if (goalTime != 0) return false;
        bool received = shotUntil < float.MaxValue && match.GetPossessionTeamLeadPlayer() is { } taker
            && taker != shooter && !taker.IsGoalkeeper();
        return received || camera.ToScreen(scene.Ball.WorldPosition).X is var across && (across < 0 || across > App.Width);
    }

    /// <summary>A period begins with the whole ground, from under the roof.</summary>
    void FilmStadium(float left)
    {
        float side = match.GetPeriod() <= MatchPeriod.FirstHalf ? -1 : 1;
        Leave();
        Node.Position = new(side * (42 + 2 * left), 17 + left, -35);
        Node.Rotation = Maths.Look(new Vector3(side * -14, 5, 16) - Node.Position);
        (camera.Fov, camera.Near, camera.Far) = (50, 1, 400);
    }

    void Leave() => waiting = (Node.Position, Node.Rotation, camera.Fov, camera.Near, camera.Far);

    /// <summary>How far the next man is from the line of sight, up to a metre.</summary>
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

    /// <summary>Posts and net before a man who cheers spoil his picture.</summary>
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
        // The ball that he is about to play belongs into the picture.
        if (takes && ball.Length() < 4.8f && !ended) body += ball * 0.5f;
        body.Y = IsPortrait ? 1.25f : height * 0.36f;
        height = Math.Max(leastHeight, height * (1 - approach * App.Delta));
        if (fresh)
        {
            (fresh, aim) = (false, body);
            place = nearer != null ? BehindShoulder(nearer, body) : BestPlace(body, takes);
            FindWhoSpoils(body, takes);
        }
        // He does not stand still, and must not leave the picture by halves.
        else if (nearer != null) place = Maths.Lerp(place, BehindShoulder(nearer, body), pace * App.Delta);
        aim = Maths.Lerp(aim, body, pace * App.Delta);
        Leave();
        LightMgr.Instance?.LightUp(aim, place.Z > 0);
        float distance = Vector3.Distance(place, aim);
        Node.Position = place;
        // Who he is and how it stands is written to his left.
        Vector3 right = Vector3.Normalize(Vector3.Cross(aim - place, Vector3.UnitY));
        Vector3 aside = IsPortrait || rests ? right * height * 0.32f : default;
        Node.Rotation = Maths.Look(aim + aside - place);
        camera.Fov = 2 * MathF.Atan(height / 2 / distance) * 180 / MathF.PI;
        // Nobody stands in the way.
        float from = distance * nearest;
        if (nearer != null) from = Math.Min(from, Vector3.Distance(place, nearer.Place) - 1.5f);
        (camera.Near, camera.Far) = (Math.Max(1, from), 260);
        Soften(true);
        Vector3 way = shown.Place with { Y = aim.Y } - place,
            toBall = scene.Ball.WorldPosition with { Y = aim.Y } - place;
        // Who runs up to embrace him belongs to the picture; who waits beside the ball does not.
        StepAside(Vector3.Normalize(way), way.Length(), takes ? 0.2f : 0.8f);
        if (takes) StepAside(Vector3.Normalize(toBall), toBall.Length(), 0);
        foreach (BodyView other in spoiling) other.HideModel();
        if (nearer != null && IsTooNear(nearer, shown, place)) nearer.HideModel();
    }

    /// <summary>Opponents who stand before a man who has scored, or beside him; in a portrait his team-mates, too, and when a
    /// period is over those who do not embrace him. They are left out until the picture changes: nobody vanishes while he is
    /// looked at.</summary>
    void FindWhoSpoils(Vector3 body, bool takes)
    {
        const float embrace = 2.5f;
        // Nobody is embraced for a draw.
        bool isAlone = IsPortrait || rests && match.GetStatistics().GetLead(0) == 0;
        // A long lens brings those far behind him to his side.
        float beside = isAlone ? 15 : 1.5f;
        spoiling.Clear();
        if (takes)
            spoiling.AddRange(scene.Players.Where(one => one != shown && LooksOverShoulder(one.Place, place, shown!.Place)));
        // A card is between two men.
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

    /// <summary>However far behind him: he would have two heads.</summary>
    static bool LooksOverShoulder(Vector3 other, Vector3 from, Vector3 man)
    {
        const float shoulders = 1.2f;
        Vector3 way = (man - from) with { Y = 0 }, far = (other - from) with { Y = 0 };
        float distance = way.Length(), along = Vector3.Dot(far, way) / distance;
        return along > distance && (far - way / distance * along).Length() * distance < shoulders * along;
    }

    /// <summary>Beside the pitch, from where he is seen best: from in front, and nobody before him.</summary>
    Vector3 BestPlace(Vector3 body, bool takes)
    {
        float most = float.MinValue, inward = body.X < 0 ? 1 : -1;
        Vector3 best = default, face = shown!.Figure.GetStateVectorC().ToSceneVector();
        FilmFrom(cameraZ);
        // Who takes a restart is always seen from where the match is seen.
        if (takes) return best;
        FilmFrom(-cameraZ);
        // Who cheers runs to the corner flag: somebody waits for him there.
        Try(new(-inward * 59, lowest, body.Z < 0 ? cameraZ : -cameraZ));
        return best;

        // From the middle of the pitch outward: stands and the corner flag are behind him.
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

    /// <summary>From behind a man towards another one, as far away as there is grass, and so much aside that both are
    /// seen.</summary>
    Vector3 BehindShoulder(BodyView man, Vector3 other)
    {
        // The referee stands to the right: to the left the score board would hide his card.
        float aside = man == scene.Referee ? -0.9f : 0.9f;
        Vector3 between = Vector3.Normalize((man.Place - other) with { Y = 0 });
        Vector3 way = man.Place + new Vector3(-between.Z, 0, between.X) * aside - other;
        float far = Math.Min(Room(other.X, way.X, farthestX), Room(other.Z, way.Z, -cameraZ));
        return (other + way * far) with { Y = lowest + 0.5f };

        static float Room(float from, float way, float end) =>
            Math.Abs(way) < 0.01f ? float.MaxValue : (end - from * Math.Sign(way)) / Math.Abs(way);
    }

    /// <summary>Whoever stands before something so far away is left out, and so is who would be cut in half. His own view brings
    /// him back.</summary>
    void StepAside(Vector3 way, float to, float space)
    {
        const float slim = 0.7f, wide = 0.9f;
        foreach (MatchPlayerView other in scene.Players) Hide(other);
        if (scene.Referee is not { } referee) return;
        // Who cheers does so without him.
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
