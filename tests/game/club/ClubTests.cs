using System.Globalization;
using System.Numerics;
using Engine;
using LuaFramework;
using Simulation;

namespace Game.Tests;

/// <summary>The club's rules, one by one and in whole careers, and all screens of the menus with unusual clubs.</summary>
public sealed class ClubTests(ITestOutputHelper output) : HeadlessGameTest
{
    /// <summary>Loads the scripts of the club, and those in these folders.</summary>
    static ScriptEngine LoadScripts(params string[] folders)
    {
        Dictionary<string, string> files =
            folders.Prepend(LuaLoader.Sources!).Append(Path.Combine(GameContent.FindFolder(), "scripts"))
            .SelectMany(folder => Directory.EnumerateFiles(folder, "*.lua", SearchOption.AllDirectories))
            .ToDictionary(file => Path.GetFileNameWithoutExtension(file));
        return new(name => files.TryGetValue(name, out string? file) ? (File.ReadAllText(file), Path.GetFileName(file)) : null)
        {
            TimeLimit = 300,
        };
    }

    /// <summary>Loads the scripts with the club's rules, without any panels.</summary>
    internal static ScriptEngine LoadRules() => LoadScripts(TestFolder);

    static string TestFolder => Path.Combine(LuaLoader.Sources!, "..", "..", "tests", "game", "club");

    [Theory]
    [InlineData("beginner")]
    [InlineData("ordinary")]
    [InlineData("good")]
    public void CareersOfTenSeasonsNeverCorruptAClub(string person)
    {
        using ScriptEngine scripts = LoadRules();
        Assert.InRange((double)scripts.CallFunction("Careers.Play", 4, 10, person)![4]!, 68, 92);
    }

    /// <summary>Regression: after five seasons there was nothing left to achieve.</summary>
    [Fact, Trait("Speed", "slow")]
    public void ACareerStaysChallengingForTenSeasons()
    {
        using ScriptEngine scripts = LoadRules();
        int careers = int.Parse(Environment.GetEnvironmentVariable("CAREERS") ?? "150", CultureInfo.InvariantCulture);
        double[] ordinary = Play("ordinary"), young = Play("ordinary", true);
        Assert.InRange(ordinary[0], 0.85, 1);
        Assert.InRange(ordinary[1], 0.2, 0.3);
        Assert.InRange(ordinary[2], 0.7, 0.95);

        // Returns the shares of promotions, titles in League 1 and undecided seasons, then the number of titles and the strength.
        double[] Play(string person, bool young = false)
        {
            double[] end = [.. scripts.CallFunction("Careers.Play", careers, 10, person, young)!.Select(Convert.ToDouble)];
            output.WriteLine($"{person}, {young}: {string.Join("  ", end.Select(part => part.ToString("0.00")))}");
            return end;
        }
    }

    /// <summary>Opponents may use a modified game. The data that it sends must neither contain impossibly strong players nor stop
    /// this game.</summary>
    [Fact]
    public void ImpossibleTeamsAreRejected()
    {
        using ScriptEngine scripts = LoadRules();
        Assert.Equal("", scripts.CallFunction("Cheats.Accepted")![0]);
        // The strength that a club claims cannot be verified, so online matches balance the teams.
        Assert.InRange(Assert.IsType<double>(scripts.CallFunction("Cheats.Ahead")![0]), -2, 2);
    }

    /// <summary>Regression: users could not play online with the young player of the story in their line-up, or with an invisible
    /// character in their club's name.</summary>
    [Fact]
    public void EveryPlayerFromTheGameIsAllowedInOnlineMatches()
    {
        using ScriptEngine scripts = LoadRules();
        object?[] tried = scripts.CallFunction("OnlineEligibility.Refused")!;
        Assert.Equal("", tried[0]);
        // Every head, skill and technique has been tried.
        Assert.Equal((8.0, 21.0), (tried[1], tried[2]));
    }

    static void FoundClub(ScriptEngine scripts) => scripts.CallFunction("Club.Create", new Dictionary<string, object>
    {
        ["slot"] = 9, ["name"] = "Testers", ["short"] = "TST", ["crest"] = 12, ["shirts"] = new[] { 6, 3, 1 }, ["captain"] = 9,
        ["seed"] = 1,
    });

    [Fact]
    public void CornerTakersAreAssignedToTheirSides()
    {
        using ScriptEngine scripts = LoadRules();
        FoundClub(scripts);
        ScriptTable side = (ScriptTable)scripts.CallFunction("MatchTeams.CreateOwn")![0]!, men = side.Get<ScriptTable>("men")!;
        (side["left"], side["right"]) = (men.Get<ScriptTable>(3)!["id"], men.Get<ScriptTable>(2)!["id"]);
        TeamData team = ClubLineUp.Team(side, 0);
        Assert.Equal((team.playerData[2].DatabaseID, team.playerData[1].DatabaseID),
            (team.LeftCornerPlayerDatabaseID, team.RightCornerPlayerDatabaseID));
    }

