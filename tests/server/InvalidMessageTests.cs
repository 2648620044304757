using System.Net.Sockets;
using System.Text;
using System.Text.Json.Nodes;

namespace Server.Tests;

/// <summary>Invalid messages only close the sender's own connection. The server, its memory and all other players are not
/// affected.</summary>
public sealed class InvalidMessageTests : ServerTest
{
    const int maxConnections = 40;

    readonly List<string> log = [];

    protected override ServerOptions Options => new()
    {
        Port = 0, DataFile = Path.Combine(folder, "data.db"), Log = log.Add,
        FirstMessageTimeout = 1, MaxConnectionsPerNetwork = maxConnections, NewConnectionsPerMinute = 10000,
        NewAccountsPerHour = 10000,
    };

    public override async ValueTask DisposeAsync()
    {
        await base.DisposeAsync();
        Assert.Empty(log);
    }

    /// <summary>Returns a valid message with some bytes changed, cut off or added.</summary>
    static byte[] Damage(byte[] valid, Random random)
    {
        byte[] bytes = new byte[Math.Max(1, valid.Length + (random.Next(4) == 0 ? random.Next(-valid.Length, 20) : 0))];
        valid.AsSpan(0, Math.Min(valid.Length, bytes.Length)).CopyTo(bytes);
        for (int i = random.Next(1, 6); i > 0; i--) bytes[random.Next(bytes.Length)] = (byte)random.Next(256);
        return bytes;
    }

    [Fact, Trait("Speed", "slow")]
    public void AMillionDamagedMessagesAreRejectedProperly()
    {
        byte[][] texts =
        [
            ServerMessage.Of(401, new JsonObject { ["user"] = 5, ["lineup"] = "{\"men\":[1,2,3]}", ["auto"] = true }),
            ServerMessage.Of(409, new JsonObject { ["goals"] = new JsonArray(1, 2), ["kind"] = 1 }),
            ServerMessage.Of(1002,
                new JsonObject { ["rev"] = 3, ["club"] = new JsonObject { ["name"] = "Redmoor", ["crest"] = 3 } }),
        ];
        Parallel.For(0, 8, seed =>
        {
            Random random = new(seed);
            FrameReader frames = new();
            for (int i = 0; i < 125000; i++)
            {
                byte[] damaged = Damage(texts[i % texts.Length], random);
                try
                {
                    _ = ServerMessage.ParseJson(damaged).Int("user", 1, 100);
                }
                catch (Exception fault)
                    when (fault is InvalidDataException or System.Text.Json.JsonException)
                { }
                try
                {
                    frames.Append(Damage(FrameReader.Frame(damaged), random));
                    while (frames.Next() != null) { }
                }
                catch (InvalidDataException) { frames = new(); }
            }
        });
        Assert.ThrowsAny<Exception>(() =>
            ServerMessage.ParseJson([1, 0, 40, 0, .. Encoding.ASCII.GetBytes(new string('[', 20) + new string(']', 20))]));
    }

    /// <summary>Random datagrams harm nobody: from a player in a match, whose opponent plays on, and from somebody without a
    /// token.</summary>
    [Fact, Trait("Speed", "slow")]
    public void AMillionDamagedDatagramsAffectNobody()
    {
        using TestClient ann = TestClient.New(server), ben = TestClient.New(server);
        ServerTests.Match(ann, ben);
        var (socket, head) = ann.OpenUdp();
        var (other, otherHead) = ben.OpenUdp();
        using (socket) using (other)
        {
            socket.Client.ReceiveTimeout = other.Client.ReceiveTimeout = 5000;
            socket.Send([.. head, 203, 0]);
            System.Net.IPEndPoint? from = null;
            Assert.Equal([203, 0, 1], socket.Receive(ref from));

            byte[] push = [.. head, .. head[..4], 81, 0, 128, 0, 1, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 13, 0, 0, 0, 105, 0, 1, 0, 0,
                0, 1, 0, 0, 0, 255, 255, 7];
            Random random = new(5);
            long before = GC.GetTotalMemory(true);
            for (int i = 0; i < 1000000; i++)
            {
                byte[] damaged = Damage(push, random);
                // Most of them keep the token, or the code behind its check would not be tested.
                if (i % 4 != 0 && damaged.Length >= 12) push.AsSpan(0, 12).CopyTo(damaged);
                socket.Client.Send(damaged);
            }
            // The last of the flood may still fill the buffers. Like a game, the client repeats its request until there is a
            // response.
            byte[] answer = [];
            other.Client.ReceiveTimeout = 500;
            for (int asked = 0; asked < 20 && answer.Length == 0; asked++)
            {
                other.Send([.. otherHead, 203, 0]);
                try { answer = other.Receive(ref from); }
                catch (SocketException) { }
            }
            Assert.Equal([203, 0, 1], answer);
            Assert.InRange(GC.GetTotalMemory(true) - before, long.MinValue, 20 << 20);
            ann.Ping();
            ben.Ping();

            // Without the token there is no response to any request.
            using UdpClient stranger = new();
            stranger.Connect((System.Net.IPEndPoint)other.Client.RemoteEndPoint!);
            stranger.Client.ReceiveTimeout = 200;
            byte[] number = otherHead[..4];
            stranger.Send([.. number, 0, 0, 0, 0, 1, 2, 3, 4]);
            stranger.Send([.. number, 9, 9, 9, 9, 203, 0]);
            stranger.Send(new byte[1400]);
            Assert.Throws<SocketException>(() => stranger.Receive(ref from));
        }
    }

