using Engine;

namespace Game.Tests;

/// <summary>The controls of a replay.</summary>
public sealed class HudReplayTests : HudTest
{
    /// <summary>Users still push the stick when the ball goes in. That must not stop the replay.</summary>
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

    /// <summary>After the replay, play continues from the same moment as soon as the user is ready.</summary>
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
}
