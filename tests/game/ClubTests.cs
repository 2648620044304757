using System.Globalization;
using System.Numerics;
using Benchmarks;
using Engine;
using LuaFramework;
using Simulation;

namespace Game.Tests;

/// <summary>The club's rules through whole careers, and every screen with every odd club.</summary>
public sealed class ClubTests(ITestOutputHelper output) : GameWithoutWindow
{
    /// <summary>The club's scripts and those of this folder.</summary>
    static ScriptEngine Scripts(params string[] folders)
    {
        Dictionary<string, string> files =
            folders.Prepend(LuaLoader.Sources!).Append(Path.Combine(GameContent.FindFolder(), "scripts"))
            .SelectMany(folder => Directory.EnumerateFiles(folder, "*.lua", SearchOption.AllDirectories))
            .ToDictionary(file => Path.GetFileNameWithoutExtension(file));
        return new(name => files.TryGetValue(name, out string? file) ? (File.ReadAllText(file), Path.GetFileName(file)) : null)
        {
            Patience = 300,
        };
    }

    /// <summary>The rules without any panel.</summary>
    internal static ScriptEngine Rules() => Scripts(Tests);

    static string Tests => Path.Combine(LuaLoader.Sources!, "..", "..", "tests", "game", "scripts");

    [Theory]
    [InlineData("beginner")]
    [InlineData("ordinary")]
    [InlineData("good")]
    public void CareersOfTenSeasonsNeverBreakAClub(string person)
    {
        using ScriptEngine scripts = Rules();
        Assert.InRange((double)scripts.CallFunction("Careers.Play", 4, 10, person)![4]!, 68, 92);
    }

    /// <summary>After five seasons there was once nothing left to want.</summary>
    [Fact, Trait("Speed", "slow")]
    public void ACareerStaysOpenForTenSeasons()
    {
        using ScriptEngine scripts = Rules();
        int careers = int.Parse(Environment.GetEnvironmentVariable("CAREERS") ?? "150", CultureInfo.InvariantCulture);
        double[] ordinary = Play("ordinary"), young = Play("ordinary", true);
        Assert.InRange(ordinary[0], 0.85, 1);
        Assert.InRange(ordinary[1], 0.2, 0.3);
        Assert.InRange(ordinary[2], 0.7, 0.95);

        // Promoted, champions, open, titles, strength.
        double[] Play(string person, bool young = false)
        {
            double[] end = [.. scripts.CallFunction("Careers.Play", careers, 10, person, young)!.Select(Convert.ToDouble)];
            output.WriteLine($"{person}, {young}: {string.Join("  ", end.Select(part => part.ToString("0.00")))}");
            return end;
        }
    }

    /// <summary>A friend's game may be a changed one: what it sends must neither be better than anybody can be nor stop this
    /// game.</summary>
    [Fact]
    public void NoMatchIsMadeWithASideThatNobodyCanHave()
    {
        using ScriptEngine scripts = Rules();
        Assert.Equal("", scripts.CallFunction("Cheats.Accepted")![0]);
        // What a club says of itself, nobody can check: so friends meet as equals.
        Assert.InRange(Assert.IsType<double>(scripts.CallFunction("Cheats.Ahead")![0]), -2, 2);
    }

    /// <summary>Whoever had the boy of the story in his eleven, or a sign in his club's name that nobody sees, could once play no
    /// friend.</summary>
    [Fact]
    public void WhomeverTheGameBringsMayPlayAgainstAFriend()
    {
        using ScriptEngine scripts = Rules();
        object?[] tried = scripts.CallFunction("Offers.Refused")!;
        Assert.Equal("", tried[0]);
        // All that men are made with has been among them.
        Assert.Equal((8.0, 21.0), (tried[1], tried[2]));
    }

    static void Found(ScriptEngine scripts) => scripts.CallFunction("Club.Found", new Dictionary<string, object>
    {
        ["slot"] = 9, ["name"] = "Testers", ["short"] = "TST", ["crest"] = 12, ["shirts"] = new[] { 6, 3, 1 }, ["captain"] = 9,
        ["seed"] = 1,
    });

    [Fact]
    public void EachTakesTheCornersOfHisSide()
    {
        using ScriptEngine scripts = Rules();
        Found(scripts);
        ScriptTable side = (ScriptTable)scripts.CallFunction("LineUp.Own")![0]!, men = side.Get<ScriptTable>("men")!;
        (side["left"], side["right"]) = (men.Get<ScriptTable>(3)!["id"], men.Get<ScriptTable>(2)!["id"]);
        TeamData team = ClubLineUp.Team(side, 0);
        Assert.Equal((team.playerData[2].DatabaseID, team.playerData[1].DatabaseID),
            (team.LeftCornerPlayerDatabaseID, team.RightCornerPlayerDatabaseID));
    }

