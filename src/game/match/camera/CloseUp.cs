using Simulation;

namespace Game;

enum CloseUpKind
{
    Standing, Running,
    /// <summary>Head and shoulders, and nobody else.</summary>
    Portrait,
    /// <summary>A scorer, with the teammates who embrace him.</summary>
    Celebration,
    /// <summary>The key player at the end of a period, usually the leading team's last scorer.</summary>
    Result,
}

/// <summary>Films a person through a long lens. The camera stands where it sees him best, follows him and slowly moves in. People
/// who spoil the image are hidden. `foreground`: the person over whose shoulder it looks, if any.</summary>
sealed class CloseUp(MatchScene scene, MatchSimulation match, Vector3[] onlookers, BodyView target, CloseUpKind kind,
    BodyView? foreground)
{
    /// <summary>Rate at which the camera follows the person, per second.</summary>
    const float pace = 7;
    /// <summary>Fraction by which the visible height shrinks per second, and fraction at which this stops: a close-up can last
    /// until the user answers a question.</summary>
    const float approach = 0.05f, minHeightPart = 0.85f;
    /// <summary>Limits of the camera position in metres: on the grass inside the advertising boards. For distant players, the
    /// camera is higher, to look over the others.</summary>
    const float cameraZ = -38.4f, maxCameraX = 61, minCameraY = 1.3f;
    /// <summary>Camera height in metres for portraits: low, so that the background shows people instead of the lettering on the
    /// boards.</summary>
    const float portraitCameraY = 0.35f;
    /// <summary>People who are closer to the camera than this fraction of the distance to the filmed person are hidden.</summary>
    const float minDistancePart = 0.72f;
    /// <summary>Minimum distance from the camera to the person in the foreground, as a fraction of the distance to the filmed
    /// person.</summary>
    const float minShoulderDistancePart = 0.55f;

    /// <summary>Height of the visible area around the person in metres.</summary>
    float visibleHeight = GetVisibleHeight(kind);
    /// <summary>Camera position. `null` before the first frame.</summary>
    Vector3? position;
    Vector3 aim;
    /// <summary>People who stay hidden until the next cut, so that nobody vanishes on screen.</summary>
    readonly List<BodyView> hidden = [];

    public BodyView Target => target;
    public CloseUpKind Kind => kind;

    bool IsPortrait => kind == CloseUpKind.Portrait;

    static float GetVisibleHeight(CloseUpKind kind) => kind switch
    {
        CloseUpKind.Portrait => 2.1f,
        CloseUpKind.Running or CloseUpKind.Celebration => 3.6f,
        _ => 3.1f,
    };

    /// <summary>Shows the next frame.</summary>
    public void Film(CutawayCamera camera, bool hasEnded)
    {
        bool isTaker = kind != CloseUpKind.Celebration && match.GetReferee().GetRestartState().taker == target.Figure;
        Vector3 from = MoveCamera(isTaker, hasEnded);
        LightMgr.Instance?.LightUp(aim, from.Z > 0);
        float distance = Vector3.Distance(from, aim);
        // Leave space to the left of him for the caption with his name and the score.
        Vector3 left = Vector3.Normalize(Vector3.Cross(aim - from, Vector3.UnitY));
        Vector3 aside = IsPortrait || kind == CloseUpKind.Result ? left * visibleHeight * 0.32f : default;
        // Clip everything in front of him.
        float near = distance * minDistancePart;
        if (foreground != null) near = Math.Min(near, Vector3.Distance(from, foreground.GroundPosition) - 1.5f);
        near = Math.Max(1, near);
        float fov = 2 * MathF.Atan(visibleHeight / 2 / distance) * 180 / MathF.PI;
        camera.Show(new(from, Maths.Look(aim + aside - from), fov, near, 260));
        camera.BlurBackground(true);
        // Teammates who run up to embrace him may be in the image, players waiting beside the ball may not.
        HideObstacles(from, target.GroundPosition, near, isTaker ? 0.2f : 0.8f);
        if (isTaker) HideObstacles(from, scene.Ball.WorldPosition, near, 0);
        foreach (BodyView other in hidden) other.HideModel();
        if (foreground != null && IsTooNear(foreground, target, from)) foreground.HideModel();
    }

    /// <summary>Moves the camera, and returns its new position. `isTaker`: the person is about to take a restart.</summary>
    Vector3 MoveCamera(bool isTaker, bool hasEnded)
    {
        Vector3 body = target.GetHumanoidInfo().Bones[SHumanoidInfo.Middle].WorldPosition, ball = scene.Ball.WorldPosition - body;
        // Include the ball that he is about to play, unless both would be at the edges.
        const float maxWidthPart = 0.7f;
        float width = GetVisibleHeight(kind) * App.Width / App.Height;
        if (isTaker && ball.Length() < width * maxWidthPart && !hasEnded) body += ball * 0.5f;
        body.Y = IsPortrait ? 1.25f : visibleHeight * 0.36f;
        visibleHeight = Math.Max(GetVisibleHeight(kind) * minHeightPart, visibleHeight * (1 - approach * App.Delta));
        if (position is not { } from)
        {
            aim = body;
            from = foreground != null ? BehindShoulder(foreground, body) : FindBestPosition(body, isTaker);
            FindPeopleToHide(from, body, isTaker);
        }
        // Follow players who move, or they would be cut off at the edge.
        else if (foreground != null) from = Maths.Lerp(from, BehindShoulder(foreground, body), pace * App.Delta);
        aim = Maths.Lerp(aim, body, pace * App.Delta);
        position = from;
        return from;
    }

    // Camera position

    /// <summary>Returns the position beside the pitch with the best view of the player: from the front, with nobody in
    /// between.</summary>
    Vector3 FindBestPosition(Vector3 body, bool isTaker)
    {
        float bestScore = float.MinValue, inward = body.X < 0 ? 1 : -1;
        Vector3 best = default, face = target.Figure.GetStateVectorC().ToSceneVector();
        FilmFrom(cameraZ);
        // Takers of restarts are always filmed from the side of the main camera.
        if (isTaker) return best;
        FilmFrom(-cameraZ);
        // Also try the position of the camera at the corner flag, where players celebrate.
        Try(new(-inward * 59, minCameraY, body.Z < 0 ? cameraZ : -cameraZ));
        return best;

        // Tries several positions, starting with those nearer to the middle of the pitch, from where the stands and the corner
        // flag are behind the player.
        void FilmFrom(float z)
        {
            float far = Math.Clamp(Math.Abs(body.Z - z) / 70, 0, 1);
            foreach (float side in (ReadOnlySpan<float>)[1, 2.2f, 0.4f, -0.5f, -1.2f, -2.2f])
                Try(new(Math.Clamp(body.X + inward * (7 + 20 * far) * side, -maxCameraX, maxCameraX),
                    IsPortrait ? portraitCameraY : minCameraY + 1.2f * far, z));
        }

        void Try(Vector3 from)
        {
            float score = GetClearance(from, body) + 2 * Vector3.Dot(face, Vector3.Normalize(from - body));
            if (LooksThroughGoal(from, body)) score -= 4;
            if ((IsPortrait || isTaker) && onlookers.Any(onlooker => LooksOverShoulder(onlooker, from, body))) score -= 1;
            if (score > bestScore + 0.1f) (best, bestScore) = (from, score);
        }
    }

    /// <summary>Returns the distance between the line of sight and the nearest other player, at most one metre.</summary>
    float GetClearance(Vector3 from, Vector3 to)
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
        float goalLine = (float)match.Defines.pitchHalfW, front = goalLine - 0.8f, back = goalLine + 2.2f;
        for (float along = minDistancePart; along < 1; along += 0.02f)
        {
            Vector3 point = Vector3.Lerp(from, to, along);
            if (Math.Abs(point.X) > front && Math.Abs(point.X) < back && Math.Abs(point.Z) < halfWidth) return true;
        }
        return false;
    }

    /// <summary>Whether `other` is behind the person and appears right beside his head in the image, however far away.</summary>
    static bool LooksOverShoulder(Vector3 other, Vector3 from, Vector3 person)
    {
        const float shoulders = 1.2f;
        Vector3 toPerson = (person - from) with { Y = 0 }, far = (other - from) with { Y = 0 };
        float distance = toPerson.Length(), along = Vector3.Dot(far, toPerson) / distance;
        return along > distance && (far - toPerson / distance * along).Length() * distance < shoulders * along;
    }

    /// <summary>Returns a camera position behind one person that shows another: as far away as the grass extends, and slightly to
    /// the side, so that both are visible.</summary>
    static Vector3 BehindShoulder(BodyView person, Vector3 other)
    {
        // The referee is on the right of the image: on the left, the scoreboard would hide his card.
        float aside = person is MatchOfficialView ? -0.9f : 0.9f;
        Vector3 between = Vector3.Normalize((person.GroundPosition - other) with { Y = 0 });
        Vector3 offset = person.GroundPosition + new Vector3(-between.Z, 0, between.X) * aside - other;
        float far = Math.Min(Room(other.X, offset.X, maxCameraX), Room(other.Z, offset.Z, -cameraZ));
        return (other + offset * far) with { Y = minCameraY + 0.5f };

        static float Room(float from, float direction, float end) =>
            Math.Abs(direction) < 0.01f ? float.MaxValue : (end - from * Math.Sign(direction)) / Math.Abs(direction);
    }

    /// <summary>Whether enough grass is left behind a person to look over his shoulder at another.</summary>
    public static bool HasRoomBehind(BodyView person, BodyView other) =>
        !IsTooNear(person, other, BehindShoulder(person, other.GroundPosition));

    /// <summary>Whether a person is so close to the camera that little of him would be visible.</summary>
    static bool IsTooNear(BodyView person, BodyView other, Vector3 from) =>
        Vector3.Distance(from, person.GroundPosition) < Vector3.Distance(from, other.GroundPosition) * minShoulderDistancePart;

    // People who are left out

    /// <summary>Chooses the people who stay hidden until the next cut: officials, opponents in front of or beside a scorer, in a
    /// portrait also teammates, and at the end of a period everybody who does not embrace the key player.</summary>
    void FindPeopleToHide(Vector3 from, Vector3 body, bool isTaker)
    {
        const float embrace = 2.5f;
        bool isResult = kind == CloseUpKind.Result;
        if (isTaker)
            hidden.AddRange(scene.Players.Where(player =>
                player != target && LooksOverShoulder(player.GroundPosition, from, target.GroundPosition)));
        // When a card is shown, only the referee and the booked player may be in the image.
        if (foreground != null) hidden.AddRange(scene.Players.Where(player => player != foreground && IsBefore(player)));
        else if (isTaker && scene.Referee is { } referee && IsBefore(referee)) hidden.Add(referee);
        if (kind is CloseUpKind.Standing or CloseUpKind.Running || target is not MatchPlayerView { Player: var shownPlayer })
            return;
        // After a draw, nobody embraces the key player, so he is shown alone.
        bool isAlone = IsPortrait || isResult && match.GetStatistics().GetLead(0) == 0;
        // A long lens makes players far behind him appear at his side.
        float beside = IsPortrait || isResult ? 15 : 1.5f;
        Vector3 direction = Vector3.Normalize(body - from);
        float distance = Vector3.Distance(from, body);
        foreach (MatchPlayerView other in scene.Players)
        {
            bool mayEmbrace = !isAlone && other.Player.GetTeamIndex() == shownPlayer.GetTeamIndex()
                && !(isResult && Vector3.Distance(other.GroundPosition with { Y = body.Y }, body) > embrace);
            if (other != target && !mayEmbrace && IsBeside(other)) hidden.Add(other);
        }
        hidden.AddRange(scene.Officials);

        bool IsBeside(BodyView person) =>
            Vector3.Dot(person.GroundPosition - from, direction) < distance + beside
            || IsPortrait && LooksOverShoulder(person.GroundPosition, from, body);

        bool IsBefore(BodyView person) => person != target
            && Vector3.DistanceSquared(from, person.GroundPosition) < Vector3.DistanceSquared(from, target.GroundPosition);
    }

    /// <summary>Hides people between the camera and a point, except within `space` metres of the point, and people whom the near
    /// plane would cut.</summary>
    void HideObstacles(Vector3 from, Vector3 point, float near, float space)
    {
        const float slim = 0.7f, wide = 0.9f;
        Vector3 toPoint = point with { Y = aim.Y } - from, direction = Vector3.Normalize(toPoint);
        float distance = toPoint.Length();
        foreach (MatchPlayerView other in scene.Players) Hide(other);
        // Celebrations are shown without officials.
        foreach (MatchOfficialView official in scene.Officials)
            if (kind == CloseUpKind.Celebration) official.HideModel();
            else Hide(official);

        void Hide(BodyView other)
        {
            if (other == target) return;
            Vector3 body = other.GroundPosition - from;
            float along = Vector3.Dot(body, direction), aside = ((body - direction * along) with { Y = 0 }).Length();
            bool isCut = Math.Abs(along - near) < wide, isBefore = along > near && along < distance - space && aside < slim;
            if (isCut || isBefore) other.HideModel();
        }
    }
}
