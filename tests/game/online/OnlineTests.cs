using System.Net;
using System.Net.Sockets;
using System.Security.Cryptography;
using System.Security.Cryptography.X509Certificates;
using LuaFramework;
using Server;
using Simulation;

namespace Game.Tests;

/// <summary>Matches between two simulated users: with the game's own network code, the real server, and poor connections between
/// them.</summary>
public sealed class OnlineTests : IAsyncLifetime
{
    const int oneMinuteMatch = 90;

    readonly string folder = Directory.CreateTempSubdirectory("online").FullName;
    readonly List<string> log = [];
    GameServer server = null!;

    public async ValueTask InitializeAsync() => server = (await GameServer.Start(new()
    {
        Port = 0, DataFile = Path.Combine(folder, "data.db"), MatchDefine = oneMinuteMatch, MaxConnectionsPerNetwork = 100,
        // On a busy machine, the first datagram can take long.
        UdpTimeout = 20,
        Log = text => { lock (log) log.Add(text); },
    }))!;

    public async ValueTask DisposeAsync()
    {
        await server.DisposeAsync();
        Directory.Delete(folder, true);
    }

    OnlineGame Play(int seed, Action<OnlineGame, int>? onTick = null, double ping = 80, double loss = 5, double limit = 240)
    {
        OnlineGame game = new("127.0.0.1", server.Port, seed, ping, 10, loss) { BeforeTick = onTick };
        game.Play(limit);
        return game;
    }

    static void AssertSame(OnlineGame game, int? differences = null)
    {
        string summary = string.Join("; ",
            game.Players.Select(player => $"{player.Match?.Match.GetMatchTimeMs()} ms, {player.Result}, {player.Error}"));
        Assert.True(game.IsOver, "The match did not end: " + summary);
        Assert.True(game.Players.All(player => player.Result is { Counts: true }), summary);
        Assert.Equal(game.Players[0].Match!.Match.GetMatchTimeMs(), game.Players[1].Match!.Match.GetMatchTimeMs());
        Assert.Equal(game.Players[0].Match!.Match.Checksum(), game.Players[1].Match!.Match.Checksum());
        Assert.Equal(0, differences ?? game.Differences);
        Assert.InRange(game.Compared, 20, int.MaxValue);
    }

    /// <summary>The first address of a host name is often one at which its server does not listen. UDP traffic between computers
    /// is sealed. Regression: anybody on the same Wi-Fi could read the ID and the token of a connection, and send input with
    /// them.</summary>
    [Theory, InlineData(true), InlineData(false)]
    public void EveryAddressIsTriedAndRemoteInputIsSealed(bool isHere)
    {
        var previousResolver = TcpSocketClient.ResolveHost;
        TcpSocketClient.IsLocal = _ => isHere;
        TcpSocketClient.ResolveHost = (_, _) => Task.FromResult<IPAddress[]>([IPAddress.IPv6Loopback, IPAddress.Loopback]);
        OnlinePlayer[] both =
            [.. new[] { "redmoor", "bluehaven" }.Select(squad => new OnlinePlayer("friend.example", server.Port, squad))];
        try
        {
            foreach (OnlinePlayer client in both) client.SignIn();
            Until(() => both.All(client => client.User != 0));
            for (int i = 0; i < 2; i++) both[i].Befriend(both[1 - i].Code);
            Until(() => both[0].Friends.Count > 0);
            both[0].Invite(both[1].User);
            Until(() => both.All(client => client.Connection.Udp?.AuthState == UdpAuthState.Success));
            KcpUdpClient line = both[0].Connection.Udp!;
            Assert.Equal(!isHere, line.Seal != null);
            using UdpClient stranger = new();
            stranger.Connect(IPAddress.Loopback, server.Port);
            stranger.Client.ReceiveTimeout = isHere ? 10000 : 300;
            stranger.Send([.. BitConverter.GetBytes(line.Conv), .. BitConverter.GetBytes(line.Token), 203, 0]);
            IPEndPoint? from = null;
            if (isHere) Assert.Equal([203, 0, 1], stranger.Receive(ref from));
            else Assert.Throws<SocketException>(() => stranger.Receive(ref from));
        }
        finally
        {
            TcpSocketClient.IsLocal = IPAddress.IsLoopback;
            TcpSocketClient.ResolveHost = previousResolver;
            foreach (OnlinePlayer client in both) client.Dispose();
        }

        void Until(Func<bool> test) => Assert.True(SpinWait.SpinUntil(() =>
        {
            Thread.Sleep(10);
            foreach (OnlinePlayer client in both) client.Tick(new());
            return test();
        }, 30000));
    }

