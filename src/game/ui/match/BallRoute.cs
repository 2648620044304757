using Simulation;

namespace Game;

/// <summary>One line for the person who plays: where his pass goes, whom his man presses, or where a corner comes down.</summary>
public sealed class BallRoute : Component
{
    enum RouteMode { Player, Position }

    const int curveSegments = 50;
    /// <summary>Metres left free at the ball and at the man, and the height of the point that pulls a flight up.</summary>
    const float atBall = 0.6f, atMan = 0.95f, pull = 8;
    /// <summary>Seconds.</summary>
    const float grows = 0.12f, shortStays = 0.5f, highStays = 1;
    const float dash = 1.1f, landing = 1.5f;

    static readonly Color red = new(1, 0.36f, 0.27f, 1);

    public static BallRoute? Instance { get; private set; }

    MatchScene scene = null!;
    Chalk chalk = null!;
    Band doubleLine = null!, dotLine = null!, shadow = null!, curve = null!;
    Ring destination = null!;
    readonly Vector3[] flight = new Vector3[curveSegments];

    RouteMode mode;
    PlayerActionType routeKind;
    MatchPlayer? fromPlayer, toPlayer;
    Vector3 fromPoint, toPoint;
    bool show, hideRequested;
    float shownFor, hidesIn;

    /// <summary>In two steps: what lies on the grass first, what flies above it last.</summary>
    internal static BallRoute Make(MatchScene scene, Chalk chalk)
    {
        Node node = Assets.Make("ui://Match/BallRoute", App.Scene)!;
        return node.Add<BallRoute>(route => (route.scene, route.chalk) = (scene, chalk));
    }

    protected override void OnCreate()
    {
        Instance = this;
        (doubleLine, dotLine, shadow) = (Node.Need<Band>("doubleLine"), Node.Need<Band>("dotLine"), Node.Need<Band>("shadow"));
        destination = Node.Need<Ring>("Destination");
        (doubleLine.Texture, destination.Texture) = (chalk.Club, chalk.Club);
        (dotLine.Texture, shadow.Texture) = (chalk.White, chalk.Glow);
    }

    internal void MakeFlight()
    {
        curve = Assets.Make("ui://Match/BallFlight", App.Scene)!.Need<Band>("curve");
        curve.Texture = chalk.Club;
    }

    protected override void OnDestroy()
    {
        if (Instance == this) Instance = null;
    }

    /// <summary>None: whom he presses. A cross goes to a spot, and whoever is near runs there.</summary>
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

    /// <summary>The line of somebody who presses goes at once, a pass can still be followed.</summary>
    public void Hide()
    {
        if (mode != RouteMode.Player || !show || hideRequested) return;
        hideRequested = true;
        hidesIn = routeKind switch { PlayerActionType.None => 0, PlayerActionType.ShortPass => shortStays, _ => highStays };
    }

    public void Reset()
    {
        (show, hideRequested, routeKind) = (false, false, PlayerActionType.None);
        fromPlayer = toPlayer = null;
    }

