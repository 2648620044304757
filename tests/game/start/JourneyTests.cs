using System.Net;
using System.Net.Sockets;
using Engine;
using LuaFramework;
using Simulation;

namespace Game.Tests;

/// <summary>Plays from the first start to a league match and back, with the Enter key alone: without a window, but with a real
/// server.</summary>
public sealed class JourneyTests : CleanInstallTest
{
    /// <summary>Ignores errors about the connection, which has its own tests, and about the news, which this server does not
    /// have.</summary>
    protected override bool IsError(LogEntry entry) =>
        entry.Text.Contains(".lua:") || entry.Text.StartsWith("There is no", StringComparison.Ordinal);

    static string Screen => MainManager.Instance is { LoadEnd: true } && Util.CallMethod("Screen", "Name") is [string name, ..]
        ? name : "";

    static bool IsOnline => Util.CallMethod("Connection", "IsOnline") is [true];

    /// <summary>Presses Enter repeatedly until a screen of the menus opens.</summary>
    void PressEnterUntil(string screen, double seconds = 60)
    {
        int tick = 0;
        for (Func<bool> hasTimedOut = StartTimeout(seconds); Screen != screen && !IsSkipped(); Tick())
        {
            Assert.False(hasTimedOut(), $"{screen} did not open after {Screen}. {string.Join('\n', errors)}");
            // Pressing Enter too often must not open the opponent's line-up, or the match never starts.
            Assert.NotEqual("OtherLineUp", Screen);
            Input.Set("key:Enter", tick++ % 40 == 0 ? 1 : 0);
        }
        Input.Set("key:Enter", 0);
        Ticks(60);
        Assert.True(errors.Count == 0, $"{screen}: {string.Join('\n', errors)}");

        // Enter can skip the screen with the two captains before this loop notices it.
        bool IsSkipped() => screen == "MacthReady" && Launch.Instance is { IsPlaying: true };
    }

    /// <summary>Presses these keys one after another, with enough time for what each of them opens.</summary>
    static void Press(params string[] keys)
    {
        foreach (string key in keys) Tester.PressAndWait(key);
    }

    /// <summary>Confirms that the user wants to leave. "No" is selected first.</summary>
    void ConfirmLeaving()
    {
        WaitUntil(() => CmWaitView.Instance!.UIPanel!.Pages("CmTips").Name == "confirm",
            "The game did not ask for confirmation.");
        WaitUntilRead();
        Press("Left", "Enter");
    }

    /// <summary>Founds a club: plays from the first start, with an empty folder, to the home screen.</summary>
    async Task FoundClub()
    {
        await StartServer();
        App.Start(false);
        StartCommand.CreateBootScene();
        PressEnterUntil("NewClub");
        // The first episode of the story, and the first match after it.
        PressEnterUntil("Episode");
        PressEnterUntil("MacthReady");
        WaitUntil(() => Launch.Instance is { IsPlaying: true }, "The first match did not start.");
        Tester.ChooseInPause("Quit");
        ConfirmLeaving();
        PressEnterUntil("Result");
        PressEnterUntil("Home");
    }

