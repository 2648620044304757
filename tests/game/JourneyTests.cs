using System.Net;
using System.Net.Sockets;
using Engine;
using LuaFramework;
using Simulation;

namespace Game.Tests;

/// <summary>Plays from the first start to a league match and back, with the Enter key alone: without a window, but with a real
/// server.</summary>
public sealed class JourneyTests : FreshPlayer
{
    /// <summary>The connection to the server has its own tests, and this server offers no news.</summary>
    protected override bool IsError(LogEntry entry) =>
        entry.Text.Contains(".lua:") || entry.Text.StartsWith("There is no", StringComparison.Ordinal);

    static string Screen => MainManager.Instance is { LoadEnd: true } && Util.CallMethod("Screen", "Name") is [string name, ..]
        ? name : "";

    static bool IsOnline => Util.CallMethod("Network", "IsOnline") is [true];

    /// <summary>Presses Enter repeatedly until a screen of the menus opens.</summary>
    void Enter(string wanted, double seconds = 60)
    {
        int tick = 0;
        for (Func<bool> isOver = Patience(seconds); Screen != wanted && !Passed(); Tick())
        {
            Assert.False(isOver(), $"{wanted} did not open after {Screen}. {string.Join('\n', errors)}");
            // Pressing Enter too often must not open the opponent's line-up, or the match never starts.
            Assert.NotEqual("Eleven", Screen);
            Input.Set("key:Enter", tick++ % 40 == 0 ? 1 : 0);
        }
        Input.Set("key:Enter", 0);
        Ticks(60);
        Assert.True(errors.Count == 0, $"{wanted}: {string.Join('\n', errors)}");

        // Enter can skip the screen with the two captains before this loop notices it.
        bool Passed() => wanted == "MacthReady" && Launch.Instance is { IsPlaying: true };
    }

    /// <summary>Presses these keys one after another. Each opens something that takes its time.</summary>
    static void Press(params string[] keys)
    {
        foreach (string key in keys) Tester.PressAndWait(key);
    }

    /// <summary>Confirms that the user wants to leave. "No" is selected first.</summary>
    void MeanIt()
    {
        Until(() => CmWaitView.Instance!.UIPanel!.Pages("CmTips").Name == "confirm", "The game did not ask for confirmation.");
        Read();
        Press("Left", "Enter");
    }

    /// <summary>Starts with an empty folder, and ends at the home screen.</summary>
    async Task FoundClub()
    {
        await Serve();
        App.Start(false);
        StartCommand.Begin();
        Enter("Found");
        // The first evening of the story, and the first match after it.
        Enter("Evening");
        Enter("MacthReady");
        Until(() => Launch.Instance is { IsPlaying: true }, "The first match did not start.");
        Tester.ChooseInPause("Quit");
        MeanIt();
        Enter("Result");
        Enter("Home");
    }