    /// <summary>If two users report different results, the server replays their match, without a window but with the same
    /// scripts.</summary>
    [Fact]
    public void AServerReplaysADisputedMatch()
    {
        using ScriptEngine scripts = LoadRules();
        FoundClub(scripts);
        string own = (string)scripts.CallFunction("FriendMatch.OwnLineUp")![0]!;
        const int pieces = 4000, step = 3000, oneMinute = 90;
        byte[] record = new byte[6 + 12 * pieces];
        BitConverter.TryWriteBytes(record.AsSpan(2), pieces);
        for (int i = 0; i < 2 * pieces; i++) record.AsSpan(10 + 6 * i, 2).Fill(255);
        // These markers continue the match after a goal.
        for (int i = 0; i < pieces; i += 50) record.AsSpan(6 + 12 * i, 12).Fill(255);
        Server.MatchDispute dispute = new(5, oneMinute, [own, own], [true, true], [record], step);

        string installed = GameContent.Instance.Folder;
        // With another path, the files are loaded again.
        using MatchJudge judge = new(findFiles: content => content == "update" ? Path.Combine(installed, ".") : null);
        Server.MatchVerdict verdict = Ask(dispute)!;
        Assert.NotNull(verdict.Goals);
        // For comparison, replay the match like the second user's computer.
        MatchSimulation match = OnlineMatch.CreateMatch(5, oneMinute, 1, [true, true],
            [.. scripts.CallFunction("FriendMatch.CreateTeams", own, own)!.Take(2).Cast<TeamData>()], true);
        OnlineMatch other = new(null, match, true);
        other.Receive(Server.MessageId.KickOff, new());
        other.Receive(Server.MessageId.Record, new(record[2..]));
        for (int i = 0; i < 1000 && match.AnnouncedEnd == MatchEndType.None; i++) other.Runner.Tick();
        Assert.Equal(match.SyncReports.Reports.First(report => report.Step == step).Checksums, verdict.Checksums);
        Assert.Equal([match.GetStatistics().GetGoalCount(0), match.GetStatistics().GetGoalCount(1)], verdict.Goals);
        // Both users may have an update whose files the server has as well.
        Assert.Equal(verdict.Checksums, Ask(dispute with { ContentHash = "update" })!.Checksums);
        dispute = dispute with { ContentHash = "update" };
        // Regression: every replayed match stayed in memory until the server was stopped.
        int handles = judge.ObjectCount;
        for (int i = 0; i < 3; i++) Ask(dispute);
        Assert.InRange(judge.ObjectCount, 0, handles);
        // A team that no game would have accepted is not worth a replay.
        Assert.Null(Ask(dispute with { LineUps = [own, own.Replace("\"style\":", "\"style\":99")] }));
        // An incomplete record does not lead to a result.
        BitConverter.TryWriteBytes(record.AsSpan(2), 1000);
        Assert.Null(Ask(dispute with { Record = [record[..(6 + 12 * 1000)]] })!.Goals);

        // Stopping the server does not wait for the remaining replays.
        BitConverter.TryWriteBytes(record.AsSpan(2), pieces);
        Task<Server.MatchVerdict?>[] waiting = [.. Enumerable.Range(0, 60).Select(_ => judge.Judge(dispute))];
        long before = Environment.TickCount64;
        judge.Dispose();
        Assert.InRange(Environment.TickCount64 - before, 0, 5000);
        Assert.All(waiting, verdict => Assert.True(verdict.IsCompletedSuccessfully));
        GameContent.UseFolder(installed);

        Server.MatchVerdict? Ask(Server.MatchDispute about) => judge.Judge(about).Result;
    }

    /// <summary>Some lessons replace the user's players with those of another club.</summary>
    [Fact]
    public void EveryClubCanLoanItsPlayers()
    {
        using ScriptEngine scripts = LoadRules();
        FoundClub(scripts);
        TeamData loaned = Assert.IsType<TeamData>(scripts.CallFunction("Game.CreateNPCTeamData", 5, 1)![0]);
        Assert.Equal(11, loaned.playerData.Count);
        Assert.All(loaned.playerData, player => Assert.Equal(5, player.ClubID));
        Assert.InRange(loaned.playerData.Average(player => player.Power), 50, 90);
        Assert.Null(scripts.CallFunction("Game.CreateNPCTeamData", 99, 1)?.FirstOrDefault());
    }

    /// <summary>Regression: the result counted for the friend, but not for the user who was away.</summary>
    [Fact]
    public void AMatchThatEndedWithoutTheUserCountsOnce()
    {
        using ScriptEngine scripts = LoadRules();
        Assert.Equal(["MatchMissed Ann 1 3; MatchMissed Ann 3 0", "1-0-1"], scripts.CallFunction("Away.Returns")!);
    }

    /// <summary>Regression: a goalless draw was shown as a win.</summary>
    [Fact]
    public void ACupMomentShowsItsCompletedTasks()
    {
        using ScriptEngine scripts = LoadRules();
        Assert.Equal("--- 1-3 1-3 123", scripts.CallFunction("Scenarios.After", "0:1", "0:0", "2:1", "1:0")![0]);
    }

    /// <summary>Regression: after a season of matches that were quit at kick-off, the line-up was as strong as after one that was
    /// played.</summary>
    [Fact]
    public void QuittingAMatchEarlyImprovesNobody()
    {
        using ScriptEngine scripts = LoadRules();
        Assert.Equal([true, 1.0, 1.0], scripts.CallFunction("Scenarios.Lost", false)!);
        Assert.Equal([false, 0.0, 1.0], scripts.CallFunction("Scenarios.Lost", true)!);
    }

    /// <summary>Regression: the player stayed on the bench until the user noticed.</summary>
    [Fact]
    public void ASuspendedPlayerReturnsToTheLineUp()
    {
        using ScriptEngine scripts = LoadRules();
        Assert.Equal(["another, he", true], scripts.CallFunction("Scenarios.Banned")!);
    }