    [Fact]
    public async Task EnterAloneLeadsFromTheFirstStartToASavedResult()
    {
        string news = Directory.CreateDirectory(Path.Combine(Www, "notice")).FullName;
        File.WriteAllText(Path.Combine(news, Path.GetFileName(new Uri(AppConst.NoticeUrl).LocalPath)),
            "{<name>Today</name><title></title><content>The grass is cut.</content>}");
        await FoundClub();
        PressEnterUntil("MacthReady");
        WaitUntil(() => Launch.Instance is { IsPlaying: true }, "The match did not start.");
        bool isAtHome = ((ScriptTable)Util.CallMethod("Season", "Fixture")![0]!).Get<bool>("home");
        Assert.Equal(isAtHome ? 0 : 1, Launch.Instance!.Match!.GetUserSide());
        static string GetPrompt() => CmWaitView.Instance!.UIPanel!.Pages("CmTips").Name;
        // An invitation during a match must not open a question that the next pass would answer.
        Util.CallMethod("Friends", "OnInvited", new Dictionary<string, object> { ["user"] = 7, ["name"] = "Ann" });
        Assert.NotEqual("confirm", GetPrompt());
        // The menu music stops for the match, and returns after it.
        Speaker music = Facade.AppGameManager.Require<Speaker>();
        Assert.Null(music.Sound);
        // Open the settings during the match.
        Tester.ChooseInPause("Settings");
        WaitUntil(() => Screen == "Settings", "The pause menu did not open the settings.");
        Press("Escape");
        WaitUntil(() => Screen == "" && MatchPanelView.Instance!.Menu.IsOpen, "The settings did not return to the pause menu.");
        // Give up, since whole matches have tests of their own. Meanwhile another day has begun.
        Settings.Set("Scripts/LuaFrameworkVORN_ChampionShipDayFinish", 20200101);
        Settings.Set("Scripts/LuaFrameworkVORN_NewsRead", "others");
        Tester.ChooseInPause("Quit");
        ConfirmLeaving();
        PressEnterUntil("Result");
        // The result is saved before it is shown, since the user can quit the game here.
        Assert.Contains("\"results\":[[", File.ReadAllText(Path.Combine(folder, "teamdata", "club.txt")));
        PressEnterUntil("Home");
        WaitUntil(() => music.Sound != null, "The menu music did not return.");
        Assert.Equal(1.0, Util.CallMethod("Season", "Played")![0]);

        // Unread news open by themselves.
        WaitUntil(() => NoticePanelView.Instance != null, "The news did not open.");
        WaitUntil(() => MainManager.Instance.GetBannerConfig() != "", "The titles of the news are missing.");
        Press("Enter");
        Assert.Null(NoticePanelView.Instance);

        // Regression: two handlers received Escape. One went back, and the other immediately asked whether to leave.
        Press("E", "Escape");
        Assert.Equal(("Home", "nothing"), (Screen, GetPrompt()));
        Press("Escape", "E");
        Assert.Equal(("Home", "confirm"), (Screen, GetPrompt()));
        Press("Escape");
        Assert.Equal(("Home", "nothing"), (Screen, GetPrompt()));

        // The local server may have run in another window that the user has closed. This window reconnects without asking.
        ServerConnection line = AppFacade.Instance.GetManager<NetworkManager>("NetworkManager")!.Connection;
        line.Break();
        WaitUntil(() => !line.IsConnected(), "The connection was not closed.");
        WaitUntil(
            () => line is { ServerType: ServerType.kGameServer } && line.IsConnected() && IsOnline || GetPrompt() != "nothing",
            "The game did not reconnect.");
        Assert.Equal((true, "Home", "nothing"), (IsOnline, Screen, GetPrompt()));

        // The same user signs in on a second screen. Regression: the two disconnected each other forever.
        using OnlinePlayer second = new("127.0.0.1", server!.Port, "redmoor") { Secret = UserIdentity.GetToken("") };
        second.SignIn();
        WaitUntil(() =>
        {
            second.Tick(new());
            return second.User != 0 && !IsOnline && !line.IsConnected();
        }, "The first screen was not signed out.");
        Ticks(300);
        Assert.Equal((false, "nothing"), (line.IsConnected(), GetPrompt()));
        Util.CallMethod("Screen", "Open", "Online");
        WaitUntil(() => Screen == "Online", "The list of friends did not open.");
        Press("R");
        WaitUntil(() => IsOnline, "The user could not reconnect.");

        // When users sign in again, they see their club next to the server.
        MainManager.Instance.ReLogin();
        WaitUntil(() => LoginPanelView.Instance?.UIPanel != null, "The login panel did not return.");
        Util.CallMethod("Network", "OnCSServerInfo");
        Widget known = LoginPanelView.Instance!.UIPanel!.Node.Require<ListView>("n42/n55").RowAt(0)!;
        Assert.NotEqual("", known.Node.Require<Text>("name").Value);
    }

