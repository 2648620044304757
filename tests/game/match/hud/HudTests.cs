using Engine;
using LuaFramework;
using Simulation;
using BindingFlags = System.Reflection.BindingFlags;

namespace Game.Tests;

/// <summary>The HUD as a whole: messages, texts and layouts.</summary>
public sealed class HudTests : HudTest
{
    static void Send(MatchSignal signal)
    {
        Launch.Instance!.Signals.Show(signal);
        App.Tick();
    }

    /// <summary>Regression: if the match was created before the first tick, as can happen on small pitches, there was no
    /// HUD.</summary>
    [Fact]
    public void AMatchThatLoadsBeforeTheFirstTickHasAHud()
    {
        StadiumScene.Open(new() { UserSide = 0, Seed = 2, Define = 3 });
        // Creating the match takes about 0.1 s.
        Thread.Sleep(1000);
        Ticks(3);
        Assert.NotNull(Panel.Match);
    }

    [Fact]
    public void EveryMatchEventCanBeShown()
    {
        OpenMatch(new() { UserSide = 0, Seed = 2 });
        MatchSimulation match = Launch.Instance!.Match!;
        TeamData team = match.GetTeam(0)!.GetTeamData();
        PlayerData player = team.GetPlayerData(9);
        foreach (string notice in new[] { "Game1", "Game2", "Game5", "Game6", "Game7" })
            Send(new(MatchSignalKind.Notice, A: 2, B: 1, Text: notice));
        foreach (MatchPlayerEventKind kind in Enum.GetValues<MatchPlayerEventKind>())
        {
            Send(new(MatchSignalKind.Notification, Text: "PlayerEvent",
                Record: new MatchPlayerEventRecord(player, team, kind, 60000)));
            Ticks(200);
        }
        foreach (string name in new[] { "MatchAdvantageEvent", "MatchPhaseEvent", "ShowMatchMask" })
            Send(new(MatchSignalKind.Notification, A: 1, Text: name));
        Send(new(MatchSignalKind.Goal, 0, match.GetTeam(0)!.GetPlayerAt(9).GetPlayerIndex()));
        Send(new(MatchSignalKind.PeriodEnds, A: (long)MatchPeriod.FirstHalf));
        Send(new(MatchSignalKind.MatchEnds, A: (long)MatchEndType.MatchEnd));
        Ticks(120);
        Assert.True(match.IsGameOver());
        Assert.Empty(warnings);
        Assert.DoesNotContain(App.Root.All<Text>(), text => text.Value.Contains("[NoDefine]"));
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

    /// <summary>The table of match definitions says whether score and names are shown. In a drill, both are hidden.</summary>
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

    /// <summary>A missing text would be shown as "[NoDefine]".</summary>
    [Fact]
    public void EveryKeyHasItsTextAndEverySkillItsMarker()
    {
        const BindingFlags all = BindingFlags.Static | BindingFlags.NonPublic | BindingFlags.Public;
        foreach (var row in typeof(MatchKeys).GetFields(all))
            if (row.GetValue(null) is (ButtonFunction, string)[] keys)
                Assert.All(keys, key => Assert.DoesNotContain("[NoDefine]", LTLocalization.GetText(key.Item2)));
        Config.Table tables = GameContent.Instance.Tables;
        string[] texts =
        [
            .. PlayOptions.SkillNames,
            .. tables.PlayerSkillList.SelectMany(row => new[] { $"Skill{row.ID}", $"SkillDoes{row.ID}" }),
        ];
        Assert.All(texts, key => Assert.DoesNotContain("[NoDefine]", LTLocalization.GetText(key)));
        string[] marks =
            [.. tables.PlayerSkillList.Select(row => row.ShowUI), .. tables.PlayerTechList.Select(row => row.ShowUI)];
        Assert.True(marks.Count(mark => mark != "0") >= 6);
        Assert.All(marks.Where(mark => mark != "0"), mark => Assert.True(Assets.Has<Layout>("Effect/SkillUI/" + mark), mark));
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
}