    /// <summary>Regression: the end of the previous connection was processed late, and ended the new one.</summary>
    [Fact]
    public void ReconnectingDiscardsEventsOfThePreviousConnection()
    {
        List<int> received = [];
        using ServerConnection line = new() { Received = (key, _) => received.Add(key) };
        line.ConnectLogin("127.0.0.1", server.Port);
        Assert.True(SpinWait.SpinUntil(line.IsConnected, 10000));
        line.Break();
        // The events of connecting and disconnecting, queued by another thread.
        Assert.True(SpinWait.SpinUntil(() => line.QueuedCount == 2, 10000));
        line.ConnectLogin("127.0.0.1", server.Port);
        Assert.True(SpinWait.SpinUntil(() =>
        {
            line.Process();
            return received.Count > 0;
        }, 10000));
        Assert.Equal([TcpSocketClient.Connected], received);
    }

    /// <summary>Regression: when a server's key had changed, the user was not told, and the second attempt to connect was
    /// accepted.</summary>
    [Fact]
    public void AServerWithAnotherKeyIsRejectedAndReported()
    {
        using RSA key = RSA.Create(2048);
        CertificateRequest request = new("CN=server", key, HashAlgorithmName.SHA256, RSASignaturePadding.Pkcs1);
        DateTimeOffset now = DateTimeOffset.UtcNow;
        using X509Certificate2 certificate = request.CreateSelfSigned(now.AddDays(-1), now.AddDays(1));
        bool Accepts(string known) => ServerTrust.Accepts("changed.example", known, certificate, out _);

        Assert.Equal((true, false), (Accepts(""), ServerTrust.HasChanged()));
        Assert.Equal((true, false), (Accepts(ServerTrust.GetKey(certificate)), ServerTrust.HasChanged()));
        // However often the game tries: only the user can accept the new key.
        for (int i = 0; i < 3; i++) Assert.Equal((false, true), (Accepts("AA"), ServerTrust.HasChanged()));
        string letters = ServerTrust.GetRejectedCode("changed.example");
        Assert.Equal((true, false), (Accepts("#" + letters), ServerTrust.HasChanged()));
        Assert.Equal((false, true), (Accepts("#AAAAAAAA"), ServerTrust.HasChanged()));
    }

    /// <summary>Regression: when the record of a match arrived in several messages, a marker at the end of one was lost, and with
    /// it the end of a replay.</summary>
    [Fact]
    public void MarkersBetweenTwoPartsOfARecordAreFound()
    {
        using ServerConnection line = new();
        OnlineMatch match = new(line, new MatchSetup().CreateMatch(), true);
        byte[] two = [2, 0, 0, 0], piece = new byte[12], mark = [.. Enumerable.Repeat((byte)255, 12)];
        match.Receive(MessageId.Record, new([.. two, .. mark]));
        match.Receive(MessageId.Record, new([.. two, .. piece]));
        Assert.True(match.TryContinue());
    }