    /// <summary>Each user finds the club that they have left, and not the other one's.</summary>
    [Fact]
    public async Task TwoUsersOfOneComputerHaveTheirOwnClubs()
    {
        await StartServer();
        App.Start(false);
        StartCommand.CreateBootScene();
        PressEnterUntil("NewClub");
        Util.CallMethod("ClubStorage", "Save");
        GameSDKManager account = AppFacade.Instance.GetManager<GameSDKManager>("GameSDKManager")!;
        SignOut(account.OnLogOut);
        // The first episode has not been played yet.
        PressEnterUntil("Episode");
        string token = account.GetToken(), club = account.GetClubOf(0);
        Assert.NotEqual("", club);
        // The guided tour begins. Its progress is saved in this user's club.
        Util.CallMethod("Screen", "Open", "Home");
        Ticks(100);
        SignOut(() => account.SwitchAccount(1));
        Assert.NotEqual(token, account.GetToken());
        PressEnterUntil("NewClub");
        SignOut(() => account.SwitchAccount(0));
        PressEnterUntil("Episode");
        Assert.Equal((token, true), (account.GetToken(), IsOnline));

        void SignOut(Action signOut)
        {
            signOut();
            Assert.False(IsOnline);
            WaitUntil(() => LoginPanelView.Instance is { Node.ActiveInTree: true }, "The login panel did not return.");
            Assert.Equal("", Screen);
            // Nobody is signed in again automatically.
            Ticks(120);
            Assert.NotNull(LoginPanelView.Instance);
        }
    }

    /// <summary>Regression: after one lost connection, users stayed offline until the next start.</summary>
    [Fact]
    public async Task ALostConnectionDuringSignInIsRestored()
    {
        await StartServer();
        App.Start(false);
        StartCommand.CreateBootScene();
        WaitUntil(() => MainManager.Instance is { LoadEnd: true }, "The login panel did not appear.");
        ServerConnection line = AppFacade.Instance.GetManager<NetworkManager>("NetworkManager")!.Connection;
        // Another copy of the game, which ran the local server, is closed. This one takes over, and its first connection is lost,
        // too.
        StopServer();
        bool broken = false;
        int tick = 0;
        try
        {
            WaitUntil(() =>
            {
                if (!broken && line is { ServerType: ServerType.kGameServer, IsAccepted: false } && line.IsConnected())
                {
                    line.Break();
                    broken = true;
                }
                Input.Set("key:Enter", tick++ % 40 == 0 ? 1 : 0);
                return Screen == "NewClub";
            }, "The user could not sign in.");
            Assert.True(broken);
            Assert.True(IsOnline);
        }
        finally
        {
            Input.Set("key:Enter", 0);
            LocalServer.Stop();
        }
    }

    /// <summary>Regression: when a friend's server was offline, Enter did nothing, without an explanation, and the game went on
    /// calling that server whatever the user selected.</summary>
    [Fact]
    public async Task UsersCanPlayLocallyWhenAFriendsServerIsOffline()
    {
        var previousResolver = TcpSocketClient.ResolveHost;
        TcpSocketClient.ResolveHost = (host, _) =>
            Task.FromResult<IPAddress[]>(host == "127.0.0.1" ? [IPAddress.Loopback] : []);
        try
        {
            await StartServer();
            AppConst.UseServer("friend.invalid");
            App.Start(false);
            StartCommand.CreateBootScene();
            WaitUntil(() => MainManager.Instance is { LoadEnd: true }, "The login panel did not appear.");
            // Skip the opening video, and accept the rules.
            for (int i = 0; i < 10 && !IsAsked(); i++) Press("Enter");
            Assert.True(IsAsked(), "The friend's offline server was not reported.");
            PlayLocally();

            // When users sign in again, the panel does not know any servers yet.
            MainManager.Instance.ServerID = 2;
            MainManager.Instance.ReLogin();
            WaitUntil(IsAsked, "It was not reported at the next sign-in.");
            PlayLocally();
        }
        finally { TcpSocketClient.ResolveHost = previousResolver; }

        static bool IsAsked() => CmWaitView.Instance!.UIPanel!.Pages("CmTips").Name == "confirm";

        // Agrees to play on this computer. One answer is enough, and it is saved.
        void PlayLocally()
        {
            WaitUntilRead();
            for (int i = 0; i < 100 && !LevelManager.inst!.InSceneMain(); i++, Thread.Sleep(50)) Press("Enter");
            // On a busy machine, the local server may start too late. Then the user plays offline.
            Assert.True(LevelManager.inst!.InSceneMain(), "The user could not sign in.");
            Assert.Equal(("127.0.0.1", "1"), (MainManager.Instance.IP, GameSettings.Instance.GetDefaultServerID()));
        }
    }

