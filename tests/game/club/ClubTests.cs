using System.Globalization;
using LuaFramework;
using Simulation;

namespace Game.Tests;

/// <summary>The club's rules, one by one and in whole careers.</summary>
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
        Assert.InRange(ordinary[1], 0.2, 0.34);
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
        // Pretends that an update is installed under another path, so that its files are loaded again.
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

    /// <summary>Lessons can replace the user's players with those of any other club.</summary>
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

    /// <summary>Regression: if a match ended while the user was disconnected, its result counted for the friend, but not for the
    /// user.</summary>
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

    /// <summary>Regression: a player whose suspension was over stayed on the bench until the user noticed.</summary>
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

    /// <summary>Regression: the scouts reported the same player again after every win.</summary>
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
        LuaManager scripts = ScreenTests.OpenMenus();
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
}
