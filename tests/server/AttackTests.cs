using System.Buffers.Binary;
using System.Collections.Concurrent;
using System.IO.Pipelines;
using System.Net;
using System.Net.Sockets;
using System.Text.Json;
using System.Text.Json.Nodes;
using Microsoft.AspNetCore.Connections;
using Microsoft.Data.Sqlite;

namespace Server.Tests;

/// <summary>Attacks by modified clients, which know the protocol. The comments describe how each of them once
/// succeeded.</summary>
public sealed class AttackTests : IAsyncLifetime
{
    const int minDuration = 5;

    readonly string folder = Directory.CreateTempSubdirectory("server").FullName;
    readonly List<string> activityLog = [];
    GameServer server = null!;

    ServerOptions Options => new()
    {
        Port = 0, DataFile = Path.Combine(folder, "data.db"), UdpTimeout = 0.1, MinMatchDuration = minDuration,
        RequestBurst = 8000, NewConnectionsPerMinute = 1000, LogActivity = text => { lock (activityLog) activityLog.Add(text); },
    };

    public async ValueTask InitializeAsync() => server = (await GameServer.Start(Options))!;

    public async ValueTask DisposeAsync()
    {
        await server.DisposeAsync();
        Directory.Delete(folder, true);
    }

    async Task Restart(ServerOptions options)
    {
        await server.DisposeAsync();
        server = (await GameServer.Start(options))!;
    }

    // Matches

    static void KickOff(TestClient host, TestClient guest)
    {
        ServerTests.Match(host, guest);
        foreach (TestClient client in new[] { host, guest }) client.Wait(MessageId.Match);
        Load(host, guest);
    }

    static void Load(TestClient host, TestClient guest)
    {
        foreach (TestClient client in new[] { host, guest })
            client.Send(MessageId.Loading, new() { ["mark"] = 100, ["sum"] = "a" });
        foreach (TestClient client in new[] { host, guest }) client.Wait(MessageId.KickOff);
    }

    static byte[] MakeInput(int step)
    {
        byte[] input = [105, 0, 0, 0, 0, 0, 0, 0, 0, 0, 255, 255];
        BinaryPrimitives.WriteInt32LittleEndian(input.AsSpan(2), step);
        return input;
    }

    /// <summary>Sends input from these players for a number of seconds.</summary>
    static void SendInput(double seconds, params TestClient[] players)
    {
        for (int step = 0; step < seconds * 20; step++)
        {
            foreach (TestClient player in players) player.Send(MakeInput(step));
            Thread.Sleep(50);
        }
    }

    /// <summary>The attacker reported a 9-0 after a few seconds, and waited until the opponent's connection was silent for a
    /// moment.</summary>
    [Fact]
    public void ASingleClientCannotDecideTheResult()
    {
        using TestClient eve = TestClient.New(server), ben = TestClient.New(server);
        KickOff(eve, ben);
        SendInput(1, eve, ben);
        eve.Send(MessageId.Result, new() { ["goals"] = new JsonArray(9, 0) });
        Assert.True(eve.IsDisconnected());
        eve.SignIn();
        eve.Wait(MessageId.Match);
        Load(eve, ben);
        // Later, too, the report does not count while the opponent is still playing.
        SendInput(minDuration, eve, ben);
        eve.Send(MessageId.Result, new() { ["goals"] = new JsonArray(9, 0) });
        SendInput(4, ben);
        ben.Ping();
        Assert.False(ben.HasReceived(MessageId.Result));
    }

    /// <summary>The attacker reported the start of a time-out again and again. Each of them stopped the opponent's match for a
    /// minute.</summary>
    [Fact]
    public void ASingleClientCannotStopPlay()
    {
        using TestClient eve = TestClient.New(server), ben = TestClient.New(server);
        KickOff(eve, ben);
        SendInput(1, eve, ben);
        // The opponent's connection is silent for a moment.
        for (int i = 0; i < 15; i++)
        {
            eve.Send(MessageId.Event, new() { ["code"] = 1 });
            SendInput(0.1, eve);
        }
        ben.Ping();
        ben.Discard(MessageId.Inputs);
        SendInput(1, eve, ben);
        ben.Ping();
        Assert.InRange(ben.Discard(MessageId.Inputs), 20, int.MaxValue);
    }

    /// <summary>A losing client never reported that its goal replay or time-out was over. The opponent's match stood still until
    /// it was called off.</summary>
    [Theory, InlineData(8), InlineData(1)]
    public async Task PlayResumesWithoutAReportFromTheOtherClient(int eventCode)
    {
        await Restart(Options with { MaxReplayDuration = 1, MaxTimeOutDuration = 1 });
        using TestClient eve = TestClient.New(server), ben = TestClient.New(server);
        KickOff(eve, ben);
        SendInput(0.5, eve, ben);
        ben.Send(MessageId.Event, new() { ["code"] = eventCode });
        SendInput(2, eve, ben);
        ben.Ping();
        Assert.True(ben.HasReceived(MessageId.GoOn));
    }