    /// <summary>Where two friends disagree the server looks for itself, without a window and with the same scripts.</summary>
    [Fact]
    public void AServerPlaysTheMatchOfTwoClubsAgain()
    {
        using ScriptEngine scripts = Rules();
        Found(scripts);
        string own = (string)scripts.CallFunction("Friendly.Own")![0]!;
        const int pieces = 4000, step = 3000, oneMinute = 90;
        byte[] record = new byte[6 + 12 * pieces];
        BitConverter.TryWriteBytes(record.AsSpan(2), pieces);
        for (int i = 0; i < 2 * pieces; i++) record.AsSpan(10 + 6 * i, 2).Fill(255);
        // After a goal play goes on with the next of these.
        for (int i = 0; i < pieces; i += 50) record.AsSpan(6 + 12 * i, 12).Fill(255);
        Server.MatchDispute dispute = new(5, oneMinute, [own, own], [true, true], [record], step);

        string installed = GameContent.Instance.Folder;
        // Under another name they are read anew.
        using MatchJudge judge = new(filesOf: content => content == "update" ? Path.Combine(installed, ".") : null);
        Server.MatchVerdict verdict = Ask(dispute)!;
        Assert.NotNull(verdict.Goals);
        // As the second player's machine has it.
        MatchSimulation match = OnlineMatch.Make(5, oneMinute, 1, [true, true],
            [.. scripts.CallFunction("Friendly.Sides", own, own)!.Take(2).Cast<TeamData>()], true);
        OnlineMatch other = new(null, match, true);
        other.Receive(Server.MessageId.KickOff, new());
        other.Receive(Server.MessageId.Record, new(record[2..]));
        for (int i = 0; i < 1000 && match.AnnouncedEnd == MatchEndType.None; i++) other.Runner.Tick();
        Assert.Equal(match.SyncReports.Reports.First(report => report.Step == step).Sums, verdict.Sums);
        Assert.Equal([match.GetStatistics().GetGoalCount(0), match.GetStatistics().GetGoalCount(1)], verdict.Goals);
        // The two may have an update that only lies here.
        Assert.Equal(verdict.Sums, Ask(dispute with { Content = "update" })!.Sums);
        dispute = dispute with { Content = "update" };
        // Each match that was played again once stayed in memory for as long as the server ran.
        int handles = judge.Handles;
        for (int i = 0; i < 3; i++) Ask(dispute);
        Assert.InRange(judge.Handles, 0, handles);
        // A side that no game would have taken is no reason to play.
        Assert.Null(Ask(dispute with { LineUps = [own, own.Replace("\"style\":", "\"style\":99")] }));
        // A record that stops in the middle leads to no result.
        BitConverter.TryWriteBytes(record.AsSpan(2), 1000);
        Assert.Null(Ask(dispute with { Record = [record[..(6 + 12 * 1000)]] })!.Goals);

        // Who ends the server does not wait until all are played.
        BitConverter.TryWriteBytes(record.AsSpan(2), pieces);
        Task<Server.MatchVerdict?>[] waiting = [.. Enumerable.Range(0, 60).Select(_ => judge.Judge(dispute))];
        long before = Environment.TickCount64;
        judge.Dispose();
        Assert.InRange(Environment.TickCount64 - before, 0, 5000);
        Assert.All(waiting, one => Assert.True(one.IsCompletedSuccessfully));
        GameContent.Use(installed);

        Server.MatchVerdict? Ask(Server.MatchDispute about) => judge.Judge(about).Result;
    }

    /// <summary>A lesson may ask for them: they play in the person's place.</summary>
    [Fact]
    public void AnyClubCanLendItsMen()
    {
        using ScriptEngine scripts = Rules();
        scripts.CallFunction("Club.Found", new Dictionary<string, object>
        {
            ["slot"] = 9, ["name"] = "Testers", ["short"] = "TST", ["crest"] = 12, ["shirts"] = new[] { 6, 3, 1 },
            ["captain"] = 9, ["seed"] = 1,
        });
        TeamData lent = Assert.IsType<TeamData>(scripts.CallFunction("Game.CreateNPCTeamData", 5, 1)![0]);
        Assert.Equal(11, lent.playerData.Count);
        Assert.All(lent.playerData, man => Assert.Equal(5, man.ClubID));
        Assert.InRange(lent.playerData.Average(man => man.Power), 50, 90);
        Assert.Null(scripts.CallFunction("Game.CreateNPCTeamData", 99, 1)?.FirstOrDefault());
    }

    /// <summary>His friend had won, and he had played no match at all.</summary>
    [Fact]
    public void AMatchThatEndedWithoutHimCountsOnce()
    {
        using ScriptEngine scripts = Rules();
        Assert.Equal(["MatchMissed Ann 1 3; MatchMissed Ann 3 0", "1-0-1"], scripts.CallFunction("Away.Returns")!);
    }

    /// <summary>A goalless draw once showed as won.</summary>
    [Fact]
    public void AMomentShowsTheTasksThatWereDone()
    {
        using ScriptEngine scripts = Rules();
        Assert.Equal("--- 1-3 1-3 123", scripts.CallFunction("Tries.After", "0:1", "0:0", "2:1", "1:0")![0]);
    }

    /// <summary>A season of matches that were left at kick-off once made the eleven as strong as one that was played.</summary>
    [Fact]
    public void WhoLeavesAMatchEarlyHasLearntNothing()
    {
        using ScriptEngine scripts = Rules();
        Assert.Equal([true, 1.0, 1.0], scripts.CallFunction("Tries.Lost", false)!);
        Assert.Equal([false, 0.0, 1.0], scripts.CallFunction("Tries.Lost", true)!);
    }

    /// <summary>He once stayed on the bench until somebody noticed.</summary>
    [Fact]
    public void WhoWasBannedTakesHisPlaceAgain()
    {
        using ScriptEngine scripts = Rules();
        Assert.Equal(["another, he", true], scripts.CallFunction("Tries.Banned")!);
    }

    /// <summary>"From now on Juno plays for us", he read, and it was Mika.</summary>
    [Fact]
    public void WhoIsChosenLastPlaysForTheClub()
    {
        using ScriptEngine scripts = Rules();
        Assert.Equal(["Juno", 1.0], scripts.CallFunction("Tries.Boys")!);
    }

    [Fact]
    public void TheThirdYellowCardCostsAMatch()
    {
        using ScriptEngine scripts = Rules();
        Assert.Equal(["plays, plays, misses one, plays"], scripts.CallFunction("Tries.Booked")!);
    }

