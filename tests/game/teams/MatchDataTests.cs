using Engine;
using LuaFramework;
using Simulation;

namespace Game.Tests;

/// <summary>What scripts of the menus save, and how they set up the teams and the kind of the next match.</summary>
public sealed class MatchDataTests : IDisposable
{
    const string squad = """
        local Sides = {}
        local function Many(count, value) local list = {} for i = 1, count do list[i] = value end return list end

        function Sides.Team(id, side)
            local players, formation = {}, {}
            for i = 1, 11 do
                players[i] = {
                    whiteStats = Many(62, 50), greenStats = Many(34, 5000), teamBuffStats = {},
                    DatabaseID = id * 100 + i, LastName = "Man " .. i, Number = i, Power = i,
                    Height = 1.83, BodyType = 1.1, SkinColor = "#804020",
                    RoleList = { 1 }, PlayerDSP = { 1, 2, 3 }, TechSlotInfos = {},
                }
                formation[i] = FormationEntry()
                formation[i].role, formation[i].position = i == 1 and "GK" or 5, SVector3(i, 0, 0)
            end
            return {
                Side = side, CoachData = { { DatabaseID = 7, SPTactic = 3 } }, PlayerData = players, Formation = formation,
                perks = { 1 }, onlineCoach = {},
                Name = "Club " .. id, DatabaseID = id, ShirtIDPool = { 1, 2, 3 }, ActivateClubTitle = {}, CoachTacticRoutine = {},
            }
        end

        function Sides.Begin() LuaHelper.GetMatchDataManager():InitMatchTeamData(Sides.Team(1, 1), Sides.Team(2, 0)) end
        function Sides.Rearrange()
            local data = LuaHelper.GetMatchDataManager()
            data:SwitchPlayers(1, 102, 103)
            local men, id = data:GetAllLineUpPlayerData(1), data:GetTeamID(1)
            local moved = #men .. " " .. men[2].DatabaseID .. " " .. data:GetPlayerData(1, 2).DatabaseID .. " " .. id
            data:CheckTeamData()
            data:ResetMatchData()
            local home = data:GetUserTeamName() .. " " .. data:GetMySideID()
            data:ResetDefaultTeamData()
            return moved, home, data:GetUserTeamName() .. " " .. #data:GetAllLineUpPlayerData(0)
        end
        function Sides.Wait() GameSettings.Instance:SetCallback(function(...) Sides.heard = table.concat({ ... }, " ") end) end
        function Sides.Heard() return Sides.heard end
        function Sides.Short() local team = Sides.Team(1, 0) team.PlayerData[1].Height = nil TeamData.New(team) end
        function Sides.Newcomer()
            local man = PlayerData.New(7, 1, {}, {})
            return man.DatabaseID .. " " .. man.Number .. " " .. man.PlayerState .. " " .. PlayerData.New().DatabaseID
        end
        return Sides
        """;

    readonly string folder = Directory.CreateTempSubdirectory("data").FullName;
    readonly List<string> logged = [];
    readonly Action<LogEntry> logHandler;
    readonly Dictionary<string, string> files = new() { ["Sides"] = squad };
    readonly ScriptEngine engine;
    readonly MatchDataManager data;

    sealed class Scripts(ScriptEngine engine) : IScripts
    {
        public object?[]? CallFunction(string name, params object?[] arguments) => engine.CallFunction(name, arguments);
        public void LuaGC() => engine.Collect();
    }

    public MatchDataTests()
    {
        logHandler = entry => logged.Add(entry.Text);
        Log.Written += logHandler;
        App.Start(false);
        Settings.File = Path.Combine(folder, "settings.txt");
        engine = new(name => files.TryGetValue(name, out string? text) ? (text, name + ".lua") : null);
        AppFacade.Instance.AddManager("LuaManager", new Scripts(engine));
        data = AppFacade.Instance.AddManager<MatchDataManager>("MatchDataManager");
    }

    public void Dispose()
    {
        AppFacade.Instance.RemoveManager("LuaManager");
        AppFacade.Instance.RemoveManager("MatchDataManager");
        GameSettings.Instance.SetMatchDefine(0);
        engine.Dispose();
        App.Stop();
        Settings.File = null;
        Log.Written -= logHandler;
        Directory.Delete(folder, true);
    }