    /// <summary>Regression: when a friend's server stopped, "Reconnect" was the only button, and it did nothing.</summary>
    [Fact]
    public async Task UsersCanPlayOnWhenAFriendsServerStops()
    {
        bool isAway = false;
        var previousResolver = TcpSocketClient.ResolveHost;
        TcpSocketClient.ResolveHost = (_, _) => Task.FromResult<IPAddress[]>(isAway ? [] : [IPAddress.Loopback]);
        try
        {
            await StartServer();
            AppConst.UseServer("friend.invalid");
            App.Start(false);
            StartCommand.CreateBootScene();
            PressEnterUntil("NewClub");
            Assert.Equal((true, "friend.invalid"), (Util.CallMethod("Connection", "IsOnline")![0], MainManager.Instance.IP));
            isAway = true;
            AppFacade.Instance.GetManager<NetworkManager>("NetworkManager")!.Connection.Break();
            WaitUntil(() => GetPrompt() == "tips", "The lost connection was not reported.");
            WaitUntilRead();
            Press("Enter");
            WaitUntil(() => GetPrompt() == "confirm", "The game did not offer an alternative.");
            WaitUntilRead();
            Press("Escape");
            Assert.Equal(("nothing", "NewClub", false), (GetPrompt(), Screen, CmWaitView.Instance!.IsBlock()));
        }
        finally { TcpSocketClient.ResolveHost = previousResolver; }

        static string GetPrompt() => CmWaitView.Instance!.UIPanel!.Pages("CmTips").Name;
    }

    [Fact]
    public void AnotherProgramOnTheServersPortDoesNotBlockTheGame()
    {
        using TcpListener silent = new(IPAddress.Loopback, 0);
        silent.Start();
        AppConst.LoginServerPort = ((IPEndPoint)silent.LocalEndpoint).Port;
        App.Start(false);
        StartCommand.CreateBootScene();
        PressEnterUntil("NewClub");
    }

