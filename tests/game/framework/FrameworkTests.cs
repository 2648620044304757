using Engine;
using LuaFramework;

namespace Game.Tests;

/// <summary>Panels, messages to the user, packages, pools and sounds, without a window and without scripts.</summary>
public sealed class FrameworkTests : HeadlessGameTest
{
    readonly AppFacade facade = AppFacade.Instance;
    readonly UIManager panels;

    public FrameworkTests()
    {
        facade.AddManager<PanelManager>("PanelManager");
        facade.AddManager<LevelManager>("LevelManager");
        facade.AddManager<SoundManager>("SoundManager");
        facade.AddManager<ResourceManager>("ResourceManager").Initialize();
        facade.AddManager<ObjectPoolManager>("ObjectPoolManager");
        panels = facade.AddManager<UIManager>("UIManager");
        facade.AddManager<AtlasManager>("AtalsManager");
        facade.AddManager<SceneBattleResManager>("SceneBattleResManager");
        App.Tick();
    }

    CmWaitView Overlay => panels.Creat<CmWaitView>(PanelId.CmWait)!;
    static string Shown => CmWaitView.Instance!.UIPanel!.Pages("CmTips").Name;
    static string Blocked => CmWaitView.Instance!.UIPanel!.Pages("Block").Name;

    [Fact]
    public void WaitingIsShownUntilItEndsOrForFiveSeconds()
    {
        panels.CloseWait("early");
        Assert.Null(CmWaitView.Instance);
        panels.ShowWait("a");
        panels.ShowWait("b");
        panels.CloseWait("b");
        App.Tick();
        Assert.Equal(("spinner", "invisible", true), (Shown, Blocked, panels.IsBlock()));
        panels.CloseWait("a");
        App.Tick();
        Assert.Equal(("nothing", "open", false), (Shown, Blocked, panels.IsBlock()));
        panels.ShowWait("OnSendConnect");
        WaitSeconds(5.1);
        Assert.Equal("tips", Shown);
        WaitSeconds(0.5);
        Assert.True(Overlay.CloseTips());
        Assert.Equal("nothing", Shown);
    }

    /// <summary>A flag that was set twice has to be released twice. Releasing it once more does not affect the next
    /// block.</summary>
    [Fact]
    public void EachInputBlockIsReleasedOnce()
    {
        panels.ShowBlock("x", 1);
        panels.ShowBlock("x", 1);
        panels.CloseBlock("x");
        App.Tick();
        Assert.Equal("tinted", Blocked);
        panels.CloseBlock("x");
        panels.CloseBlock("x");
        App.Tick();
        Assert.Equal("open", Blocked);
        panels.ShowBlock("x", 0);
        App.Tick();
        Assert.Equal("invisible", Blocked);
    }

    /// <summary>A key press only answers a question that has been visible for a while. Earlier ones were not meant for
    /// it.</summary>
    [Fact]
    public void AnAnswerCanOpenTheNextQuestion()
    {
        string answers = "";
        Overlay.OpenWindow("a", "b", () =>
        {
            answers += "first ";
            Overlay.OpenWindow("c", "d", () => answers += "second");
        });
        App.Tick();
        Press("key:Enter");
        Assert.True(Overlay.CloseTips());
        Assert.Equal(("confirm", ""), (Shown, answers));
        WaitSeconds(0.5);
        Press("key:Enter");
        Press("key:Enter");
        Assert.Equal("first ", answers);
        // A short hint waits until the question has been answered.
        panels.ShowTips("half time");
        App.Tick();
        Assert.Equal("confirm", Shown);
        WaitSeconds(0.5);
        Press("key:Enter");
        Assert.Equal("first second", answers);
        WaitSeconds(0.1);
        Assert.Equal("light", Shown);
    }

    /// <summary>Answers this many questions with Enter, each after a pause for reading it.</summary>
    void Confirm(int times)
    {
        for (int i = 0; i < times; i++)
        {
            WaitSeconds(0.6);
            Press("key:Enter");
            App.Tick();
        }
    }

    /// <summary>Regression: a friend's invitation replaced the question about two academy players, who were lost without an
    /// answer.</summary>
    [Fact]
    public void AQuestionWaitsUntilThePreviousOneIsAnswered()
    {
        string answers = "";
        panels.OpenDoubtful("boys", "", () => answers += "boys ", "Yes", "No", () => answers += "no boys ");
        panels.OpenWindow("match", "", () => Assert.Fail("A later question has replaced this one."));
        panels.OpenWindow("match", "", () => answers += "match");
        Confirm(2);
        Assert.Equal(("no boys match", "nothing"), (answers, Shown));
    }

