using Simulation;

namespace Game;

/// <summary>A line for the user: where a pass goes, which opponent is being pressed, or where a corner comes down.</summary>
public sealed class BallRoute : Component
{
    enum RouteMode { Player, Position }

    const int curveSegments = 50;
    /// <summary>Gaps in metres that the line leaves at the ball and at the player, and the height of the control point for high
    /// balls.</summary>
    const float ballGap = 0.6f, playerGap = 0.95f, controlHeight = 8;
    /// <summary>In seconds: how long the line grows, and how long it stays after a short and after a high pass.</summary>
    const float growSeconds = 0.12f, shortPassSeconds = 0.5f, highPassSeconds = 1;
    const float dashLength = 1.1f, landingRadius = 1.5f, passRadius = 0.78f;

    public static BallRoute? Instance { get; private set; }

    MatchScene scene = null!;
    HudStyle style = null!;
    Band doubleLine = null!, dotLine = null!, shadow = null!, curve = null!;
    Ring destination = null!;
    readonly Vector3[] flight = new Vector3[curveSegments];

    RouteMode mode;
    PlayerActionType routeKind;
    MatchPlayer? fromPlayer, toPlayer;
    Vector3 fromPoint, toPoint;
    bool show, hideRequested;
    float shownFor, hideDelay;

    /// <summary>Creates the marks on the grass. `MakeCurve` adds the curve above them later, because what is created first is
    /// drawn first.</summary>
    internal static BallRoute Make(MatchScene scene, HudStyle style)
    {
        Node node = Assets.Make("ui://Match/BallRoute", App.Scene)!;
        return node.Add<BallRoute>(route => (route.scene, route.style) = (scene, style));
    }

    protected override void OnCreate()
    {
        Instance = this;
        (doubleLine, dotLine) = (Node.Require<Band>("doubleLine"), Node.Require<Band>("dotLine"));
        shadow = Node.Require<Band>("shadow");
        destination = Node.Require<Ring>("Destination");
        (doubleLine.Texture, destination.Texture) = (style.ClubLine, style.ClubLine);
        (dotLine.Texture, shadow.Texture) = (style.WhiteLine, style.GlowLine);
    }

    internal void MakeCurve()
    {
        curve = Assets.Make("ui://Match/BallFlight", App.Scene)!.Require<Band>("curve");
        curve.Texture = style.ClubLine;
    }

    protected override void OnDestroy()
    {
        if (Instance == this) Instance = null;
    }

    /// <summary>Shows the route of a pass. If `kind` is `None`, shows that the player `to` is being pressed. `spot`: target of a
    /// cross, to which the nearest player runs.</summary>
    public void Show(MatchPlayer from, MatchPlayer? to, PlayerActionType kind, Vector3 spot = default)
    {
        if (to == null) return;
        if (!show || mode != RouteMode.Player || routeKind != kind || toPlayer != to) shownFor = 0;
        (fromPlayer, toPlayer, routeKind, mode) = (from, to, kind, RouteMode.Player);
        (toPoint, show, hideRequested) = (spot, true, false);
    }

    public void Show(Vector3 from, Vector3 to)
    {
        if (!show || mode != RouteMode.Position) shownFor = 0;
        (fromPoint, toPoint, mode, show, hideRequested) = (from, to, RouteMode.Position, true, false);
    }

    /// <summary>Hides the route. The line of a pass stays for a moment, so that the ball can be followed.</summary>
    public void Hide()
    {
        if (mode != RouteMode.Player || !show || hideRequested) return;
        hideRequested = true;
        hideDelay = routeKind switch
        {
            PlayerActionType.None => 0,
            PlayerActionType.ShortPass => shortPassSeconds,
            _ => highPassSeconds,
        };
    }

    public void Reset()
    {
        (show, hideRequested, routeKind) = (false, false, PlayerActionType.None);
        fromPlayer = toPlayer = null;
    }

    /// <summary>Draws the route. Call in every tick of live play. Everything is drawn anew from the current state, so that it is
    /// also right after a replay.</summary>
    public void Put2D()
    {
        if (hideRequested && (hideDelay -= App.Delta) <= 0) Reset();
        Hide2D();
        if (!show) return;
        shownFor += App.Delta;
        if (mode == RouteMode.Position) DrawFlight(fromPoint, toPoint, landingRadius);
        else if (routeKind == PlayerActionType.None) DrawPressing(fromPlayer!.GetTeam(), toPlayer!.GetTeam());
        else DrawPass(fromPlayer!, toPlayer!);
    }