    [Fact]
    public async Task StoryEpisodesAndADrillLeadIntoTheirMatchesAndBack()
    {
        await FoundClub();

        foreach (int episode in (int[])[2, 3])
        {
            if (episode == 2) WinTheFifthMatch();
            else
            {
                // When an episode is opened from the menus, it has its own loading screen.
                Util.CallMethod("Screen", "Open", "Story");
                WaitUntil(() => Screen == "Story", "The list of episodes did not open.");
                Util.CallMethod("Game", "LoadStory", episode);
                WaitUntil(() => LoadingPanelView.Instance is { UIPanel.Visible: true }, "The loading screen did not appear.");
                // Keys that are pressed meanwhile open nothing else.
                Press("Escape", "Escape");
                Assert.NotEqual("Home", Screen);
            }
            WaitUntil(() => Screen == "Episode", $"Episode {episode} did not start.");
            PressEnterUntil("MacthReady");
            WaitUntil(() => Launch.Instance is { IsPlaying: true }, "The match of the episode did not start.");
            MatchSimulation match = Launch.Instance!.Match!;
            Assert.Equal((episode - 2, 1), (match.GetTeamStat(0), match.GetTeamStat(1)));
            Assert.NotEmpty(match.GetStoryDirector()!.GetTasks());
            // The episode's package is unloaded, since the match needs the memory.
            Assert.DoesNotContain("Episode", AtlasManager.inst!.Packages.Keys);
            Assert.NotNull(match.GetTeam(0)!.GetPlayerByDatabaseId(StoryMatchDirector.OwnPlayerId));
            if (episode == 2)
            {
                Tester.ChooseInPause("Quit");
                ConfirmLeaving();
            }
            else SimulateTheRest(match);
            PressEnterUntil("Result");
            PressEnterUntil("Episode");
            // The scouted player is shown after the episode.
            PressEnterUntil("Card");
        }

        Util.CallMethod("Screen", "Open", "Academy");
        WaitUntil(() => Screen == "Academy", "The academy did not open.");
        Util.CallMethod("CurrentMatch", "Begin", "drill", 14);
        // A drill has no opponent, so its loading screen leaves out the clubs: without crests and colours, they would be white
        // areas.
        Widget? sides = null;
        WaitUntil(() =>
            (sides = App.Root.All<Node>().FirstOrDefault(node => node.Name == "MatchLoadingPanel")?.Find<Widget>("sides"))
            != null, "The loading screen of the drill did not appear.");
        Assert.False(sides!.Visible);
        PressEnterUntil("MacthReady");
        WaitUntil(() => Launch.Instance is { IsPlaying: true, Lesson.Enable: true }, "The drill did not start.");
        for (int i = 0; i < 20 && Launch.Instance!.Lesson!.Scene == ""; i++) Press("Enter");
        Assert.Equal("14a", Launch.Instance!.Lesson!.Scene);
        Tester.ChooseInPause("Quit");
        ConfirmLeaving();
        WaitUntil(() => Screen == "Academy", "The game did not return to the academy.");

        // A cutscene can end a match, too.
        Util.CallMethod("CurrentMatch", "Begin", "practice");
        PressEnterUntil("MacthReady");
        WaitUntil(() => Launch.Instance is { IsPlaying: true }, "The practice match did not start.");
        Track cutscene = Track.Parse("film\n  end\n    exit ExitControlAsset length=1");
        new Node("film").Add<Director>(director => director.Timeline = cutscene).Play();
        WaitUntil(() => Screen == "Home", "The cutscene did not lead back to the home screen.");

        // Regression: after its lesson, practice had no button that ends it.
        Util.CallMethod("Event", "Brocast", "Learnt", "Kicks");
        Util.CallMethod("CurrentMatch", "Begin", "practice");
        PressEnterUntil("MacthReady");
        WaitUntil(() => Launch.Instance is { IsPlaying: true }, "The second practice match did not start.");
        Ticks(10);
        Press("Backspace");
        WaitUntil(() => Screen == "Result", "The practice match could not be ended.");
        Assert.True(errors.Count == 0, string.Join('\n', errors));
    }

    /// <summary>A cup moment, and a friendly in which the user selects the team: both start with a lesson, and continue as a
    /// normal match.</summary>
    [Fact]
    public async Task AMatchWithAnIntroductoryLessonContinuesNormally()
    {
        await FoundClub();
        foreach (var (kind, number, side) in new[] { ("moment", 3, 0), ("friendly", 0, 1) })
        {
            Util.CallMethod("CurrentMatch", "Begin", kind, number);
            PressEnterUntil("MacthReady");
            WaitUntil(() => Launch.Instance is { IsPlaying: true, Lesson.Enable: true }, $"The {kind} has no lesson.");
            Launch launch = Launch.Instance!;
            WaitUntil(() => launch.Lesson!.RecorderState == MatchRecorderState.Guide, $"The lesson of the {kind} did not start.");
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
            WaitUntil(() => match.GetMatchClock() > clock + 1000, $"The {kind} did not continue.");
            string own = match.GetTeam(side)!.GetTeamData().Name;
            launch.EndMatch(MatchEndType.MatchEnd);
            WaitUntil(() => Screen == "Result", $"The result of the {kind} was not shown.");
            // The result names the team that the user has selected.
            Assert.Equal(own, App.Root.All<Text>().First(text => text.Node.Name == $"name{side + 1}").Value);
            Util.CallMethod("CurrentMatch", "Leave", "Academy");
            WaitUntil(() => Screen == "Academy", $"The {kind} did not lead back to the academy.");
        }
        // Regression: if a match interrupted a guide, its speaker was rendered until the game was closed.
        WaitUntil(() => App.Root.All<Node>().Count(node => node.Name == "RenderImageCamera_n" && node.ActiveInTree) == 1,
            "Players of closed panels are still rendered.", 10);
        Assert.True(errors.Count == 0, string.Join('\n', errors));
    }