    /// <summary>Regression: the client stopped reading at an empty message.</summary>
    [Fact]
    public void AnEmptyMessageDoesNotBlockTheNextOne()
    {
        const int conversation = 1;
        List<int> received = [];
        using UdpClient socket = new(new IPEndPoint(IPAddress.Loopback, 0));
        using KcpUdpClient client = new((id, _) => received.Add(id)) { Conv = conversation };
        client.Connect("127.0.0.1", ((IPEndPoint)socket.Client.LocalEndPoint!).Port);
        client.StartKcp();
        client.Send([1], 1);
        IPEndPoint? from = null;
        socket.Receive(ref from);
        KcpSession server = new(conversation, (datagram, length) => socket.Send(datagram, length, from));
        server.NoDelay(1, 10, 2, 1);
        server.Send([]);
        server.Send([7, 0]);
        server.Flush(false);
        Assert.True(SpinWait.SpinUntil(() =>
        {
            client.Tick(0);
            return received.Count > 0;
        }, 5000));
        Assert.Equal([7], received);
    }

    /// <summary>Passes everything that the game sends over UDP to `server`.</summary>
    sealed class DirectLine(KcpSession server) : KcpUdpClient.IDatagramFilter
    {
        const int headSize = 8;

        public void Send(byte[] datagram, Action<byte[]> send) => server.Input(datagram.AsSpan(headSize), true, false);
        public void Receive(byte[] datagram, Action<byte[]> receive) { }
    }

    /// <summary>Regression: when a user switched to autoplay while the match took no input, as during a replay, nothing
    /// happened.</summary>
    [Fact]
    public void ASwitchToAutoplayWaitsUntilItCanBeSent()
    {
        const int conversation = 1;
        KcpSession server = new(conversation, (_, _) => { });
        using ServerConnection line = new() { DatagramFilter = new DirectLine(server) };
        line.ConnectUdp("127.0.0.1", 9);
        (line.Udp!.Conv, line.Udp.AuthState) = (conversation, UdpAuthState.Success);
        line.Udp.StartKcp();
        OnlineMatch online = new(line, new MatchSetup().CreateMatch(), false);
        online.Receive(MessageId.KickOff, new());
        Assert.False(online.Match.IsInputEnabled());
        Assert.Equal(-1, SendInput(0));
        for (int i = 0; i < 1000 && !online.Match.IsInputEnabled(); i++)
        {
            online.Receive(MessageId.Inputs, new(new byte[12]));
            online.Runner.Tick();
        }
        Assert.Equal([0, -1], [SendInput(-1), SendInput(-1)]);

        // Sends input, and returns the `modeSwitch` that the server receives.
        int SendInput(int modeSwitch)
        {
            online.SendLocalInput(new() { modeSwitch = modeSwitch });
            byte[] message = new byte[64];
            Assert.InRange(server.Recv(message), 12, 13);
            return BitConverter.ToInt16(message, 10);
        }
    }

    /// <summary>Regression: when a user lost the connection during a replay, nobody played for the team after it.</summary>
    [Fact]
    public void TheComputerTakesOverForAUserWhoLeavesDuringAReplay()
    {
        using ServerConnection line = new();
        OnlineMatch match = new(line, new MatchSetup().CreateMatch(), false);
        byte[] hasLeft = [0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 255, 255], noChange = [0, 0, 0, 0, 255, 255, 0, 0, 0, 0, 255, 255];
        match.Receive(MessageId.Inputs, new(hasLeft));
        match.Receive(MessageId.GoOn, new());
        match.Receive(MessageId.Inputs, new(noChange));
        Assert.True(match.TryContinue());
        FrameInput home = new(), away = new();
        match.Take(home, away);
        Assert.Equal((0, -1), (home.modeSwitch, away.modeSwitch));
    }

    /// <summary>Regression: when the two matches diverged during a corner, the stick kept the directions of the corner
    /// camera.</summary>
    [Fact]
    public void PlayingOnAloneUsesTheDirectionsOfTheCurrentCamera()
    {
        using ServerConnection line = new();
        OnlineMatch match = new(line, new MatchSetup().CreateMatch(), false)
        {
            LocalInput = new NoInput(), Context = new(ECameraMove.Cornerview),
        };
        Assert.Equal(ECameraMove.Cornerview, match.Context.CameraMoveType);
        match.Receive(MessageId.Verify, new());
        Assert.Equal(ECameraMove.TV, match.Context.CameraMoveType);
    }