    [Fact]
    public void SavedLinesAreOnlyReplacedByCompleteOnes()
    {
        Assert.Null(TeamdataFileMgr.ReadFromFile("eleven"));
        TeamdataFileMgr.WriteOnFile("eleven", ["first", "zweite Zeile"]);
        TeamdataFileMgr.WriteOnFile("eleven", ["third"]);
        Assert.Equal(["third"], TeamdataFileMgr.ReadFromFile("eleven"));
        Assert.Throws<NullReferenceException>(() => TeamdataFileMgr.WriteOnFile("eleven", new FailingList()));
        Assert.Equal(["third"], TeamdataFileMgr.ReadFromFile("eleven"));
        TeamdataFileMgr.WriteOnFile("eleven", []);
        Assert.Empty(TeamdataFileMgr.ReadFromFile("eleven")!);
        TeamdataFileMgr.DeleteFile("eleven");
        Assert.Null(TeamdataFileMgr.ReadFromFile("eleven"));
    }

    sealed class FailingList : List<string>, IReadOnlyList<string>
    {
        IEnumerator<string> IEnumerable<string>.GetEnumerator()
        {
            yield return "half";
            throw new NullReferenceException();
        }
    }

    [Theory]
    [InlineData("../settings")]
    [InlineData("a/b")]
    [InlineData("a\\b")]
    [InlineData("/etc/passwd")]
    [InlineData("c:x")]
    [InlineData("..")]
    [InlineData("nul")]
    [InlineData("COM1.old")]
    [InlineData("")]
    public void FileNamesCannotLeaveTheFolder(string name)
    {
        Assert.Throws<ArgumentException>(() => TeamdataFileMgr.WriteOnFile(name, ["x"]));
        Assert.Throws<ArgumentException>(() => TeamdataFileMgr.ReadFromFile(name));
        Assert.Throws<ArgumentException>(() => TeamdataFileMgr.DeleteFile(name));
    }

    [Fact]
    public void ScriptsDescribeBothTeams()
    {
        engine.CallFunction("Sides.Begin");
        data.GetMySideID(out int side);
        Assert.Equal((1, "Club 1", "Club 2"), (side, data.GetUserTeamName(), data.GetTeamData(0).Name));
        TeamData team = data.GetTeamData(1);
        PlayerData keeper = team.GetPlayerData(0);
        Assert.Equal((101, "Man 1", "1", 183),
            (keeper.DatabaseID, keeper.LastName, keeper.Number, (int)(keeper.Height * 100 + SFix.kHalf)));
        Assert.Equal((PlayerRole.GK, 11, 3),
            (team.GetFormationEntry(0).role, (int)team.GetFormationEntry(10).position.x, team.GetCoachData(7)!.SPTactic));
        Assert.InRange(keeper.Skincolor.r, 0.5f, 0.51f);
        Assert.Equal("7 1 Normal 0", engine.CallFunction("Sides.Newcomer")![0]);
        Assert.Contains("\"Height\" is missing",
            Assert.Throws<ScriptException>(() => engine.CallFunction("Sides.Short")).Message);
    }

    /// <summary>The script swaps two players of the away team, then makes it the home team.</summary>
    [Fact]
    public void ScriptsCanRearrangeTheTeams()
    {
        files["Network"] = """
            return { OnCSGetTeamData = function() Sides.asked = true end, Asked = function() return Sides.asked end }
            """;
        engine.CallFunction("Sides.Begin");
        Assert.Equal(["11 103 102 1", "Club 1 0", "Club 1 0"], engine.CallFunction("Sides.Rearrange")!);
        Assert.Equal(true, engine.CallFunction("Network.Asked")![0]);
    }

    /// <summary>The result contains the goals of both teams, the rating and goals of the story's hero (-1, because he does not
    /// play), and whether three tasks are done.</summary>
    [Fact]
    public void ScriptsReceiveTheResultOfAMatch()
    {
        engine.CallFunction("Sides.Wait");
        GameContent content = GameContent.Instance;
        MatchSimulation match = new(content.Options(1) with
        {
            UserSide = 0,
            IsRolePlay = true,
            MatchBG = new()
            {
                TaskDefines = [.. new[] { 2, 1 }.Select(id => content.Tables.GetRPMatchTaskByID(id)!)],
                InitScore = [2, 1],
            },
            IfHaveMatchTask = true,
        }, content.LineUp("redmoor"), content.LineUp("bluehaven"));
        match.GetStoryDirector()!.Step();
        GameSettings.Instance.ReportResult(match);
        GameSettings.Instance.SetCallback(null);
        Assert.Equal("2 1 -1 -1 1 1 0", engine.CallFunction("Sides.Heard")![0]);
    }

