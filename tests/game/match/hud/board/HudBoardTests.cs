using System.Numerics;
using Engine;
using LuaFramework;
using Simulation;

namespace Game.Tests;

/// <summary>Scoreboard and radar.</summary>
public sealed class HudBoardTests : HudTest
{
    /// <summary>`addedTime`: match time in ms after the 90th minute. The match runs twenty times as fast as a real one.</summary>
    [Theory]
    [InlineData(10, "+1")]
    [InlineData(2990, "+1")]
    [InlineData(3000, "+2")]
    public void StoppageTimeIncludesTheCurrentMinute(ulong addedTime, string expected) =>
        Assert.Equal(expected, ScoreBoard.FormatAddedTime(addedTime, 20));

    /// <summary>Two friends may both have kept the suggested name.</summary>
    [Fact]
    public void ClubsWithTheSameNameHaveDifferentAbbreviations()
    {
        OpenMatch(new() { Home = "redmoor", Away = "redmoor", Seed = 2 });
        Assert.Equal(("RED", "REM"), (Panel.Looks[0].Abbreviation, Panel.Looks[1].Abbreviation));
    }

    /// <summary>When users repeat a scene of the story in which they have failed, the scoreboard must not keep the old
    /// score.</summary>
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

    /// <summary>The strip says the same as the caption, which may first have to wait for the caption of a tactic
    /// routine.</summary>
    [Fact]
    public void TheStripOfAGoalWaitsForItsCaption()
    {
        OpenMatch(new() { UserSide = 0, Seed = 2 });
        KickOff();
        Launch.Instance!.ProcessNum = 0;
        Panel.Captions.Clear();
        Panel.Captions.ShowText(CaptionRank.Routine, 3, "", "move", "", Vector4.One);
        Panel.Captions.ShowText(CaptionRank.Goal, 1, "", "goal", "", Vector4.One);
        TeamData team = Match.GetTeam(0)!.GetTeamData();
        Panel.Strips.Add(new(Match.GetTeam(0)!.GetPlayers()[9].GetPlayerData(), team, MatchPlayerEventKind.Goal, 1000));
        Ticks(120);
        Assert.False(Shows("Main/MatchItem/ScoreBoard_Small/event/n41"));
        Ticks(60);
        Assert.True(Shows("Main/MatchItem/ScoreBoard_Small/event/n41"));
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

    /// <summary>When a player uses a skill, his dot on the radar pulses, because he may be outside of the camera view.</summary>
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