    [Theory, InlineData(1, 2, false), InlineData(-2, 1, true)]
    public void PenaltiesDecideACupMatchThatIsLevel(int lead, double round, bool isOut)
    {
        using ScriptEngine scripts = Rules();
        Assert.Equal([round, isOut], scripts.CallFunction("Tries.Penalties", lead)!);
    }

    /// <summary>The same man once came again after each win.</summary>
    [Fact]
    public void AFullSquadHearsOnlyOfSomebodyNewWhoWouldHelp()
    {
        using ScriptEngine scripts = Rules();
        const int wins = 20;
        object?[] told = scripts.CallFunction("Tries.Full", wins)!;
        Assert.InRange((double)told[0]!, 1, wins / 2);
        Assert.Equal(true, told[1]);
    }

    /// <summary>He read "Our own men" after the last match, took a scout's man, and never had the honour.</summary>
    [Fact]
    public void ATitleBelongsToThoseWhoHaveWonIt()
    {
        using ScriptEngine scripts = Rules();
        Assert.Equal(1.0, scripts.CallFunction("Tries.Homegrown")![0]);
    }

    /// <summary>"One day 80", a scout said of boys who then became 86.</summary>
    [Theory, InlineData(17), InlineData(18), InlineData(20), InlineData(23)]
    public void WhoAlwaysPlaysBecomesAsStrongAsWasPromised(int age)
    {
        using ScriptEngine scripts = Rules();
        Assert.InRange((double)scripts.CallFunction("Tries.Grown", age)![0]!, -1.5, 1.5);
    }

    /// <summary>Whoever kept a scout's man waiting could have him years later, as young as ever.</summary>
    [Fact]
    public void WhoWaitsForAnAnswerGetsOlder()
    {
        using ScriptEngine scripts = Rules();
        Assert.Equal("30 31 32 33 34 gone", scripts.CallFunction("Tries.Waiting", 6)![0]);
    }

    /// <summary>Whoever let all others go, or had them banned, saw one as a forward.</summary>
    [Fact]
    public void NoKeeperPlaysInTheField()
    {
        using ScriptEngine scripts = Rules();
        Assert.Equal([0.0, 0.0], scripts.CallFunction("Tries.Keepers")!);
    }

    /// <summary>The line-up's page says "worth 70%", and the match knew nothing of it.</summary>
    [Fact]
    public void WhoPlaysOutOfHisPlaceIsWorthLess()
    {
        using ScriptEngine scripts = Rules();
        Assert.InRange((double)scripts.CallFunction("Tries.Misplaced")![0]!, 0.65, 0.85);
    }

    /// <summary>Who had played longer once won against every newcomer.</summary>
    [Fact]
    public void FriendsMeetAsEquals()
    {
        using ScriptEngine scripts = Rules();
        Assert.InRange((double)scripts.CallFunction("Tries.Friends")![0]!, -1, 1);
    }

    /// <summary>Each town has three of them, and whoever was chosen leads.</summary>
    [Fact]
    public void WhoWasChosenLeadsTheClub()
    {
        using ScriptEngine scripts = Rules();
        Assert.Equal("24 of 24", scripts.CallFunction("Tries.Leaders")![0]);
    }

    /// <summary>For those who tune the rules: CAREERS=3 prints three of them.</summary>
    [Fact]
    public void TheCourseOfACareerCanBeRead()
    {
        using ScriptEngine scripts = Rules();
        int careers = int.Parse(Environment.GetEnvironmentVariable("CAREERS") ?? "1", CultureInfo.InvariantCulture);
        for (int career = 1; career <= careers; career++)
        {
            string course = (string)scripts.CallFunction("Careers.Course", career, 10)![0]!;
            Assert.Equal(10, course.Split('\n').Length);
            output.WriteLine($"{course}\n");
        }
    }

    sealed class Moves : IMatchView
    {
        public readonly List<(int Side, string Name)> Seen = [];
        void IMatchView.Show(in MatchSignal signal)
        {
            if (signal.Kind == MatchSignalKind.RoutineActivated && signal.Record is TacticRoutineInfo move)
                Seen.Add((move.teamId, move.name));
        }
    }

    /// <summary>What the line-up's page promises.</summary>
    [Fact, Trait("Speed", "slow")]
    public void MovesThatWereChosenComeOffInMatches()
    {
        LuaManager scripts = OpenMenus();
        scripts.CallFunction("Sample.Show", "Usual", "Home");
        scripts.CallFunction("Sample.Choose", 1001, 1002, 1003);
        MatchDataManager data = AppFacade.Instance.GetManager<MatchDataManager>("MatchDataManager")!;
        Moves view = new();
        for (uint seed = 1; seed <= 6; seed++)
        {
            scripts.CallFunction("Sample.Teams");
            // A coach stands beside his own side only.
            MatchSimulation match =
                new(GameContent.Instance.Options(seed) with { UserSide = 0 }, data.GetTeamData(0), data.GetTeamData(1));
            MatchRunner runner = new(match, new Hands(match, (int)seed, true));
            while (!match.IsGameOver())
            {
                runner.Tick();
                match.View.DispatchQueued(view);
            }
        }
        foreach (string move in (string[])["Move1001", "Move1002", "Move1003"]) Assert.Contains((0, move), view.Seen);
        // The other side has practised nothing.
        Assert.DoesNotContain(view.Seen, seen => seen.Side == 1);
    }

    /// <summary>With the menus' scripts, but no window and no server.</summary>
    static LuaManager OpenMenus()
    {
        ScreenCommand.Open([]);
        return AppFacade.Instance.GetManager<LuaManager>("LuaManager")!;
    }

    /// <summary>On this page, once it stands.</summary>
    static LuaManager OpenMenus(string screen, string club = "Usual")
    {
        LuaManager scripts = OpenMenus();
        scripts.CallFunction("Sample.Show", club, screen);
        Ticks(70);
        return scripts;
    }