    /// <summary>A false step number made the server schedule the event for a time that both clients had already passed. It took
    /// effect at a different step on each machine, and the two matches diverged.</summary>
    [Theory, InlineData(MessageId.TimeOut), InlineData(MessageId.Help)]
    public void EventsForBothClientsAreNeverScheduledInThePast(int id)
    {
        using TestClient eve = TestClient.New(server), ben = TestClient.New(server);
        KickOff(eve, ben);
        SendInput(0.5, eve, ben);
        eve.Send(MakeInput(int.MaxValue / 5));
        SendInput(0.5, eve, ben);
        ben.Send(id, new() { ["auto"] = false });
        Assert.InRange(ben.Wait(id).Int("time", 0, int.MaxValue), 1000, 5000);
        eve.Wait(id);
        // Reconnecting clients and the judge only have the record: it must contain the player's side and his request.
        eve.SignIn();
        eve.Send(MessageId.Loading, new() { ["mark"] = 100, ["sum"] = "a" });
        byte[] recordedEvent = eve.WaitFor(MessageId.Record)[6..].Chunk(MatchStream.EntrySize)
            .First(piece => BinaryPrimitives.ReadInt32LittleEndian(piece) == -1);
        Assert.Equal((1, id == MessageId.Help ? 1 : 0), (recordedEvent[4], recordedEvent[5]));
    }

    /// <summary>The server replayed the match for each false report. That left no time for other disputes, in which it then
    /// believed false results.</summary>
    [Fact]
    public async Task TwoFalseReportsOfTheEndLoseTheMatch()
    {
        await Restart(Options with { MinMatchDuration = 1, Judge = static _ => Task.FromResult<MatchVerdict?>(new(null, null)) });
        using TestClient eve = TestClient.New(server), ben = TestClient.New(server);
        KickOff(eve, ben);
        SendInput(1.5, eve, ben);
        for (int i = 0; i < 2; i++)
        {
            Assert.False(ben.HasReceived(MessageId.Result));
            eve.Send(MessageId.Result, new() { ["goals"] = new JsonArray(9, 0) });
            // The opponent's connection is silent for a moment.
            SendInput(4, eve);
            ben.Ping();
        }
        Assert.Equal(1, ben.Wait(MessageId.Result).Int("winner", -1, 1));
    }

    /// <summary>The attacker reported a 9-0 shortly before the end, so that the opponent's true result arrived while the match
    /// was being replayed. It was discarded together with the false one, and no match counted that the attacker was
    /// losing.</summary>
    [Fact]
    public async Task ResultsReportedDuringAJudgementCount()
    {
        ConcurrentQueue<TaskCompletionSource<MatchVerdict?>> judgements = new();
        await Restart(Options with
        {
            MinMatchDuration = 1,
            Judge = _ =>
            {
                TaskCompletionSource<MatchVerdict?> judgement = new();
                judgements.Enqueue(judgement);
                return judgement.Task;
            },
        });
        using TestClient eve = TestClient.New(server), ben = TestClient.New(server);
        KickOff(eve, ben);
        SendInput(1.5, eve, ben);
        eve.Send(MessageId.Result, new() { ["goals"] = new JsonArray(9, 0) });
        // The opponent's connection is silent for a moment.
        SendInput(4.5, eve);
        ben.Send(MessageId.Result, new() { ["goals"] = new JsonArray(0, 1) });
        ben.Ping();
        Assert.True(judgements.TryDequeue(out var first));
        first.SetResult(new(null, null));
        SendInput(4.5, ben);
        Assert.True(judgements.TryDequeue(out var second));
        second.SetResult(new([0, 1], null));
        Assert.Equal((true, 1), Outcome(ben.Wait(MessageId.Result)));

        static (bool, int) Outcome(JsonElement result) => (result.Bool("counts"), result.Int("winner", -1, 1));
    }

    /// <summary>With three hundred disputed matches in the queue, their players could not start another match for ten
    /// minutes.</summary>
    [Fact]
    public async Task PlayersCanStartAnotherMatchBeforeTheVerdict()
    {
        TaskCompletionSource<MatchVerdict?> verdict = new();
        await Restart(Options with { MinMatchDuration = 1, Judge = _ => verdict.Task });
        using TestClient eve = TestClient.New(server), ben = TestClient.New(server), ann = TestClient.New(server);
        KickOff(eve, ben);
        SendInput(1.5, eve, ben);
        eve.Send(MessageId.Result, new() { ["goals"] = new JsonArray(9, 0) });
        ben.Send(MessageId.Result, new() { ["goals"] = new JsonArray(0, 1) });
        ben.Ping();
        KickOff(ann, ben);
        SendInput(1.5, ann, ben);
        // Ann and Ben agree, so this match needs no judge.
        foreach (TestClient client in new[] { ann, ben })
            client.Send(MessageId.Result, new() { ["goals"] = new JsonArray(2, 2) });
        Assert.Equal(-1, ben.Wait(MessageId.Result).Int("winner", -1, 1));
        ben.WaitFor(MessageId.MatchOver);
        verdict.SetResult(new([0, 1], null));
        JsonElement first = ben.Wait(MessageId.Result);
        Assert.Equal((1, 1, eve.User), (first.Int("side", 0, 1), first.Int("winner", -1, 1),
            first.GetProperty("rival").Int("user", 1, int.MaxValue)));
        Assert.Equal(1, eve.Wait(MessageId.Result).Int("winner", -1, 1));
    }

