using Engine;
using LuaFramework;

namespace Game.Tests;

/// <summary>Questions, hints and waiting signs, which appear over all panels.</summary>
public sealed class OverlayTests : HeadlessGameTest
{
    readonly AppFacade facade = AppFacade.Instance;
    readonly UIManager panels;

    public OverlayTests()
    {
        facade.AddManager<PanelManager>("PanelManager");
        facade.AddManager<ResourceManager>("ResourceManager").Initialize();
        panels = facade.AddManager<UIManager>("UIManager");
        facade.AddManager<AtlasManager>("AtalsManager");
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

    /// <summary>An input block that was set twice has to be released twice. Releasing it once more does not affect the next
    /// one.</summary>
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
        // The open question would cover the match.
        Overlay.DropQuestions();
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
        // The last panel may still be referenced by a CPU register.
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
}
