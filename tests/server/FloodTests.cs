using System.IO.Pipelines;
using System.Net;
using System.Net.Sockets;
using System.Text.Json.Nodes;
using Microsoft.AspNetCore.Connections;

namespace Server.Tests;

/// <summary>Denial of service: floods of connections, accounts and requests.</summary>
[Collection(nameof(AttackTests))]
public sealed class FloodTests : ServerTest
{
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

    /// <summary>Regression: an attacker with sixteen connections from each of 125 networks kept everybody else out.</summary>
    [Fact]
    public async Task CrowdsOfNewAccountsMakeRoomForOlderOnes()
    {
        const int connections = 30, players = 20;
        await Restart(Options with { MaxConnections = connections, MaxPlayers = players });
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

    /// <summary>Regression: an invalid message, sent twenty times a second, filled the log with five gigabytes a day.</summary>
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

    /// <summary>Regression: a client that requested a lot, read nothing and then sent an invalid message was never
    /// disconnected.</summary>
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

    /// <summary>Regression: an attacker who created one account after another, each with a club of 30 KB, filled the disk within
    /// an hour.</summary>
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

    /// <summary>Regression: an attacker with hundreds of addresses used up all new accounts of the hour, and no new friend could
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

    /// <summary>Regression: while an attacker requested tickets without ever using them, nobody else got one.</summary>
    [Fact]
    public async Task FloodsOfTicketRequestsDoNotCancelOtherTickets()
    {
        await Restart(Options with { MaxTickets = 5 });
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

    /// <summary>Regression: while requests waited for the rate limit, each connection buffered two megabytes of them.</summary>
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

    /// <summary>Regression: a hundred friends kept changing their names. The updates to each other kept the server so busy that
    /// everybody else had to wait.</summary>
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

    /// <summary>Regression: each IPv6 network was allowed sixteen connections, but a single customer of a provider can have
    /// 65,536 networks.</summary>
    [Theory, InlineData("2001:db8:1:1::1", "2001:db8:1:ff02::9", true), InlineData("2001:db8:1::1", "2001:db8:2::1", false),
        InlineData("::ffff:10.1.2.3", "10.1.2.3", true), InlineData("::ffff:10.1.2.3", "::ffff:10.1.2.4", false)]
    public void AllNetworksOfACustomerCountAsOne(string one, string other, bool same) =>
        Assert.Equal(same, new ClientNetwork(IPAddress.Parse(one)) == new ClientNetwork(IPAddress.Parse(other)));
}