    /// <summary>Also one that came with something to show.</summary>
    [Theory, InlineData("Home", "Home", "answer/name"), InlineData("Result Won", "Result", "score/name2")]
    public void WhoWorksOnAScreenSeesItAsItIsNow(string opened, string screen, string text)
    {
        // A test before may have only played.
        AppConst.IsEditModel = true;
        OpenMenus(opened);
        Text Shown() => PanelManager.Parent.Need<Text>($"{screen}Panel/{text}");
        Text before = Shown();
        string reads = before.Value;
        before.Value = "";
        PanelManager.CallFunc("ScriptsChanged");
        Assert.Equal(reads, before.Value);
        PanelManager.CallFunc("ContentChanged");
        Ticks(10);
        Assert.False(before.IsAlive);
        Assert.Equal(reads, Shown().Value);
        Assert.Empty(complaints);
        // It was once built somewhere else, and F5 did nothing.
        Assert.True(File.Exists(DebugMgr.FindTool()));
    }

    /// <summary>Shirts and words come in a package of their own. What came with the game counts first.</summary>
    [Fact]
    public void AnUpdateBringsShirtsAndSaysOnceWhatIsNew()
    {
        string folder = Directory.CreateTempSubdirectory("update").FullName;
        string package = Directory.CreateDirectory(Path.Combine(folder, Releases.New)).FullName;
        string shirts = Path.Combine(GameContent.FindFolder(), "PlayerModel", "Shirt", "Low_n");
        File.Copy(Path.Combine(shirts, "shirt_red.png"), Path.Combine(package, "shirt_gold.png"));
        File.Copy(Path.Combine(shirts, "shirt_red.png"), Path.Combine(package, "shirt_blue.png"));
        File.WriteAllText(Path.Combine(package, "New.txt"), "Golden shirts.\n----\n金色球衣。");
        try
        {
            Assets.AddFolder(folder);
            LuaManager scripts = OpenMenus("Home");
            AppConst.DebugMode = false;
            PlayerModelManager men = LuaHelper.GetPlayerModelManager()!;
            Assert.Null(men.GetTeamShirtorLogo("PlayerModel/Shirt/Low_n/shirt_gold", "shirt_gold.tga"));
            men.LoadTeamLogoAndShirtAB();
            Ticks(200, () => men.teamLogoAndShirtABLoaded);
            Assert.NotNull(men.GetTeamShirtorLogo("PlayerModel/Shirt/Low_n/shirt_gold", "shirt_gold.tga"));
            Assert.Same(Assets.Load<Texture>("PlayerModel/Shirt/Low_n/shirt_blue"),
                men.GetTeamShirtorLogo("PlayerModel/Shirt/Low_n/shirt_blue", "shirt_blue.tga"));

            // Who has just begun has nothing to compare with.
            scripts.CallFunction("Game.TellNew");
            Assert.False(MessageBox.IsOpen);
            AppFacade.Instance.AddManager<VersionManager>("VersionManager");
            App.Tick();
            scripts.CallFunction("Game.TellNew");
            Assert.Equal("Golden shirts.", PanelManager.Parent.Need<Text>("MessageBoxPanel/n2/n6").Value);
            Assert.True(MessageBox.Leave());
            scripts.CallFunction("Game.TellNew");
            Assert.False(MessageBox.IsOpen);
            men.Clear();
            Assert.Null(men.LoadGoFromHotFixAB("New"));
        }
        finally
        {
            AppFacade.Instance.RemoveManager("VersionManager");
            AppConst.DebugMode = true;
            Assets.RemoveFolder(folder);
            Directory.Delete(folder, true);
        }
    }

    [Fact]
    public void EveryKindOfMatchFindsItsSidesWithEveryOddClub()
    {
        LuaManager scripts = OpenMenus();
        MatchDataManager data = AppFacade.Instance.GetManager<MatchDataManager>("MatchDataManager")!;
        foreach (string club in (string[])["Usual", "Fresh", "Full", "Few", "Banned", "Lost", "Won", "Over"])
            foreach (var (kind, number) in new[]
                { ("league", 0), ("cup", 0), ("moment", 3), ("practice", 0), ("story", 2), ("first", 0), ("drill", 13) })
            {
                scripts.CallFunction("Sample.Teams", kind, number, club);
                Assert.True(complaints.Count == 0, $"{kind}, {club}: {string.Join('\n', complaints)}");
                // Beginners are helped.
                Assert.Equal(kind == "first" || kind == "league" && club == "Fresh", GameSettings.Instance.TutorialEnable);
                for (int side = 0; side < 2; side++)
                {
                    List<PlayerData> men = data.GetTeamData(side).playerData;
                    Assert.Equal(TeamData.SlotCount, men.Select(man => man.DatabaseID).Distinct().Count());
                    Assert.Equal(1,
                        men.Count(man => man.Currole == (int)PlayerRole.GK && man.RoleList.Contains((int)PlayerRole.GK)));
                }
            }
    }

    /// <summary>The best forward of all once watched how a winger played three a side.</summary>
    [Fact]
    public void WhereFewPlayTheBestDo()
    {
        LuaManager scripts = OpenMenus();
        MatchDataManager data = AppFacade.Instance.GetManager<MatchDataManager>("MatchDataManager")!;
        scripts.CallFunction("Sample.Teams", "cup", 0, "Usual");
        Assert.Equal([1, 6, 9], GameSettings.Instance.MatchPlayer1);
        for (int side = 0; side < 2; side++)
        {
            List<PlayerData> men = data.GetAllLineUpPlayerData(side);
            PlayerData forward = data.GetPlayerData(side, 8);
            Assert.Contains((int)PlayerRole.CF, forward.RoleList);
            Assert.Equal(men.Where(man => man.RoleList.Contains((int)PlayerRole.CF)).Max(man => man.Power), forward.Power);
            Assert.Contains(data.GetTeamData(side).LeaderDatabaseID,
                GameSettings.Instance.MatchPlayer1.Select(place => men[place - 1].DatabaseID));
        }
    }

