using Simulation;

namespace Game;

/// <summary>Everything over the pitch: score and clock, radar, lines over heads and on the grass, captions, help, the bar of a
/// replay, pause and result.</summary>
public sealed partial class MatchPanelView : LuaFramework.View
{
    static readonly Vector2 radarMiddle = new(107, 67.5f);

    public static MatchPanelView? Instance { get; private set; }

    Launch launch = null!;
    MatchSimulation? match;
    TeamLook[] looks = [];
    Widget main = null!;
    Pages panelController = null!, ScoreBoardController = null!;

    Widget scoreboard = null!, radar = null!;
    Image radarBall = null!;
    readonly Image[][] radarTeams = [new Image[GameDefines.kPlayerNum], new Image[GameDefines.kPlayerNum]];
    Image? radarOwn;
    KeyGuide keyGuide = null!;
    Chalk chalk = null!;
    PitchBoard teamLogo = null!;
    readonly TacticLineView[] tacticLines = new TacticLineView[2];
    BallRoute? ballRoute;
    PlayerHubMgr? playerHubMgr;
    TouchLayer? touchLayer;

    /// <summary>After the camera: names stand over the heads of this picture.</summary>
    public override int Order => 55;

    public static MatchPanelView Make()
    {
        Node node = new("Match");
        node.Add<Canvas>().Sorting = 10;
        return node.Add<MatchPanelView>();
    }

    protected override void OnCreate()
    {
        Instance = this;
        main = Assets.Make("ui://Match/Main", Node)!.Need<Widget>();
        panelController = main.Pages("c1");
        Widget item = main.Node.Need<Widget>("MatchItem");
        ScoreBoardController = item.Pages("ScoreBoard");
        scoreboard = item.Node.Need<Widget>("ScoreBoard_Small");
        radar = main.Node.Need<Widget>("match/Radar");
        radar.Clicked = OnClickRadarBtn;
        radarBall = radar.Node.Need<Image>("ball");
        keyGuide = new(item.Node.Need<Widget>("keys"));
        BindNotices();
        InitStrategy();
        InitReplayPanel();
        InitTutorialCounts();
        MessageList = messageNames;
        Init(LuaFramework.PanelGroup.SceneBattle);
    }

    protected override void OnStart()
    {
        launch = Launch.Instance!;
        Listen();
    }

    protected override void OnDestroy()
    {
        base.OnDestroy();
        Canvas.Zoom = 1;
        tips.ClearPools();
        if (Instance == this) Instance = null;
    }

    /// <summary>The match stands and its players are on the pitch. Play begins later, in a picture that should not have to wait
    /// for this.</summary>
    internal void Init(MatchSimulation match)
    {
        this.match = match;
        looks = [new(match, match.GetTeam(0)!.GetTeamData()), new(match, match.GetTeam(1)!.GetTeamData())];
        CheckOpeningScore();
        InitScoreBoard();
        InitRadar();
        InitGrass(match);
        InitHeadBars(match);
        if (match.GetMatchTimeMs() > 0) ScoreBoardController.Name = "small";
    }

    /// <summary>League matches begin with nothing each, whatever somebody has left in the counters.</summary>
    void CheckOpeningScore()
    {
        MatchStatistics score = match!.GetStatistics();
        int home = score.GetGoalCount(0), away = score.GetGoalCount(1);
        if (!match.Options.IsChampionShip || match.GetMatchClock() > 0 || (home, away) == (0, 0)) return;
        Log.Error($"锦标赛开场比分错误 {home}:{away}"); // a wrong score at the start
        // The match rests while the panel is made.
        score.SetGoalCount(0, 0);
        score.SetGoalCount(1, 0);
    }

    /// <summary>What lies on the grass is drawn in the order in which it is made; what flies above it comes last.</summary>
    void InitGrass(MatchSimulation match)
    {
        MatchScene scene = launch.Scene!;
        int side = Math.Max(0, match.GetUserSide());
        chalk = new(looks[side].Color);
        teamLogo = PitchBoard.Make(match, looks);
        SkillAreaTips.Make(chalk);
        tacticLines[1 - side] = TacticLineView.Make(match, scene, 1 - side, new(looks[1 - side].Color));
        tacticLines[side] = TacticLineView.Make(match, scene, side, chalk);
        if (match.GetUserSide() < 0) return;
        ballRoute = BallRoute.Make(scene, chalk);
        playerHubMgr = PlayerHubMgr.Make(match, scene, chalk);
        ballRoute.MakeFlight();
        touchLayer = new(main.Node, chalk.Colour, PauseOrAsk);
    }

    void InitScoreBoard()
    {
        foreach (Node board in new[] { scoreboard.Node, scoreboardBig.Node })
        {
            bool big = board == scoreboardBig.Node;
            for (int side = 0; side < 2; side++)
            {
                board.Need<Text>($"Team{side + 1}").Value = big ? looks[side].Name : looks[side].Short;
                if (!big) board.Need<Image>($"t{side + 1}").Color = looks[side].Color;
            }
        }
        PutScore();
    }

    /// <summary>A layout as large as the window: what hangs at its edges moves there at once.</summary>
    internal static Widget Over(string layout, Node parent)
    {
        Widget made = Assets.Make(layout, parent)!.Need<Widget>();
        made.Size = parent.Need<Widget>().Size;
        return made;
    }

    internal static void ShowCrest(Image image, TeamLook look)
    {
        image.Visible = look.Crest != null;
        if (look.Crest == null) return;
        // Else a soft edge shows a thin line of the opposite one.
        (image.Texture, look.Crest.Repeats) = (look.Crest, false);
    }

    void InitRadar()
    {
        const float size = 11;
        // White round the man who is steered.
        if (match!.GetUserSide() >= 0)
            radarOwn = Dot("own", radar.Node.Need<Node>($"T{match.GetUserSide() + 1}"), size + 6, Color.One);
        for (int team = 0; team < 2; team++)
            for (int i = 0; i < GameDefines.kPlayerNum; i++)
                radarTeams[team][i] = Dot($"p{i}", radar.Node.Need<Node>($"T{team + 1}"), size, looks[team].Color);

        static Image Dot(string name, Node parent, float size, Color colour)
        {
            // Black shirts would be lost, and dark green ones on grass: the others are as bright as their colour can be.
            bool dark = Chalk.IsDark(colour);
            if (!dark) colour = (colour / Math.Max(colour.X, Math.Max(colour.Y, colour.Z))) with { W = 1 };
            Image dot = new Node(name, parent).Add<Image>(one => one.Source = dark ? "ui://Match/darkdot" : "ui://Match/dot");
            (dot.Size, dot.Pivot, dot.Color, dot.Visible) = (new(size), new(0.5f), dark ? Color.One : colour, false);
            return dot;
        }
    }
}