    /// <summary>Every picture of live play. What is seen follows from what is wanted now, also after a replay.</summary>
    public void Put2D()
    {
        if (hideRequested && (hidesIn -= App.Delta) <= 0) Reset();
        if (mode == RouteMode.Player && (toPlayer == null || fromPlayer == null)) show = false;
        Hide2D();
        if (!show) return;
        shownFor += App.Delta;
        if (mode == RouteMode.Position)
        {
            PutFlight(fromPoint, toPoint, landing);
            return;
        }
        Vector3 from = scene.FeetOf(fromPlayer!);
        Vector3 to = routeKind == PlayerActionType.CrossPass ? toPoint : scene.FeetOf(toPlayer!);
        if (routeKind == PlayerActionType.None)
        {
            from = scene.FeetOf(PlayerHubMgr.Steered(fromPlayer!.GetTeam()));
            to = scene.FeetOf(toPlayer!.GetTeam().GetControlledPlayer());
            if (!Between(ref from, ref to, atMan, atMan)) return;
            dotLine.Points = [from, to];
            dotLine.Pieces = Math.Max(1, (int)(Vector3.Distance(from, to) / dash));
            dotLine.Visible = true;
            return;
        }
        Vector3 ball = scene.Ball.WorldPosition with { Y = 0 };
        // Once it has gone the line shortens before it.
        bool atFeet = GameDefines.passLineConnectPlayerMode
            || hideRequested && Vector3.Distance(ball, to) >= Vector3.Distance(from, to);
        if (!atFeet) from = ball;
        if (routeKind != PlayerActionType.ShortPass)
        {
            if (!hideRequested) fromPoint = from;
            PutFlight(fromPoint, to, destination.Radius);
            return;
        }
        ChangeColor(IsCutOut(ball, to) ? red : Color.One);
        PutDestination(to, 0.78f);
        if (!Between(ref from, ref to, atBall, atMan)) return;
        doubleLine.Points = [from, to];
        doubleLine.Fill = Tween.At(Ease.OutQuad, Math.Min(1, shownFor / grows));
        doubleLine.Visible = true;
    }

    public void Hide2D()
    {
        doubleLine.Visible = dotLine.Visible = shadow.Visible = destination.Visible = false;
        if (curve != null) curve.Visible = false;
    }

    /// <summary>White leaves the club's colour as it is.</summary>
    public void ChangeColor(Color color)
    {
        bool plain = color == Color.One;
        (doubleLine.Texture, doubleLine.Color) = (plain ? chalk.Club : chalk.White, color);
        (destination.Texture, destination.Color) = (doubleLine.Texture, color);
    }

    /// <summary>An opponent is near enough to the way of the ball. The longer it rolls, the further he gets.</summary>
    bool IsCutOut(Vector3 from, Vector3 to)
    {
        const float near = 0.8f, gains = 0.07f, atFoot = 2;
        Vector3 way = to - from;
        float length = way.Length();
        if (length < atFoot) return false;
        way /= length;
        foreach (MatchPlayerView one in scene.Players)
        {
            if (one.Player.GetTeamIndex() == fromPlayer!.GetTeamIndex() || !one.Player.IsOnPitch()) continue;
            Vector3 at = scene.FeetOf(one.Player) - from;
            float along = Vector3.Dot(at, way);
            if (along > atFoot && along < length - atFoot / 2 && (at - way * along).Length() < near + gains * along) return true;
        }
        return false;
    }

    void PutDestination(Vector3 at, float radius)
    {
        destination.Node.Position = at;
        (destination.Radius, destination.Visible) = (radius, true);
    }

    void PutFlight(Vector3 from, Vector3 to, float radius)
    {
        ChangeColor(Color.One);
        Curve(from, to, flight);
        (curve.Points, curve.Fill, curve.Visible) = (flight, Math.Min(1, shownFor / grows), true);
        shadow.Points = [from, to];
        shadow.Visible = true;
        PutDestination(to with { Y = 0 }, radius);
    }

    /// <summary>A ball kicked high: pulled up two fifths of the way.</summary>
    internal static void Curve(Vector3 from, Vector3 to, Vector3[] points)
    {
        Vector3 control = from + (to - from) * 0.4f + new Vector3(0, pull, 0);
        for (int i = 0; i < points.Length; i++)
        {
            float t = i / (points.Length - 1f), u = 1 - t;
            points[i] = u * u * from + 2 * u * t * control + t * t * to;
        }
    }

    /// <summary>Shortened at both ends; false when nothing is left.</summary>
    static bool Between(ref Vector3 from, ref Vector3 to, float first, float last)
    {
        Vector3 way = to - from;
        float length = way.Length();
        if (length <= first + last + 0.3f) return false;
        (from, to) = (from + way * (first / length), to - way * (last / length));
        return true;
    }
}