    [Fact]
    public async Task EnterAloneLeadsFromTheFirstStartToAResultThatIsKept()
    {
        string news = Directory.CreateDirectory(Path.Combine(Www, "notice")).FullName;
        File.WriteAllText(Path.Combine(news, Path.GetFileName(new Uri(AppConst.NoticeUrl).LocalPath)),
            "{<name>Today</name><title></title><content>The grass is cut.</content>}");
        await FoundClub();
        Enter("MacthReady");
        Until(() => Launch.Instance is { IsPlaying: true }, "The match did not start.");
        bool isAtHome = ((ScriptTable)Util.CallMethod("Season", "Fixture")![0]!).Get<bool>("home");
        Assert.Equal(isAtHome ? 0 : 1, GameSettings.Instance.HostSide);
        static string Asks() => CmWaitView.Instance!.UIPanel!.Pages("CmTips").Name;
        // An invitation during a match must not open a question that the next pass would answer.
        Util.CallMethod("Network", "OnInvited", new Dictionary<string, object> { ["user"] = 7, ["name"] = "Ann" });
        Assert.NotEqual("confirm", Asks());
        // The menu music stops for the match, and returns after it.
        Speaker music = Facade.AppGameManager.Need<Speaker>();
        Assert.Null(music.Sound);
        // Open the settings during the match.
        Tester.ChooseInPause("Settings");
        Until(() => Screen == "Settings", "The pause menu did not open the settings.");
        Press("Escape");
        Until(() => Screen == "" && MatchPanelView.Instance!.IsMenuOpen, "The settings did not return to the pause menu.");
        // Give up, since whole matches have tests of their own. Meanwhile another day has begun.
        Settings.Set("Scripts/LuaFrameworkVORN_ChampionShipDayFinish", 20200101);
        Settings.Set("Scripts/LuaFrameworkVORN_NewsRead", "others");
        Tester.ChooseInPause("Quit");
        MeanIt();
        Enter("Result");
        // The result is saved before it is shown, since the user can quit the game here.
        Assert.Contains("\"results\":[[", File.ReadAllText(Path.Combine(folder, "teamdata", "club.txt")));
        Enter("Home");
        Until(() => music.Sound != null, "The menu music did not return.");
        Assert.Equal(1.0, Util.CallMethod("Season", "Round")![0]);

        // Unread news open by themselves.
        Until(() => NoticePanelView.Instance != null, "The news did not open.");
        Until(() => MainManager.Instance.GetBannerConfig() != "", "The titles of the news are missing.");
        Press("Enter");
        Assert.Null(NoticePanelView.Instance);

        // Regression: two handlers received Escape. One went back, and the other immediately asked whether to leave.
        Press("E", "Escape");
        Assert.Equal(("Home", "nothing"), (Screen, Asks()));
        Press("Escape", "E");
        Assert.Equal(("Home", "confirm"), (Screen, Asks()));
        Press("Escape");
        Assert.Equal(("Home", "nothing"), (Screen, Asks()));

        // The server may have been in another window that the user has closed. This one reconnects without asking.
        ServerLine line = AppFacade.Instance.GetManager<NetworkManager>("NetworkManager")!.Line;
        line.Break();
        Until(() => !line.IsConnected(), "The connection was not closed.");
        Until(() => line is { ServerType: ServerType.kGameServer } && line.IsConnected() && IsOnline || Asks() != "nothing",
            "The game did not reconnect.");
        Assert.Equal((true, "Home", "nothing"), (IsOnline, Screen, Asks()));

        // The same user signs in on a second screen. Regression: the two disconnected each other forever.
        using OnlinePlayer twin = new("127.0.0.1", server!.Port, "redmoor") { Secret = ServerTrust.SecretFor("") };
        twin.SignIn();
        Until(() =>
        {
            twin.Tick(new());
            return twin.User != 0 && !IsOnline && !line.IsConnected();
        }, "The first screen was not signed out.");
        Ticks(300);
        Assert.Equal((false, "nothing"), (line.IsConnected(), Asks()));
        Util.CallMethod("Screen", "Open", "Online");
        Until(() => Screen == "Online", "The list of friends did not open.");
        Press("R");
        Until(() => IsOnline, "The user could not reconnect.");

        // When users sign in again, they see their club next to the server.
        MainManager.Instance.ReLogin();
        Until(() => LoginPanelView.Instance?.UIPanel != null, "The login panel did not return.");
        Util.CallMethod("Network", "OnCSServerInfo");
        Widget known = LoginPanelView.Instance!.UIPanel!.Node.Need<ListView>("n42/n55").RowAt(0)!;
        Assert.NotEqual("", known.Node.Need<Text>("name").Value);
    }

    /// <summary>Each user finds the club that they have left, and not the other one's.</summary>
    [Fact]
    public async Task TwoPeopleHaveAClubEachOnOneComputer()
    {
        await Serve();
        App.Start(false);
        StartCommand.Begin();
        Enter("Found");
        Util.CallMethod("Club", "Save");
        GameSDKManager account = AppFacade.Instance.GetManager<GameSDKManager>("GameSDKManager")!;
        Leave(account.OnLogOut);
        // The first evening has not been played yet.
        Enter("Evening");
        string token = account.GetToken(), club = account.GetClubOf(0);
        Assert.NotEqual("", club);
        // The guided tour begins. Its progress is saved in this user's club.
        Util.CallMethod("Screen", "Open", "Home");
        Ticks(100);
        Leave(() => account.SwitchAccount(1));
        Assert.NotEqual(token, account.GetToken());
        Enter("Found");
        Leave(() => account.SwitchAccount(0));
        Enter("Evening");
        Assert.Equal((token, true), (account.GetToken(), IsOnline));

        void Leave(Action leave)
        {
            leave();
            Assert.False(IsOnline);
            Until(() => LoginPanelView.Instance is { Node.ActiveInTree: true }, "The login panel did not return.");
            Assert.Equal("", Screen);
            // Nobody is signed in again automatically.
            Ticks(120);
            Assert.NotNull(LoginPanelView.Instance);
        }
    }