    /// <summary>After the first match, prepared statistics are shown. Regression: they listed two shots on target for a team that
    /// had scored three goals.</summary>
    [Fact]
    public void TheFirstMatchNeverShowsMoreGoalsThanShots()
    {
        files["MatchModule"] = "return { IsFirstMatch = function() return true end }";
        GameSettings.Instance.SetMatchDefine(5);
        GameContent content = GameContent.Instance;
        MatchSimulation match = new(content.Options(1), content.LineUp("redmoor"), content.LineUp("bluehaven"));
        MatchStatistics statistics = match.GetStatistics();
        string Shots() => string.Join(' ', MatchDataManager.GetStatisticsTexts(statistics)[2..4]);
        Assert.Equal("9(6) 5(2)", Shots());
        statistics.SetGoalCount(1, 3);
        Assert.Equal("0(0) 0(0)", Shots());
    }

    [Fact]
    public void TheClubReceivesTheBookingsOfAMatch()
    {
        GameContent content = GameContent.Instance;
        MatchSimulation match = new(content.Options(1), content.LineUp("redmoor"), content.LineUp("bluehaven"));
        match.GetTeam(0)!.GetPlayerAt(5).GiveYellowCard(0);
        var players = (Dictionary<int, Dictionary<string, object>>)TeamReport.Create(match, 0)["men"];
        Assert.Equal((1, 0),
            (players.Values.Sum(player => (int)player["yellow"]), players.Values.Sum(player => (int)player["red"])));
    }

    [Fact]
    public void MatchStatisticsAreListedInTheRightOrder()
    {
        GameContent content = GameContent.Instance;
        MatchStatistics statistics =
            new MatchSimulation(content.Options(1), content.LineUp("redmoor"), content.LineUp("bluehaven")).GetStatistics();
        statistics.AddPossessionTime_ms(0, 3);
        statistics.AddPossessionTime_ms(1, 1);
        for (int i = 0; i < 5; i++) statistics.AddShot(0);
        statistics.AddShotForGoal(0, 2);
        for (int i = 0; i < 3; i++) statistics.AddFoul(1);
        statistics.AddOffSide(1);
        for (int i = 0; i < 6; i++) statistics.AddCorners(0);
        for (int i = 0; i < 7; i++) statistics.AddFreekicks(0);
        statistics.AddPass(1);
        statistics.AddPassSuccess(1);
        Assert.Equal("75% 25% 5(2) 0(0) 0(0) 4(1) 6 0 7 0 0% 100%",
            string.Join(' ', MatchDataManager.GetStatisticsTexts(statistics)));
    }

    /// <summary>Tries all combinations of shirts that two clubs can own.</summary>
    [Fact]
    public void TwoTeamsNeverWearSimilarShirts()
    {
        Config.Table tables = GameContent.Instance.Tables;
        // A club's shirts have three different colours. Their patterns don't matter here.
        int[] shirts = [.. tables.TeamShirt.DistinctBy(row => row.ShirtColorType).Select(row => row.ID)];
        int[][] pools =
            [.. from a in shirts from b in shirts from c in shirts where a != b && b != c && a != c select new[] { a, b, c }];
        foreach (int[] mine in pools)
            foreach (int[] other in pools)
            {
                var (my, oppo) = MatchDataManager.CalculateTeamShirtType(mine, other);
                int a = tables.GetTeamShirtByID(my)!.ShirtColorType, b = tables.GetTeamShirtByID(oppo)!.ShirtColorType;
                Assert.False(a == b || (a is 2 or 3 && b is 2 or 3),
                    $"{string.Join(",", mine)} against {string.Join(",", other)}: {my} and {oppo}");
            }
        engine.CallFunction("Sides.Begin");
        Assert.Equal([2, 1], data.PrepareTeams()!.Select(team => team.ShirtID));
    }

    /// <summary>Regression: a goalkeeper wore black like the referee, and both goalkeepers wore green.</summary>
    [Fact]
    public void TheRefereeAndBothGoalkeepersWearDifferentColoursFromEverybodyElse()
    {
        GameContent content = GameContent.Instance;
        TeamData[] clubs = [.. GameContent.GetSquadNames().Select(content.LineUp)];
        foreach (TeamData home in clubs)
            foreach (TeamData away in clubs.Where(club => club != home))
            {
                PlayerKit.ChooseKits(home, away, content.Tables, false);
                string[] sides = [home.Shirt, away.Shirt],
                    others = [home.KeeperShirt, away.KeeperShirt, PlayerKit.GetOfficialShirt(home, away)];
                IEnumerable<string> colours = sides.Select(PlayerKit.GetColourName);
                Assert.True(others.Select(PlayerKit.GetColourName).Except(colours).Count() == others.Length,
                    $"{home.Name} against {away.Name}: {string.Join(", ", [.. sides, .. others])}");
            }
    }

