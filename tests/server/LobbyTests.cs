using System.Text.Json;
using System.Text.Json.Nodes;

namespace Server.Tests;

/// <summary>Attacks by strangers, and the operator's means against them.</summary>
[Collection(nameof(AttackTests))]
public sealed class LobbyTests : ServerTest
{
    /// <summary>Regression: while a stranger's invitation was open, the invited player appeared busy to friends.</summary>
    [Fact]
    public void OnlyFriendsCanSendInvitations()
    {
        using TestClient ann = TestClient.New(server), ben = TestClient.New(server), eve = TestClient.New(server);
        ann.Befriend(ben);
        // A friend request alone does not allow any invitations.
        eve.Send(MessageId.AddFriend, new() { ["code"] = ann.Code });
        eve.Send(MessageId.Invite, new() { ["user"] = ann.User, ["lineup"] = "eve" });
        Assert.False(eve.Wait(MessageId.Answer).Bool("yes"));
        ben.Send(MessageId.Invite, new() { ["user"] = ann.User, ["lineup"] = "ben" });
        Assert.Equal(ben.User, ann.Wait(MessageId.Invite).Int("user", 1, int.MaxValue));
    }

    /// <summary>Regression: invitations showed names unfiltered, including line breaks.</summary>
    [Fact]
    public void ControlCharactersAreRemovedFromNames()
    {
        using TestClient eve = TestClient.New(server), ben = TestClient.New(server);
        string name = "A\u0000\u0007n\u202e\r\nn 队🦊";
        eve.Send(MessageId.SaveClub, new() { ["rev"] = 1, ["club"] = new JsonObject { ["name"] = name } });
        eve.Wait(MessageId.SaveClub);
        eve.Befriend(ben);
        eve.Send(MessageId.Invite, new() { ["user"] = ben.User, ["lineup"] = "eve" });
        Assert.Equal("Ann 队🦊", ben.Wait(MessageId.Invite).Text("name", 40));
        Assert.DoesNotContain(activityLog, text => text.Any(char.IsControl));
    }

    /// <summary>Regression: after each refusal, the same invitation came again, seventeen times a second; later from two
    /// attackers in turn.</summary>
    [Fact]
    public void RefusedInvitationsCannotBeRepeatedAtOnce()
    {
        using TestClient eve = TestClient.New(server), twin = TestClient.New(server), ann = TestClient.New(server);
        eve.Befriend(ann);
        twin.Befriend(ann);
        foreach (TestClient client in new[] { eve, twin })
        {
            Invite(client);
            ann.Wait(MessageId.Invite);
            ann.Send(MessageId.Answer, new() { ["user"] = client.User, ["yes"] = false });
            client.Wait(MessageId.Answer);
        }
        foreach (TestClient client in new[] { eve, twin })
        {
            Invite(client);
            client.Wait(MessageId.Answer);
        }
        ann.Ping();
        Assert.False(ann.HasReceived(MessageId.Invite));

        void Invite(TestClient client) => client.Send(MessageId.Invite, new() { ["user"] = ann.User, ["lineup"] = "eve" });
    }

    /// <summary>Regression: a player who had been invited during a match against the computer could not be invited again for 30
    /// seconds, and the friend did not know why.</summary>
    [Fact]
    public void BusyPlayersCanBeInvitedAgainAtOnce()
    {
        using TestClient ann = TestClient.New(server), ben = TestClient.New(server);
        ann.Befriend(ben);
        for (int i = 0; i < 2; i++)
        {
            ann.Send(MessageId.Invite, new() { ["user"] = ben.User, ["lineup"] = "ann" });
            ben.Wait(MessageId.Invite);
            ben.Send(MessageId.Answer, new() { ["user"] = ann.User, ["yes"] = false, ["busy"] = true });
            Assert.True(ann.Wait(MessageId.Answer).Bool("busy"));
        }
    }

    /// <summary>Regression: after a late acceptance, both players were told that the other one could not play.</summary>
    [Fact]
    public async Task OnlyThePlayerWhoAcceptsTooLateIsTold()
    {
        await Restart(Options with { InvitationTimeout = 0 });
        using TestClient ann = TestClient.New(server), ben = TestClient.New(server);
        ann.Befriend(ben);
        ann.Send(MessageId.Invite, new() { ["user"] = ben.User, ["lineup"] = "ann" });
        ben.Wait(MessageId.Invite);
        await Task.Delay(50);
        ben.Send(MessageId.Answer, new() { ["user"] = ann.User, ["yes"] = true, ["lineup"] = "ben" });
        Assert.True(ben.Wait(MessageId.Answer).Bool("expired"));
        ann.Ping();
        Assert.False(ann.HasReceived(MessageId.Answer));
    }