    /// <summary>Regression: if the server was killed during a judgement, the players never learned the result.</summary>
    [Fact]
    public async Task DisputedMatchesSurviveARestartOfTheServer()
    {
        TaskCompletionSource<MatchVerdict?> verdict = new();
        await Restart(Options with { MinMatchDuration = 1, Judge = _ => verdict.Task });
        using TestClient eve = TestClient.New(server), ben = TestClient.New(server);
        KickOff(eve, ben);
        SendInput(1.5, eve, ben);
        eve.Send(MessageId.Result, new() { ["goals"] = new JsonArray(9, 0) });
        ben.Send(MessageId.Result, new() { ["goals"] = new JsonArray(0, 1) });
        ben.Ping();
        // A killed server leaves files behind that were not closed.
        string file = Path.Combine(folder, "killed.db");
        Assert.True(SpinWait.SpinUntil(() => RunQuery(Options.DataFile, "SELECT count(*) FROM open") == "1", 10000));
        foreach (string part in (string[])["", "-wal"]) File.Copy(Options.DataFile + part, file + part);
        await server.DisposeAsync();

        MatchDispute? judged = null;
        ServerOptions next = Options with
        {
            DataFile = file,
            Port = server.Port,
            Judge = dispute =>
            {
                judged = dispute;
                return Task.FromResult<MatchVerdict?>(new([0, 1], null));
            },
        };
        server = (await GameServer.Start(next))!;
        ben.SignIn();
        eve.SignIn();
        foreach (TestClient client in new[] { eve, ben })
        {
            JsonElement result = client.Wait(MessageId.Result);
            Assert.Equal((true, 1), (result.Bool("counts"), result.Int("winner", -1, 1)));
        }
        Assert.Equal(["ann", "ben"], judged!.LineUps);
        // The record begins with its number of input batches.
        Assert.InRange(BinaryPrimitives.ReadInt32LittleEndian(judged.Record[0].AsSpan(2)), 30, 1000);
    }

    /// <summary>Regression: after the opponent had left, the player got the result at once and again at the next sign-in. With
    /// another match in between, it counted twice.</summary>
    [Fact]
    public async Task ReceivedResultsAreNotSentAgain()
    {
        await Restart(Options with
        {
            MinMatchDuration = 1,
            Judge = static _ => Task.FromResult<MatchVerdict?>(new([1, 0], null)),
        });
        using TestClient ann = TestClient.New(server), ben = TestClient.New(server);
        KickOff(ann, ben);
        SendInput(1.5, ann, ben);
        ben.Dispose();
        // Now Ann is in the menus and sends no input.
        ann.Send(MessageId.Result, new() { ["goals"] = new JsonArray(1, 0) });
        Assert.Equal(0, ann.Wait(MessageId.Result).Int("winner", -1, 1));
        ann.WaitFor(MessageId.MatchOver);
        // Gives the server time to store that she has received the result.
        for (int i = 0; i < 10; i++)
        {
            ann.Ping();
            Thread.Sleep(50);
        }
        ann.SignIn();
        ann.Ping();
        Assert.False(ann.HasReceived(MessageId.Result));
        ben.SignIn();
        Assert.Equal(0, ben.Wait(MessageId.Result).Int("winner", -1, 1));
    }

    /// <summary>Regression: after an exception in the judge, the match never ended.</summary>
    [Fact]
    public async Task MatchesDoNotCountIfTheJudgeFails()
    {
        await Restart(Options with { MinMatchDuration = 1, Judge = static _ => throw new InvalidOperationException() });
        using TestClient eve = TestClient.New(server), ben = TestClient.New(server);
        KickOff(eve, ben);
        SendInput(1.5, eve, ben);
        eve.Send(MessageId.Result, new() { ["goals"] = new JsonArray(9, 0) });
        // The opponent's connection is silent for a moment. He then continues alone.
        SendInput(4, eve);
        ben.WaitFor(MessageId.Verify);
        Assert.False(eve.Wait(MessageId.Result).Bool("counts"));
    }

    /// <summary>A player who caused a dispute in every match delayed everybody else's results.</summary>
    [Fact]
    public void FrequentDisputersWaitBehindOtherPlayers()
    {
        SemaphoreSlim next = new(0);
        using ManualResetEventSlim isJudging = new();
        using CountdownEvent remaining = new(41);
        List<int> order = [];
        DisputeQueue queue = new(Options with
        {
            Judge = async dispute =>
            {
                isJudging.Set();
                await next.WaitAsync();
                return new([dispute.Step, 0], null);
            },
        });
        Player CreatePlayer(int id, string address) => new(new(id, "", "", 0)) { Network = new(IPAddress.Parse(address)) };
        Player friend = CreatePlayer(1, "10.0.0.1"), eve = CreatePlayer(9, "10.0.0.9");
        for (int i = 0; i < 40; i++)
        {
            Add(i, eve, CreatePlayer(10 + i, "10.0.0.9"));
            Assert.True(isJudging.Wait(10000));
        }
        Add(100, friend, eve);
        next.Release(41);
        Assert.True(remaining.Wait(10000));
        // The first dispute was already with the judge. Then comes the player without earlier disputes, and then the others.
        // Those beyond the limit are dropped.
        List<int> judged = order.FindAll(number => number >= 0);
        Assert.Equal([0, 100, 1, 2], judged[..4]);
        Assert.InRange(judged.Count, 10, 20);

        void Add(int number, params Player[] both) => queue.Add(both, new(() => new(0, 1, [], [], [], number), verdict =>
        {
            lock (order) order.Add(verdict?.Goals![0] ?? -1);
            remaining.Signal();
        }));
    }