    [Fact]
    public void InvalidMessagesOnlyCloseTheSendersConnection()
    {
        using TestClient friend = TestClient.New(server);
        Action<TestClient>[] attacks =
        [
            guest => guest.SendBytes([128, 0, 1, 2]),
            guest => guest.SendBytes([0, 0]),
            guest => guest.Send(new byte[20000]),
            guest => guest.Send([255, 255]),
            guest => guest.SendUnnumbered([]),
            guest => guest.SendUnnumbered([200]),
            guest => guest.Send(ServerMessage.Of(401, new JsonObject { ["user"] = "me" })),
            // Half a character: in a value, in a name, and in the raw bytes.
            guest => guest.Send(ServerMessage.Of(MessageId.AddFriend, """{"code":"\ud800"}""")),
            guest => guest.Send(ServerMessage.Of(MessageId.Invite, """{"\ud800":1}""")),
            guest => guest.Send([236, 3, 12, 0, .. "{\"code\":\""u8, 200, (byte)'"', (byte)'}']),
            guest =>
                guest.Send(ServerMessage.Of(401, new JsonObject { ["user"] = friend.User, ["lineup"] = new string('x', 8001) })),
            guest => guest.Send(ServerMessage.Of(1002,
                new JsonObject { ["rev"] = 1, ["club"] = new JsonObject { ["name"] = new string('x', 31000) } })),
            // Exceeds the limit of messages per second.
            guest => { for (int i = 0; i < 200; i++) guest.Send([200, 0, 0, 0, 0, 0]); },
        ];
        foreach (Action<TestClient> attack in attacks)
        {
            using TestClient guest = TestClient.New(server);
            try { attack(guest); }
            catch (IOException) { }
            Assert.True(guest.IsDisconnected());
            friend.Ping();
        }
    }

    /// <summary>Clients cannot sign in without a valid ticket or secret, and silent connections are closed.</summary>
    [Fact]
    public void ClientsThatDoNotSignInAreDisconnected()
    {
        Action<TestClient>[] attempts =
        [
            guest => guest.Send(MessageId.Enter, new() { ["ticket"] = "0123456789ABCDEF0123456789ABCDEF", ["host"] = "" }),
            guest => guest.Send(MessageId.LoadClub, []),
            guest => guest.Send(MessageId.SignIn, new() { ["secret"] = "12", ["version"] = "1" }),
            guest => guest.SendBytes(new byte[1]),
            _ => { },
        ];
        foreach (Action<TestClient> attempt in attempts)
        {
            using TestClient guest = new(server.Port);
            guest.Connect();
            attempt(guest);
            Assert.True(guest.IsDisconnected());
        }
    }

    /// <summary>The number of friends is limited. Otherwise the list would no longer fit into a message, and the player would be
    /// disconnected whenever a friend comes online.</summary>
    [Fact]
    public async Task FriendListsAlwaysFitIntoAMessage()
    {
        await using GameServer patient = (await GameServer.Start(new()
        {
            Port = 0, DataFile = Path.Combine(folder, "friends.db"), NewConnectionsPerMinute = 10000, NewAccountsPerHour = 10000,
            RequestBurst = 80000,
        }))!;
        using TestClient popular = TestClient.New(patient);
        int friends = 0;
        while (friends < 200 && TryAddFriend()) friends++;
        Assert.Equal(100, friends);
        popular.Ping();
        // Strangers with open friend requests do not take the place of friends.
        popular.Send(MessageId.RemoveFriend, new() { ["user"] = popular.User + 1 });
        for (int i = 0; i < 30; i++) CreateFan().Dispose();
        using TestClient known = TestClient.New(patient);
        popular.Befriend(known);
        popular.Ping();

        TestClient CreateFan()
        {
            TestClient fan = TestClient.New(patient);
            // No other name takes up more bytes in a message.
            string name = string.Concat(Enumerable.Repeat("🥅", 20));
            fan.Send(MessageId.SaveClub, new() { ["rev"] = 1, ["club"] = new JsonObject { ["name"] = name } });
            fan.Send(MessageId.AddFriend, new() { ["code"] = popular.Code });
            fan.Wait(MessageId.AddFriend);
            return fan;
        }

        bool TryAddFriend()
        {
            using TestClient fan = CreateFan();
            popular.Send(MessageId.AddFriend, new() { ["code"] = fan.Code });
            return popular.Wait(MessageId.AddFriend).Bool("ok");
        }
    }

    [Fact]
    public void OneAddressCannotUseUpAllConnections()
    {
        List<TestClient> crowd = [];
        Assert.ThrowsAny<IOException>(() =>
        {
            while (crowd.Count <= maxConnections) crowd.Add(TestClient.New(server));
        });
        Assert.NotEmpty(crowd);
        foreach (TestClient guest in crowd) guest.Dispose();
        Assert.True(SpinWait.SpinUntil(CanSignIn, 10000));

        bool CanSignIn()
        {
            try
            {
                TestClient.New(server).Dispose();
                return true;
            }
            catch (IOException) { return false; }
        }
    }
}