    /// <summary>Else it would pay to leave before the third goal falls.</summary>
    [Fact]
    public void WhoGivesUpLosesByThreeGoalsAtLeast()
    {
        LuaManager scripts = OpenMenus();
        foreach (var (goals, others, given) in new[] { (2, 0, "0:3"), (0, 1, "0:3"), (1, 5, "1:5") })
            Assert.Equal(given, string.Join(':', scripts.CallFunction("Matches.Conceded", goals, others)!));
    }

    [Fact]
    public void WhoLosesTwiceIsAskedOnceWhetherOthersWouldSuitHimBetter()
    {
        LuaManager scripts = OpenMenus();
        GameSettings.Instance.SetMatchDifficulty(2);
        scripts.CallFunction("Sample.Show", "Beaten", "Home");
        Ticks(70);
        Assert.True(CmWaitView.Instance!.IsAsking);
        Press("key:Enter");
        Assert.Equal(1, GameSettings.Instance.MatchDifficulty);
        GameSettings.Instance.SetMatchDifficulty(2);
        foreach (string screen in (string[])["League", "Home"])
        {
            scripts.CallFunction("Screen.Open", screen);
            Ticks(70);
        }
        Assert.False(CmWaitView.Instance.IsAsking);
        Assert.True(complaints.Count == 0, string.Join('\n', complaints));
    }

    /// <summary>He once stood among his men, where Enter swaps them.</summary>
    [Fact]
    public void EnterAloneTakesAScoutsManIntoAFullSquadAndLeadsHome()
    {
        LuaManager scripts = OpenMenus("Card", "Full");
        Press("key:Enter", after: 70);
        Assert.True(CmWaitView.Instance!.IsAsking);
        Press("key:Enter", after: 70);
        Assert.Equal("Home", scripts.CallFunction("Screen.Name")![0]);
        Assert.True(complaints.Count == 0, string.Join('\n', complaints));
    }

    /// <summary>The result of a match is saved before it shows.</summary>
    [Fact]
    public void AFullDiskDoesNotStopTheGame()
    {
        LuaManager scripts = OpenMenus();
        string folder = Directory.CreateTempSubdirectory("club").FullName;
        string club = Path.Combine(folder, "teamdata", "club.txt");
        try
        {
            scripts.CallFunction("Sample.Show", "Usual", "Home");
            Settings.File = Path.Combine(folder, "settings.txt");
            scripts.CallFunction("Club.Save");
            string first = File.ReadAllText(club);
            // Nobody can write a file where a folder stands.
            Directory.CreateDirectory(club + ".new");
            scripts.CallFunction("Club.Save");
            Assert.Equal(first, File.ReadAllText(club));
            // There is room again. What lies there is no other window's club, which would be kept beside his own.
            Directory.Delete(club + ".new");
            scripts.CallFunction("Club.Save");
            Assert.NotEqual(first, File.ReadAllText(club));
            Assert.False(File.Exists(Path.ChangeExtension(club, null) + "-before.txt"));
            Assert.Empty(complaints);
        }
        finally
        {
            Settings.File = null;
            Directory.Delete(folder, true);
        }
    }

    /// <summary>Whoever has the game open twice once lost in one window what he had won in the other.</summary>
    [Fact]
    public void WhoComesBackToAWindowFindsWhatHeHasPlayedInAnother()
    {
        LuaManager scripts = OpenMenus();
        string folder = Directory.CreateTempSubdirectory("club").FullName;
        try
        {
            scripts.CallFunction("Sample.Show", "Usual", "Home");
            Ticks(70);
            Settings.File = Path.Combine(folder, "settings.txt");
            scripts.CallFunction("Club.Save");
            string club = Path.Combine(folder, "teamdata", "club.txt");
            File.WriteAllText(club, File.ReadAllText(club).Replace("\"rev\":1", "\"rev\":2").Replace("Ironquay", "Saltmere"));
            scripts.CallFunction("Network.LookForNewer");
            Ticks(70);
            Assert.Equal("Saltmere", scripts.CallFunction("Club.Town", 12)![0]);
            // Both have played on: the one that is written over lies beside the other.
            scripts.CallFunction("Club.Save");
            File.WriteAllText(club, File.ReadAllText(club).Replace("Saltmere", "Jorvale"));
            scripts.CallFunction("Network.LookForNewer");
            scripts.CallFunction("Club.Save");
            Assert.Contains("Saltmere", File.ReadAllText(club));
            Assert.Contains("Jorvale", File.ReadAllText(Path.ChangeExtension(club, null) + "-before.txt"));
            Assert.True(complaints.Count == 0, string.Join('\n', complaints));
        }
        finally
        {
            Settings.File = null;
            Directory.Delete(folder, true);
        }
    }

    /// <summary>They would be filmed during the match, and their lamps make the grass white.</summary>
    [Theory]
    [InlineData("Home")]
    [InlineData("Academy")]
    [InlineData("Evening 2")]
    public void NobodyOfTheMenusStaysWhenTheyClose(string screen)
    {
        LuaManager scripts = OpenMenus();
        scripts.CallFunction("Sample.Show", "Usual", screen);
        Ticks(60);
        PlayerModelManager men = AppFacade.Instance.GetManager<PlayerModelManager>("PlayerModelManager")!;
        Assert.Contains(men.Node.All<Camera>(), camera => camera.Node.ActiveInTree);
        scripts.CallFunction("Screen.Close");
        Ticks(60);
        Assert.DoesNotContain(men.Node.All<Camera>(), camera => camera.Node.ActiveInTree);
    }

