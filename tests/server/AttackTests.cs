using System.Buffers.Binary;
using System.Collections.Concurrent;
using System.Net;
using System.Net.Sockets;
using System.Text.Json;
using System.Text.Json.Nodes;

namespace Server.Tests;

/// <summary>Attacks on matches by modified clients, which know the protocol.</summary>
[Collection(nameof(AttackTests))]
public sealed class AttackTests : ServerTest
{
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

    /// <summary>Regression: an attacker reported a 9-0 after a few seconds, waited until the opponent's connection was silent for
    /// a moment, and won.</summary>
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

    /// <summary>Regression: an attacker reported the start of a time-out again and again, and each time the opponent's match
    /// stopped for a minute.</summary>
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

    /// <summary>Regression: a losing client never reported that its goal replay or time-out was over, and the opponent's match
    /// stood still until it was called off.</summary>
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

    /// <summary>Regression: a false step number made the server schedule an event for a time that both clients had already
    /// passed. It took effect at a different step on each of them, and the two matches diverged.</summary>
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
        // Reconnecting clients and the judge only have the record: it must contain the player's side and request.
        eve.SignIn();
        eve.Send(MessageId.Loading, new() { ["mark"] = 100, ["sum"] = "a" });
        byte[] recordedEvent = eve.WaitFor(MessageId.Record)[6..].Chunk(MatchStream.EntrySize)
            .First(piece => BinaryPrimitives.ReadInt32LittleEndian(piece) == -1);
        Assert.Equal((1, id == MessageId.Help ? 1 : 0), (recordedEvent[4], recordedEvent[5]));
    }

    /// <summary>Regression: the server replayed the match for each false report. That left no time for other disputes, in which
    /// it then believed false results.</summary>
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

    /// <summary>Regression: an attacker who was losing reported a 9-0 shortly before the end. The opponent's true result arrived
    /// while the match was being replayed, was discarded together with the false one, and the match did not count.</summary>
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

    /// <summary>Regression: with three hundred disputed matches in the queue, their players could not start another match for ten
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
        // The opponent's connection is silent for a moment. After that, the opponent continues alone.
        SendInput(4, eve);
        ben.WaitFor(MessageId.Verify);
        Assert.False(eve.Wait(MessageId.Result).Bool("counts"));
    }

    /// <summary>Regression: a player who caused a dispute in every match delayed everybody else's results.</summary>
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

    /// <summary>Regression: a losing player reported wrong checksums twice, and the match did not count.</summary>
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
                byte[] checksums = new byte[6 + 4 * MatchProtocol.ChecksumsInReport];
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

    /// <summary>Regression: an attacker who put a victim's address on a single datagram made the server send the match there: 500
    /// times as much data.</summary>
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

            // A client can move to a new address once it has proved that it receives data there.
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

    /// <summary>Regression: a client that was catching up, and so only sent pings, got no input until it had finished. If that
    /// took 20 seconds, it was told to load the match again, and again.</summary>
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

    /// <summary>Regression: a client that could send datagrams, but received none, was told to load the match again every 18
    /// seconds.</summary>
    [Fact]
    public async Task ClientsThatReceiveNoDatagramsUseTcp()
    {
        await Restart(Options with { UdpTimeout = 5 });
        using TestClient ann = TestClient.New(server), ben = TestClient.New(server);
        ServerTests.Match(ann, ben);
        foreach (TestClient client in new[] { ann, ben })
        {
            var (socket, head) = client.OpenUdp();
            // Without the server's answer, the client repeats its own every second.
            using (socket)
                for (int i = 0; i < 4; i++) socket.Send([.. head, 203, 0]);
        }
        Load(ann, ben);
        SendInput(0.5, ann, ben);
        foreach (TestClient client in new[] { ann, ben }) client.WaitFor(MessageId.Inputs);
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
}