    /// <summary>Regression: the game announced Juno, but Mika joined the club.</summary>
    [Fact]
    public void TheYoungPlayerWhoIsChosenLastJoinsTheClub()
    {
        using ScriptEngine scripts = LoadRules();
        Assert.Equal(["Juno", 1.0], scripts.CallFunction("Scenarios.Boys")!);
    }

    [Fact]
    public void TheThirdYellowCardCostsAMatch()
    {
        using ScriptEngine scripts = LoadRules();
        Assert.Equal(["plays, plays, misses one, plays"], scripts.CallFunction("Scenarios.Booked")!);
    }

    [Theory, InlineData(1, 2, false), InlineData(-2, 1, true)]
    public void PenaltiesDecideACupMatchThatIsLevel(int lead, double round, bool isOut)
    {
        using ScriptEngine scripts = LoadRules();
        Assert.Equal([round, isOut], scripts.CallFunction("Scenarios.Penalties", lead)!);
    }

    /// <summary>Regression: the same player was reported after every win.</summary>
    [Fact]
    public void ForAFullSquadScoutsOnlyReportNewPlayersWhoWouldImproveIt()
    {
        using ScriptEngine scripts = LoadRules();
        const int wins = 20;
        object?[] told = scripts.CallFunction("Scenarios.Full", wins)!;
        Assert.InRange((double)told[0]!, 1, wins / 2);
        Assert.Equal(true, told[1]);
    }

    /// <summary>Regression: the title "Our own men" was announced after the last match, but lost when a scouted player joined the
    /// club.</summary>
    [Fact]
    public void TheHomegrownTitleDependsOnTheTeamThatHasWonIt()
    {
        using ScriptEngine scripts = LoadRules();
        Assert.Equal(1.0, scripts.CallFunction("Scenarios.Homegrown")![0]);
    }

    /// <summary>Regression: scouts predicted a strength of 80 for young players who then reached 86.</summary>
    [Theory, InlineData(17), InlineData(18), InlineData(20), InlineData(23)]
    public void PlayersWhoAlwaysPlayReachTheirPredictedStrength(int age)
    {
        using ScriptEngine scripts = LoadRules();
        Assert.InRange((double)scripts.CallFunction("Scenarios.Grown", age)![0]!, -1.5, 1.5);
    }

    /// <summary>Regression: a scouted player who never got an answer could be signed years later without having aged.</summary>
    [Fact]
    public void AScoutedPlayerAgesWhileHeWaits()
    {
        using ScriptEngine scripts = LoadRules();
        Assert.Equal("30 31 32 33 34 gone", scripts.CallFunction("Scenarios.Waiting", 6)![0]);
    }

    /// <summary>Regression: when everybody else was released or suspended, a goalkeeper played as a forward.</summary>
    [Fact]
    public void NoGoalkeeperPlaysOutfield()
    {
        using ScriptEngine scripts = LoadRules();
        Assert.Equal([0.0, 0.0], scripts.CallFunction("Scenarios.Keepers")!);
    }

    /// <summary>Regression: the line-up screen said "worth 70%", but the match ignored it.</summary>
    [Fact]
    public void PlayersAreWeakerOutOfPosition()
    {
        using ScriptEngine scripts = LoadRules();
        Assert.InRange((double)scripts.CallFunction("Scenarios.Misplaced")![0]!, 0.65, 0.85);
    }

    /// <summary>Regression: users with an older club won against every newcomer.</summary>
    [Fact]
    public void OnlineMatchesBalanceBothTeams()
    {
        using ScriptEngine scripts = LoadRules();
        Assert.InRange((double)scripts.CallFunction("Scenarios.Friends")![0]!, -1, 1);
    }

    /// <summary>Tries each of the three captains that every town has to choose from.</summary>
    [Fact]
    public void TheChosenPlayerIsCaptain()
    {
        using ScriptEngine scripts = LoadRules();
        Assert.Equal("24 of 24", scripts.CallFunction("Scenarios.Leaders")![0]);
    }

    /// <summary>For developers who balance the rules: CAREERS=3 prints three careers.</summary>
    [Fact]
    public void PrintsTheCourseOfACareer()
    {
        using ScriptEngine scripts = LoadRules();
        int careers = int.Parse(Environment.GetEnvironmentVariable("CAREERS") ?? "1", CultureInfo.InvariantCulture);
        for (int career = 1; career <= careers; career++)
        {
            string course = (string)scripts.CallFunction("Careers.Course", career, 10)![0]!;
            Assert.Equal(10, course.Split('\n').Length);
            output.WriteLine($"{course}\n");
        }
    }

    sealed class RoutineRecorder : IMatchView
    {
        public readonly List<(int Side, string Name)> Seen = [];
        void IMatchView.Show(in MatchSignal signal)
        {
            if (signal.Kind == MatchSignalKind.RoutineActivated && signal.Record is TacticRoutineInfo move)
                Seen.Add((move.teamId, move.name));
        }
    }