    /// <summary>Regression: questions with the same title replaced each other without an answer.</summary>
    [Fact]
    public void AQuestionOnlyReplacesAnIdenticalOne()
    {
        string answers = "";
        foreach (string question in (string[])["leave?", "restart?", "leave?"])
            panels.OpenWindow("Tips", question, () => answers += question);
        Confirm(3);
        Assert.Equal(("leave?restart?", "nothing"), (answers, Shown));
    }

    /// <summary>Regression: users who had another question open never heard of an update. During a match, they are not asked at
    /// all.</summary>
    [Fact]
    public void AnUpdateIsAnnouncedAfterTheMatch()
    {
        panels.OpenWindow("boys", "", null);
        panels.OpenWindow("about the menus", "", () => Assert.Fail("The menus are closed."));
        facade.SendMessageCommand(NotiConst.Show_Update_Window);
        App.Tick();
        GameSettings.Instance.SetMatchTag((int)GameFlowState.Gameing);
        Overlay.DropQuestions();
        WaitSeconds(0.6);
        Press("key:Enter");
        App.Tick();
        Assert.Equal("nothing", Shown);
        GameSettings.Instance.SetMatchTag((int)GameFlowState.Normal);
        App.Tick();
        Assert.Equal(("confirm", LTLocalization.GetText("UpdateTips")), (Shown, Overlay.Node.Require<Text>("n7/n9").Value));
    }

    [Fact]
    public void AFinishedCountdownDoesNotCloseOtherWindows()
    {
        CmWaitView overlay = Overlay;
        facade.SendMessageCommand(NotiConst.POOR_CONNECTION, 3);
        App.Tick();
        Text seconds = overlay.Node.Require<Text>("n7/n12");
        Assert.Equal("03", seconds.Value);
        WaitSeconds(2.1);
        Assert.Equal("01", seconds.Value);
        overlay.ShowNothing();
        overlay.OpenWindow("another", "question", null);
        facade.SendMessageCommand(NotiConst.NORMAL_CONNECTION);
        WaitSeconds(5);
        Assert.Equal(("confirm", "another"), (Shown, overlay.Node.Require<Text>("n7/n9").Value));
        // The connection is restored in the last second of the countdown.
        facade.SendMessageCommand(NotiConst.POOR_CONNECTION, 1);
        WaitSeconds(1.1);
        Assert.Equal("00", seconds.Value);
        facade.SendMessageCommand(NotiConst.NORMAL_CONNECTION);
        App.Tick();
        Assert.Equal("nothing", Shown);
        // The connection is restored after the countdown.
        facade.SendMessageCommand(NotiConst.POOR_CONNECTION, 1);
        WaitSeconds(2.5);
        Assert.Equal(("confirm", false), (Shown, seconds.Visible));
        facade.SendMessageCommand(NotiConst.NORMAL_CONNECTION);
        App.Tick();
        Assert.Equal("nothing", Shown);
        facade.SendMessageCommand(NotiConst.OPP_POOR_CONNECTION, 1);
        App.Tick();
        overlay.OpenTips("something", "else");
        WaitSeconds(2.5);
        Assert.Equal("tips", Shown);
    }

    /// <summary>The button for passes also confirms questions. A user who presses it for a pass must not be signed out by
    /// that.</summary>
    [Theory, InlineData(0.5), InlineData(2.5)]
    public void UsersWhoPlayOnWithAPoorConnectionAreAskedAgain(double after)
    {
        GameSettings.Instance.SetMatchTag((int)GameFlowState.Gameing);
        CmWaitView overlay = Overlay;
        facade.SendMessageCommand(NotiConst.POOR_CONNECTION, 2);
        WaitSeconds(after);
        if (after < 2) Press("pad:Left");
        Press("pad:A");
        Assert.Equal("nothing", Shown);
        WaitSeconds(2.2);
        Assert.Equal("confirm", Shown);
    }

    [Fact]
    public void ADestroyedPanelCanBeOpenedAgain()
    {
        CmWaitView first = Overlay;
        Assert.Same(first, Overlay);
        first.Node.Destroy();
        Assert.Null(CmWaitView.Instance);
        panels.ShowWait("a");
        App.Tick();
        Assert.Equal("spinner", Shown);
        panels.Close(PanelId.CmWait);
        Assert.Empty(facade.GetManager<AtlasManager>("AtalsManager")!.Packages);
    }

