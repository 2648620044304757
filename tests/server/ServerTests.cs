using System.Text.Json;
using System.Text.Json.Nodes;
using Microsoft.AspNetCore.Connections;
using Microsoft.Data.Sqlite;

namespace Server.Tests;

public sealed class ServerTests : ServerTest
{
    protected override ServerOptions Options => new()
    {
        Port = 0, DataFile = Path.Combine(folder, "data.db"), WebFolders = Path.Combine(folder, "www"),
        FallbackFiles = new Dictionary<string, string> { ["VORNUpdate/Version.txt"] = "1.13" },
    };

    [Fact]
    public async Task AccountsAndClubsSurviveARestartOfTheServer()
    {
        using TestClient ann = TestClient.New(server);
        Assert.False(Load(ann).TryGetProperty("club", out _));
        Save(ann, 1, "Redmoor");
        int user = ann.User;

        await server.DisposeAsync();
        server = (await GameServer.Start(Options with { Port = server.Port }))!;
        ann.SignIn();
        Assert.Equal(user, ann.User);
        Assert.Equal("Redmoor", Load(ann).GetProperty("club").Text("name", 40));

        // An older version of the club from another machine does not replace the newer one. Instead, that machine gets the newer
        // one.
        Save(ann, 5, "Redmoor Rovers");
        Assert.Equal("Redmoor Rovers", Save(ann, 4, "Old").GetProperty("club").Text("name", 40));

        // Text in any language comes back unchanged, here 27,000 bytes of names.
        string names = string.Concat(Enumerable.Repeat("红荒原漫游者队🦊 \"'<", 900));
        ann.Send(ServerMessage.Of(MessageId.SaveClub, $$$"""{"rev":6,"club":{"men":"{{{names.Replace("\"", "\\\"")}}}"}}"""));
        ann.Wait(MessageId.SaveClub);
        Assert.Equal(names, Load(ann).GetProperty("club").GetProperty("men").GetString());

        static JsonElement Load(TestClient guest)
        {
            guest.Send(MessageId.LoadClub, []);
            return guest.Wait(MessageId.LoadClub);
        }

        static JsonElement Save(TestClient guest, int rev, string name)
        {
            guest.Send(MessageId.SaveClub, new() { ["rev"] = rev, ["club"] = new JsonObject { ["name"] = name, ["crest"] = 3 } });
            return guest.Wait(MessageId.SaveClub);
        }
    }

    /// <summary>The host may install an update while the server is running. From then on, friends need it, too.</summary>
    [Fact]
    public async Task ClientsWithDifferentFilesCannotSignIn()
    {
        string contentHash = "old";
        await using GameServer strict =
            (await GameServer.Start(Options with
            {
                DataFile = Path.Combine(folder, "strict.db"),
                GetContentHash = () => contentHash,
            }))!;
        Assert.False(SignIn("old").TryGetProperty("error", out _));
        contentHash = "new";
        Assert.Equal("version", SignIn("old").Text("error", 40));

        JsonElement SignIn(string clientHash)
        {
            using TestClient guest = new(strict.Port);
            guest.Connect();
            guest.Send(MessageId.SignIn, new() { ["secret"] = new string('a', 64), ["version"] = "1", ["content"] = clientHash });
            return guest.Wait(MessageId.Ticket);
        }
    }

    [Fact]
    public void PlayersFindFriendsByCodeAndSeeWhoIsOnline()
    {
        using TestClient ann = TestClient.New(server), ben = TestClient.New(server);
        ann.Send(MessageId.AddFriend, new() { ["code"] = "NOBODY" });
        Assert.False(ann.Wait(MessageId.AddFriend).Bool("ok"));
        ann.Send(MessageId.AddFriend, new() { ["code"] = ben.Code.ToLowerInvariant() });
        Assert.True(ann.Wait(MessageId.AddFriend).Bool("ok"));
        // Ben gets the friend request and accepts it.
        Assert.Equal(0, ann.Wait(MessageId.Friends).GetProperty("friends").GetArrayLength());
        Assert.Equal(ann.User, ben.Wait(MessageId.Friends).GetProperty("asks")[0].Int("user", 1, int.MaxValue));
        ben.Send(MessageId.AddFriend, new() { ["user"] = ann.User });
        Assert.True(ben.Wait(MessageId.AddFriend).Bool("ok"));
        Assert.True(Friend(ann).Bool("here"));
        Assert.Equal(ann.User, Friend(ben).Int("user", 1, int.MaxValue));
        ben.Dispose();
        Assert.False(Friend(ann).Bool("here"));
        // Ann ends the friendship.
        ann.Send(MessageId.RemoveFriend, new() { ["user"] = ben.User });
        Assert.Equal(0, ann.Wait(MessageId.Friends).GetProperty("friends").GetArrayLength());

        static JsonElement Friend(TestClient guest) => guest.Wait(MessageId.Friends).GetProperty("friends")[0];
    }