    /// <summary>A losing player reported wrong checksums twice, so that the match did not count.</summary>
    [Fact]
    public void PlayersWhoDesyncWithEveryOpponentLose()
    {
        using TestClient eve = TestClient.New(server);
        for (int i = 0; i < 3; i++)
        {
            using TestClient rival = TestClient.New(server);
            KickOff(eve, rival);
            for (int time = 0; time < 2; time++)
            {
                if (time > 0)
                {
                    foreach (TestClient client in new[] { eve, rival }) client.Wait(MessageId.Match);
                    Load(eve, rival);
                }
                // An input batch shows that play has restarted.
                foreach (TestClient client in new[] { eve, rival }) client.Discard(MessageId.Inputs);
                SendInput(0.5, eve, rival);
                rival.WaitFor(MessageId.Inputs);
                byte[] checksums = new byte[6 + 4 * ServerMessage.ChecksumsInReport];
                checksums[0] = (byte)MessageId.Verify;
                rival.Send(checksums);
                checksums[^1] = 1;
                eve.Send(checksums);
            }
            JsonElement? result = i < 2 ? null : rival.Wait(MessageId.Result);
            Assert.Equal(i < 2, result == null);
            if (i < 2) rival.WaitFor(MessageId.Verify);
            else Assert.Equal((true, 1), (result!.Value.Bool("counts"), result.Value.Int("winner", -1, 1)));
            eve.WaitFor(MessageId.MatchOver);
        }
    }

    // Strangers

    /// <summary>While a stranger's invitation was open, a player's friends were told that she was busy.</summary>
    [Fact]
    public void OnlyFriendsCanSendInvitations()
    {
        using TestClient ann = TestClient.New(server), ben = TestClient.New(server), eve = TestClient.New(server);
        ann.Befriend(ben);
        // A friend request is not enough.
        eve.Send(MessageId.AddFriend, new() { ["code"] = ann.Code });
        eve.Send(MessageId.Invite, new() { ["user"] = ann.User, ["lineup"] = "eve" });
        Assert.False(eve.Wait(MessageId.Answer).Bool("yes"));
        ben.Send(MessageId.Invite, new() { ["user"] = ann.User, ["lineup"] = "ben" });
        Assert.Equal(ben.User, ann.Wait(MessageId.Invite).Int("user", 1, int.MaxValue));
    }

    /// <summary>Invitations showed names unfiltered, including line breaks.</summary>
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

    // Denial of service

    [Fact, Trait("Speed", "slow")]
    public async Task FloodsOfNewConnectionsKeepNobodyOut()
    {
        await Restart(Options with { NewConnectionsPerMinute = 30, FirstMessageTimeout = 0.2 });
        Parallel.For(0, 150, new() { MaxDegreeOfParallelism = 8 }, _ =>
        {
            using TestClient client = new(server.Port);
            // Some connections are closed, others are told that there are no new accounts at the moment.
            try { client.SignIn(); }
            catch (Exception fault) when (fault is IOException or InvalidDataException or SocketException) { }
        });
        using TestClient other = new(server.Port) { OwnAddress = IPAddress.Parse("127.0.0.9") };
        other.SignIn();
        // The operator's log must not fill up either.
        Assert.InRange(activityLog.Count, 1, 100);
    }

    /// <summary>With sixteen connections from each of 125 networks, an attacker could keep everybody else out.</summary>
    [Fact]
    public async Task CrowdsOfNewAccountsMakeRoomForOlderOnes()
    {
        const int connections = 30, players = 20;
        await Restart(Options with { Connections = connections, Players = players });
        using (TestClient.New(server)) { }
        using TestClient friend = TestClient.New(server);
        friend.Dispose();
        List<TestClient> crowd = [];
        for (int network = 1; network <= 2 * players; network++)
        {
            TestClient client = new(server.Port) { OwnAddress = IPAddress.Parse($"127.0.1.{network / 3}") };
            crowd.Add(client);
            // The last ones are refused, because they are new and the server is full.
            try { client.SignIn(); }
            catch (Exception fault) when (fault is IOException or InvalidDataException or SocketException) { }
        }
        Assert.Equal(players, server.ConnectedPlayers.Count);
        // Others connect, but never sign in.
        for (int network = 1; network <= 2 * connections; network++)
        {
            TestClient client = new(server.Port) { OwnAddress = IPAddress.Parse($"127.0.2.{network}") };
            crowd.Add(client);
            client.Connect();
        }
        friend.SignIn();
        friend.Ping();
        foreach (TestClient client in crowd) client.Dispose();
    }