    [Fact]
    public void AnUnknownTeamIdChangesNothing()
    {
        files["Game"] =
            "return { CreateNPCTeamData = function(id, side) if id == 5 then return Sides.Team(5, side) end return 'none' end }";
        engine.CallFunction("Sides.Begin");
        data.ChangeTeamID(9, 0);
        Assert.Equal("Club 2", data.GetTeamData(0).Name);
        data.ChangeTeamID(5, 0);
        Assert.Equal("Club 5", data.GetTeamData(0).Name);
    }

    [Fact]
    public void LoanedPlayersWearTheShirtsOfTheirNewClub()
    {
        files["Game"] = "return { CreateNPCTeamData = function(id, side) return Sides.Team(id, side) end }";
        engine.CallFunction("Sides.Begin");
        data.GetMySideID(out int side);
        data.GetTeamData(side).SetTeamShirtPool([6, 5, 4]);
        data.BorrowPlayers(5);
        TeamData own = data.PrepareTeams()![side];
        Assert.Equal(("Club 1", 6, 501), (own.Name, own.ShirtID, own.playerData[0].DatabaseID));
    }

    [Fact]
    public void AMatchNeverCallsScripts()
    {
        files["MatchModule"] =
            "local asked = 0 return { IsQualify = function() asked = asked + 1 return true end, Asked = function() "
            + "return asked end }";
        GameSettings settings = GameSettings.Instance;
        settings.SetMatchDefine(0);
        Assert.False(CallOnAnotherThread(settings.IsQualify));
        settings.AskMatchTypes();
        Assert.True(CallOnAnotherThread(settings.IsQualify));
        Assert.True(settings.IsQualify());
        Assert.False(settings.IsTraining());
        Assert.Equal(1.0, engine.CallFunction("MatchModule.Asked")![0]);

        // A match runs on a thread of its own.
        static bool CallOnAnotherThread(Func<bool> function)
        {
            bool result = false;
            Thread thread = new(() => result = function());
            thread.Start();
            thread.Join();
            return result;
        }
    }

    [Fact]
    public void AnUnknownKindOfMatchChangesNothing()
    {
        GameSettings settings = GameSettings.Instance;
        Assert.True(settings.SetMatchDefine(1));
        (int time, long width) = (settings.MatchTime, settings.PitchWidth);
        Assert.False(settings.SetMatchDefine(987654));
        Assert.Equal((1, time, width), (settings.MatchDefineID, settings.MatchTime, settings.PitchWidth));
        int rules = settings.MatchRule;
        Assert.Equal(rules | (int)MatchRuleFlags.HalfCourt, settings.SetMatchRule((int)MatchRuleFlags.HalfCourt));
        Assert.True(settings.GetMatchChoices().MatchRule.HasFlag(MatchRuleFlags.HalfCourt));
        App.Tick();
        Assert.Contains("MatchDefine not contain key : 987654", logged);
    }

    /// <summary>Scripts can read rows of tables, although the types of rows are not available in scripts.</summary>
    [Fact]
    public void ScriptsCanReadTheTables()
    {
        AppFacade.Instance.AddManager<ConfigManager>("ConfigManager");
        ConfigMgr.Instance.ReadBinDone(GameContent.Instance.Tables);
        files["Rows"] = """
            return { Go = function()
                local table = LuaHelper.GetConfigManager():GetTable()
                return table:GetMatchDefineByID(1).MatchTime, #table.MatchDefine, table:GetMatchDefineByID(987654)
            end }
            """;
        object?[] rows = engine.CallFunction("Rows.Go")!;
        Config.Table tables = GameContent.Instance.Tables;
        Assert.Equal([(double)tables.GetMatchDefineByID(1)!.MatchTime, (double)tables.MatchDefine.Count, null], rows);
        AppFacade.Instance.RemoveManager("ConfigManager");
        ConfigMgr.Instance.Clear();
    }

    [Fact]
    public void PossessionPercentagesAddUpTo100()
    {
        Assert.Equal([50, 50], MatchDataManager.ToPercentages(0, 0));
        Assert.Equal([50, 50], MatchDataManager.ToPercentages(30000, 30000));
        Assert.Equal([33, 67], MatchDataManager.ToPercentages(10000, 20000));
    }
}
