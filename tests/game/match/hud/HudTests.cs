using System.Numerics;
using Engine;
using LuaFramework;
using Simulation;
using BindingFlags = System.Reflection.BindingFlags;

namespace Game.Tests;

/// <summary>The HUD of a match, without a window.</summary>
public sealed class HudTests : HeadlessGameTest
{
    static MatchPanelView Panel => MatchPanelView.Instance!;
    static MatchSimulation Match => Launch.Instance!.Match!;

    static bool Shows(string path) => Panel.Node.Find<Widget>(path) is { Visible: true, Alpha: > 0 };

    /// <summary>Takes the kick-off with S, and waits until the ball is in play.</summary>
    static void KickOff()
    {
        Input.Set("key:S", 1);
        Ticks(2500, () => Match.IsClockRunning());
        Input.Set("key:S", 0);
        Ticks(3);
    }

    /// <summary>Two threads that write to the same list must not lose the message that ends a match.</summary>
    [Fact]
    public void MessagesFromAnyThreadArriveAndInvalidOnesAreLogged()
    {
        OpenMatch(new() { UserSide = 0, Seed = 2 });
        KickOff();
        object[] bodies =
        [
            new object[] { "Goal kick", "1.5", "1" }, 3000, new[] { 0, 0 }, new[] { 1, 2 }, true, 2, 12, 0,
        ];
        string[] names =
        [
            NotiConst.Match_Event_Notify, NotiConst.Match_Advantage_Event, NotiConst.Match_Pause_Info_Show,
            NotiConst.Match_Pause_Info_Show, NotiConst.Show_Match_Mask, NotiConst.Show_Match_End_Btn, NotiConst.Show_Wait_Rival,
            NotiConst.Show_Wait_Rival,
        ];
        for (int i = 0; i < names.Length; i++)
        {
            AppFacade.Instance.SendMessageCommand(names[i], bodies[i]);
            App.Tick();
        }
        Assert.Empty(warnings);
        Assert.Equal(2, Panel.Menu.SkipRowState);
        Panel.Menu.Pause();
        Widget[] rows = [.. App.Root.All<Widget>().Where(widget =>
            widget.Node.Parent?.Name == "list" && widget.Visible && widget.Node.Path.Contains("panel"))];
        Assert.True(rows.Length >= 3);
        Assert.Equal(rows.Length, rows.Select(row => row.At.Y).Distinct().Count());
        AppFacade.Instance.SendMessageCommand(NotiConst.Match_Continue);
        Ticks(2);

        Parallel.For(0, 400, i => Panel.OnMessage(new Message(NotiConst.Show_Match_End_Btn, 1)));
        AppFacade.Instance.SendMessageCommand(NotiConst.Match_Event_Notify, "no list");
        Panel.OnMessage(new Message(NotiConst.Match_End, (int)MatchEndType.MatchEnd));
        Ticks(5);
        Assert.Contains("MatchEventNotify", Assert.Single(warnings));
        Assert.True(Match.IsGameOver());
        Assert.Equal(1, Panel.Menu.SkipRowState);
    }

    /// <summary>Users who return to an online match also receive the time-outs that they have missed. Regression: their camera
    /// stayed on the captain until the end.</summary>
    [Fact]
    public void AFinishedTimeOutIsNotShown()
    {
        OpenMatch(new() { UserSide = 0, Seed = 2 });
        KickOff();
        Launch.Instance!.Signals.Show(new(MatchSignalKind.PauseWindow, 1, A: TimeOuts.TimeOutPause));
        Ticks(3);
        Assert.False(Panel.TimeOuts.IsRunning);
    }

    /// <summary>Regression: when the opponents kicked off after half-time, nothing showed that the teams had changed ends, and
    /// users ran towards their own goal.</summary>
    [Fact]
    public void EachHalfBeginsWithAnArrowInTheDirectionOfPlay()
    {
        OpenMatch(new() { UserSide = 0, Seed = 2 });
        KickOff();
        Ticks(600);
        Image arrow = App.Scene.All<Image>().First(one => one.Node.Name == "a1");
        Assert.False(arrow.Visible);
        Launch.Instance!.Signals.Show(new(MatchSignalKind.Notice, A: 2, Text: "Game2", Text2: "0"));
        // The opponents kick off 1.5 s later.
        Ticks(60);
        Assert.True(arrow is { Visible: true, Alpha: > 0.5f });
    }