    /// <summary>Regression: after one lost connection, users stayed offline until the next start.</summary>
    [Fact]
    public async Task WhoseLineBreaksWhileHeSignsInIsOnlineAllTheSame()
    {
        await Serve();
        App.Start(false);
        StartCommand.Begin();
        Until(() => MainManager.Instance is { LoadEnd: true }, "The login panel did not appear.");
        ServerLine line = AppFacade.Instance.GetManager<NetworkManager>("NetworkManager")!.Line;
        // The copy of the game that was the server on this computer is closed. This one takes over, and its first connection is
        // lost, too.
        StopServing();
        bool broken = false;
        int tick = 0;
        try
        {
            Until(() =>
            {
                if (!broken && line is { ServerType: ServerType.kGameServer, HasLetIn: false } && line.IsConnected())
                {
                    line.Break();
                    broken = true;
                }
                Input.Set("key:Enter", tick++ % 40 == 0 ? 1 : 0);
                return Screen == "Found";
            }, "The user could not sign in.");
            Assert.True(broken);
            Assert.True(IsOnline);
        }
        finally
        {
            Input.Set("key:Enter", 0);
            OwnServer.Stop();
        }
    }

    /// <summary>Regression: Enter did nothing, without an explanation, and the friend's server was called whatever the user
    /// selected.</summary>
    [Fact]
    public async Task WhoseFriendIsAwayIsToldAndPlaysOnHisOwnComputer()
    {
        var usual = TcpSocketClient.AddressesOf;
        TcpSocketClient.AddressesOf = (host, _) =>
            Task.FromResult<IPAddress[]>(host == "127.0.0.1" ? [IPAddress.Loopback] : []);
        try
        {
            await Serve();
            AppConst.UseServer("friend.invalid");
            App.Start(false);
            StartCommand.Begin();
            Until(() => MainManager.Instance is { LoadEnd: true }, "The login panel did not appear.");
            // Skip the opening video, and accept the rules.
            for (int i = 0; i < 10 && !IsTold(); i++) Press("Enter");
            Assert.True(IsTold(), "The friend's offline server was not reported.");
            PlayAtHome();

            // When users sign in again, the panel does not know any servers yet.
            MainManager.Instance.ServerID = 2;
            MainManager.Instance.ReLogin();
            Until(IsTold, "It was not reported at the next sign-in.");
            PlayAtHome();
        }
        finally { TcpSocketClient.AddressesOf = usual; }

        static bool IsTold() => CmWaitView.Instance!.UIPanel!.Pages("CmTips").Name == "confirm";

        // One answer is enough, and it is saved.
        void PlayAtHome()
        {
            Read();
            for (int i = 0; i < 100 && !LevelManager.inst!.InSceneMain(); i++, Thread.Sleep(50)) Press("Enter");
            // On a busy machine, the local server may start too late. Then the user plays offline.
            Assert.True(LevelManager.inst!.InSceneMain(), "The user could not sign in.");
            Assert.Equal(("127.0.0.1", "1"), (MainManager.Instance.IP, GameSettings.Instance.GetDefaultServerID()));
        }
    }

    /// <summary>Regression: "Reconnect" was the only button, and it did nothing.</summary>
    [Fact]
    public async Task WhoseFriendStopsServingPlaysOn()
    {
        bool isAway = false;
        var usual = TcpSocketClient.AddressesOf;
        TcpSocketClient.AddressesOf = (_, _) => Task.FromResult<IPAddress[]>(isAway ? [] : [IPAddress.Loopback]);
        try
        {
            await Serve();
            AppConst.UseServer("friend.invalid");
            App.Start(false);
            StartCommand.Begin();
            Enter("Found");
            Assert.Equal((true, "friend.invalid"), (Util.CallMethod("Network", "IsOnline")![0], MainManager.Instance.IP));
            isAway = true;
            AppFacade.Instance.GetManager<NetworkManager>("NetworkManager")!.Line.Break();
            Until(() => Asks() == "tips", "The lost connection was not reported.");
            Read();
            Press("Enter");
            Until(() => Asks() == "confirm", "The game did not offer an alternative.");
            Read();
            Press("Escape");
            Assert.Equal(("nothing", "Found", false), (Asks(), Screen, CmWaitView.Instance!.IsBlock()));
        }
        finally { TcpSocketClient.AddressesOf = usual; }

        static string Asks() => CmWaitView.Instance!.UIPanel!.Pages("CmTips").Name;
    }