    /// <summary>He stood behind the others while everybody read who he is.</summary>
    [Fact]
    public void WhoeverIsIntroducedComesForwardAndGoesBackToHisPlace()
    {
        LuaManager scripts = OpenMenus();
        scripts.CallFunction("Sample.Show", "Usual", "Evening 1");
        Ticks(10);
        DialogueHelper stage = DialogueHelper.Current!;
        Widget mika = stage.Node.Need<Widget>("ActorPlayer/Actor_Mika");
        Vector2 at = mika.At, size = mika.Size;
        stage.ShowActorInfo(3, "Mika", "pos1");
        Ticks(60);
        Assert.True(mika.Size.X > size.X + 200 && mika.Node.Parent!.Name != "ActorPlayer", $"{mika.Size}");
        Assert.True(stage.Node.Need<Image>("blur").Visible);
        Ticks(120);
        stage.Node.All<PlayerInfoHelper>().Single().Close();
        Ticks(60);
        Assert.Equal(("ActorPlayer", at, size), (mika.Node.Parent!.Name, mika.At, mika.Size));
        Assert.False(stage.Node.Need<Image>("blur").Visible);
        // Whoever leaves while somebody is on the card leaves nobody behind.
        stage.ShowActorInfo(4, "Juno", "pos2");
        scripts.CallFunction("Screen.Close");
        Ticks(30);
        Assert.Empty(complaints);
    }

    /// <summary>All that was said after it stood elsewhere.</summary>
    [Fact]
    public void ASentenceInTheMiddleLeavesTheNextOnesInTheirPlace()
    {
        OpenMenus().CallFunction("Sample.Show", "Usual", "Evening 1");
        Ticks(10);
        DialogueHelper stage = DialogueHelper.Current!;
        Text line = stage.Node.Need<Text>("talk/line");
        (Align, Vector2) usual = (line.Align, line.Size);
        stage.SetTextCentered(true);
        Assert.Equal(Align.Top | Align.Center, line.Align);
        stage.SetTextCentered(false);
        Assert.Equal(usual, (line.Align, line.Size));
    }

    /// <summary>A friend's match called him away while he read, and it lay on the pitch.</summary>
    [Fact]
    public void ALetterStaysInTheMenus()
    {
        LuaManager scripts = OpenMenus("Home");
        scripts.CallFunction("Screen.Letter", "While you were away", new[] { "Ann 2:1" });
        // It lies over the tabs, too.
        Click(List("/tabs").RowAt(2)!);
        Assert.Equal((true, "Home"), (MessageBox.IsOpen, scripts.CallFunction("Screen.Name")![0]));
        scripts.CallFunction("Game.LeaveSceneMain");
        Assert.False(MessageBox.IsOpen);
    }

    /// <summary>Whoever presses a key for another screen must not wait: a sixth of a second at most, with what it is made
    /// of.</summary>
    [Fact]
    public void AScreenStandsAtOnce()
    {
        const int most = 9;
        LuaManager scripts = OpenMenus("Home");
        foreach (string screen in (string[])["Squad", "League", "Cup", "Academy", "Online", "Story", "Settings", "Home"])
        {
            scripts.CallFunction("Screen.Open", screen);
            int ticks = 0;
            while (ticks < 60 && !screen.Equals(scripts.CallFunction("Screen.Name")![0])) (ticks, _) = (ticks + 1, Tick());
            Assert.True(ticks <= most, $"{screen} takes {ticks} ticks.");
        }

        static bool Tick()
        {
            App.Tick();
            return true;
        }
    }

    [Fact]
    public void AShirtChangesPlacesWithWhomItIsDraggedTo()
    {
        LuaManager scripts = OpenMenus("Squad LineUp");
        (int kovarin, int adeyra) = (Place(9), Place(10));
        Drag(Middle("Kovarin"), Middle("Adeyra"));
        Assert.Equal((adeyra, kovarin), (Place(9), Place(10)));
        // Beside a man is near enough; on the list of formations there is nobody.
        Drag(Middle("Varrow"), Middle("Kovarin") + new Vector2(40, 0));
        Assert.Equal((0, adeyra), (Place(9), Place(14)));
        Drag(Middle("Adeyra"), new(120, 250));
        Assert.Equal(kovarin, Place(10));
        Assert.True(complaints.Count == 0, string.Join('\n', complaints));

        int Place(int man) => Convert.ToInt32(scripts.CallFunction("LineUp.Place", man) is [{ } place, ..] ? place : 0);

        static Vector2 Middle(string man)
        {
            Widget shirt =
                App.Root.All<Text>().First(text => text.Node.Name == "name" && text.Value == man
                    && text.Node.Parent!.Find("cloth") != null).Node.Parent!.Need<Widget>();
            return shirt.ToScreen(shirt.Size / 2);
        }

        static void Drag(Vector2 from, Vector2 to)
        {
            foreach (var (part, held) in new[] { (0f, false), (0, true), (0.2f, true), (0.6f, true), (1, true), (1, false) })
            {
                Engine.Touch.Move(Input.Pointers[0], Vector2.Lerp(from, to, part), held);
                App.Tick();
            }
            Ticks(30);
        }
    }