    /// <summary>A band sweeps across the screen at a cut. The stadium has to be drawn exactly where the band leaves it
    /// visible.</summary>
    [Fact]
    public void OnlyTheVisiblePartIsDrawnDuringATransition()
    {
        OpenMatch(new() { UserSide = 0, Seed = 2 });
        KickOff();
        Camera camera = Camera.Main!;
        Panel.Wipe.Sweep(false);
        HashSet<string> seen = [];
        for (int i = 0; i < 120; i++)
        {
            App.Tick();
            seen.Add(camera.RenderedArea switch
            {
                { IsEmpty: true } => "none",
                { Width: 1 } => "all",
                { Left: 0 } => "left",
                _ => "right",
            });
        }
        Assert.Equal(["all", "right", "none", "left"], seen);
        Assert.Equal(1, camera.RenderedArea.Width);

        Panel.Wipe.Sweep(false);
        Ticks(25);
        Assert.NotEqual(1, camera.RenderedArea.Width);
        // The pause menu hides the band.
        Panel.Menu.Pause();
        Ticks(1);
        Assert.Equal(1, camera.RenderedArea.Width);
    }

    /// <summary>The first rounds of the cup have a shorter pitch.</summary>
    [Theory]
    [InlineData(1)]
    [InlineData(3)]
    public void AFreeKickShowsTheDistanceToTheGoal(int define)
    {
        OpenMatch(new() { UserSide = 0, Seed = 2, Define = define });
        KickOff();
        Launch.Instance!.Queue(match =>
        {
            match.ClearHoldFlag();
            match.GetReferee().BeginStoryRestart(
                new() { StartSide = 0, StartRestartType = 5, StartMinute = 20, FreeKickSpot = [15, 2] });
        });
        Text distance = App.Scene.All<Text>().First(one => one.Node.Path.EndsWith("PlacekickArrow/distance"));
        Ticks(200, () => distance.Value != "");
        FixVector3 toGoal = Match.GetLocalTeam().AttackedGoal - Match.GetBall().CurrentPos().FlattenZ();
        Assert.Equal($"{toGoal.Magnitude() / 10000f:0} m", distance.Value);
    }

    /// <summary>The table of match definitions says what is hidden.</summary>
    [Theory]
    [InlineData(1, true)]
    [InlineData(13, false)]
    public void ADrillShowsNeitherScoreNorNames(int define, bool isShown)
    {
        OpenMatch(new() { UserSide = 0, Seed = 2, Define = define });
        KickOff();
        Panel.Board.ShowSmallBoard();
        Ticks(60);
        Assert.Equal(isShown, Panel.Board.scoreboard.Alpha > 0);
        string own = Util.RemoveNumber(Match.GetUserPlayer().GetLastName());
        Assert.Equal(isShown, App.Root.All<Text>().Any(text => text.Visible && text.Value == own));
    }

    /// <summary>Match time after the 90th minute, in a match that runs twenty times as fast as a real one.</summary>
    [Theory]
    [InlineData(10, "+1")]
    [InlineData(2990, "+1")]
    [InlineData(3000, "+2")]
    public void StoppageTimeIncludesTheCurrentMinute(ulong addedTime, string expected) =>
        Assert.Equal(expected, ScoreBoard.FormatAddedTime(addedTime, 20));

    [Theory]
    [InlineData(MatchEndType.MatchForceEnd, "You forfeited the match.")]
    [InlineData(MatchEndType.MatchOppoForceEnd, "They forfeited the match.")]
    public void TheMessageSaysWhichTeamHasGivenUp(MatchEndType reason, string expected)
    {
        AppFacade.Instance.AddManager<PanelManager>("PanelManager");
        AppFacade.Instance.AddManager<UIManager>("UIManager").ShowSpecialTips(reason, null);
        Assert.Contains(App.Root.All<Text>(), text => text.Value == expected);
    }

    /// <summary>An online match continues behind the menu, which must not cover its result.</summary>
    [Fact]
    public void ThePauseMenuClosesForGoodWhenTheMatchEnds()
    {
        OpenMatch(new() { UserSide = 0, Seed = 2 });
        KickOff();
        Panel.Menu.Pause();
        Panel.OnMessage(new Message(NotiConst.Match_End, (int)MatchEndType.MatchEnd));
        Ticks(2);
        Assert.False(Panel.Menu.IsOpen);
        Panel.Menu.Pause();
        Assert.False(Panel.Menu.IsOpen);
    }

    /// <summary>40 of 90 minutes are left, in a match that takes five minutes in reality.</summary>
    [Fact]
    public void ThePauseMenuShowsTheRemainingTime()
    {
        OpenMatch(new() { UserSide = 0, Seed = 2, Minute = 50 });
        KickOff();
        Panel.Menu.Pause();
        string left = App.Root.All<Text>().First(text => text.Node.Name == "time").Value;
        Assert.Matches(@"^50:\d\d\D+3\D", left);
    }