    void DrawPressing(MatchTeam team, MatchTeam opponents)
    {
        Vector3 from = scene.GetGroundPosition(team.GetUserPlayer()),
            to = scene.GetGroundPosition(opponents.GetControlledPlayer());
        if (!Shorten(ref from, ref to, playerGap, playerGap)) return;
        dotLine.Points = [from, to];
        dotLine.Pieces = Math.Max(1, (int)(Vector3.Distance(from, to) / dashLength));
        dotLine.Visible = true;
    }

    void DrawPass(MatchPlayer passer, MatchPlayer receiver)
    {
        Vector3 from = scene.GetGroundPosition(passer), ball = scene.Ball.WorldPosition with { Y = 0 };
        Vector3 to = routeKind == PlayerActionType.CrossPass ? toPoint : scene.GetGroundPosition(receiver);
        // After the kick, the line starts at the ball and gets shorter.
        bool startsAtPlayer = GameDefines.passLineConnectPlayerMode
            || hideRequested && Vector3.Distance(ball, to) >= Vector3.Distance(from, to);
        if (!startsAtPlayer) from = ball;
        if (routeKind != PlayerActionType.ShortPass)
        {
            if (!hideRequested) fromPoint = from;
            DrawFlight(fromPoint, to, destination.Radius);
            return;
        }
        ChangeColor(CanBeIntercepted(ball, to) ? HudStyle.Red : Color.One);
        DrawDestination(to, passRadius);
        if (!Shorten(ref from, ref to, ballGap, playerGap)) return;
        doubleLine.Points = [from, to];
        doubleLine.Fill = Tween.Evaluate(Ease.OutQuad, Math.Min(1, shownFor / growSeconds));
        doubleLine.Visible = true;
    }

    public void Hide2D()
    {
        doubleLine.Visible = dotLine.Visible = shadow.Visible = destination.Visible = false;
        if (curve != null) curve.Visible = false;
    }

    /// <summary>Sets the colour of the line and its destination. White stands for the club's colour.</summary>
    public void ChangeColor(Color color)
    {
        bool plain = color == Color.One;
        (doubleLine.Texture, doubleLine.Color) = (plain ? style.ClubLine : style.WhiteLine, color);
        (destination.Texture, destination.Color) = (doubleLine.Texture, color);
    }

    /// <summary>Whether an opponent is close enough to the ball's path to intercept it. The longer the ball rolls, the further
    /// he gets.</summary>
    bool CanBeIntercepted(Vector3 from, Vector3 to)
    {
        const float near = 0.8f, reachPerMetre = 0.07f, atFoot = 2;
        Vector3 direction = to - from;
        float length = direction.Length();
        if (length < atFoot) return false;
        direction /= length;
        foreach (MatchPlayerView view in scene.Players)
        {
            if (view.Player.GetTeamIndex() == fromPlayer!.GetTeamIndex() || !view.Player.IsOnPitch()) continue;
            Vector3 at = scene.GetGroundPosition(view.Player) - from;
            float along = Vector3.Dot(at, direction);
            bool isBetween = along > atFoot && along < length - atFoot / 2;
            if (isBetween && (at - direction * along).Length() < near + reachPerMetre * along) return true;
        }
        return false;
    }

    void DrawDestination(Vector3 at, float radius)
    {
        destination.Node.Position = at;
        (destination.Radius, destination.Visible) = (radius, true);
    }

    void DrawFlight(Vector3 from, Vector3 to, float radius)
    {
        ChangeColor(Color.One);
        Curve(from, to, flight);
        (curve.Points, curve.Fill, curve.Visible) = (flight, Math.Min(1, shownFor / growSeconds), true);
        shadow.Points = [from, to];
        shadow.Visible = true;
        DrawDestination(to with { Y = 0 }, radius);
    }

    /// <summary>Fills `points` with the path of a high ball: a curve with its control point at two fifths of the
    /// distance.</summary>
    internal static void Curve(Vector3 from, Vector3 to, Vector3[] points)
    {
        Vector3 control = from + (to - from) * 0.4f + new Vector3(0, controlHeight, 0);
        for (int i = 0; i < points.Length; i++)
        {
            float t = i / (points.Length - 1f), u = 1 - t;
            points[i] = u * u * from + 2 * u * t * control + t * t * to;
        }
    }

    /// <summary>Shortens the line at both ends. Returns false if nothing is left.</summary>
    static bool Shorten(ref Vector3 from, ref Vector3 to, float startGap, float endGap)
    {
        Vector3 direction = to - from;
        float length = direction.Length();
        if (length <= startGap + endGap + 0.3f) return false;
        (from, to) = (from + direction * (startGap / length), to - direction * (endGap / length));
        return true;
    }
}