    [Fact]
    public void TwoHundredPanelsLeakNothing()
    {
        Open();
        int nodes = App.Root.All<Node>().Count(), components = App.Root.All<Component>().Count();
        List<WeakReference> closed = [];
        for (int i = 0; i < 200; i++) closed.Add(Open());
        App.Tick();
        GC.Collect();
        GC.WaitForPendingFinalizers();
        GC.Collect();
        Assert.Equal((nodes, components), (App.Root.All<Node>().Count(), App.Root.All<Component>().Count()));
        // The last one may still be referenced by a register.
        Assert.InRange(closed.Count(panel => panel.IsAlive), 0, 1);

        WeakReference Open()
        {
            CmWaitView view = Overlay;
            view.OpenWindow("a", "b", () => view.ShowNothing());
            view.UIPanel!.Node.Require<Widget>("tips").Node.Play("in");
            App.Tick();
            panels.Close(PanelId.CmWait);
            return new(view.Node);
        }
    }

    [Fact]
    public void APackageStaysLoadedAsLongAsItIsUsed()
    {
        AtlasManager atlases = facade.GetManager<AtlasManager>("AtalsManager")!;
        ResourceManager resources = facade.GetManager<ResourceManager>("ResourceManager")!;
        atlases.AddToSet("EnterBattleLoad", "Pause", "Pause");
        atlases.AddToSet("EnterBattleLoad", "Finish", "Finish");
        atlases.AddToSet("EnterMainDel", "Pause", "Pause");
        atlases.AddToSet("EnterMainDel", "Finish", "Finish");
        atlases.AddToSet("Stay", "Finish", "Finish");
        atlases.LoadSceneAtlas(SceneAtlas.EnterBattleLoad, 30, 46, 2);
        while (!atlases.AtalsLoaded) App.Tick();
        Assert.True(atlases.AddPackage("Finish", "Finish", "FinishPanel"));
        Assert.False(atlases.AddPackage("Nowhere", "Nowhere", "FinishPanel"));
        atlases.UnLoadAtlas(SceneAtlas.EnterMainDel);
        WaitSeconds(0.2);
        Assert.Equal(["Finish"], atlases.Packages.Keys);
        Assert.Equal(["finish.zip"], resources.Bundles.Where(bundle => bundle.Value != null).Select(bundle => bundle.Key));
        atlases.RemoveAltalsPackage("Finish", "Finish", "FinishPanel", true);
        Assert.Equal(["Finish"], atlases.Packages.Keys);
        atlases.UnLoadAtlas(SceneAtlas.Stay);
        WaitSeconds(0.2);
        Assert.Empty(atlases.Packages);
        // At the end of a match, the package of the result panel stays loaded when the panel closes; otherwise, it does not.
        atlases.AddToSet("BattleFinishStay", "Result", "Result");
        foreach (bool ends in (bool[])[true, false])
        {
            Assert.True(atlases.AddPackage("Result", "Result", "ResultPanel"));
            if (ends) atlases.AddBattleFinishStayToStay();
            atlases.RemoveAltalsPackage("Result", "Result", "ResultPanel", true);
            atlases.RemoveBattleFinishStayToStay();
            Assert.Equal(ends, atlases.Packages.ContainsKey("Result"));
            atlases.RemoveAltalsPackage("Result", "Result", "AtlasManager", false);
        }
        Assert.DoesNotContain(resources.Bundles, bundle => bundle.Value != null);
    }

    /// <summary>If the connection is lost while a match loads, the next match can still be loaded.</summary>
    [Fact]
    public void ACancelledLoadDoesNotBlockTheNextOne()
    {
        const string large = "SceneBattlePrefab";
        ResourceManager resources = facade.GetManager<ResourceManager>("ResourceManager")!;
        Component first = new Node("first").Add<Speaker>();
        first.Run(resources.LoadAssetBundleAsync(large, _ => { }));
        Assert.Empty(resources.Bundles);
        first.Destroy();
        Bundle? loaded = null;
        resources.Run(resources.LoadAssetBundleAsync(large, bundle => loaded = bundle));
        Ticks(5000, () => loaded != null);
        Assert.NotNull(loaded);
    }

    /// <summary>The second sound must not take the lowered volume for the normal one.</summary>
    [Fact]
    public void TheMusicVolumeIsRestoredAfterTwoOverlappingSounds()
    {
        SoundManager sounds = facade.GetManager<SoundManager>("SoundManager")!;
        Speaker music = sounds.Node.Require<Speaker>();
        sounds.SwitchBacksound("Audio/UI/main_screen");
        WaitSeconds(2.2);
        Assert.Equal(1, music.Volume);
        float length = sounds.PlaySoundEffect("Audio/whistle_three", true);
        WaitSeconds(length / 2);
        sounds.PlaySoundEffect("Audio/whistle_three", true);
        Assert.Equal(0.1f, music.Volume);
        WaitSeconds(length + 0.1);
        Assert.Equal(1, music.Volume);
        Assert.Equal(0, sounds.PlaySoundEffect("Audio/nothing"));
    }