    /// <summary>Otherwise the match would continue behind the question.</summary>
    [Fact]
    public void EscapeClosesAQuestionBeforeTheMenu()
    {
        OpenMatch(new() { UserSide = 0, Seed = 2 });
        AppFacade.Instance.AddManager<PanelManager>("PanelManager");
        UIManager panels = AppFacade.Instance.AddManager<UIManager>("UIManager");
        Panel.Menu.Pause();
        panels.OpenWindow("Give up?", "", () => Assert.Fail("The question was answered with yes."));
        Ticks(40);
        Press("key:Escape");
        Assert.Equal((false, true), (CmWaitView.Instance!.IsAsking, Panel.Menu.IsOpen));
        Press("key:Escape");
        Assert.False(Panel.Menu.IsOpen);
        Assert.Empty(warnings);
    }

    [Theory]
    [InlineData(true, 1, 4, true)]
    [InlineData(true, 2, 4, false)]
    [InlineData(true, 4, 1, false)]
    [InlineData(false, 0, 5, false)]
    public void GivingUpOnlyKeepsTheScoreWhenThreeGoalsBehindInTheLeague(bool league, int own, int other, bool expected)
    {
        GameContent content = GameContent.Instance;
        MatchSimulation match = new(content.Options(1) with { UserSide = 1, IsChampionShip = league }, content.LineUp("redmoor"),
            content.LineUp("bluehaven"));
        match.GetStatistics().SetGoalCount(1, own);
        match.GetStatistics().SetGoalCount(0, other);
        Assert.Equal(expected, PauseMenu.CanGiveUp(match));
    }

    [Fact]
    public void CaptionsAreShownOneAtATimeByImportance()
    {
        OpenMatch(new() { UserSide = 0, Seed = 2 });
        KickOff();
        Ticks(400);
        // Stop the match, so that nobody scores.
        Launch.Instance!.ProcessNum = 0;
        Text big = Panel.Node.Require<Text>("Main/captions/place/caption/big");
        Panel.Captions.ShowText(CaptionRank.Routine, 3, "", "move", "", Vector4.One);
        Ticks(5);
        Panel.Captions.ShowText(CaptionRank.Other, 3, "", "rest", "", Vector4.One);
        Panel.Captions.ShowText(CaptionRank.Goal, 3, "", "goal", "", Vector4.One);
        Ticks(20);
        Assert.Equal("move", big.Value);
        Ticks(60);
        Assert.Equal("goal", big.Value);
        Ticks(200);
        Assert.Equal("rest", big.Value);
        Ticks(260);
        // By now there can be a caption for a goal.
        Assert.False(big.Value == "rest" && Shows("Main/captions/place/caption"));
        Assert.Empty(warnings);
    }

    /// <summary>A goal in a lesson still gets its caption, even though the lesson hides its own one.</summary>
    [Fact]
    public void HidingOneCaptionLeavesTheOthers()
    {
        OpenMatch(new() { UserSide = 0, Seed = 2 });
        KickOff();
        Launch.Instance!.ProcessNum = 0;
        Panel.Captions.Clear();
        Text big = Panel.Node.Require<Text>("Main/captions/place/caption/big");
        Panel.Captions.ShowText(CaptionRank.Lesson, 3, "", "lesson", "", Vector4.One);
        Ticks(5);
        Panel.Captions.ShowText(CaptionRank.Goal, 3, "", "goal", "", Vector4.One);
        Panel.Lesson.ClearSentence();
        Ticks(30);
        Assert.Equal("goal", big.Value);
        Assert.True(Shows("Main/captions/place/caption"));
        Assert.Empty(warnings);
    }

    /// <summary>Scripts can only send lists as tables.</summary>
    [Fact]
    public void AScriptTableIsAcceptedAsAList()
    {
        OpenMatch(new() { UserSide = 0, Seed = 2 });
        KickOff();
        const string script = "local Test = {} function Test.List() return { 1, 1 } end return Test";
        using ScriptEngine engine = new(name => name == "Test" ? (script, "Test.lua") : null);
        AppFacade.Instance.SendMessageCommand(NotiConst.Match_Pause_Info_Show, engine.CallFunction("Test.List")![0]);
        Ticks(3);
        Assert.True(Shows("Main/MatchItem/ScoreBoard_Small/n43/n44"));
        Assert.Empty(warnings);
    }