    [Fact]
    public void AnotherProgramInTheServersPlaceKeepsNobodyFromHisClub()
    {
        using TcpListener silent = new(IPAddress.Loopback, 0);
        silent.Start();
        AppConst.LoginServerPort = ((IPEndPoint)silent.LocalEndpoint).Port;
        App.Start(false);
        StartCommand.Begin();
        Enter("Found");
    }

    [Fact]
    public async Task EveningsAndADrillLeadIntoTheirMatchesAndBack()
    {
        await FoundClub();

        foreach (int evening in (int[])[2, 3])
        {
            if (evening == 2) WinTheFifthMatch();
            else
            {
                // When an evening is opened from the menus, it has its own loading screen.
                Util.CallMethod("Screen", "Open", "Story");
                Until(() => Screen == "Story", "The list of evenings did not open.");
                Util.CallMethod("Game", "LoadStory", evening);
                Until(() => LoadingPanelView.Instance is { UIPanel.Visible: true }, "The loading screen did not appear.");
                // Keys that are pressed meanwhile open nothing else.
                Press("Escape", "Escape");
                Assert.NotEqual("Home", Screen);
            }
            Until(() => Screen == "Evening", $"Evening {evening} did not start.");
            Enter("MacthReady");
            Until(() => Launch.Instance is { IsPlaying: true }, "The match of the evening did not start.");
            MatchSimulation match = Launch.Instance!.Match!;
            Assert.Equal((evening - 2, 1), (match.GetTeamStat(0), match.GetTeamStat(1)));
            Assert.NotEmpty(match.GetStoryDirector()!.GetTasks());
            // Its package is unloaded, since the match needs the memory.
            Assert.DoesNotContain("Evening", AtlasManager.inst!.Packages.Keys);
            Assert.NotNull(match.GetTeam(0)!.GetPlayerByDatabaseId(StoryMatchDirector.OwnPlayerId));
            if (evening == 2)
            {
                Tester.ChooseInPause("Quit");
                MeanIt();
            }
            else LeaveTheRestToThem(match);
            Enter("Result");
            Enter("Evening");
            // The scouted player is shown after the evening.
            Enter("Card");
        }

        Util.CallMethod("Screen", "Open", "Academy");
        Until(() => Screen == "Academy", "The academy did not open.");
        Util.CallMethod("Matches", "Begin", "drill", 14);
        // A drill has no opponent: two clubs without crests and colours would be white.
        Widget? sides = null;
        Until(() => (sides = App.Root.All<Node>().FirstOrDefault(node => node.Name == "MatchLoadingPanel")?.Find<Widget>("sides"))
            != null, "The loading screen of the drill did not appear.");
        Assert.False(sides!.Visible);
        Enter("MacthReady");
        Until(() => Launch.Instance is { IsPlaying: true, Lesson.Enable: true }, "The drill did not start.");
        for (int i = 0; i < 20 && Launch.Instance!.Lesson!.Scene == ""; i++) Press("Enter");
        Assert.Equal("14a", Launch.Instance!.Lesson!.Scene);
        Tester.ChooseInPause("Quit");
        MeanIt();
        Until(() => Screen == "Academy", "The game did not return to the academy.");

        // A cutscene can end a match, too.
        Util.CallMethod("Matches", "Begin", "practice");
        Enter("MacthReady");
        Until(() => Launch.Instance is { IsPlaying: true }, "The practice match did not start.");
        Track film = Track.Parse("film\n  end\n    exit ExitControlAsset length=1");
        new Node("film").Add<Director>(one => one.Timeline = film).Play();
        Until(() => Screen == "Home", "The cutscene did not lead back to the home screen.");
        Assert.True(errors.Count == 0, string.Join('\n', errors));
    }