    /// <summary>A message that the server logs, twenty times a second: five gigabytes a day.</summary>
    [Fact]
    public void ClientsCannotFloodTheLog()
    {
        const int guests = 4, lines = 50;
        for (int i = 0; i < guests; i++)
        {
            using TestClient eve = TestClient.New(server);
            for (int line = 0; line < lines; line++) eve.Send([201, 255, 0, 0, 0, 0, 2, 0, (byte)'n', (byte)'o']);
            eve.Ping();
        }
        lock (activityLog) Assert.InRange(activityLog.Count, lines, 130);
    }

    /// <summary>The client requested a lot, read nothing and then sent an invalid message. Its connection was never
    /// closed.</summary>
    [Fact]
    public async Task ConnectionsThatReadNothingAreClosed()
    {
        Pipe sent = new(), unread = new(new(pauseWriterThreshold: 1, resumeWriterThreshold: 0));
        DefaultConnectionContext context = new() { Transport = new DuplexPipe(sent.Reader, unread.Writer) };
        context.ConnectionClosed.Register(() => unread.Reader.Complete());
        Connection connection = new(context, Options, new(Options), new(1, 1));
        connection.Send(new byte[1000]);
        Task running = connection.Run((_, _) => throw new InvalidDataException());
        await sent.Writer.WriteAsync(FrameReader.Frame([1, 2]));
        await running.WaitAsync(TimeSpan.FromSeconds(20));
    }

    sealed record DuplexPipe(PipeReader Input, PipeWriter Output) : IDuplexPipe;

    /// <summary>With one new account after another, each with a club of 30 KB, the disk was full within an hour.</summary>
    [Fact]
    public async Task NewAccountsPerNetworkAreLimited()
    {
        await Restart(Options with { NewAccountsPerHour = 3 });
        for (int i = 0; i < 3; i++) TestClient.New(server).Dispose();
        using TestClient client = new(server.Port);
        client.Connect();
        client.Send(MessageId.SignIn, new() { ["secret"] = new string('a', 64), ["version"] = "1", ["content"] = "" });
        Assert.Equal("busy", client.Wait(MessageId.Ticket).Text("error", 40));
        Assert.Contains(activityLog, text => text.StartsWith("Refused: 127.0.0.1"));
    }

    /// <summary>An attacker with hundreds of addresses could use up all new accounts of the hour, so that no new friend could
    /// join.</summary>
    [Fact]
    public async Task MassSignUpsLeaveRoomForOtherNewPlayers()
    {
        await Restart(Options with { NewAccountsPerHour = 1 });
        int accepted = 0;
        for (int network = 1; network <= 30; network++)
        {
            using TestClient client = new(server.Port) { OwnAddress = IPAddress.Parse($"127.5.0.{network}") };
            try { client.SignIn(); }
            catch (InvalidDataException) { continue; }
            accepted++;
        }
        Assert.InRange(accepted, 20, 21);
        using TestClient friend = new(server.Port) { OwnAddress = IPAddress.Parse("127.6.0.1") };
        friend.SignIn();
    }

    /// <summary>The attacker requested tickets, but never used them. As long as this went on, nobody else got one.</summary>
    [Fact]
    public async Task FloodsOfTicketRequestsDoNotCancelOtherTickets()
    {
        await Restart(Options with { Tickets = 5 });
        using TestClient friend = new(server.Port), eve = new(server.Port) { OwnAddress = IPAddress.Parse("127.0.0.7") };
        string ticket = Ticket(friend, 'b');
        for (int i = 0; i < 10; i++) Assert.Equal(32, Ticket(eve, 'a').Length);
        friend.Connect();
        friend.Send(MessageId.Enter, new() { ["ticket"] = ticket, ["host"] = "127.0.0.1" });
        Assert.True(SpinWait.SpinUntil(() => server.ConnectedPlayers.Count == 1, 10000));

        static string Ticket(TestClient guest, char secret)
        {
            guest.Connect();
            guest.Send(MessageId.SignIn, new() { ["secret"] = new string(secret, 64), ["version"] = "1", ["content"] = "" });
            return guest.Wait(MessageId.Ticket).Text("ticket", 64);
        }
    }

    [Fact]
    public void ConnectionsThatReadNothingUseLittleMemory()
    {
        const int connections = 10;
        List<TestClient> greedy = [];
        for (int i = 0; i < connections; i++)
        {
            TestClient client = TestClient.New(server);
            client.Send(MessageId.SaveClub, new() { ["rev"] = 1, ["club"] = new JsonObject { ["x"] = new string('x', 29900) } });
            client.Wait(MessageId.SaveClub);
            greedy.Add(client);
        }
        long before = GC.GetTotalMemory(true);
        for (int i = 0; i < 400; i++)
            foreach (TestClient client in greedy)
                try { client.Send(MessageId.LoadClub, []); }
                catch (Exception fault) when (fault is IOException or InvalidOperationException) { }
        // The memory for data in transit, and that of other tests, is freed a moment later.
        bool isLittle = SpinWait.SpinUntil(() => (GC.GetTotalMemory(true) - before) / connections < 1 << 20, 10000);
        foreach (TestClient client in greedy) client.Dispose();
        Assert.True(isLittle);
    }