    /// <summary>Also after a replay has hidden the route. A pass does not keep the dashes of a pressing line.</summary>
    [Fact]
    public void TheBallRouteShowsTheLatestRequest()
    {
        OpenMatch(new() { UserSide = 0, Seed = 2 });
        KickOff();
        BallRoute route = BallRoute.Instance!;
        MatchPlayer from = Match.GetTeam(0)!.GetPlayers()[10], to = Match.GetTeam(0)!.GetPlayers()[3];
        MatchPlayer opponent = Match.GetTeam(1)!.GetPlayers()[5];
        (bool Line, bool Press) Drawn()
        {
            route.Put2D();
            return (route.Node.Require<Band>("doubleLine").Visible, route.Node.Require<Band>("dotLine").Visible);
        }

        route.Show(from, opponent, PlayerActionType.None);
        Assert.False(Drawn().Line);
        route.Show(from, to, PlayerActionType.ShortPass);
        Assert.Equal((true, false), Drawn());
        route.Hide2D();
        Assert.False(route.Node.Require<Band>("doubleLine").Visible);
        Assert.Equal((true, false), Drawn());
        route.Show(from, null, PlayerActionType.ShortPass);
        Assert.True(Drawn().Line);
        route.Hide();
        Assert.True(Drawn().Line);
        for (int i = 0; i < 40; i++) Drawn();
        Assert.Equal((false, false), Drawn());
        Assert.Empty(warnings);
    }

    /// <summary>The end of a tactic routine can be the beginning of the next one, which only appears once the first one has been
    /// shown.</summary>
    [Fact]
    public void ACompletedTacticRoutineIsShownBeforeTheNextOne()
    {
        OpenMatch(new() { UserSide = 0, Seed = 2 });
        KickOff();
        TacticLineView lines = Panel.Grass.tacticLines[0];
        int[] ids = [.. Match.GetTeam(0)!.GetPlayers().Skip(5).Take(3).Select(player => player.GetPlayerData().DatabaseID)];
        lines.ShowSuccess(ids);
        lines.BuildLines([new() { playerId = ids[2] }], 0);
        Assert.Equal(3, lines.Count);
        for (int i = 0; i < 120; i++) lines.UpdateLines();
        Assert.Equal(1, lines.Count);
    }

    /// <summary>Scripts and servers can bring players whose heads have no portrait.</summary>
    [Fact]
    public void APlayerWithoutAPortraitGetsADefaultOne()
    {
        OpenMatch(new() { UserSide = 0, Seed = 2 });
        PlayerData player = Match.GetTeam(0)!.GetPlayers()[4].GetPlayerData();
        player.HeadIcon = "999";
        Portrait portrait = new(new("place"), 40);
        portrait.Show(player, new(1, 1, 1, 1));
        Assert.All(portrait.Root.Node.All<Image>(), layer => Assert.NotNull(layer.Texture));
        Assert.Empty(warnings);
    }

    [Fact]
    public void TextsAbovePlayersArePooled()
    {
        FloatingTipsManager tips = new();
        Node screen = new("screen");
        screen.Add<Canvas>();
        tips.InitPools(new());
        int created = tips.Count;
        tips.InitPools(new());
        Assert.Equal(created, tips.Count);
        Node head = new("head", screen);
        List<HeadBarTextItem> shown = [];
        foreach (HeadBarTextType type in Enum.GetValues<HeadBarTextType>())
            for (int i = 0; i < 3 && type != HeadBarTextType.None; i++)
            {
                HeadBarTextItem item = tips.NewText();
                (item.textType, item.text, item.value) = (type, "Vision", -12);
                tips.ShowTextTip(item, head);
                shown.Add(item);
            }
        // The pool started with two texts for tactic routines, so one was added.
        Assert.Equal(created + 1, tips.Count);
        foreach (HeadBarTextItem item in shown) tips.ReturnTextTip(item);
        Assert.Empty(head.Children);
        HeadBarTextItem again = tips.NewText();
        Assert.Equal((HeadBarTextType.None, "", 0), (again.textType, again.text, again.value));
        // Clearing the pools also destroys the texts that are in use.
        Node parked = AppFacade.Instance.GetManager<ObjectPoolManager>("ObjectPoolManager")!.UIRootObject;
        tips.GetTip(head, TipKind.UIMiniText);
        Assert.True(parked.All<Widget>().Count() > created);
        tips.ClearPools();
        Assert.Empty(parked.All<Widget>());
        Assert.Empty(head.Children);
        Assert.Empty(warnings);
    }

    /// <summary>A missing text would be shown as "[NoDefine]".</summary>
    [Fact]
    public void EveryKeyHasItsTextAndEverySkillItsMarker()
    {
        const BindingFlags all = BindingFlags.Static | BindingFlags.NonPublic | BindingFlags.Public;
        foreach (var row in typeof(MatchKeys).GetFields(all))
            if (row.GetValue(null) is (ButtonFunction, string)[] keys)
                Assert.All(keys, key => Assert.DoesNotContain("[NoDefine]", LTLocalization.GetText(key.Item2)));
        Config.Table tables = GameContent.Instance.Tables;
        string[] marks =
            [.. tables.PlayerSkillList.Select(row => row.ShowUI), .. tables.PlayerTechList.Select(row => row.ShowUI)];
        Assert.True(marks.Count(mark => mark != "0") >= 6);
        Assert.All(marks.Where(mark => mark != "0"), mark => Assert.True(Assets.Has<Layout>("Effect/SkillUI/" + mark), mark));
    }