    [Theory]
    [InlineData("Settings Match", "SettingsPanel/list/row", "value")]
    [InlineData("Squad LineUp", "SquadPanel/lineup/style", "title")]
    public void AClickOnTheLeftArrowGoesBack(string screen, string place, string text)
    {
        OpenMenus(screen);
        Widget row = App.Root.All<Widget>().First(widget => widget.Node.Path.EndsWith(place, StringComparison.Ordinal));
        row.Focused = true;
        Ticks(5);
        string before = Now();
        Click(row.Node.Need<Widget>("less"));
        Assert.NotEqual(before, Now());
        Click(row.Node.Need<Widget>("more"));
        Assert.Equal(before, Now());
        Assert.True(complaints.Count == 0, string.Join('\n', complaints));

        string Now() => row.Node.Need<Text>(text).Value;
    }

    /// <summary>A slip at the founding once stayed for ever.</summary>
    [Fact]
    public void AClubCanHaveAnotherName()
    {
        LuaManager scripts = OpenMenus("Settings About");
        ListView list = List("SettingsPanel/list");
        Click(list.RowAt(4)!);
        Text name = App.Root.All<Text>()
            .First(text => text.Node.Path.EndsWith("SettingsPanel/name/text", StringComparison.Ordinal));
        name.Value = "  ";
        Click(name.Node.Parent!.Need<Widget>("go"));
        Assert.True(name.Node.Parent!.Need<Widget>().Visible);
        name.Value = " [Red] <Moor";
        Click(name.Node.Parent!.Need<Widget>("go"));
        Assert.False(name.Node.Parent!.Need<Widget>().Visible);
        Assert.Equal("Red Moor", scripts.CallFunction("Club.Town", 12)![0]);
        Assert.True(complaints.Count == 0, string.Join('\n', complaints));
    }

    /// <summary>Keys were named to who never touched them, and his first click on a row changed nothing that he could
    /// see.</summary>
    [Fact]
    public void WhoUsesTheMouseSeesButtonsAndWhatHisClickIsGoodFor()
    {
        OpenMenus("Academy");
        Image cap = List("/hints").RowAt(0)!.Node.Need<Image>("key");
        Assert.True(cap.Node.Need<Text>("title").Visible);
        Vector2 before = List("/hints").RowAt(1)!.At;
        Press("mouse:Left");
        Assert.False(cap.Node.Need<Text>("title").Visible);
        // Nothing moves away under his hand.
        Assert.Equal(before, List("/hints").RowAt(1)!.At);
        float dark = cap.Color.W;
        Click(List("AcademyPanel/list").RowAt(0)!);
        Assert.True(cap.Color.W > dark);
        Press("key:N");
        Assert.True(cap.Node.Need<Text>("title").Visible);
        Assert.True(complaints.Count == 0, string.Join('\n', complaints));
    }

    /// <summary>Two men once changed places when somebody clicked on one after the other.</summary>
    [Fact]
    public void WhoClicksOnMenOnlyLooksAtThemUntilHeChoosesToSwap()
    {
        OpenMenus("Squad Men");
        ListView men = List("SquadPanel/men/list");
        string second = men.RowAt(1)!.Title, fourth = men.RowAt(3)!.Title;
        Click(men.RowAt(1)!);
        Click(men.RowAt(3)!);
        Assert.Equal((second, fourth), (men.RowAt(1)!.Title, men.RowAt(3)!.Title));
        Click(List("/hints").RowAt(0)!);
        Click(men.RowAt(1)!);
        Assert.Equal((fourth, second), (men.RowAt(1)!.Title, men.RowAt(3)!.Title));
        Assert.True(complaints.Count == 0, string.Join('\n', complaints));
    }

    static ListView List(string place) =>
        App.Root.All<ListView>().First(list => list.Node.Path.EndsWith(place, StringComparison.Ordinal));

    /// <summary>One click once began a match before anybody had read what it was about.</summary>
    [Fact]
    public void TheFirstClickOnAMomentOnlyLooksAtIt()
    {
        LuaManager scripts = OpenMenus("Cup Moments");
        ListView moments = List("CupPanel/moments/list");
        foreach (int row in (int[])[4, 2]) Click(moments.RowAt(row)!);
        Assert.Equal(false, scripts.CallFunction("MatchModule.IsQualify")![0]);
        Click(moments.RowAt(2)!);
        Assert.Equal(true, scripts.CallFunction("MatchModule.IsQualify")![0]);
    }

    [Fact]
    public void FiguresStandOnTheSideWhoseTheyAre()
    {
        LuaManager scripts = OpenMenus("Result");
        ScriptTable figures = ((ScriptTable)scripts.CallFunction("Screen.Now")![0]!).Get<ScriptTable>("report")!
            .Get<ScriptTable>("figures")!;
        Node row = PanelManager.Parent.Need<Node>("ResultPanel/figures/row1");
        Assert.Equal((figures.Get<string>(1), figures.Get<string>(2)),
            (row.Need<Text>("left").Value, row.Need<Text>("right").Value));

        scripts.CallFunction("Sample.Show", "Usual", "League");
        Ticks(70);
        ScriptTable first = ((ScriptTable)scripts.CallFunction("Season.Table")![0]!).Get<ScriptTable>(1)!;
        ListView table = PanelManager.Parent.Need<ListView>("LeaguePanel/table/list");
        Assert.Equal($"+{first.Get<int>("difference")}", table.RowAt(0)!.Node.Need<Text>("goals").Value);
    }

    /// <summary>"2nd in League 2" stood there, and nobody knew that it was enough.</summary>
    [Theory]
    [InlineData("Won", "Honour202")]
    [InlineData("Up", "EndsUp")]
    [InlineData("Down", "EndsDown")]
    public void TheLastResultSaysWhatTheSeasonHasBrought(string club, string text)
    {
        OpenMenus().CallFunction("Sample.Show", club, "Result");
        Ticks(5);
        Text title = App.Root.All<Text>()
            .First(one => one.Node.Path.EndsWith("ResultPanel/next/title", StringComparison.Ordinal));
        Assert.Equal(LTLocalization.GetText(text), title.Value);
    }