    [Fact]
    public void AnAcceptedInvitationStartsTheSameMatchForBoth()
    {
        using TestClient ann = TestClient.New(server), ben = TestClient.New(server), eve = TestClient.New(server);
        eve.Befriend(ben);
        Match(ann, ben);
        JsonElement forAnn = ann.Wait(MessageId.Match), forBen = ben.Wait(MessageId.Match);
        Assert.Equal((0, 1), (forAnn.Int("side", 0, 1), forBen.Int("side", 0, 1)));
        Assert.Equal(forAnn.GetProperty("seed").GetInt64(), forBen.GetProperty("seed").GetInt64());
        Assert.Equal("[\"ann\",\"ben\"]", forAnn.GetProperty("lineups").GetRawText());

        // Players in a match cannot be invited.
        eve.Send(MessageId.Invite, new() { ["user"] = ben.User, ["lineup"] = "eve" });
        Assert.False(eve.Wait(MessageId.Answer).Bool("yes"));

        // The two have loaded different files, so there is no kick-off.
        ann.Send(MessageId.Loading, new() { ["mark"] = 100, ["sum"] = "a" });
        ben.Send(MessageId.Loading, new() { ["mark"] = 100, ["sum"] = "b" });
        Assert.Equal("version", ann.Wait(MessageId.Result).Text("why", 40));
        eve.Send(MessageId.Invite, new() { ["user"] = ben.User, ["lineup"] = "eve" });
        Assert.Equal(eve.User, ben.Wait(MessageId.Invite).Int("user", 1, int.MaxValue));
    }

    /// <summary>Regression: a player invited a friend, started a match against the computer, and was taken out of it when the
    /// friend accepted.</summary>
    [Fact]
    public void TheInvitingPlayerCanStillDeclineTheMatch()
    {
        using TestClient ann = TestClient.New(server), ben = TestClient.New(server);
        Match(ann, ben);
        ann.Wait(MessageId.Match);
        ann.Send(MessageId.Answer, new() { ["user"] = ben.User, ["yes"] = false });
        Assert.Equal("busy", ben.Wait(MessageId.Result).Text("why", 40));
    }

    /// <summary>A second invitation only changes the first one, and is not delivered. Otherwise it would still be on the screen
    /// during the match.</summary>
    [Fact]
    public void ASecondInvitationReplacesTheFirst()
    {
        using TestClient ann = TestClient.New(server), ben = TestClient.New(server);
        ann.Befriend(ben);
        foreach (string lineUp in (string[])["old", "new"])
            ann.Send(MessageId.Invite, new() { ["user"] = ben.User, ["lineup"] = lineUp });
        ann.Ping();
        ben.Wait(MessageId.Invite);
        ben.Send(MessageId.Answer, new() { ["user"] = ann.User, ["yes"] = true, ["lineup"] = "ben" });
        Assert.Equal("[\"new\",\"ben\"]", ben.Wait(MessageId.Match).GetProperty("lineups").GetRawText());
        Assert.False(ben.HasReceived(MessageId.Invite));
    }

    [Fact]
    public void WaitingPlayersAreToldWhenTheOpponentLeavesAndReturns()
    {
        using TestClient ann = TestClient.New(server), ben = TestClient.New(server);
        Match(ann, ben, false);
        JsonElement forAnn = ann.Wait(MessageId.Match), forBen = ben.Wait(MessageId.Match);
        Assert.Equal((true, false, false, true),
            (forAnn.Bool("auto"), forAnn.Bool("own"), forBen.Bool("auto"), forBen.Bool("own")));
        ann.Send(MessageId.Loading, new() { ["mark"] = 100, ["sum"] = "a" });
        Assert.Equal(0, ann.Wait(MessageId.Rival).Int("state", 0, 1));
        ben.Dispose();
        JsonElement gone = ann.Wait(MessageId.Rival);
        Assert.Equal(1, gone.Int("state", 0, 1));
        Assert.InRange(gone.Int("wait", 0, 100), 1, 10);
        ben.SignIn();
        Assert.Equal(0, ann.Wait(MessageId.Rival).Int("state", 0, 1));
    }