    [Fact]
    public void ScriptsCanRaiseTheMarkersAbovePlayers()
    {
        OpenMatch(new() { UserSide = 0, Seed = 2 });
        KickOff();
        Ticks(2);
        Vector2? place = Panel.Heads.GetHeadBar(Match.GetUserPlayer())!.TextPosition;
        Image mark = Panel.Main.Node.All<Image>()
            .First(image => image.Node.Name == "Tag" && image.Node.Parent!.Require<Widget>().At == place);
        float usual = mark.At.Y;
        Vector3 before = GameSettings.Instance.TagPos;
        GameSettings.Instance.TagPos += new Vector3(0, 1, 0);
        Ticks(1);
        // In every camera view, one metre is at least 10 pixels high.
        Assert.InRange(mark.At.Y, usual - 100, usual - 10);
        GameSettings.Instance.TagPos = before;
    }

    [Fact]
    public void ASkillIsShownAtThePlayersFeetWhileItLasts()
    {
        OpenMatch(new() { UserSide = 0, Seed = 2 });
        KickOff();
        Ticks(2);
        Node feet = Launch.Instance!.Scene!.Find(Match.GetUserPlayer())!.GetHumanoidInfo().GetTalentRoot()!;
        PlayerHubMgr.Instance!.SkillMarks.AddSkillUITips("Vision", 15, 600);
        PlayerHubMgr.Instance!.SkillMarks.AddSkillUITips("NobodyHasMadeIt", 10, 600);
        Assert.Equal(new Vector3(1.5f, 1, 1.5f), Assert.Single(feet.Children).Scale);
        Ticks(30);
        Assert.Single(feet.Children);
        Ticks(60);
        Assert.Empty(feet.Children);
        Assert.Empty(warnings);
    }

    [Fact]
    public void ATiredPlayersSkillShowsAMessageInstead()
    {
        OpenMatch(new() { UserSide = 0, Seed = 2, Tries = "SkillBurst" });
        KickOff();
        Ticks(2);
        MatchPlayer player = Match.GetUserPlayer();
        Assert.NotNull(player.GetKeySkill());
        Launch.Instance!.Queue(_ => player.Stamina.AddFatigueFactorInv(-player.Stamina.GetFatigueFactorInv()));
        Ticks(2);
        Input.Set("key:Space", 1);
        Ticks(3);
        Input.Set("key:Space", 0);
        Assert.Contains(MatchPanelView.Instance!.Main.Node.All<Text>(), text => text.Value == LTLocalization.GetText("TooTired"));
        Assert.Empty(warnings);
    }

    /// <summary>A page of the guide stops the match, which continues with the key that closes the page.</summary>
    [Fact]
    public void APageOfTheGuideStopsTheMatchUntilItIsClosed()
    {
        // One of the first matches in the league.
        OpenMatch(new() { UserSide = 0, Seed = 2, Define = 6 });
        KickOff();
        // Pages do not open during close-ups.
        bool open = false;
        Ticks(900, () => open = Panel.Tutorial.FatiguePage());
        Assert.True(open);
        Ticks(3);
        ulong stoppedAt = Match.GetMatchTimeMs();
        Input.Set("key:S", 1);
        Ticks(30);
        Input.Set("key:S", 0);
        Ticks(100);
        Assert.Equal(stoppedAt, Match.GetMatchTimeMs());
        Input.Set("key:D", 1);
        Ticks(20);
        Input.Set("key:D", 0);
        Assert.True(Match.GetMatchTimeMs() > stoppedAt);
        Assert.Empty(warnings);
    }

