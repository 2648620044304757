/*
 * Builds the match panel and joins it to a match in two stages. Make sets up the node with its
 * canvas, OnCreate loads the widgets and finds their parts, and OnStart fetches the launch and
 * begins to listen. What depends on teams and players waits for Init, which OnLateUpdate calls
 * once when a match is playing; until then match is null and looks is empty. The pages of
 * panelController and ScoreBoardController are shared state through which replay, big board and
 * event strip keep out of each other's way.
 */
using Simulation;

namespace Game;

/// Everything over the pitch: score and clock, radar, names, notices, the bar of a replay, pause and result.
public sealed partial class MatchPanelView : Component
{
    /// <summary>
    /// Radar pixels to a metre: 10 metres are 20.45 pixels.
    /// </summary>
    const float radarScale = 2.045f;
    static readonly Vector2 radarMiddle = new(107, 67.5f);

    public static MatchPanelView? Instance { get; private set; }

    Launch launch = null!;
    MatchSimulation? match;
    /// <summary>
    /// Indexed by side, 0 for home and 1 for the other; empty until Init.
    /// </summary>
    TeamLook[] looks = [];
    Widget main = null!;
    Pages panelController = null!, ScoreBoardController = null!;

    Widget scoreboard = null!, radar = null!;
    Image radarBall = null!;
    /// <summary>
    /// Filled once by InitRadar; PutRadar leaves out players beyond kPlayerNum.
    /// </summary>
    readonly Image[][] radarTeams = [new Image[GameDefines.kPlayerNum], new Image[GameDefines.kPlayerNum]];
    PlayerNames? names;
    KeyGuide keyGuide = null!;
    /// <summary>
    /// Stays null when the user has no side, so each call to it goes through ?.
    /// </summary>
    PlayerHubMgr? playerHubMgr;

    /// After the camera: names stand over the heads of this picture.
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
        radarBall = radar.Node.Need<Image>("ball");
        keyGuide = new(item.Node.Need<Widget>("keys"));
        // Both calls look below main, and BindStrips also below scoreboard, so those must be set
        // first.
        BindStrips();
        InitReplayPanel();
    }

    protected override void OnStart()
    {
        launch = Launch.Instance!;
        Listen();
    }

    protected override void OnDestroy()
    {
        // A newer panel may have taken the place already, and its entry must stay.
        if (Instance == this) Instance = null;
    }

    /// The match stands and its players are on the pitch.
    void Init(MatchSimulation match)
    {
        this.match = match;
        // Comes before the calls below, which read names, colours and crests from it.
        looks = [new(match, match.GetTeam(0)!.GetTeamData()), new(match, match.GetTeam(1)!.GetTeamData())];
        // Pictures are smoothed as a whole during a match.
        Quality.Smoothing = 0;
        InitScoreBoard();
        InitRadar();
        names = new(main.Node.Need<Widget>("names"), match, launch.Scene!, looks);
        // Only somebody with a side of his own has an input controller to set and a hub to see.
        if (match.GetUserSide() >= 0)
        {
            match.GetLocalInputController().AutoMode = GameSettings.Instance.AutoMode;
            playerHubMgr = PlayerHubMgr.Make(match, launch.Scene!);
        }
        // A match already under way gets its small board at once.
        if (match.GetMatchClock() > 0) ScoreBoardController.Name = "small";
    }

    void InitScoreBoard()
    {
        foreach (Node board in new[] { scoreboard.Node, scoreboardBig.Node })
        {
            bool big = board == scoreboardBig.Node;
            for (int side = 0; side < 2; side++)
            {
                board.Need<Text>($"Team{side + 1}").Value = big ? looks[side].Name : looks[side].Short;
                // The colour fields are numbered differently: "t0" and "t1" on the big board, "t1"
                // and "t2" on the small one, while "Team1" and "Team2" are the same on both.
                board.Need<Image>(big ? $"t{side}" : $"t{side + 1}").Color = looks[side].Color;
                if (big) ShowCrest(board.Need<Image>($"crest{side}"), looks[side]);
            }
        }
        PutScore();
    }

    internal static void ShowCrest(Image image, TeamLook look)
    {
        image.Source = look.Crest;
        // A team without a crest shows no picture at all.
        image.Visible = look.Crest != "";
    }

    void InitRadar()
    {
        const float size = 9;
        for (int team = 0; team < 2; team++)
            for (int i = 0; i < GameDefines.kPlayerNum; i++)
            {
                Image dot = new Node($"p{i}", radar.Node.Need<Node>($"T{team + 1}")).Add<Image>(one => one.Source = "ui://Match/dot");
                (dot.Size, dot.Pivot, dot.Color, dot.Visible) = (new(size), new(0.5f), looks[team].Color, false);
                radarTeams[team][i] = dot;
            }
    }
}