    /// <summary>Regression: after a player had closed the game, the opponent had to wait for a minute.</summary>
    [Theory, InlineData(false), InlineData(true)]
    public async Task TheMatchIsCalledOffIfAPlayerLeavesBeforeTheKickOff(bool hasLoaded)
    {
        await server.DisposeAsync();
        server = (await GameServer.Start(Options with { KickOffReconnectTimeout = 0.5 }))!;
        using TestClient ann = TestClient.New(server), ben = TestClient.New(server);
        Match(ann, ben);
        ann.Wait(MessageId.Match);
        if (hasLoaded)
        {
            foreach (TestClient client in new[] { ann, ben })
                client.Send(MessageId.Loading, new() { ["mark"] = 100, ["sum"] = "a" });
            ben.Wait(MessageId.KickOff);
        }
        ben.Dispose();
        Assert.Equal("left", ann.Wait(MessageId.Result).Text("why", 40));
    }

    /// <summary>Regression: when a player disconnected without answering an invitation, the friend went on waiting for the
    /// answer.</summary>
    [Fact]
    public void DisconnectingDeclinesAnOpenInvitation()
    {
        using TestClient ann = TestClient.New(server), ben = TestClient.New(server);
        ann.Befriend(ben);
        ann.Send(MessageId.Invite, new() { ["user"] = ben.User, ["lineup"] = "ann" });
        ben.Wait(MessageId.Invite);
        ben.Dispose();
        Assert.False(ann.Wait(MessageId.Answer).Bool("yes"));
    }

    /// <summary>A player who is absent at the end of a match gets the result at the next sign-in.</summary>
    [Fact]
    public void AbsentPlayersGetTheResultOnceAtTheirNextSignIn()
    {
        using TestClient ann = TestClient.New(server), ben = TestClient.New(server);
        Match(ann, ben);
        ann.Wait(MessageId.Match);
        ben.Dispose();
        ann.Send(MessageId.Loading, new() { ["mark"] = 100, ["sum"] = "a" });
        while (ann.Wait(MessageId.Rival).Int("state", 0, 1) == 0) { }
        ann.Send(MessageId.Event, new() { ["code"] = 7 });
        JsonElement given = ann.Wait(MessageId.Result);
        Assert.Equal((2, false), (given.Int("kind", 0, 9), given.TryGetProperty("rival", out _)));
        // The connection may break before the result arrives.
        ben.SignIn();
        ben.SignIn();
        JsonElement missed = ben.Wait(MessageId.Result);
        Assert.Equal((1, 1, 3, true), (missed.Int("side", 0, 1), missed.Int("winner", -1, 1), missed.Int("kind", 0, 9),
            missed.Bool("counts")));
        Assert.Equal(ann.User, missed.GetProperty("rival").Int("user", 1, int.MaxValue));
        ben.Ping();
        // Both sign-ins may have waited for the end of the match to be stored.
        Assert.False(ben.HasReceived(MessageId.Result));
        ben.SignIn();
        ben.Ping();
        Assert.False(ben.HasReceived(MessageId.Result));
    }

    /// <summary>Regression: when a player signed in on two computers, these disconnected each other again and again, and both
    /// continued with the same club.</summary>
    [Fact]
    public void ASecondSignInDisconnectsTheFirstClientAndTellsItWhy()
    {
        using TestClient ann = TestClient.New(server), twin = ann.SignInElsewhere();
        Assert.Equal("elsewhere", ann.Wait(MessageId.Ticket).Text("error", 40));
        Assert.True(ann.IsDisconnected());
        twin.Ping();
    }

