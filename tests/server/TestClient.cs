using System.Buffers.Binary;
using System.Net;
using System.Net.Sockets;
using System.Security.Cryptography;
using System.Text;
using System.Text.Json;
using System.Text.Json.Nodes;

namespace Server.Tests;

/// <summary>A minimal client that can send anything, including messages that no game would send.</summary>
sealed class TestClient : IDisposable
{
    readonly int port;
    byte[] secret = RandomNumberGenerator.GetBytes(32);
    readonly List<byte[]> received = [];
    TcpClient client = null!;
    FrameReader frames = new();
    MessageCipher? cipher;
    /// <summary>Number of the last message that was received.</summary>
    byte[] lastNumber = [0, 0];

    public int User { get; private set; }
    public string Code { get; private set; } = "";
    /// <summary>Why the last sign-in has failed. Empty: it has not.</summary>
    public string SignInError { get; private set; } = "";

    /// <summary>The client's own address. To the server, a different one is another computer.</summary>
    public IPAddress OwnAddress { get; init; } = IPAddress.Loopback;
    /// <summary>The address at which to connect to the server. `null`: the loopback address.</summary>
    public IPAddress? ServerAddress { get; init; }
    IPAddress Target =>
        ServerAddress ?? (OwnAddress.AddressFamily == AddressFamily.InterNetworkV6 ? IPAddress.IPv6Loopback : IPAddress.Loopback);

    public TestClient(int port) => this.port = port;

    public static TestClient New(GameServer server)
    {
        TestClient guest = new(server.Port);
        guest.SignIn();
        return guest;
    }

    /// <summary>Signs in to the same account a second time, as from another computer.</summary>
    public TestClient SignInElsewhere()
    {
        TestClient twin = new(port) { secret = secret };
        twin.SignIn();
        return twin;
    }

    public void Connect()
    {
        Dispose();
        client = new TcpClient(new IPEndPoint(OwnAddress, 0)) { NoDelay = true, ReceiveTimeout = 10000 };
        client.Connect(Target, port);
        frames = new();
        cipher = null;
        lastNumber = [0, 0];
        received.Clear();
    }

    public void SignIn()
    {
        Connect();
        Send(MessageId.SignIn, new() { ["secret"] = Convert.ToHexString(secret), ["version"] = "1", ["content"] = "" });
        JsonElement answer = Wait(MessageId.Ticket);
        SignInError = answer.TryGetProperty("error", out JsonElement error) ? $"{error}" : "";
        Code = answer.Text("code", 6);
        Connect();
        Send(MessageId.Enter, new() { ["ticket"] = answer.Text("ticket", 64), ["host"] = "127.0.0.1" });
        cipher = new MessageCipher(Encoding.ASCII.GetBytes(answer.Text("key", 8)));
        User = Wait(MessageId.Entered).Int("user", 1, int.MaxValue);
    }

    /// <summary>Makes two players friends: each enters the other's code.</summary>
    public void Befriend(TestClient other)
    {
        Send(MessageId.AddFriend, new() { ["code"] = other.Code });
        Wait(MessageId.AddFriend);
        other.Send(MessageId.AddFriend, new() { ["code"] = Code });
        if (!other.Wait(MessageId.AddFriend).Bool("ok")) throw new InvalidDataException("The friend request was not accepted.");
    }

    public void Send(int id, JsonObject json) => Send(ServerMessage.Of(id, json));

    public void Send(byte[] message)
    {
        byte[] numbered = [.. message, .. lastNumber];
        SendBytes(FrameReader.Frame(cipher?.DesEncode(numbered) ?? numbered));
    }

    public void SendBytes(byte[] bytes) => client.GetStream().Write(bytes);

    /// <summary>Sends an encrypted message without the number that has to follow every message.</summary>
    public void SendUnnumbered(byte[] bytes) => SendBytes(FrameReader.Frame(cipher!.DesEncode(bytes)));

    /// <summary>Waits for a message of this type, or returns one that has arrived earlier. Throws if the connection ends
    /// first.</summary>
    public JsonElement Wait(int id) => ServerMessage.ParseJson(WaitFor(id));

    public byte[] WaitFor(int id)
    {
        while (true)
        {
            int index = received.FindIndex(message => ServerMessage.IdOf(message) == id);
            if (index >= 0)
            {
                byte[] found = received[index];
                received.RemoveAt(index);
                return found;
            }
            while (frames.Next() is { } body)
            {
                received.Add(cipher?.DesDecode(body) ?? body);
                if (cipher != null) lastNumber = received[^1][^2..];
            }
            if (received.Exists(message => ServerMessage.IdOf(message) == id)) continue;
            byte[] bytes = new byte[8192];
            int count = client.GetStream().Read(bytes);
            if (count == 0) throw new EndOfStreamException($"The server closed the connection before message {id}.");
            frames.Append(bytes.AsSpan(0, count));
        }
    }

    /// <summary>Whether a message of this type has arrived that nobody has waited for.</summary>
    public bool HasReceived(int id) => received.Exists(message => ServerMessage.IdOf(message) == id);

    /// <summary>Discards all messages of this type that nobody has waited for, and returns their number.</summary>
    public int Discard(int id) => received.RemoveAll(message => ServerMessage.IdOf(message) == id);

    /// <summary>Checks that the server still responds. Everything that it has sent before has then arrived, too.</summary>
    public void Ping()
    {
        byte[] ping = [200, 0, 1, 2, 3, 4];
        Send(ping);
        if (!WaitFor(MessageId.Ping).AsSpan(0, 6).SequenceEqual(ping)) throw new InvalidDataException("Wrong ping response.");
    }

    public bool IsDisconnected()
    {
        // Sending the last message has already failed.
        if (!client.Connected) return true;
        try
        {
            while (client.GetStream().Read(new byte[8192]) > 0) { }
            return true;
        }
        catch (IOException fault)
        {
            return fault.InnerException is SocketException { SocketErrorCode: not SocketError.TimedOut };
        }
    }

    /// <summary>Opens a socket for the input of a match, to the UDP port that the server has announced. `Head` has to precede
    /// every datagram.</summary>
    public (UdpClient Socket, byte[] Head) OpenUdp()
    {
        byte[] endpoint = WaitFor(MessageId.UdpEndpoint);
        UdpClient socket = new(OwnAddress.AddressFamily);
        socket.Connect(Target, BinaryPrimitives.ReadInt32LittleEndian(endpoint.AsSpan(2)));
        return (socket, endpoint[6..14]);
    }

    /// <summary>Disconnects. The client can connect again afterwards.</summary>
    public void Dispose()
    {
        client?.Dispose();
        cipher?.Dispose();
    }
}
