using Engine;
using LuaFramework;
using Simulation;

namespace Game.Tests;

/// <summary>The pause menu, time-outs, and the ways to leave a match.</summary>
public sealed class HudMenuTests : HudTest
{
    [Fact]
    public void EscapePausesTheMatchAndEnterResumesIt()
    {
        OpenMatch(new() { UserSide = 0, Seed = 2 });
        MatchSimulation match = Launch.Instance!.Match!;
        Press("key:Escape");
        ulong stopped = match.GetMatchTimeMs();
        Ticks(60);
        Assert.Equal(stopped, match.GetMatchTimeMs());
        Press("key:Enter");
        Ticks(60);
        Assert.InRange(match.GetMatchTimeMs(), stopped + 900, stopped + 1100);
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

    /// <summary>Escape has to close an open question before the menu. Otherwise, the match would continue behind the
    /// question.</summary>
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

    [Theory]
    [InlineData(MatchEndType.MatchForceEnd, "You forfeited the match.")]
    [InlineData(MatchEndType.MatchOppoForceEnd, "Your opponent forfeited the match.")]
    public void TheMessageSaysWhichTeamHasGivenUp(MatchEndType reason, string expected)
    {
        AppFacade.Instance.AddManager<PanelManager>("PanelManager");
        AppFacade.Instance.AddManager<UIManager>("UIManager").ShowSpecialTips(reason, null);
        Assert.Contains(App.Root.All<Text>(), text => text.Value == expected);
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
        // Selecting a row of the menu with Enter does not end the time-out either.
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
}