    [Fact]
    public void EverythingThatLessonsShowExists()
    {
        OpenMatch(new() { UserSide = 0, Seed = 2 });
        KickOff();
        System.Xml.XmlDocument choices = new();
        choices.LoadXml("<Choices><One Title='Passing'><P Name='Solvane'/></One>"
            + "<Two Title='Shooting'><P SkillID='1001'/><P TechID='2001'/></Two></Choices>");
        int chosen = -1;
        Panel.Lesson.OnChoice = choice => chosen = choice;
        Panel.Lesson.ShowGuideInfo(0, 1, -1);
        Panel.Lesson.ShowTargetArrow(40, 0, 10);
        Panel.Lesson.ShowTips("Run", "There", "Pass", 1);
        Panel.Lesson.ShowGuideCD(1, "Ready");
        Panel.Lesson.ShowSkip();
        Panel.Lesson.ShowCtrlBtn(5);
        Ticks(90);
        // Looking for a technique among the skills, or the other way round, would be logged.
        Match.Tables.TableLogger.Logged += warnings.Add;
        Panel.Lesson.InitGuideChoice(choices.DocumentElement!.ChildNodes);
        Match.Tables.TableLogger.Logged -= warnings.Add;
        Panel.Lesson.ShowGuideChoice(1, -1);
        Ticks(3);
        // This key press may still be meant as a pass.
        Press("pad:A");
        Assert.Equal(-1, chosen);
        Ticks(30);
        Press("pad:A");
        Assert.Equal(1, chosen);
        Panel.Lesson.HideGuideChoice();
        Panel.Lesson.ShowTeamChoice();
        Panel.Lesson.HideGuideChoice();
        Panel.Lesson.UpdateGuideFinish("Passing", "3 of 3", "+2");
        Panel.Lesson.ShowGuideFinish(false, "");
        Ticks(3);
        Assert.Equal("No goal", App.Root.All<Text>().First(text => text.Node.Name == "Rank").Value);
        Panel.Lesson.ShowGuideCD(2, "");
        Panel.Lesson.DeactiveGuideUI();
        Ticks(90);
        // The countdown disappears when its lesson is left.
        Assert.DoesNotContain(App.Root.All<Node>(), node => node.Name == "GuideCD");
        Assert.Empty(warnings);
        // A line that does not exist is logged and skipped.
        Assert.Equal(0, Panel.Lesson.ShowGuideDialog(99999, 2));
        App.Tick();
        Assert.Contains("99999", Assert.Single(warnings));
        Assert.Equal((1, 2), (LessonPages.GetGuideIndex(4), LessonPages.GetGuideIndex(9)));
    }

    [Theory, InlineData(false), InlineData(true)]
    public void ATimeOutStopsTheMatchUntilTheUserIsReady(bool isTouch)
    {
        OpenMatch(new() { UserSide = 0, Seed = 2 });
        KickOff();
        Launch.Instance!.Queue(match =>
        {
            match.GetTeam(1)!.GetTeamData().SetPauseApplyCount(1);
            match.RequestPause();
        });
        Ticks(5);
        // The caption says which team has requested the time-out.
        Assert.Contains(Match.GetTeam(1)!.GetTeamData().Name, Panel.Node.Require<Text>("Main/captions/place/caption/head").Value,
            StringComparison.OrdinalIgnoreCase);
        ulong stoppedAt = Match.GetMatchTimeMs();
        Ticks(90);
        Text clock = Panel.Node.Require<Text>("Main/captions/place/caption/big");
        Assert.Equal((stoppedAt, "0:59"), (Match.GetMatchTimeMs(), clock.Value));
        // Opening and closing the menu does not end the time-out.
        Panel.Menu.Pause();
        Ticks(3);
        Press("Pause");
        Ticks(10);
        Assert.Equal((false, stoppedAt), (Panel.Menu.IsOpen, Match.GetMatchTimeMs()));
        // The key that selects a row there does not end it either.
        Panel.Menu.Pause();
        Ticks(3);
        Press("key:Enter");
        Ticks(10);
        Assert.Equal((false, stoppedAt), (Panel.Menu.IsOpen, Match.GetMatchTimeMs()));
        if (isTouch) Click(Panel.Node.Require<Widget>("Main/ready"));
        else Press("key:Enter");
        Ticks(60);
        Assert.True(Match.GetMatchTimeMs() > stoppedAt + 500);
        Assert.False(CameraFollow.Instance!.GetStop());
        Assert.Empty(warnings);
    }

    /// <summary>Users still push the stick when the ball goes in.</summary>
    [Fact]
    public void AReplayRunsWhileTheUserStillSteers()
    {
        OpenMatch(new() { UserSide = 0, Seed = 2 });
        KickOff();
        Ticks(300);
        Input.Set("key:Right", 1);
        Ticks(3);
        Launch.Instance!.Queue(match => match.EnterPlayback());
        Ticks(3);
        Assert.True(Match.IsPlayback());
        Ticks(1500, () => !Match.IsPlayback());
        Input.Set("key:Right", 0);
        Assert.False(Match.IsPlayback());
        Assert.Empty(warnings);
    }