    /// <summary>The marker once walked on behind the other screen, and the map stayed enlarged.</summary>
    [Fact]
    public void WhoTurnsBackOnTheRoadToAMatchFindsTheMapAsItWas()
    {
        LuaManager scripts = OpenMenus();
        scripts.CallFunction("Sample.Show", "Usual", "League");
        Ticks(400);
        Vector3 home = Map().player!.Position;
        scripts.CallFunction("Screen.Open", "Home");
        Ticks(30);
        scripts.CallFunction("Screen.Open", "League", "Play");
        Ticks(40);
        Assert.NotEqual(home, Map().player!.Position);
        scripts.CallFunction("Screen.Open", "Squad");
        Ticks(400);
        scripts.CallFunction("Screen.Open", "League");
        Ticks(400);
        Assert.InRange(Vector3.Distance(home, Map().player!.Position), 0, 0.01);
        Assert.Equal(1, Map().map!.Scale.X);
        Assert.Single(App.Root.All<Node>(), node => node.Parent?.Name == "flags");
        Assert.True(complaints.Count == 0, string.Join('\n', complaints));

        static MapView Map() => App.Root.All<MapView>().Single(map => map.Node.ActiveInTree);
    }

    /// <summary>The key that went on in the tour once changed the formation, too.</summary>
    [Fact]
    public void WhoDoesWhatTheCoachSaysHasTwoMenSwappedAndNothingElse()
    {
        LuaManager scripts = OpenMenus();
        scripts.CallFunction("Sample.Show", "Fresh", "Squad LineUp");
        Ticks(90);
        string before = LineUp();
        foreach (string key in (string[])["Enter", "Right", "Enter"]) Press("key:" + key, after: 60);
        string swapped = LineUp();
        Assert.NotEqual(before, swapped);
        Assert.Contains(App.Root.All<Text>(), text => text.Value == LTLocalization.GetText("GuideLineUp2"));
        Press("key:Enter", after: 60);
        Assert.Contains(App.Root.All<Text>(), text => text.Value == LTLocalization.GetText("GuideLineUp3"));
        Press("key:Enter", after: 60);
        Assert.Equal(swapped, LineUp());
        Assert.DoesNotContain(App.Root.All<Node>(), node => node.Name == "LineUp");
        Assert.True(complaints.Count == 0, string.Join('\n', complaints));

        string LineUp() => (string)scripts.CallFunction("Friendly.Own")![0]!;
    }

    /// <summary>The centre forward once stood where no arrow led.</summary>
    [Theory]
    [InlineData("Usual", 17)]
    [InlineData("Full", 7)]
    [InlineData("Full", 11)]
    public void WhoeverIsPickedUpCanBeCarriedToEveryManWithTheArrows(string club, int picked)
    {
        OpenMenus("Squad LineUp", club);
        Node shirts = App.Root.All<Node>().First(node => node.Path.EndsWith("lineup/shirts", StringComparison.Ordinal));
        Widget[] men = [.. shirts.Children.Select(shirt => shirt.Need<Widget>())];
        men[picked].Focused = true;
        Ticks(3);
        Press("key:Enter");
        Assert.False(men[picked].Touchable);
        HashSet<Widget> reached = [Focus.Now!];
        Queue<Widget> open = new(reached);
        while (open.TryDequeue(out Widget? from))
            foreach (string arrow in (string[])["Left", "Right", "Up", "Down"])
            {
                from.Focused = true;
                Ticks(3);
                Press("key:" + arrow);
                if (reached.Add(Focus.Now!)) open.Enqueue(Focus.Now!);
            }
        Assert.Equal([men[picked]], men.Except(reached));
    }

    public static TheoryData<string> Screens =>
        ["Home", "Squad Men", "Squad LineUp", "Squad Shirts", "League", "League Honours", "Cup Cup", "Cup Moments", "Academy",
        "Online", "Story", "Settings Match", "Settings Picture", "Settings Sound", "Settings Keys", "Settings About", "Card",
        "Result", "Found", "Eleven 14", "MatchLoading", "Evening 1", "Evening 2", "Evening 3"];

    [Theory]
    [MemberData(nameof(Screens))]
    public void EveryScreenOpensWithEveryOddClub(string screen)
    {
        LuaManager scripts = OpenMenus();
        foreach (string club in (string[])["Usual", "Fresh", "Full", "Few", "Banned", "Lost", "Won", "Over", "Third"])
        {
            scripts.CallFunction("Sample.Show", club, screen);
            // Whatever moves has ended by then.
            Ticks(70);
            Assert.True(complaints.Count == 0, $"{screen}, {club}: {string.Join('\n', complaints)}");
        }
    }

    /// <summary>Two things at most, and nothing in which another was as good.</summary>
    [Fact]
    public void TheBestManIsPraisedForWhatHeDidMost()
    {
        PlayerData[] men = [.. Enumerable.Range(1, 3).Select(id => new PlayerData(GameContent.Instance.Tables, id))];
        foreach (PlayerData man in men) man.AddSteals();
        men[0].AddSteals();
        men[1].AddSteals();
        men[0].AddSaves(2);
        men[0].AddDribbleSuccess(3);
        men[0].AddPassSuccess(9);
        PlayDataWithTag praised = new();
        praised.Praise(men[0], men);
        Assert.Equal(["MostSaves", "MostDribbles"], praised.tag.Keys);
        men[0].AddGoalCountEx(60000);
        men[0].AddGoalCountEx(90000);
        praised.Praise(men[0], men);
        Assert.Equal(["TwoGoals", "MostSaves"], praised.tag.Keys);
    }
}