    /// <summary>The line-up screen promises that chosen routines work in matches.</summary>
    [Fact, Trait("Speed", "slow")]
    public void ChosenTacticRoutinesAreCompletedInMatches()
    {
        LuaManager scripts = OpenMenus();
        scripts.CallFunction("Sample.Show", "Usual", "Home");
        scripts.CallFunction("Sample.Choose", 1001, 1002, 1003);
        MatchDataManager data = AppFacade.Instance.GetManager<MatchDataManager>("MatchDataManager")!;
        RoutineRecorder view = new();
        for (uint seed = 1; seed <= 6; seed++)
        {
            scripts.CallFunction("Sample.Teams");
            // The coach only helps the user's own team.
            MatchSimulation match =
                new(GameContent.Instance.Options(seed) with { UserSide = 0 }, data.GetTeamData(0), data.GetTeamData(1));
            MatchRunner runner = new(match, new HumanLikePlayer(match, (int)seed, true));
            while (!match.IsGameOver())
            {
                runner.Tick();
                match.Signals.DispatchQueued(view);
            }
        }
        foreach (string move in (string[])["Move1001", "Move1002", "Move1003"]) Assert.Contains((0, move), view.Seen);
        // The other team has not trained any routines.
        Assert.DoesNotContain(view.Seen, seen => seen.Side == 1);
    }

    /// <summary>Opens the menus with their scripts, but without a window and without a server.</summary>
    static LuaManager OpenMenus()
    {
        ScreenCommand.Open([]);
        return AppFacade.Instance.GetManager<LuaManager>("LuaManager")!;
    }

    /// <summary>Opens this screen, and waits until it is complete.</summary>
    static LuaManager OpenMenus(string screen, string club = "Usual")
    {
        LuaManager scripts = OpenMenus();
        scripts.CallFunction("Sample.Show", club, screen);
        Ticks(70);
        return scripts;
    }

    /// <summary>Screens that were opened with data are reloaded, too.</summary>
    [Theory, InlineData("Home", "Home", "answer/name"), InlineData("Result Won", "Result", "score/name2")]
    public void AChangedScreenIsReloadedWhileItIsOpen(string opened, string screen, string text)
    {
        // An earlier test may have changed this.
        AppConst.IsEditModel = true;
        OpenMenus(opened);
        Text Shown() => PanelManager.Parent.Require<Text>($"{screen}Panel/{text}");
        Text before = Shown();
        string expected = before.Value;
        before.Value = "";
        PanelManager.CallFunc("ScriptsChanged");
        Assert.Equal(expected, before.Value);
        PanelManager.CallFunc("ContentChanged");
        Ticks(10);
        Assert.False(before.IsAlive);
        Assert.Equal(expected, Shown().Value);
        Assert.Empty(warnings);
        // Regression: the tool was built somewhere else, and F5 did nothing.
        Assert.True(File.Exists(DebugMgr.FindTool()));
    }

