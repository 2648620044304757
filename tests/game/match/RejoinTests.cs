using Engine;
using LuaFramework;
using Server;
using Simulation;

namespace Game.Tests;

/// <summary>Users who return to an online match.</summary>
public sealed class RejoinTests : HeadlessGameTest
{
    /// <summary>Returns to an online match that has been played for `pieces` times 30 ms. `connection` leads to no server.
    /// `watched`: both users have watched the replay of each goal.</summary>
    static OnlineMatch Rejoin(ServerConnection connection, int pieces, bool watched = false)
    {
        const int bytes = 12;
        byte[] marker = [.. Enumerable.Repeat((byte)255, bytes)];
        StadiumScene.Open(new() { UserSide = 0, Seed = 1, Connection = connection, IsReconnect = true });
        Ticks(20000, () =>
        {
            Thread.Sleep(1);
            return Launch.Instance?.Online != null;
        });
        OnlineMatch online = Launch.Instance!.Online!;
        online.Receive(MessageId.KickOff, new());
        IEnumerable<byte> record = Enumerable.Repeat<byte[]>(watched ? [.. marker, .. new byte[bytes]] : new byte[bytes], pieces)
            .SelectMany(piece => piece);
        online.Receive(MessageId.Record, new([.. BitConverter.GetBytes(watched ? 2 * pieces : pieces), .. record]));
        return online;
    }

    /// <summary>Regression: a user who returned during a replay saw a player who did not move, and an error was logged.</summary>
    [Fact]
    public void AfterRejoiningDuringAReplayTheMatchWaitsForTheOpponent()
    {
        const int bytes = 12;
        using ServerConnection connection = new();
        OnlineMatch online = Rejoin(connection, 7000);
        Ticks(5000, () => online.Match.IsPlayback());
        Ticks(90);
        Assert.Equal((true, false), (online.Match.IsPlayback(), Launch.Instance!.Scene!.Replay!.IsShowing));
        Assert.True(CameraFollow.Instance!.Node.Require<MatchDirector>().IsCutaway);
        Assert.Contains(App.Root.All<Text>(), text => text.Value.StartsWith("Waiting for", StringComparison.Ordinal));
        online.Receive(MessageId.GoOn, new());
        online.Receive(MessageId.Inputs, new(new byte[bytes]));
        Ticks(5);
        Assert.False(online.Match.IsPlayback());
        // Only the missing connection is logged.
        Assert.All(warnings, warning => Assert.StartsWith("client.connected", warning));
    }

    /// <summary>Regression: while the match caught up, the user saw the half-time caption and the celebration of an old goal, and
    /// the opponent was told that the user had returned, left and returned.</summary>
    [Fact]
    public void AfterRejoiningOnlyCurrentPlayAndTheScoreAreShown()
    {
        using ServerConnection connection = new();
        OnlineMatch online = Rejoin(connection, 7000, true);
        Assert.True(online.Runner.IsCatchingUp);
        Ticks(5000, () => !online.Runner.IsCatchingUp);
        Ticks(5);
        Assert.Equal(MatchPeriod.SecondHalf, online.Match.GetPeriod());
        MatchPanelView panel = MatchPanelView.Instance!;
        Assert.Equal((false, true), (panel.Captions.IsShown, panel.Board.IsSmall));
        Assert.False(CameraFollow.Instance!.Node.Require<MatchDirector>().IsCutaway);
        string goals = string.Join("-", Enumerable.Range(0, 2).Select(online.Match.GetStatistics().GetGoalCount));
        Assert.NotEqual("0-0", goals);
        Assert.Equal(goals, string.Join("-", Enumerable.Range(1, 2).Select(side =>
            panel.Node.Require<Text>($"Main/MatchItem/ScoreBoard_Small/Score{side}").Value)));
    }

    /// <summary>Regression: the last frame of the replay stood still for up to 15 s.</summary>
    [Fact]
    public void AReplayRepeatsUntilTheOpponentHasSeenIt()
    {
        const int bytes = 12;
        using ServerConnection connection = new();
        OnlineMatch online = Rejoin(connection, 1);
        Ticks(15000, () =>
        {
            // One message per 30 ms.
            if (App.Now % 0.03 < App.Delta) online.Receive(MessageId.Inputs, new(new byte[bytes]));
            return online.Match.IsPlayback();
        });
        GoalReplay replay = Launch.Instance!.Scene!.Replay!;
        Ticks(1500, () => replay.IsOver);
        Assert.True(replay.IsOver);
        Ticks(120);
        Assert.Equal((true, false), (replay.IsShowing, replay.IsOver));
        Assert.Contains(App.Root.All<Text>(), text => text.Value.StartsWith("Waiting for", StringComparison.Ordinal));
    }
}