    /// <summary>Players with an account can still play when the server's disk is full: their clubs are also stored on their own
    /// computers.</summary>
    [Fact]
    public void AFullDiskOnlyPreventsNewAccounts()
    {
        using TestClient ann = TestClient.New(server), ben = TestClient.New(server);
        ann.Befriend(ben);
        using (SqliteConnection disk = new($"Data Source={Path.Combine(folder, "data.db")};Pooling=False"))
        {
            disk.Open();
            using SqliteCommand fill = disk.CreateCommand();
            fill.CommandText = string.Concat(new[] { "account", "club", "friend", "match", "missed" }.SelectMany(table =>
                new[] { "INSERT", "UPDATE", "DELETE" }.Select(what =>
                    $"CREATE TRIGGER full{what}{table} BEFORE {what} ON {table} BEGIN SELECT RAISE(ABORT, 'full'); END;")));
            fill.ExecuteNonQuery();
        }
        ann.SignIn();
        ann.Send(MessageId.SaveClub, new() { ["rev"] = 1, ["club"] = new JsonObject() });
        ann.Ping();
        Assert.False(ann.HasReceived(MessageId.SaveClub));
        Invite(ann, ben);
        ben.Wait(MessageId.Match);
        ann.Send(MessageId.Event, new() { ["code"] = 7 });
        Assert.Equal(1, ben.Wait(MessageId.Result).Int("winner", -1, 1));
        ann.Ping();
        ben.Ping();
        // Only new accounts cannot be stored, and the client is told why.
        using TestClient eve = new(server.Port);
        eve.Connect();
        eve.Send(MessageId.SignIn, new() { ["secret"] = new string('a', 64), ["version"] = "1", ["content"] = "" });
        Assert.Equal("disk", eve.Wait(MessageId.Ticket).Text("error", 40));
    }

    /// <summary>A silent client is disconnected after a while. A computer that loses power does not close its connection, and its
    /// player would stay online for ever.</summary>
    [Fact]
    public async Task SilentPlayersAreDisconnected()
    {
        await using GameServer strict =
            (await GameServer.Start(Options with { DataFile = Path.Combine(folder, "strict.db"), ConnectionTimeout = 2 }))!;
        using TestClient ann = TestClient.New(strict), ben = TestClient.New(strict);
        ben.Befriend(ann);
        while (ann.Wait(MessageId.Friends).GetProperty("friends").GetArrayLength() == 0) { }
        bool isHere = true;
        for (int i = 0; i < 100 && isHere; i++)
        {
            await Task.Delay(100);
            ann.Ping();
            if (ann.HasReceived(MessageId.Friends)) isHere = ann.Wait(MessageId.Friends).GetProperty("friends")[0].Bool("here");
        }
        Assert.False(isHere);
        Assert.True(ben.IsDisconnected());
    }

    /// <summary>A full disk or an invalid folder is not reported as a port that is already in use.</summary>
    [Fact]
    public async Task FailedStartsReportTheirCauseAndLeaveNothingBehind()
    {
        string file = Path.Combine(folder, "file");
        await File.WriteAllTextAsync(file, "");
        int port = server.Port;
        await server.DisposeAsync();
        await Assert.ThrowsAsync<IOException>(() =>
            GameServer.Start(Options with { Port = port, DataFile = Path.Combine(file, "data.db") }));
        using (System.Net.Sockets.TcpListener other = new(System.Net.IPAddress.Loopback, port))
        {
            other.Start();
            Assert.Null(await GameServer.Start(Options with { Port = port }));
        }
        server = (await GameServer.Start(Options with { Port = port }))!;
        Assert.Equal(port, server.Port);
    }

    /// <summary>Regression: the thread that sends the input batches of all matches was blocked while a slow disk delayed the
    /// handler for the end of one of them.</summary>
    [Fact]
    public void TheEndOfAMatchDoesNotDelayOtherMatches()
    {
        using Store store = new(Path.Combine(folder, "store.db"));
        using MatchRelay relay = new(Options, 0) { Store = store, Log = new(Options) };
        using CountdownEvent ended = new(2);
        using ManualResetEventSlim disk = new();
        relay.MatchEnded = _ =>
        {
            ended.Signal();
            disk.Wait();
        };
        for (int i = 0; i < 2; i++)
        {
            relay.Begin([new(new(1, "", "", 0)), new(new(2, "", "", 0))], ["", ""], [true, true]).Abandon();
            Thread.Sleep(100);
        }
        bool both = ended.Wait(10000);
        disk.Set();
        Assert.True(both);
    }

    /// <summary>A player may reconnect before the match learns that the old connection has ended. That late report must not
    /// affect the new connection.</summary>
    [Fact]
    public void ALateDisconnectDoesNotAffectTheNewConnection()
    {
        using Store store = new(Path.Combine(folder, "store.db"));
        using MatchRelay relay = new(Options, 0) { Store = store, Log = new(Options) };
        Player[] both = [.. new[] { 1, 2 }.Select(id =>
            new Player(new(id, "", "", 0))
            {
                Connection = new(new DefaultConnectionContext(), Options, new(Options), new(1, 1)),
            })];
        RunningMatch match = relay.Begin(both, ["", ""], [true, true]);
        match.OnPlayerReturned(both[0]);
        uint conversation = match.Clients[0].Transport.Conversation;
        match.OnPlayerLeft(both[0]);
        Assert.Equal(conversation, match.Clients[0].Transport.Conversation);
        both[0].Connection = null;
        match.OnPlayerLeft(both[0]);
        Assert.Equal(0u, match.Clients[0].Transport.Conversation);
    }