    /// <summary>Afterwards, play continues from the same moment as soon as the user is ready.</summary>
    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public void UsersCanReplayTheLastMoments(bool fromPause)
    {
        OpenMatch(new() { UserSide = 0, Seed = 2 });
        KickOff();
        Ticks(300);
        Widget Row() => App.Root.All<Widget>()
            .Single(widget => widget.Node.Name == "Replay" && widget.Node.Parent?.Name == "list");
        if (fromPause)
        {
            Panel.Menu.Pause();
            Ticks(30);
            Click(Row());
        }
        else Click(Panel.Node.Require<Widget>("Main/match/Radar"));
        Ticks(5);
        Assert.True(Match.IsPlayback());
        ulong clock = Match.GetMatchClock(), time = Match.GetMatchTimeMs();
        Vela.FixVector3 ball = Match.GetBall().CurrentPos();
        Ticks(30);
        Press("key:Enter");
        Ticks(5);
        Assert.Equal((false, true), (Match.IsPlayback(), Panel.Menu.IsOpen));
        Assert.Equal((clock, time, ball), (Match.GetMatchClock(), Match.GetMatchTimeMs(), Match.GetBall().CurrentPos()));
        Press("key:Escape");
        Ticks(60);
        Assert.InRange(Match.GetMatchTimeMs(), time + 500, time + 1500);
        Assert.Empty(warnings);
    }

    [Fact]
    public void TheKeysOfAReplayCanBeClicked()
    {
        OpenMatch(new() { UserSide = 0, Seed = 2 });
        KickOff();
        Ticks(300);
        Launch.Instance!.Queue(match => match.EnterPlayback());
        Ticks(30);
        GoalReplay replay = Launch.Instance.Scene!.Replay!;
        Widget Key(string name) => Panel.Node.Require<Widget>("Main/playBack/bar/keys/" + name);
        // The bar appears when the mouse moves.
        Engine.PointerEvents.Move(Input.Pointers[0], new(600, 300), false);
        Ticks(20);
        Click(Key("n4"));
        Assert.True(replay.IsPaused);
        Click(Key("n3"));
        Ticks(5);
        Assert.False(Match.IsPlayback());
        Assert.Empty(warnings);
    }

    [Fact]
    public void PanelsForDevelopersWork()
    {
        FGUIEmoji lines = new Node("lines").Add<FGUIEmoji>();
        for (int i = 0; i < 40; i++) lines.AddMsg($"line {i}");
        // While older lines are being read, a new one must not scroll the list.
        ListView list = lines.Node.Require<ListView>("Emoji/list");
        float end = list.Scroll.Y;
        list.Scroll = new(0, 5);
        lines.AddMsg("new");
        Assert.Equal(5, list.Scroll.Y);
        list.Scroll = new(0, float.MaxValue);
        lines.AddMsg("newer");
        Assert.True(end > 5 && list.Scroll.Y > end);
        lines.Node.Require<Widget>("Emoji/n20").Click();
        Assert.Empty(lines.Messages);

        Node screen = new("screen");
        screen.Add<Canvas>();
        ETCJoystick stick = new Node("stick", screen).Add<Widget>().Node.Add<ETCJoystick>();
        screen.Add<InputOPTTool>().Init(stick);
        Text drag = screen.Require<Text>("InputOPT/JoyStickDrag");
        (string, float)[] typed = [("4.5", 4.5f), ("", 0), ("far", 0)];
        foreach (var (text, radius) in typed)
        {
            drag.Value = text;
            drag.Changed!();
            Assert.Equal(radius, stick.dragRadius);
        }
        Assert.Empty(warnings);
    }

    [Fact]
    public void TheImageOfABarIsCutOffAtItsValue()
    {
        Node screen = new("screen");
        screen.Add<Canvas>();
        Slider bar = new Node("bar", screen).Add<Slider>();
        Image fill = new Node("fill", new("area", bar.Node)).Add<Image>(), alone = new Node("alone", screen).Add<Image>();
        foreach (Image image in new[] { fill, alone }) image.Node.Add<BloodImage>();
        bar.Value = 25;
        Ticks(1);
        Assert.Equal((0.25f, 1f), (fill.Fill, alone.Fill));
        Assert.Empty(warnings);
    }

    [Fact]
    public void SkillAreasDependOnTheDirectionOfPlay()
    {
        OpenMatch(new() { UserSide = 0, Seed = 2 });
        MatchPlayer player = Match.GetTeam(0)!.GetPlayers()[5];
        int side = player.GetTeam().GetDefendedSide();
        SkillAreaTips areas = SkillAreaTips.Instance!;
        areas.ShowStaticArea([0, 5, 20, 15], player, false);
        Ticks(70);
        Image one = areas.Node.Require<Image>("NewArea0"), other = areas.Node.Require<Image>("NewArea1");
        Assert.Equal((true, true, -10f * side, 10f, -10f),
            (one.Visible, other.Visible, one.Node.Position.X, one.Node.Position.Z, other.Node.Position.Z));
        areas.Hide();
        areas.ShowFollowArea(6, player, false);
        areas.Hide();
        Ticks(70);
        Assert.False(one.Visible || areas.Node.Require<Ring>("NewAreaRing").Visible);
        Assert.Empty(warnings);
    }