    /// <summary>While requests waited for the rate limit, each connection buffered two megabytes of them.</summary>
    [Fact]
    public async Task FloodsOfRequestsUseLittleMemory()
    {
        const int connections = 10, messages = 60;
        await Restart(Options with { RequestBurst = 1, RequestsPerMinute = 1 });
        TestClient[] greedy = [.. Enumerable.Range(0, connections).Select(_ => TestClient.New(server))];
        byte[] load = ServerMessage.Of(MessageId.SaveClub, new JsonObject { ["x"] = new string('x', 30000) });
        greedy[0].Send(load);
        long before = GC.GetTotalMemory(true);
        // Data that the server does not read stays with the client.
        Task[] sending = [.. greedy.Select(client => Task.Run(() =>
        {
            for (int i = 0; i < messages; i++) client.Send(load);
        }))];
        await Task.WhenAny(Task.WhenAll(sending), Task.Delay(3000));
        long bytesPerConnection = (GC.GetTotalMemory(true) - before) / connections;
        foreach (TestClient client in greedy) client.Dispose();
        Assert.InRange(bytesPerConnection, long.MinValue, 1 << 19);
    }

    /// <summary>A hundred friends kept changing their names. The updates to each other kept the server so busy that everybody
    /// else had to wait.</summary>
    [Fact]
    public async Task FrequentRequestsAreDelayedAndFriendUpdatesAreMerged()
    {
        using (TestClient loud = TestClient.New(server), friend = TestClient.New(server))
        {
            loud.Befriend(friend);
            for (int i = 1; i <= 100; i++)
                loud.Send(MessageId.SaveClub, new() { ["rev"] = i, ["club"] = new JsonObject { ["name"] = $"{i}" } });
            while (loud.Wait(MessageId.SaveClub).Int("rev", 0, 100) < 100) { }
            friend.Discard(MessageId.Friends);
            int heard = 1;
            while (friend.Wait(MessageId.Friends).GetProperty("friends")[0].Text("name", 40) != "100") heard++;
            Assert.InRange(heard, 1, 5);
        }
        await Restart(Options with { RequestBurst = 16, RequestsPerMinute = 120 });
        using TestClient greedy = TestClient.New(server), other = TestClient.New(server);
        long start = Environment.TickCount64;
        for (int i = 0; i < 12; i++)
        {
            greedy.Send(MessageId.LoadClub, []);
            greedy.Send(MessageId.Invite, new() { ["user"] = other.User, ["lineup"] = "" });
        }
        other.Ping();
        Assert.InRange(Environment.TickCount64 - start, 0, 900);
        greedy.Ping();
        Assert.InRange(Environment.TickCount64 - start, 1500, 10000);
    }

    // Stored data

    /// <summary>Regression: after the clock had been months ahead for an hour, all players without friends were
    /// deleted.</summary>
    [Fact]
    public void InactiveAccountsAreDeletedWhateverTheClockSays()
    {
        const int day = 24 * 60 * 60;
        using Store store = new(Path.Combine(folder, "store.db"));
        Account[] all = [.. Enumerable.Range(0, 4).Select(i => Visit(i, 1000 * day))];
        store.AddFriend(all[1].Id, all[2].Id);
        store.SaveClub(all[0].Id, 1, "{}", "", 0);
        foreach (int today in (int[])[1001, 1400, 0, 1002, 9000, 1003])
        {
            Visit(9, today * day);
            store.DeleteInactive(7);
            Assert.All(all, account => Assert.NotNull(store.FindByCode(account.Code)));
        }
        for (int today = 1004; today < 1012; today++) Visit(9, today * day);
        store.DeleteInactive(7);
        Assert.Equal([false, true, true, false], all.Select(account => store.FindByCode(account.Code) != null));
        Assert.Null(store.LoadClub(all[0].Id));

        Account Visit(int secret, long now) => store.SignIn([(byte)secret], () => true, now)!;
    }

    /// <summary>Two accounts of one person could produce such matches without limit.</summary>
    [Fact]
    public void DesyncedMatchesAreNotKeptForEver()
    {
        string file = Path.Combine(folder, "store.db");
        using (Store store = new(file))
            for (int i = 0; i < 500; i++)
                store.AddMatch(new([1, 2], 1, 1, ["", ""], [0, 0], i % 2 == 0 || i < 20 ? "differs" : "played", []));
        Assert.Equal("200 200", RunQuery(file, "SELECT sum(kind = 'differs') || ' ' || sum(kind = 'played') FROM match"));
    }

    /// <summary>One account of the attacker stayed silent, while the other one gave up each match after a second. That made six
    /// results a second that were never delivered.</summary>
    [Fact]
    public void UndeliveredResultsAreNotKeptForEver()
    {
        using Store store = new(Path.Combine(folder, "store.db"));
        int user = store.SignIn(new byte[32], () => true)!.Id;
        for (byte i = 0; i < 100; i++) store.SaveResult(user, [i]);
        Assert.Equal(Enumerable.Range(80, 20), store.GetResults(user).Select(result => (int)result.Message[0]));
    }

    static string RunQuery(string file, string sql)
    {
        using SqliteConnection data = new($"Data Source={file};Pooling=False");
        data.Open();
        using SqliteCommand command = data.CreateCommand();
        command.CommandText = sql;
        return $"{command.ExecuteScalar()}";
    }