    /// <summary>Regression: after a time-out of a minute, the computer played for both players for most of the next
    /// one.</summary>
    [Fact]
    public void InputIsAcceptedAgainAfterATimeOut()
    {
        const int minute = 60000, pass = 128;
        ClientInput input = new();
        for (int time = 0; time < minute; time += 33) input.Add(0, 0, -1, time);
        input.Take();
        input.Add(1, pass, -1, minute);
        Assert.Equal((pass, minute), (input.Take().Input, input.LastReceivedAt));
        // Input beyond the rate that a game needs is ignored.
        for (int step = 2; step < 1000; step++) input.Add(step, 0, -1, minute);
        Assert.InRange(input.Step, 2, 100);
    }

    internal static void Match(TestClient host, TestClient guest, bool hostWantsHelp = true)
    {
        host.Befriend(guest);
        Invite(host, guest, hostWantsHelp);
    }

    static void Invite(TestClient host, TestClient guest, bool hostWantsHelp = true)
    {
        host.Send(MessageId.Invite, new() { ["user"] = guest.User, ["lineup"] = "ann", ["auto"] = hostWantsHelp });
        guest.Wait(MessageId.Invite);
        guest.Send(MessageId.Answer, new() { ["user"] = host.User, ["yes"] = true, ["lineup"] = "ben", ["auto"] = true });
    }

    [Fact]
    public async Task OnlyFilesInThePublicFolderAreServed()
    {
        Directory.CreateDirectory(Path.Combine(folder, "www", "notice"));
        await File.WriteAllTextAsync(Path.Combine(folder, "www", "notice", "news.txt"), "News");
        await File.WriteAllTextAsync(Path.Combine(folder, "secret.txt"), "Secret");
        using HttpClient web = new(new HttpClientHandler { ServerCertificateCustomValidationCallback = (_, _, _, _) => true });
        foreach (string address in new[] { $"http://127.0.0.1:{server.Port}/", $"https://127.0.0.1:{server.Port}/" })
        {
            Assert.Equal("News", await web.GetStringAsync(address + "notice/news.txt"));
            Assert.Equal("1.13", await web.GetStringAsync(address + "VORNUpdate/Version.txt"));
            foreach (string path in new[]
            {
                "secret.txt", "notice/%2e%2e/%2e%2e/secret.txt", "..%2fsecret.txt", "notice", "data.db", "notice//news.txt",
            })
                Assert.Equal(System.Net.HttpStatusCode.NotFound, (await web.GetAsync(address + path)).StatusCode);
        }
        Assert.Null(await GameServer.Start(Options with { Port = server.Port }));
    }

    /// <summary>Games send no telemetry to a server whose operator has not enabled it.</summary>
    [Fact]
    public async Task TelemetryIsOnlyStoredIfTheOperatorEnablesIt()
    {
        const string record = "logstores/vornclient/track?event=guide&user_name=Redmoor%20%22A%22&Stack_Trace=a%0Ab";
        using HttpClient web = new();
        Assert.Equal(System.Net.HttpStatusCode.NotFound,
            (await web.GetAsync($"http://127.0.0.1:{server.Port}/{record}")).StatusCode);
        string records = Path.Combine(folder, "records.txt");
        await using GameServer recording =
            (await GameServer.Start(Options with { DataFile = Path.Combine(folder, "curious.db"), TelemetryFile = records }))!;
        for (int i = 0; i < 2; i++) (await web.GetAsync($"http://127.0.0.1:{recording.Port}/{record}")).EnsureSuccessStatusCode();
        string[] lines = await File.ReadAllLinesAsync(records);
        Assert.Equal(2, lines.Length);
        JsonElement first = JsonDocument.Parse(lines[0]).RootElement;
        Assert.Equal(("guide", "Redmoor \"A\"", "a\nb"),
            (first.Text("event", 40), first.GetProperty("user_name").GetString(), first.GetProperty("Stack_Trace").GetString()));
    }
}