    /// <summary>Two skills in a row: the end of the first one must not hide the range of the second.</summary>
    [Fact]
    public void TheRangeOfASkillStaysVisibleUntilItEnds()
    {
        OpenMatch(new() { UserSide = 1, Seed = 2 });
        KickOff();
        Launch launch = Launch.Instance!;
        Ticks(900, () => !Match.GetLocalTeam().HasBallToPlay);
        MatchPlayer player = Match.GetUserPlayer();
        foreach (int ms in new[] { 300, 20000 })
            launch.Signals.Show(new(MatchSignalKind.SkillTip, 1, player.GetPlayerIndex(), A: 1, B: ms, C: 10, Text: "Vision",
                Record: new SkillDefine()));
        Ring range = SkillAreaTips.Instance!.Node.Require<Ring>("NewAreaRing");
        Ticks(80, () => range.Visible);
        Assert.True(range.Visible);
        // The range is hidden during replays.
        launch.Queue(match => match.EnterPlayback());
        Ticks(3);
        Assert.False(range.Visible);
    }

    [Fact]
    public void CaptionsNameTheScoringTeamAndTheResultOfPenalties()
    {
        OpenMatch(new() { UserSide = 0, Seed = 2 });
        KickOff();
        Assert.Contains(Match.GetTeam(1)!.GetTeamData().Name, CaptionAfter(new(MatchSignalKind.Goal, 1)));
        Assert.Contains(LTLocalization.GetText("PenaltyIn"), CaptionAfter(new(MatchSignalKind.ShootOutKick, 1, A: 1)));
        Assert.Contains(LTLocalization.GetText("PenaltyMissed"), CaptionAfter(new(MatchSignalKind.ShootOutKick, 1)));

        static string CaptionAfter(MatchSignal signal)
        {
            Panel.Captions.Clear();
            Launch.Instance!.Signals.Show(signal);
            Ticks(30);
            Node caption = Panel.Node.Require<Node>("Main/captions/place/caption");
            return string.Join(' ', caption.All<Text>().Select(text => text.Value));
        }
    }

    /// <summary>Users repeat a scene in which they have failed.</summary>
    [Fact]
    public void TheScoreboardIsResetForTheNextAttempt()
    {
        OpenMatch(new() { UserSide = 0, Seed = 2 });
        KickOff();
        Text score = Panel.Node.Require<Text>("Main/MatchItem/ScoreBoard_Small/Score1");
        Launch.Instance!.Queue(match => match.GetStatistics().AddGoalCount(0));
        Ticks(3);
        Panel.OnMessage(new Message(NotiConst.Goal_Scored));
        Ticks(3);
        Assert.Equal("1", score.Value);
        Launch.Instance.Queue(match => match.RestartMatch());
        Ticks(3);
        Assert.Equal("0", score.Value);
    }

    [Fact]
    public void TheRadarHasTheOrientationOfTheCamera()
    {
        OpenMatch(new() { UserSide = 0, Seed = 2 });
        KickOff();
        Ticks(2);
        List<MatchPlayer> players = Match.GetTeam(1)!.GetPlayers();
        Vector2 DotOf(MatchPlayer? player) =>
            Panel.Node.Require<Image>($"Main/match/Radar/T2/p{players.IndexOf(player!)}").At;
        Assert.True(DotOf(players.MaxBy(player => player.GetPosition().x)).X
            > DotOf(players.MinBy(player => player.GetPosition().x)).X);
        // The bottom of the radar is the side nearest to the camera.
        Assert.True(DotOf(players.MaxBy(player => player.GetPosition().y)).Y
            < DotOf(players.MinBy(player => player.GetPosition().y)).Y);
    }

    /// <summary>Most of the pitch is outside of the camera view.</summary>
    [Fact]
    public void TheRadarShowsWhereASkillBegins()
    {
        OpenMatch(new() { UserSide = 0, Seed = 2 });
        KickOff();
        Ticks(2);
        Launch launch = Launch.Instance!;
        MatchPlayer player = Match.GetTeam(1)!.GetPlayers()[6];
        Image dot = Panel.Node.Require<Image>("Main/match/Radar/T2/p6");
        float usual = dot.Size.X;
        launch.Signals.Show(
            new(MatchSignalKind.PlayerEffect, 1, player.GetPlayerIndex(), A: (int)EffectAction.Add, Text: "Fx_body_buff2"));
        Ticks(15);
        Assert.True(dot.Size.X > usual + 2);
        Ticks(60);
        Assert.Equal(usual, dot.Size.X);
    }
}