    /// <summary>New shirts and texts come in a package of their own. Files of the same name in the game have priority.</summary>
    [Fact]
    public void AnUpdateBringsShirtsAndAnnouncesItsNewsOnce()
    {
        string folder = Directory.CreateTempSubdirectory("update").FullName;
        string package = Directory.CreateDirectory(Path.Combine(folder, UpdatePaths.ExtrasFolder)).FullName;
        string shirts = Path.Combine(GameContent.FindFolder(), "PlayerModel", "Shirt", "Low_n");
        File.Copy(Path.Combine(shirts, "shirt_red.png"), Path.Combine(package, "shirt_gold.png"));
        File.Copy(Path.Combine(shirts, "shirt_red.png"), Path.Combine(package, "shirt_blue.png"));
        File.WriteAllText(Path.Combine(package, "New.txt"), "Golden shirts.\n----\n金色球衣。");
        try
        {
            Assets.AddFolder(folder);
            LuaManager scripts = OpenMenus("Home");
            AppConst.DebugMode = false;
            PlayerModelManager models = LuaHelper.GetPlayerModelManager()!;
            Assert.Null(models.GetTeamShirtorLogo("PlayerModel/Shirt/Low_n/shirt_gold", "shirt_gold.tga"));
            models.LoadTeamLogoAndShirtAB();
            Ticks(200, () => models.teamLogoAndShirtABLoaded);
            Assert.NotNull(models.GetTeamShirtorLogo("PlayerModel/Shirt/Low_n/shirt_gold", "shirt_gold.tga"));
            Assert.Same(Assets.Load<Texture>("PlayerModel/Shirt/Low_n/shirt_blue"),
                models.GetTeamShirtorLogo("PlayerModel/Shirt/Low_n/shirt_blue", "shirt_blue.tga"));

            // New users do not read what has changed.
            scripts.CallFunction("Game.ShowUpdateNews");
            Assert.False(MessageBox.IsOpen);
            AppFacade.Instance.AddManager<VersionManager>("VersionManager");
            App.Tick();
            scripts.CallFunction("Game.ShowUpdateNews");
            Assert.Equal("Golden shirts.", PanelManager.Parent.Require<Text>("MessageBoxPanel/n2/n6").Value);
            Assert.True(MessageBox.TryClose());
            scripts.CallFunction("Game.ShowUpdateNews");
            Assert.False(MessageBox.IsOpen);
            models.Clear();
            Assert.Null(models.LoadGoFromHotFixAB("New"));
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
    public void EveryKindOfMatchHasValidTeamsWithUnusualClubs()
    {
        LuaManager scripts = OpenMenus();
        MatchDataManager data = AppFacade.Instance.GetManager<MatchDataManager>("MatchDataManager")!;
        foreach (string club in (string[])["Usual", "Fresh", "Full", "Few", "Banned", "Lost", "Won", "Over"])
            foreach (var (kind, number) in new[]
                { ("league", 0), ("cup", 0), ("moment", 3), ("practice", 0), ("story", 2), ("first", 0), ("drill", 13) })
            {
                scripts.CallFunction("Sample.Teams", kind, number, club);
                Assert.True(warnings.Count == 0, $"{kind}, {club}: {string.Join('\n', warnings)}");
                // Beginners get tutorials.
                Assert.Equal(kind == "first" || kind == "league" && club == "Fresh", GameSettings.Instance.TutorialEnable);
                for (int side = 0; side < 2; side++)
                {
                    List<PlayerData> players = data.GetTeamData(side).playerData;
                    Assert.Equal(TeamData.SlotCount, players.Select(player => player.DatabaseID).Distinct().Count());
                    Assert.Equal(1,
                        players.Count(player =>
                            player.Currole == (int)PlayerRole.GK && player.RoleList.Contains((int)PlayerRole.GK)));
                }
            }
    }

    /// <summary>Regression: with three a side, a winger played instead of the best forward.</summary>
    [Fact]
    public void TheBestPlayersAreSelectedForSmallerTeams()
    {
        LuaManager scripts = OpenMenus();
        MatchDataManager data = AppFacade.Instance.GetManager<MatchDataManager>("MatchDataManager")!;
        scripts.CallFunction("Sample.Teams", "cup", 0, "Usual");
        Assert.Equal([1, 6, 9], GameSettings.Instance.MatchPlayer1);
        for (int side = 0; side < 2; side++)
        {
            List<PlayerData> players = data.GetAllLineUpPlayerData(side);
            PlayerData forward = data.GetPlayerData(side, 8);
            Assert.Contains((int)PlayerRole.CF, forward.RoleList);
            Assert.Equal(players.Where(player => player.RoleList.Contains((int)PlayerRole.CF)).Max(player => player.Power),
                forward.Power);
            Assert.Contains(data.GetTeamData(side).LeaderDatabaseID,
                GameSettings.Instance.MatchPlayer1.Select(place => players[place - 1].DatabaseID));
        }
    }

    /// <summary>Otherwise, users would gain from leaving before the opponents score their third goal.</summary>
    [Fact]
    public void GivingUpLosesByAtLeastThreeGoals()
    {
        LuaManager scripts = OpenMenus();
        foreach (var (goals, others, expected) in new[] { (2, 0, "0:3"), (0, 1, "0:3"), (1, 5, "1:5") })
            Assert.Equal(expected, string.Join(':', scripts.CallFunction("MatchResult.GetForfeitScore", goals, others)!));
    }

    [Fact]
    public void AfterTwoDefeatsALowerDifficultyIsOfferedOnce()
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
        Assert.True(warnings.Count == 0, string.Join('\n', warnings));
    }

    /// <summary>Regression: Enter led to the squad, where it swaps players.</summary>
    [Fact]
    public void EnterAloneSignsAScoutedPlayerForAFullSquadAndLeadsHome()
    {
        LuaManager scripts = OpenMenus("Card", "Full");
        Press("key:Enter", after: 70);
        Assert.True(CmWaitView.Instance!.IsAsking);
        Press("key:Enter", after: 70);
        Assert.Equal("Home", scripts.CallFunction("Screen.Name")![0]);
        Assert.True(warnings.Count == 0, string.Join('\n', warnings));
    }

    /// <summary>The result of a match is saved before it is shown, so an error while saving must not hide it.</summary>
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
            scripts.CallFunction("ClubStorage.Save");
            string first = File.ReadAllText(club);
            // A folder with the name of the file prevents writing.
            Directory.CreateDirectory(club + ".new");
            scripts.CallFunction("ClubStorage.Save");
            Assert.Equal(first, File.ReadAllText(club));
            // There is space again. The saved club is this window's own one, so no backup of it must be kept.
            Directory.Delete(club + ".new");
            scripts.CallFunction("ClubStorage.Save");
            Assert.NotEqual(first, File.ReadAllText(club));
            Assert.False(File.Exists(Path.ChangeExtension(club, null) + "-before.txt"));
            Assert.Empty(warnings);
        }
        finally
        {
            Settings.File = null;
            Directory.Delete(folder, true);
        }
    }

    /// <summary>Regression: with the game open in two windows, one of them lost the progress of the other.</summary>
    [Fact]
    public void AWindowLoadsTheProgressOfAnotherOne()
    {
        LuaManager scripts = OpenMenus();
        string folder = Directory.CreateTempSubdirectory("club").FullName;
        try
        {
            scripts.CallFunction("Sample.Show", "Usual", "Home");
            Ticks(70);
            Settings.File = Path.Combine(folder, "settings.txt");
            scripts.CallFunction("ClubStorage.Save");
            string club = Path.Combine(folder, "teamdata", "club.txt");
            File.WriteAllText(club, File.ReadAllText(club).Replace("\"rev\":1", "\"rev\":2").Replace("Ironquay", "Saltmere"));
            scripts.CallFunction("ClubStorage.LookForNewer");
            Ticks(70);
            Assert.Equal("Saltmere", scripts.CallFunction("Club.DisplayName", 12)![0]);
            // Both windows have made progress: the club that is overwritten is kept as a backup.
            scripts.CallFunction("ClubStorage.Save");
            File.WriteAllText(club, File.ReadAllText(club).Replace("Saltmere", "Jorvale"));
            scripts.CallFunction("ClubStorage.LookForNewer");
            scripts.CallFunction("ClubStorage.Save");
            Assert.Contains("Saltmere", File.ReadAllText(club));
            Assert.Contains("Jorvale", File.ReadAllText(Path.ChangeExtension(club, null) + "-before.txt"));
            Assert.True(warnings.Count == 0, string.Join('\n', warnings));
        }
        finally
        {
            Settings.File = null;
            Directory.Delete(folder, true);
        }
    }

    /// <summary>Otherwise, the cameras of the menus would also render during the match, and their lights would make the grass
    /// white.</summary>
    [Theory]
    [InlineData("Home")]
    [InlineData("Academy")]
    [InlineData("Episode 2")]
    public void NoPlayerModelsOfTheMenusStayActiveWhenTheyClose(string screen)
    {
        LuaManager scripts = OpenMenus();
        scripts.CallFunction("Sample.Show", "Usual", screen);
        Ticks(60);
        PlayerModelManager models = AppFacade.Instance.GetManager<PlayerModelManager>("PlayerModelManager")!;
        Assert.Contains(models.Node.All<Camera>(), camera => camera.Node.ActiveInTree);
        scripts.CallFunction("Screen.Close");
        Ticks(60);
        Assert.DoesNotContain(models.Node.All<Camera>(), camera => camera.Node.ActiveInTree);
    }

    /// <summary>Regression: the character stood behind the others, or in the dark, while he was introduced.</summary>
    [Fact]
    public void AnIntroducedCharacterStepsForwardAndBack()
    {
        LuaManager scripts = OpenMenus();
        scripts.CallFunction("Sample.Show", "Usual", "Episode 1");
        Ticks(10);
        DialogueHelper stage = DialogueHelper.Current!;
        Widget mika = stage.Node.Require<Widget>("ActorPlayer/Actor_Mika");
        Vector2 at = mika.At, size = mika.Size;
        stage.SwitchLight("Mika", true);
        stage.ShowActorInfo(3, "Mika", "pos1");
        Ticks(60);
        Assert.Equal(Vector4.One, ((Image)mika).Color);
        Assert.True(mika.Size.X > size.X + 200 && mika.Node.Parent!.Name != "ActorPlayer", $"{mika.Size}");
        Assert.True(stage.Node.Require<Image>("blur").Visible);
        Ticks(120);
        stage.Node.All<PlayerInfoHelper>().Single().Close();
        Ticks(60);
        Assert.Equal(("ActorPlayer", at, size), (mika.Node.Parent!.Name, mika.At, mika.Size));
        Assert.False(stage.Node.Require<Image>("blur").Visible);
        // Closing the screen during an introduction must leave nothing behind.
        stage.ShowActorInfo(4, "Juno", "pos2");
        scripts.CallFunction("Screen.Close");
        Ticks(30);
        Assert.Empty(warnings);
    }

    /// <summary>Regression: all lines after a centred one were in the wrong place.</summary>
    [Fact]
    public void ACentredLineDoesNotMoveTheNextOnes()
    {
        OpenMenus().CallFunction("Sample.Show", "Usual", "Episode 1");
        Ticks(10);
        DialogueHelper stage = DialogueHelper.Current!;
        Text line = stage.Node.Require<Text>("talk/line");
        (Align, Vector2) usual = (line.Align, line.Size);
        stage.SetTextCentered(true);
        Assert.Equal(Align.Top | Align.Center, line.Align);
        stage.SetTextCentered(false);
        Assert.Equal(usual, (line.Align, line.Size));
    }

    /// <summary>Regression: when an online match began, an open message stayed on top of the pitch.</summary>
    [Fact]
    public void AMessageClosesWithTheMenus()
    {
        LuaManager scripts = OpenMenus("Home");
        scripts.CallFunction("Dialog.ShowMessage", "While you were away", new[] { "Ann 2:1" });
        // The message covers the tabs, too.
        Click(List("/tabs").RowAt(2)!);
        Assert.Equal((true, "Home"), (MessageBox.IsOpen, scripts.CallFunction("Screen.Name")![0]));
        scripts.CallFunction("Game.LeaveSceneMain");
        Assert.False(MessageBox.IsOpen);
    }

    /// <summary>Screens have to open within 9 ticks (0.15 s), including the time to load what they consist of.</summary>
    [Fact]
    public void ScreensOpenWithoutANoticeableDelay()
    {
        const int maxTicks = 9;
        LuaManager scripts = OpenMenus("Home");
        foreach (string screen in (string[])["Squad", "League", "Cup", "Academy", "Online", "Story", "Settings", "Home"])
        {
            scripts.CallFunction("Screen.Open", screen);
            int ticks = 0;
            while (ticks < 60 && !screen.Equals(scripts.CallFunction("Screen.Name")![0])) (ticks, _) = (ticks + 1, Tick());
            Assert.True(ticks <= maxTicks, $"{screen} takes {ticks} ticks.");
        }

        static bool Tick()
        {
            App.Tick();
            return true;
        }
    }

    [Fact]
    public void DraggingAShirtOntoAnotherSwapsTheirPlayers()
    {
        LuaManager scripts = OpenMenus("Squad LineUp");
        (int kovarin, int adeyra) = (Place(9), Place(10));
        Drag(GetCentre("Kovarin"), GetCentre("Adeyra"));
        Assert.Equal((adeyra, kovarin), (Place(9), Place(10)));
        // Next to a player is close enough. The list of formations is not a target.
        Drag(GetCentre("Varrow"), GetCentre("Kovarin") + new Vector2(40, 0));
        Assert.Equal((0, adeyra), (Place(9), Place(14)));
        Drag(GetCentre("Adeyra"), new(120, 250));
        Assert.Equal(kovarin, Place(10));
        Assert.True(warnings.Count == 0, string.Join('\n', warnings));

        int Place(int id) => Convert.ToInt32(scripts.CallFunction("LineUp.SlotOf", id) is [{ } place, ..] ? place : 0);

        static Vector2 GetCentre(string name)
        {
            Widget shirt =
                App.Root.All<Text>().First(text => text.Node.Name == "name" && text.Value == name
                    && text.Node.Parent!.Find("cloth") != null).Node.Parent!.Require<Widget>();
            return shirt.ToScreen(shirt.Size / 2);
        }

        static void Drag(Vector2 from, Vector2 to)
        {
            foreach (var (part, held) in new[] { (0f, false), (0, true), (0.2f, true), (0.6f, true), (1, true), (1, false) })
            {
                Engine.PointerEvents.Move(Input.Pointers[0], Vector2.Lerp(from, to, part), held);
                App.Tick();
            }
            Ticks(30);
        }
    }

    [Theory]
    [InlineData("Settings Match", "SettingsPanel/list/row", "value")]
    [InlineData("Squad LineUp", "SquadPanel/lineup/style", "title")]
    public void ClickingOnTheLeftArrowSelectsThePreviousValue(string screen, string place, string text)
    {
        OpenMenus(screen);
        Widget row = App.Root.All<Widget>().First(widget => widget.Node.Path.EndsWith(place, StringComparison.Ordinal));
        row.Focused = true;
        Ticks(5);
        string before = Now();
        Click(row.Node.Require<Widget>("less"));
        Assert.NotEqual(before, Now());
        Click(row.Node.Require<Widget>("more"));
        Assert.Equal(before, Now());
        Assert.True(warnings.Count == 0, string.Join('\n', warnings));

        string Now() => row.Node.Require<Text>(text).Value;
    }

    /// <summary>Regression: a typing error in the name of a new club could not be corrected.</summary>
    [Fact]
    public void AClubCanBeRenamed()
    {
        LuaManager scripts = OpenMenus("Settings About");
        ListView list = List("SettingsPanel/list");
        Click(list.RowAt(4)!);
        Text name = App.Root.All<Text>()
            .First(text => text.Node.Path.EndsWith("SettingsPanel/name/text", StringComparison.Ordinal));
        name.Value = "  ";
        Click(name.Node.Parent!.Require<Widget>("go"));
        Assert.True(name.Node.Parent!.Require<Widget>().Visible);
        name.Value = " [Red] <Moor";
        Click(name.Node.Parent!.Require<Widget>("go"));
        Assert.False(name.Node.Parent!.Require<Widget>().Visible);
        Assert.Equal("Red Moor", scripts.CallFunction("Club.DisplayName", 12)![0]);
        Assert.True(warnings.Count == 0, string.Join('\n', warnings));
    }

    /// <summary>Regression: hints named keys to users who never touched them, and the first click on a row had no visible
    /// effect.</summary>
    [Fact]
    public void MouseUsersSeeButtonsInsteadOfKeysAndTheEffectOfTheirClicks()
    {
        OpenMenus("Academy");
        Image cap = List("/hints").RowAt(0)!.Node.Require<Image>("key");
        Assert.True(cap.Node.Require<Text>("title").Visible);
        Vector2 before = List("/hints").RowAt(1)!.At;
        Press("mouse:Left");
        Assert.False(cap.Node.Require<Text>("title").Visible);
        // The buttons must not move away from the pointer.
        Assert.Equal(before, List("/hints").RowAt(1)!.At);
        float dark = cap.Color.W;
        Click(List("AcademyPanel/list").RowAt(0)!);
        Assert.True(cap.Color.W > dark);
        Press("key:N");
        Assert.True(cap.Node.Require<Text>("title").Visible);
        Assert.True(warnings.Count == 0, string.Join('\n', warnings));
    }

    /// <summary>Regression: clicking on one player after another swapped them.</summary>
    [Fact]
    public void PlayersAreOnlySwappedOnRequest()
    {
        OpenMenus("Squad Men");
        ListView players = List("SquadPanel/men/list");
        string second = players.RowAt(1)!.Title, fourth = players.RowAt(3)!.Title;
        Click(players.RowAt(1)!);
        Click(players.RowAt(3)!);
        Assert.Equal((second, fourth), (players.RowAt(1)!.Title, players.RowAt(3)!.Title));
        Click(List("/hints").RowAt(0)!);
        Click(players.RowAt(1)!);
        Assert.Equal((fourth, second), (players.RowAt(1)!.Title, players.RowAt(3)!.Title));
        Assert.True(warnings.Count == 0, string.Join('\n', warnings));
    }

    static ListView List(string place) =>
        App.Root.All<ListView>().First(list => list.Node.Path.EndsWith(place, StringComparison.Ordinal));

    /// <summary>Regression: a single click started a match before users could read what it was about.</summary>
    [Fact]
    public void TheFirstClickOnACupMomentOnlySelectsIt()
    {
        LuaManager scripts = OpenMenus("Cup Moments");
        ListView moments = List("CupPanel/moments/list");
        foreach (int row in (int[])[4, 2]) Click(moments.RowAt(row)!);
        Assert.Equal(false, scripts.CallFunction("MatchModule.IsQualify")![0]);
        Click(moments.RowAt(2)!);
        Assert.Equal(true, scripts.CallFunction("MatchModule.IsQualify")![0]);
    }

    [Fact]
    public void StatisticsAreListedForTheRightTeam()
    {
        LuaManager scripts = OpenMenus("Result");
        ScriptTable figures = ((ScriptTable)scripts.CallFunction("Screen.Now")![0]!).Get<ScriptTable>("report")!
            .Get<ScriptTable>("figures")!;
        Node row = PanelManager.Parent.Require<Node>("ResultPanel/figures/row1");
        Assert.Equal((figures.Get<string>(1), figures.Get<string>(2)),
            (row.Require<Text>("left").Value, row.Require<Text>("right").Value));

        scripts.CallFunction("Sample.Show", "Usual", "League");
        Ticks(70);
        ScriptTable first = ((ScriptTable)scripts.CallFunction("Season.Table")![0]!).Get<ScriptTable>(1)!;
        ListView table = PanelManager.Parent.Require<ListView>("LeaguePanel/table/list");
        Assert.Equal($"+{first.Get<int>("difference")}", table.RowAt(0)!.Node.Require<Text>("goals").Value);
    }

    /// <summary>Regression: the screen said "2nd in League 2", but not that this was enough for promotion.</summary>
    [Theory]
    [InlineData("Won", "Honour202")]
    [InlineData("Up", "EndsUp")]
    [InlineData("Down", "EndsDown")]
    public void TheLastResultAnnouncesTheOutcomeOfTheSeason(string club, string text)
    {
        OpenMenus().CallFunction("Sample.Show", club, "Result");
        Ticks(5);
        Text title = App.Root.All<Text>()
            .First(label => label.Node.Path.EndsWith("ResultPanel/next/title", StringComparison.Ordinal));
        Assert.Equal(LTLocalization.GetText(text), title.Value);
    }

    /// <summary>Regression: the marker walked on behind the next screen, and the map stayed enlarged.</summary>
    [Fact]
    public void LeavingTheMapOnTheWayToAMatchResetsIt()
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
        Assert.True(warnings.Count == 0, string.Join('\n', warnings));

        static MapView Map() => App.Root.All<MapView>().Single(map => map.Node.ActiveInTree);
    }

    /// <summary>Regression: the key that continued the tour also changed the formation.</summary>
    [Fact]
    public void FollowingTheTourOfTheLineUpOnlySwapsTwoPlayers()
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
        Assert.True(warnings.Count == 0, string.Join('\n', warnings));

        string LineUp() => (string)scripts.CallFunction("FriendMatch.OwnLineUp")![0]!;
    }

    /// <summary>Regression: the centre forward could not be reached with the arrow keys.</summary>
    [Theory]
    [InlineData("Usual", 17)]
    [InlineData("Full", 7)]
    [InlineData("Full", 11)]
    public void ASelectedPlayerCanBeMovedToEveryOtherWithTheArrowKeys(string club, int selected)
    {
        OpenMenus("Squad LineUp", club);
        Node shirts = App.Root.All<Node>().First(node => node.Path.EndsWith("lineup/shirts", StringComparison.Ordinal));
        Widget[] men = [.. shirts.Children.Select(shirt => shirt.Require<Widget>())];
        men[selected].Focused = true;
        Ticks(3);
        Press("key:Enter");
        Assert.False(men[selected].Touchable);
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
        Assert.Equal([men[selected]], men.Except(reached));
    }

    public static TheoryData<string> Screens =>
        ["Home", "Squad Men", "Squad LineUp", "Squad Shirts", "League", "League Honours", "Cup Cup", "Cup Moments", "Academy",
        "Online", "Story", "Settings Match", "Settings Picture", "Settings Sound", "Settings Keys", "Settings About", "Card",
        "Result", "NewClub", "OtherLineUp 14", "MatchLoading", "Episode 1", "Episode 2", "Episode 3"];

    [Theory]
    [MemberData(nameof(Screens))]
    public void EveryScreenOpensWithUnusualClubs(string screen)
    {
        LuaManager scripts = OpenMenus();
        foreach (string club in (string[])["Usual", "Fresh", "Full", "Few", "Banned", "Lost", "Won", "Over", "Third"])
        {
            scripts.CallFunction("Sample.Show", club, screen);
            // All animations have ended by then.
            Ticks(70);
            Assert.True(warnings.Count == 0, $"{screen}, {club}: {string.Join('\n', warnings)}");
        }
    }

    /// <summary>The praise names at most two achievements, and none in which another player was as good.</summary>
    [Fact]
    public void TheBestPlayerIsPraisedForWhatHeDidBest()
    {
        PlayerData[] players = [.. Enumerable.Range(1, 3).Select(id => new PlayerData(GameContent.Instance.Tables, id))];
        foreach (PlayerData player in players) player.AddSteals();
        players[0].AddSteals();
        players[1].AddSteals();
        players[0].AddSaves(2);
        players[0].AddDribbleSuccess(3);
        players[0].AddPassSuccess(9);
        PlayDataWithTag praise = new();
        praise.SetPlayer(players[0], players);
        Assert.Equal(["MostSaves", "MostDribbles"], praise.tag.Keys);
        players[0].AddGoalCountEx(60000);
        players[0].AddGoalCountEx(90000);
        praise.SetPlayer(players[0], players);
        Assert.Equal(["TwoGoals", "MostSaves"], praise.tag.Keys);
    }
}