    /// <summary>A cup moment, and a friendly in which the user selects the team: both start with a lesson, and continue as a
    /// normal match.</summary>
    [Fact]
    public async Task AMatchThatIsOnlyLedInRunsAsAnyOther()
    {
        await FoundClub();
        foreach (var (kind, number, side) in new[] { ("moment", 3, 0), ("practice", 8, 1) })
        {
            Util.CallMethod("Matches", "Begin", kind, number);
            Enter("MacthReady");
            Until(() => Launch.Instance is { IsPlaying: true, Lesson.Enable: true }, $"The {kind} has no lesson.");
            Launch launch = Launch.Instance!;
            Until(() => launch.Lesson!.RecorderState == MatchRecorderState.Guide, $"The lesson of the {kind} did not start.");
            if (side == 1) Press("Down");
            for (int i = 0; i < 30 && launch.Lesson!.Enable; i++)
            {
                Press("Enter");
                Ticks(30);
            }
            Assert.False(launch.Lesson!.Enable);
            MatchSimulation match = launch.Match!;
            Assert.Equal((side, side == 0 ? 1 : 0), (match.GetUserSide(), match.GetTeamStat(1)));
            ulong clock = match.GetMatchClock();
            Until(() => match.GetMatchClock() > clock + 1000, $"The {kind} did not continue.");
            string own = match.GetTeam(side)!.GetTeamData().Name;
            launch.EndMatch(MatchEndType.MatchEnd);
            Until(() => Screen == "Result", $"The result of the {kind} was not shown.");
            // The result names the team that the user has selected.
            Assert.Equal(own, App.Root.All<Text>().First(text => text.Node.Name == "name1").Value);
            Util.CallMethod("Matches", "Leave", "Academy");
            Until(() => Screen == "Academy", $"The {kind} did not lead back to the academy.");
        }
        Assert.True(errors.Count == 0, string.Join('\n', errors));
    }

    [Fact]
    public async Task WhoWorksOnTheMenusHasHisMatchesPlayedForHim()
    {
        await FoundClub();
        MainManager.Instance.IsSKIP_BATTLE = true;
        for (int round = 1; round <= 2; round++)
        {
            Enter("Result");
            Enter("Home");
            Assert.Equal((double)round, Util.CallMethod("Season", "Round")![0]);
        }
    }

    /// <summary>In the last cup moment, another club's players play in the name of the user's club.</summary>
    [Fact]
    public async Task LentMenFinishTheLastMoment()
    {
        await FoundClub();
        Util.CallMethod("Matches", "Begin", "moment", 12);
        Enter("MacthReady");
        Until(() => Launch.Instance is { IsPlaying: true, Lesson.Enable: true }, "The moment has no lesson.");
        Launch launch = Launch.Instance!;
        TeamData own = launch.Match!.GetTeam(0)!.GetTeamData(), other = launch.Match.GetTeam(1)!.GetTeamData();
        int lender = Assert.Single(own.playerData.Select(man => man.ClubID).Distinct());
        Assert.DoesNotContain(other.playerData, man => man.ClubID == lender);
        Assert.Contains(lender, new[] { 14, 15 });
        launch.EndMatch(MatchEndType.MatchEnd);
        Until(() => Screen == "Result", "The result of the moment was not shown.");
        Assert.True(errors.Count == 0, string.Join('\n', errors));
    }

    /// <summary>Simulates the rest of the match. These goals are counted as usual, and the result lists their scorers.</summary>
    static void LeaveTheRestToThem(MatchSimulation match)
    {
        for (int minute = 0; minute < 5; minute++) Util.CallMethod("Matches", "PlayRest", minute);
        Launch.Instance!.EndMatch(MatchEndType.MatchEnd);
        int goals = match.GetTeamStat(0) + match.GetTeamStat(1);
        Assert.InRange(goals, 4, 40);
        Assert.Equal(goals, Enumerable.Range(0, 2).Sum(side => match.GetTeam(side)!.GetTeamData().GoalPlayName.Count));
    }

    /// <summary>Regression: the evening after this win was lost when the win also brought a scouted player, and the squad was
    /// full.</summary>
    void WinTheFifthMatch()
    {
        Util.CallMethod("Sample", "PlayFour");
        Enter("MacthReady");
        Until(() => Launch.Instance is { IsPlaying: true }, "The fifth match did not start.");
        Launch.Instance!.Queue(match =>
        {
            for (int goal = 0; goal < 3; goal++) match.GetStatistics().AddGoalCount(0);
        });
        Until(() => Launch.Instance.Match!.GetTeamStat(0) == 3, "The goals were not counted.");
        AppFacade.Instance.SendMessageCommand(NotiConst.Match_End, (int)MatchEndType.MatchEnd);
        Enter("Result");
        Enter("Evening");
    }
}