    /// <summary>Regression: when the opponent gave up, the match was cut off in the middle of an attack.</summary>
    [Fact]
    public void PlayContinuesBrieflyAfterTheOpponentGivesUp()
    {
        using ServerConnection line = new();
        GameContent content = GameContent.Instance;
        MatchSimulation match = OnlineMatch.CreateMatch(3, 1, 0, [true, true],
            [content.LineUp("redmoor"), content.LineUp("bluehaven")], false);
        OnlineMatch online = new(line, match, false) { LocalInput = new NoInput() };
        online.EndSoon(MatchEndType.MatchOppoForceEnd, 1500);
        while (match.AnnouncedEnd == MatchEndType.None && match.GetMatchTimeMs() < 3000) online.Runner.Tick();
        Assert.Equal(MatchEndType.MatchOppoForceEnd, match.AnnouncedEnd);
        Assert.InRange(match.GetMatchTimeMs(), 1500ul, 1600ul);
    }

    sealed class NoInput : IMatchInput
    {
        public int AvailableInputs => 1;
        public InputContext Context => new(ECameraMove.TV);
        public void Take(FrameInput side0, FrameInput side1) { }
    }

    /// <summary>Plays matches over all kinds of bad connections, in parallel, since each takes a minute.</summary>
    [Fact, Trait("Speed", "slow")]
    public async Task WholeMatchesStayInSyncWhateverHappensToTheConnections()
    {
        DateTime start = DateTime.UtcNow;
        double Seconds() => (DateTime.UtcNow - start).TotalSeconds;
        bool hasLeft = false, isBack = false, hasRequestedTimeOut = false, hasDeclinedHelp = false;
        bool[] hasPaused = new bool[2];
        Task<OnlineGame>[] games =
        [
            Task.Factory.StartNew(() => Play(1, ping: 20), TaskCreationOptions.LongRunning),
            // One user requests a time-out: the match stops and continues for both.
            Task.Factory.StartNew(() => Play(2, (game, side) =>
            {
                if (game.Players[side].Match is not { HasBegun: true } online) return;
                hasPaused[side] |= online.Match.IsSetting();
                if (side != 1 || hasRequestedTimeOut || Seconds() < 20) return;
                hasRequestedTimeOut = true;
                online.Runner.Queue(match => match.GetLocalTeam().RequestPause(0));
            }, ping: 200), TaskCreationOptions.LongRunning),
            // Where UDP is blocked, everything is sent over TCP.
            Task.Factory.StartNew(
                () => Play(3, (game, side) => game.BadConnections[side].IsCut = true), TaskCreationOptions.LongRunning),
            // One user receives nothing for eight seconds.
            Task.Factory.StartNew(() => Play(4, (game, _) => game.BadConnections[1].IsCut = Seconds() is > 30 and < 38),
                TaskCreationOptions.LongRunning),
            // One user's program ends, and returns in the middle of the match. Before that, the other user has declined help from
            // the AI.
            Task.Factory.StartNew(() => Play(5, (game, side) =>
            {
                if (side == 0 && !hasDeclinedHelp && game.Players[0].Match is { } own && own.Match.GetMatchTimeMs() > 3000)
                {
                    hasDeclinedHelp = true;
                    own.RequestHelp(false);
                }
                if (side != 1) return;
                if (!hasLeft && Seconds() > 30)
                {
                    hasLeft = true;
                    game.Players[1].CloseAbruptly();
                }
                else if (hasLeft && !isBack && Seconds() > 36)
                {
                    isBack = true;
                    game.Players[1].Return(game.BadConnections[1]);
                }
            }), TaskCreationOptions.LongRunning),
            // One of the simulations diverges: both replay the record, and are in sync again.
            Task.Factory.StartNew(() => Play(6, Desync(1)), TaskCreationOptions.LongRunning),
        ];
        Task<OnlineGame> diverged = Task.Factory.StartNew(() => Play(7, Desync(2), limit: 60), TaskCreationOptions.LongRunning);
        foreach (Task<OnlineGame> game in games)
        {
            using OnlineGame played = await game;
            AssertSame(played, game == games[^1] ? 0 : null);
            // In the matches of both users, only the one who has not declined is helped by the AI.
            if (game == games[4])
                foreach (OnlinePlayer player in played.Players)
                    Assert.Equal([false, true], played.Players.Select(client =>
                        player.Match!.Match.GetTeamController(client.Side).AutoMode));
        }
        Assert.True(isBack);
        Assert.Equal([true, true], hasPaused);
        // Diverging twice is too often: each user continues alone.
        using OnlineGame separated = await diverged;
        Assert.All(separated.Players, player => Assert.True(player.Match!.IsAlone));
        Assert.NotEmpty(log);
    }

