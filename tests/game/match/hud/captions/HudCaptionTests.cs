using System.Numerics;
using Engine;
using Simulation;

namespace Game.Tests;

public sealed class HudCaptionTests : HudTest
{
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
        // By now the last caption has disappeared, too.
        Assert.False(big.Value == "rest" && Shows("Main/captions/place/caption"));
        Assert.Empty(warnings);
    }

    /// <summary>A goal in a lesson gets its caption, even though the lesson hides its own caption at that moment.</summary>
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

    /// <summary>Scripts and servers can bring players whose heads have no portrait. They get a default one.</summary>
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
}
