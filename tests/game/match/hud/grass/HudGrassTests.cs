using System.Numerics;
using Engine;
using Simulation;

namespace Game.Tests;

/// <summary>Graphics on the grass.</summary>
public sealed class HudGrassTests : HudTest
{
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

    /// <summary>The distance also has to be correct on the shorter pitch of the first rounds of the cup.</summary>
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

    /// <summary>The route shows the latest request, even after a replay has hidden it. A line for a pass must not keep the dashes
    /// of an earlier line for pressing.</summary>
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
}