    [Fact]
    public void AnObjectThatIsReleasedTwiceIsHandedOutOnce()
    {
        ObjectPool<List<int>> lists = new();
        List<int> list = lists.Get();
        lists.Release(list);
        lists.Release(list);
        Assert.NotSame(lists.Get(), lists.Get());

        ObjectPoolManager pools = facade.GetManager<ObjectPoolManager>("ObjectPoolManager")!;
        pools.CreatePool("row", 2, "ui://Finish/Row");
        Node[] rows = [pools.Get("row")!, pools.Get("row")!, pools.Get("row")!];
        Assert.Equal(3, rows.Distinct().Count());
        pools.Release("row", rows[0]);
        pools.Release("row", rows[0]);
        Assert.Same(rows[0], pools.Get("row"));
        Assert.DoesNotContain(pools.Get("row"), rows);
        Assert.Null(pools.Get("column"));
    }

    [Fact]
    public void AnInvalidLineOnlyLosesOneText()
    {
        Dictionary<string, string> texts =
            LTLocalization.Read("test", "key,text\r\nA,one^two\r\nno comma\r\nA,three\r\n \r\nB,four,five\r\n");
        Assert.Equal([("A", "one\ntwo"), ("B", "four")], texts.Select(entry => (entry.Key, entry.Value)));
        App.Tick();
        Assert.Equal(2, warnings.Count(text => text.Contains("第3行") || text.Contains("第4行")));
    }

    [Fact]
    public void TextsFollowTheLanguageAndMissingOnesAreMarked()
    {
        string usual = LTLocalization.languageName;
        try
        {
            LTLocalization.languageName = "chinese";
            Assert.True(LTLocalization.Init());
            Assert.Equal("角球", LTLocalization.GetText("Corners"));
            Assert.Equal("[NoDefine]Nothing", LTLocalization.GetText("Nothing"));
            LTLocalization.Clear();
            Assert.Equal("[NoDefine]Corners", LTLocalization.GetText("Corners"));
        }
        finally
        {
            LTLocalization.languageName = usual;
            LTLocalization.Init();
        }
    }

    static readonly System.Numerics.Vector2[] triangle = [new(0, 0), new(100, 0), new(0, 100)];

    [Fact]
    public void ADraggedCardIsDroppedOnTheWidgetBelowThePointer()
    {
        Node screen = Layout.Parse("""
            screen Canvas
              pitch Image at=300,0 size=300,300
                place Image size=100,100
              bench Image at=700,0 size=100,300
              card  Image at=0,0 size=60,80
            """).Make();
        App.Tick();
        string dropped = "";
        screen.Find<Widget>("pitch")!.Dropped = data => dropped += data;
        Widget card = screen.Find<Widget>("card")!;
        card.Node.Touched =
            pointer => { if (pointer.Step == PointerStep.Down) CardDragDropManager.inst.StartDrag(card, "Ossel "); };
        foreach (float x in new[] { 350f, 750 })
        {
            Input.Point(card.ToScreen(new(30, 40)), true);
            Assert.True(CardDragDropManager.inst.dragging);
            CardDragDropManager.inst.StartDrag(screen.Find<Widget>("bench"), "nobody");
            Input.Point(new(x, 50), true);
            Assert.Equal(x, card.At.X);
            Input.Point(new(x, 50), false);
            Assert.False(CardDragDropManager.inst.dragging);
        }
        Assert.Equal("Ossel ", dropped);
        UIPolygon town = new Node("town", screen)
            .Add<UIPolygon>(component => (component.Size, component.polygon) = (new(100), triangle));
        Assert.True(town.Hit!(new(20, 20)) && !town.Hit(new(80, 80)));
    }

    [Theory]
    [InlineData(2340, 1080, 1560, 720)]
    [InlineData(1024, 768, 1280, 960)]
    public void TheCanvasSizeDependsOnTheAspectRatio(int width, int height, int x, int y)
    {
        ScreenAdaptation screen = facade.AddManager<ScreenAdaptation>("ScreenAdaptation");
        (App.Width, App.Height) = (width, height);
        App.Tick();
        Assert.Equal((x, y), (AppConst.screenWidth, AppConst.screenHeight));
        screen.ReceiveScreenParam("2340|1080");
        Assert.False(AppConst.IsNotchInScreen);
        screen.ReceiveScreenParam("2340|1080|80");
        Assert.Equal((true, 1454), (AppConst.IsNotchInScreen, AppConst.screenWidth));
        (App.Width, App.Height) = (1280, 720);
    }
}
