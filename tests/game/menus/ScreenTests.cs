using System.Numerics;
using Engine;
using LuaFramework;
using Simulation;

namespace Game.Tests;

/// <summary>The screens of the menus: what they show and change, and whether they open with unusual clubs.</summary>
public sealed class ScreenTests : HeadlessGameTest
{
    /// <summary>Opens the menus with their scripts, but without a window and without a server.</summary>
    internal static LuaManager OpenMenus()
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

    /// <summary>An open screen is reloaded when its files change, even if it was opened with data.</summary>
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
        // Regression: F5 did nothing, because the content tool was built in another folder than the one in which the game looked
        // for it.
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

            // New users are not told what has changed since the last version.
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

    /// <summary>Regression: the user's team was always shown first. Its goals must still count as its own.</summary>
    [Fact]
    public void TheHomeTeamComesFirstInAwayMatches()
    {
        LuaManager scripts = OpenMenus();
        MatchDataManager data = AppFacade.Instance.GetManager<MatchDataManager>("MatchDataManager")!;
        scripts.CallFunction("Sample.Show", "Usual", "Home");
        scripts.CallFunction("Sample.PlayFour");
        ScriptTable Fixture() => (ScriptTable)scripts.CallFunction("Season.Fixture", 5)![0]!;
        Assert.False(Fixture().Get<bool>("home"));
        scripts.CallFunction("Sample.Teams");
        string host = (string)scripts.CallFunction("Club.DisplayName", Fixture()["other"])![0]!;
        Assert.Equal((host, "Ironquay"), (data.GetTeamData(0).Name, data.GetTeamData(1).Name));

        MatchSimulation match = new(GameContent.Instance.Options(1), data.GetTeamData(0), data.GetTeamData(1));
        match.GetStatistics().SetGoalCount(1, 2);
        scripts.CallFunction("MatchResult.Finish", false, 0, TeamReport.Create(match, 0), TeamReport.Create(match, 1));
        Ticks(70);
        string Shown(string text) => PanelManager.Parent.Require<Text>($"ResultPanel/score/{text}").Value;
        Assert.Equal((host, "Ironquay", "0", "2"), (Shown("name1"), Shown("name2"), Shown("score1"), Shown("score2")));
        Assert.Equal([2.0, 0.0], Fixture().Get<double[]>("result")!);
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

    /// <summary>Users who give up lose 0:3, or by the current score if that is worse. Otherwise they could limit a defeat by
    /// leaving early.</summary>
    [Fact]
    public void GivingUpLosesByAtLeastThreeGoals()
    {
        LuaManager scripts = OpenMenus();
        foreach (var (goals, others, expected) in new[] { (2, 0, "0:3"), (0, 1, "0:3"), (1, 5, "1:5") })
            Assert.Equal(expected, string.Join(':', scripts.CallFunction("MatchResult.GetForfeitScore", goals, others)!));
    }

    /// <summary>Regression: users who were told that the first match does not count lost it 0:3 when they left.</summary>
    [Fact]
    public void TheFirstMatchKeepsItsScoreIfItIsEndedEarly()
    {
        LuaManager scripts = OpenMenus();
        MatchDataManager data = AppFacade.Instance.GetManager<MatchDataManager>("MatchDataManager")!;
        scripts.CallFunction("Sample.Teams", "first", 0, "Usual");
        MatchSimulation match = new(GameContent.Instance.Options(1), data.GetTeamData(0), data.GetTeamData(1));
        match.GetStatistics().SetGoalCount(0, 2);
        scripts.CallFunction("MatchResult.Finish", true, 0, TeamReport.Create(match, 0), TeamReport.Create(match, 1));
        Ticks(70);
        string Shown(string text) => PanelManager.Parent.Require<Text>($"ResultPanel/score/{text}").Value;
        Assert.Equal(("2", "0"), (Shown("score1"), Shown("score2")));
        Assert.NotEqual("Forfeited", Shown("what"));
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

    /// <summary>Regression: after the player had been signed, Enter led to the squad instead of the home screen.</summary>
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

    /// <summary>If the player models of the menus stayed active, their cameras would also render during the match, and their
    /// lights would make the grass white.</summary>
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
        // Regression: users with a mouse could not continue with the button for it.
        Press("mouse:Left", after: 60);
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

    /// <summary>Regression: the button covered long release notes.</summary>
    [Fact]
    public void ALongMessageEndsAboveItsButton()
    {
        OpenMenus("Home").CallFunction("Dialog.ShowMessage", "New in 1.1", Enumerable.Repeat("Golden shirts.", 8).ToArray());
        Node box = PanelManager.Parent.Require<Node>("MessageBoxPanel/n2");
        Text content = box.Require<Text>("n6");
        Assert.InRange(content.At.Y + content.Extent.Y, 8 * 20, box.Require<Widget>("n3").At.Y);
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

    /// <summary>Regression: users with a mouse saw a button that did nothing.</summary>
    [Fact]
    public void TheHintBelowTheSettingsChangesTheSelectedOne()
    {
        OpenMenus("Settings Match");
        Text value = List("SettingsPanel/list").RowAt(0)!.Node.Require<Text>("value");
        string before = value.Value;
        Click(List("/hints").RowAt(0)!);
        Assert.NotEqual(before, value.Value);
        Assert.Equal(0, List("SettingsPanel/list").Selected);
    }

    /// <summary>Regression: after F11, the settings still showed the old value.</summary>
    [Fact]
    public void TheSettingsShowThatFullScreenWasToggledWithAKey()
    {
        OpenMenus("Settings Picture");
        Text value = List("SettingsPanel/list").RowAt(0)!.Node.Require<Text>("value");
        App.IsFullScreen = true;
        Assert.Equal("On", value.Value);
        App.IsFullScreen = false;
        Assert.Equal("Off", value.Value);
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

    /// <summary>Regression: users with a mouse saw two buttons that say the same.</summary>
    [Fact]
    public void MouseUsersSeeNoSecondButtonForTheOneOnTheScreen()
    {
        OpenMenus("NewClub");
        Press("key:Enter", after: 30);
        Assert.Equal(2, List("/hints").Count);
        Press("mouse:Left");
        Assert.Equal(1, List("/hints").Count);
        Assert.Equal(LTLocalization.GetText("HintBack"), List("/hints").RowAt(0)!.Node.Require<Text>("title").Value);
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

    /// <summary>Regression: beside the last page, there was an invisible one of the previous screen.</summary>
    [Fact]
    public void AClickBesideThePagesDoesNothing()
    {
        LuaManager scripts = OpenMenus("Squad Men");
        scripts.CallFunction("Screen.Open", "Cup");
        Ticks(70);
        Click(List("/pages").RowAt(2)!);
        Assert.Equal("Cup", ((ScriptTable)scripts.CallFunction("Screen.Now")![0]!).Get<string>("page"));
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

    /// <summary>Regression: on wide screens, the darkening ended in the middle of the players.</summary>
    [Fact]
    public void GuidesDarkenTheWholeOfAWideScreen()
    {
        App.Width = 1720;
        OpenMenus("Squad LineUp", "Fresh");
        Assert.Equal(new(1720, 720), PanelManager.Parent.Require<Widget>("SquadPanel/Main").Size);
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