    /// <summary>Regression: if the clock was years ahead on the day of a refusal, the refusal lasted for years.</summary>
    [Fact]
    public void RefusalsLastForADayWhateverTheClockSaid()
    {
        string file = Path.Combine(folder, "store.db");
        using Store store = new(file);
        Account[] both = [.. Enumerable.Range(0, 2).Select(i => store.SignIn([(byte)i], () => true)!)];
        store.AddFriend(both[0].Id, both[1].Id);
        store.RemoveFriend(both[1].Id, both[0].Id);
        Assert.True(store.HasDeclined(both[1].Id, both[0].Id));
        RunQuery(file, "UPDATE refused SET since = since + 1000000");
        Assert.False(store.HasDeclined(both[1].Id, both[0].Id));
        store.DeleteExcess(1);
        Assert.Equal("0", RunQuery(file, "SELECT count(*) FROM refused"));
    }

    /// <summary>Regression: if the file was missing, or empty after a power failure, the server created a new one, which soon
    /// replaced the backup, too.</summary>
    [Theory, InlineData(true), InlineData(false)]
    public void ALostDatabaseIsRestoredFromItsBackup(bool isEmpty)
    {
        string file = Path.Combine(folder, "store.db");
        using (Store store = new(file)) store.SaveClub(store.SignIn([1], () => true)!.Id, 1, "{}", "Redmoor", 0);
        Store.Copy(file);
        foreach (string part in (string[])["-wal", "-shm", ""]) File.Delete(file + part);
        if (isEmpty) File.Create(file).Dispose();
        List<string> log = [];
        using Store next = Store.Open(file, log.Add);
        Assert.Contains("missing", Assert.Single(log));
        Assert.Equal("Redmoor", next.SignIn([1], () => false)?.Name);
    }

    /// <summary>Regression: the server crashed, or ran and refused everybody. As the file also contains the server's key, friends
    /// no longer recognised the server.</summary>
    [Theory, InlineData(0), InlineData(8192)]
    public async Task ADamagedDatabaseIsReplacedByItsBackup(int from)
    {
        using TestClient ann = TestClient.New(server);
        ann.Send(MessageId.SaveClub, new() { ["rev"] = 1, ["club"] = new JsonObject { ["name"] = "Redmoor" } });
        ann.Wait(MessageId.SaveClub);
        string file = Options.DataFile;
        Store.Copy(file);
        Assert.True(OperatingSystem.IsWindows()
            || File.GetUnixFileMode(Store.CopyOf(file)) == (UnixFileMode.UserRead | UnixFileMode.UserWrite));
        int port = server.Port;
        await server.DisposeAsync();
        Damage(file);
        List<string> log = [];
        server = (await GameServer.Start(Options with { Port = port, Log = log.Add }))!;
        Assert.Contains("damaged", Assert.Single(log));
        ann.SignIn();
        ann.Send(MessageId.LoadClub, []);
        Assert.Equal("Redmoor", ann.Wait(MessageId.LoadClub).GetProperty("club").Text("name", 40));

        // Without a backup, the server reports the problem in one sentence and leaves the file alone.
        await server.DisposeAsync();
        File.Delete(Store.CopyOf(file));
        Damage(file);
        byte[] left = await File.ReadAllBytesAsync(file);
        var fault = await Assert.ThrowsAsync<InvalidDataException>(() => GameServer.Start(Options with { Port = port }));
        Assert.Contains(file, fault.Message);
        Assert.Equal(left, await File.ReadAllBytesAsync(file));

        // The server that a game runs for itself moves the file out of the way.
        int resetCount = 0;
        server = (await GameServer.Start(Options with { Port = port, OnDatabaseReset = () => resetCount++ }))!;
        Assert.Equal(1, resetCount);
        Assert.Equal(left, await File.ReadAllBytesAsync(Store.DamagedOf(file)));
        using TestClient ben = TestClient.New(server);

        void Damage(string file)
        {
            using FileStream data = File.OpenWrite(file);
            data.Position = from;
            data.Write([.. Enumerable.Repeat((byte)0xAB, (int)Math.Min(20000, data.Length - from))]);
        }
    }

    // The operator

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

    /// <summary>With the victim's address on a single datagram, the attacker could send the match there: 500 times as much
    /// data.</summary>
    [Fact]
    public async Task ForgedSenderAddressesCannotRedirectAMatch()
    {
        await Restart(Options with { UdpTimeout = 10 });
        using TestClient eve = TestClient.New(server), ben = TestClient.New(server);
        ServerTests.Match(eve, ben);
        var (victim, head) = eve.OpenUdp();
        var (other, otherHead) = ben.OpenUdp();
        using UdpClient next = new();
        using (victim) using (other)
        {
            other.Send([.. otherHead, 203, 0]);
            victim.Send([.. head, 203, 0]);
            Load(eve, ben);
            SendInput(2, eve, ben);
            Assert.InRange(Read(victim, _ => { }), 1, 100);

            // A client that proves to receive data at its new address continues to play there.
            next.Connect((IPEndPoint)victim.Client.RemoteEndPoint!);
            KcpSession kcp = new(BinaryPrimitives.ReadUInt32LittleEndian(head),
                (bytes, length) => next.Send([.. head, .. bytes.AsSpan(0, length)]));
            kcp.WndSize(128, 128);
            int batches = 0;
            for (int i = 0; i < 40; i++)
            {
                kcp.Send(MakeInput(100 + i));
                kcp.Flush(false);
                SendInput(0.05, eve, ben);
                Read(next, datagram => kcp.Input(datagram, true, true));
                for (byte[] piece = new byte[64]; kcp.Recv(piece) > 0;) batches++;
            }
            Assert.InRange(batches, 100, 1000);
        }

        static int Read(UdpClient socket, Action<byte[]> onDatagram)
        {
            int all = 0;
            IPEndPoint? from = null;
            while (socket.Available > 0)
            {
                byte[] datagram = socket.Receive(ref from);
                onDatagram(datagram);
                all += datagram.Length;
            }
            return all;
        }
    }