    /// <summary>Regression: the user who stayed connected longest could decide the result.</summary>
    [Fact, Trait("Speed", "slow")]
    public async Task AResultIsCheckedByReplayingTheMatch()
    {
        using MatchJudge judge = new(OnlineCommand.SquadsByName);
        await using GameServer strict = (await GameServer.Start(new()
        {
            Port = 0, DataFile = Path.Combine(folder, "judged.db"), MatchDefine = oneMinuteMatch, Judge = judge.Judge,
            Log = text => { lock (log) log.Add(text); },
        }))!;
        bool hasLied = false;
        using OnlineGame game = new("127.0.0.1", strict.Port, 21, 20, 0, 0)
        {
            BeforeTick = (game, side) =>
            {
                if (hasLied || side != 0 || game.Players[0].Match?.Match.GetMatchTimeMs() is not > 40000) return;
                hasLied = true;
                // One user leaves for good, and the other one reports a false result.
                game.Players[1].CloseAbruptly();
                game.Players[0].Connection.Send(ServerMessage.Of(MessageId.Result,
                    new System.Text.Json.Nodes.JsonObject { ["goals"] = new System.Text.Json.Nodes.JsonArray(9, 0) }));
            },
        };
        game.Play(150);
        OnlineResult? result = game.Players[0].Result;
        Assert.True(hasLied && result != null, $"{result}");
        MatchStatistics stats = game.Players[0].Match!.Match.GetStatistics();
        Assert.Equal((true, stats.GetGoalCount(0), stats.GetGoalCount(1)), (result.Counts, result.Goals[0], result.Goals[1]));
        Assert.Empty(log);
    }

    /// <summary>Regression: check bytes that a congested connection had not accepted were missing when the server compared the
    /// two matches, and both users had to load theirs again.</summary>
    [Fact, Trait("Speed", "slow")]
    public async Task AnInterruptedConnectionDoesNotCauseADesync()
    {
        DateTime start = DateTime.UtcNow;
        double Seconds() => (DateTime.UtcNow - start).TotalSeconds;
        Task<OnlineGame>[] games = [.. Enumerable.Range(0, 2).Select(i => Task.Factory.StartNew(
            () => Play(11 + i, (game, _) => game.BadConnections[i].IsCut = Seconds() % 15 > 12),
            TaskCreationOptions.LongRunning))];
        foreach (Task<OnlineGame> game in games)
        {
            using OnlineGame played = await game;
            AssertSame(played);
        }
        Assert.Empty(log);
    }

    /// <summary>Makes the second user's match diverge this many times, also after it has been loaded again.</summary>
    static Action<OnlineGame, int> Desync(int times)
    {
        OnlineMatch? last = null;
        return (game, side) =>
        {
            if (side != 1 || times == 0 || game.Players[1].Match is not { } match || match == last
                || !match.Match.IsClockRunning()) return;
            (last, times) = (match, times - 1);
            match.Match.Random.SetState(12345);
        };
    }
}