    /// <summary>Regression: when two friends invited each other and both accepted, they were told that neither could
    /// play.</summary>
    [Theory, InlineData(0), InlineData(2500)]
    public async Task FriendsWhoInviteEachOtherGetOneMatch(int secondDelay)
    {
        await Restart(Options with { InvitationTimeout = 2 });
        using TestClient ann = TestClient.New(server), ben = TestClient.New(server);
        ann.Befriend(ben);
        ann.Send(MessageId.Invite, new() { ["user"] = ben.User, ["lineup"] = "ann" });
        ben.Send(MessageId.Invite, new() { ["user"] = ann.User, ["lineup"] = "ben" });
        ann.Wait(MessageId.Invite);
        ben.Wait(MessageId.Invite);
        ann.Send(MessageId.Answer, new() { ["user"] = ben.User, ["yes"] = true, ["lineup"] = "ann" });
        int match = ben.Wait(MessageId.Match).Int("match", 1, int.MaxValue);
        await Task.Delay(secondDelay);
        ben.Send(MessageId.Answer, new() { ["user"] = ann.User, ["yes"] = true, ["lineup"] = "ben" });
        ben.Ping();
        ann.Ping();
        Assert.Equal(match, ann.Wait(MessageId.Match).Int("match", 1, int.MaxValue));
        // Only Ben was told that his invitation was accepted.
        Assert.Equal((0, 1), (ann.Discard(MessageId.Answer), ben.Discard(MessageId.Answer)));
    }

    /// <summary>Regression: strangers who knew a player's code filled up the friend requests, and again as soon as they were
    /// declined.</summary>
    [Fact]
    public void DeclinedFriendRequestsCannotBeRepeatedAtOnce()
    {
        using TestClient eve = TestClient.New(server), ann = TestClient.New(server);
        Assert.True(RequestFriendship(eve, ann).Bool("ok"));
        ann.Send(MessageId.RemoveFriend, new() { ["user"] = eve.User });
        ann.Ping();
        Assert.True(RequestFriendship(eve, ann).Bool("refused"));
        // Ann may change her mind.
        Assert.True(RequestFriendship(ann, eve).Bool("ok"));
        Assert.True(RequestFriendship(eve, ann).Bool("ok"));
    }

    /// <summary>Regression: each refused friend request made room for another stranger with a new account.</summary>
    [Fact]
    public async Task FriendRequestsFromOlderAccountsReplaceThoseFromNewOnes()
    {
        await Restart(Options with { MaxConnectionsPerNetwork = 100 });
        using TestClient ann = TestClient.New(server), friend = TestClient.New(server);
        for (int i = 0; i < 30; i++)
        {
            using TestClient stranger = TestClient.New(server);
            JsonElement answer = RequestFriendship(stranger, ann);
            Assert.Equal((i < 20, i >= 20), (answer.Bool("ok"), answer.Bool("full")));
        }
        Assert.True(RequestFriendship(friend, ann).Bool("ok"));
        ann.Send(MessageId.Friends, []);
        ann.Ping();
        ann.Discard(MessageId.Friends);
        ann.Send(MessageId.Friends, []);
        Assert.Contains(ann.Wait(MessageId.Friends).GetProperty("asks").EnumerateArray(),
            request => request.Int("user", 1, int.MaxValue) == friend.User);
    }

    static JsonElement RequestFriendship(TestClient sender, TestClient receiver)
    {
        sender.Send(MessageId.AddFriend, new() { ["code"] = receiver.Code });
        return sender.Wait(MessageId.AddFriend);
    }

    [Fact]
    public void TheOperatorSeesPlayersAndCanBanThem()
    {
        using TestClient ann = TestClient.New(server), eve = TestClient.New(server);
        ServerTests.Match(ann, eve);
        ann.Wait(MessageId.Match);
        Assert.Equal([(ann.Code, eve.Code), (eve.Code, ann.Code)],
            server.ConnectedPlayers.Select(player => (player.Code, player.Opponent!)));
        Assert.Null(server.Ban("nobody"));
        Assert.Equal(eve.Code, server.Ban(eve.Code.ToLowerInvariant())!.Code);
        Assert.True(eve.IsDisconnected());
        Assert.Equal("out", Refusal(eve));
        Assert.True(server.Unban(eve.Code));
        eve.SignIn();
        lock (activityLog) Assert.Contains($"{ann.Code} plays {eve.Code}.", activityLog);

        static string Refusal(TestClient guest)
        {
            try { guest.SignIn(); }
            catch (InvalidDataException) { }
            return guest.SignInError;
        }
    }

    /// <summary>Regression: if two accounts had each other's codes as names, "out CODE" matched both and banned
    /// neither.</summary>
    [Fact]
    public void PlayersNamedLikeAnothersCodeCanBeBanned()
    {
        using TestClient eve = TestClient.New(server), twin = TestClient.New(server);
        foreach (var (client, namesake) in new[] { (eve, twin), (twin, eve) })
        {
            client.Send(MessageId.SaveClub, new() { ["rev"] = 1, ["club"] = new JsonObject { ["name"] = namesake.Code } });
            client.Wait(MessageId.SaveClub);
        }
        Assert.Equal(eve.Code, server.Ban(eve.Code)?.Code);
    }
}