    /// <summary>Regression: a client that catches up only sends pings, and got no input until it was done. If that took 20
    /// seconds, it was told to load the match again, and again.</summary>
    [Fact]
    public async Task ReconnectedClientsGetInputWhileTheyCatchUp()
    {
        await Restart(Options with { UdpTimeout = 10 });
        using TestClient ann = TestClient.New(server), ben = TestClient.New(server);
        ServerTests.Match(ann, ben);
        using UdpClient annSocket = ChooseUdp(ann, out _), oldBenSocket = ChooseUdp(ben, out _);
        Load(ann, ben);
        SendInput(1, ann, ben);
        ben.SignIn();
        using UdpClient benSocket = ChooseUdp(ben, out byte[] head);
        ben.Send(MessageId.Loading, new() { ["mark"] = 100, ["sum"] = "a" });
        KcpSession kcp = new(BinaryPrimitives.ReadUInt32LittleEndian(head),
            (bytes, length) => benSocket.Send([.. head, .. bytes.AsSpan(0, length)]));
        kcp.WndSize(128, 128);
        benSocket.Send([.. head.AsSpan(0, 4), 0, 0, 0, 0, 1, 2, 3, 4]);
        int batches = 0;
        for (int i = 0; i < 20; i++)
        {
            SendInput(0.05, ann);
            IPEndPoint? from = null;
            while (benSocket.Available > 0) kcp.Input(benSocket.Receive(ref from), true, true);
            for (byte[] piece = new byte[64]; kcp.Recv(piece) > 0;) batches++;
        }
        Assert.InRange(batches, 10, 1000);

        static UdpClient ChooseUdp(TestClient client, out byte[] head)
        {
            (UdpClient socket, head) = client.OpenUdp();
            socket.Send([.. head, 203, 0]);
            IPEndPoint? from = null;
            socket.Receive(ref from);
            return socket;
        }
    }

    /// <summary>Regression: friends whose provider offers only IPv6 could not host matches. And clients that connected to any but
    /// the server's first address got responses from that first one, and ignored them.</summary>
    [Fact]
    public async Task TheServerCanBeReachedAtAllItsAddresses()
    {
        if (!Socket.OSSupportsIPv6) return;
        await Restart(Options with { Address = IPAddress.IPv6Any });
        using TestClient ann = new(server.Port) { OwnAddress = IPAddress.IPv6Loopback },
            ben = new(server.Port) { ServerAddress = IPAddress.Parse("127.0.0.9") };
        ann.SignIn();
        ben.SignIn();
        ServerTests.Match(ann, ben);
        foreach (TestClient client in new[] { ann, ben })
        {
            var (socket, head) = client.OpenUdp();
            using (socket)
            {
                socket.Client.ReceiveTimeout = 5000;
                socket.Send([.. head, 203, 0]);
                IPEndPoint? from = null;
                Assert.Equal([203, 0, 1], socket.Receive(ref from));
            }
        }
    }

    /// <summary>If two accounts had each other's codes as names, "out CODE" matched both and banned neither.</summary>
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

    /// <summary>After each refusal the same invitation came again, seventeen times a second; later from two attackers in
    /// turn.</summary>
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

    /// <summary>Strangers who knew a player's code could fill up her friend requests, and again as soon as she had declined
    /// them.</summary>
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

    /// <summary>Each refused request made room for another stranger with a new account.</summary>
    [Fact]
    public async Task FriendRequestsFromOlderAccountsReplaceThoseFromNewOnes()
    {
        await Restart(Options with { ConnectionsPerNetwork = 100 });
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

    /// <summary>A provider gives one customer up to 65,536 IPv6 networks, each of which was allowed sixteen
    /// connections.</summary>
    [Theory, InlineData("2001:db8:1:1::1", "2001:db8:1:ff02::9", true), InlineData("2001:db8:1::1", "2001:db8:2::1", false),
        InlineData("::ffff:10.1.2.3", "10.1.2.3", true), InlineData("::ffff:10.1.2.3", "::ffff:10.1.2.4", false)]
    public void AllNetworksOfACustomerCountAsOne(string one, string other, bool same) =>
        Assert.Equal(same, new ClientNetwork(IPAddress.Parse(one)) == new ClientNetwork(IPAddress.Parse(other)));
}