    [Fact]
    public async Task DevelopersCanSkipMatches()
    {
        await FoundClub();
        MainManager.Instance.IsSKIP_BATTLE = true;
        for (int round = 1; round <= 2; round++)
        {
            PressEnterUntil("Result");
            PressEnterUntil("Home");
            Assert.Equal((double)round, Util.CallMethod("Season", "Played")![0]);
        }
    }

    /// <summary>In the last cup moment, another club's players play in the name of the user's club.</summary>
    [Fact]
    public async Task LoanedPlayersPlayTheLastCupMoment()
    {
        await FoundClub();
        Util.CallMethod("CurrentMatch", "Begin", "moment", 12);
        PressEnterUntil("MacthReady");
        WaitUntil(() => Launch.Instance is { IsPlaying: true, Lesson.Enable: true }, "The moment has no lesson.");
        Launch launch = Launch.Instance!;
        TeamData own = launch.Match!.GetTeam(0)!.GetTeamData(), other = launch.Match.GetTeam(1)!.GetTeamData();
        int lender = Assert.Single(own.playerData.Select(player => player.ClubID).Distinct());
        Assert.DoesNotContain(other.playerData, player => player.ClubID == lender);
        Assert.Contains(lender, new[] { 14, 15 });
        launch.EndMatch(MatchEndType.MatchEnd);
        WaitUntil(() => Screen == "Result", "The result of the moment was not shown.");
        Assert.True(errors.Count == 0, string.Join('\n', errors));
    }

    /// <summary>Simulates the rest of the match. These goals are counted as usual, and the result lists their scorers.</summary>
    static void SimulateTheRest(MatchSimulation match)
    {
        for (int minute = 0; minute < 5; minute++) Util.CallMethod("MatchResult", "SimulateRest", minute);
        Launch.Instance!.EndMatch(MatchEndType.MatchEnd);
        int goals = match.GetTeamStat(0) + match.GetTeamStat(1);
        Assert.InRange(goals, 4, 40);
        Assert.Equal(goals, Enumerable.Range(0, 2).Sum(side => match.GetTeam(side)!.GetTeamData().GoalPlayName.Count));
    }

    /// <summary>Regression: the episode after this win was lost when the win also brought a scouted player, and the squad was
    /// full.</summary>
    void WinTheFifthMatch()
    {
        Util.CallMethod("Sample", "PlayFour");
        PressEnterUntil("MacthReady");
        WaitUntil(() => Launch.Instance is { IsPlaying: true }, "The fifth match did not start.");
        int side = Launch.Instance!.Match!.GetUserSide();
        Launch.Instance.Queue(match =>
        {
            for (int goal = 0; goal < 3; goal++) match.GetStatistics().AddGoalCount(side);
        });
        WaitUntil(() => Launch.Instance.Match!.GetTeamStat(side) == 3, "The goals were not counted.");
        AppFacade.Instance.SendMessageCommand(NotiConst.Match_End, (int)MatchEndType.MatchEnd);
        PressEnterUntil("Result");
        PressEnterUntil("Episode");
    }
}
