using System.Collections.Concurrent;
using System.Diagnostics;
using Server;

namespace LuaFramework;

public enum ServerType { kLoginServer, kGameServer }

/// <summary>The game's connection to the server: TCP for everything, with UDP beside it during matches. Received messages are
/// queued until `Process` handles them.</summary>
public sealed class ServerConnection : IDisposable
{
    /// <summary>Seconds until signing in fails without a response: another program may be listening on the server's
    /// port.</summary>
    const float signInTimeout = 4;
    /// <summary>Maximum number of queued messages. No honest server sends more.</summary>
    const int maxQueued = 5000;
    /// <summary>Time limit for one tick, since a server could send messages without end. The rest is handled in the next
    /// tick.</summary>
    static readonly TimeSpan maxTickTime = TimeSpan.FromMilliseconds(5);

    static readonly long start = Stopwatch.GetTimestamp();

    readonly ConcurrentQueue<(object? From, int Key, ByteBuffer Data)> mEvents = new();
    TcpSocketClient socket;
    KcpUdpClient? udpSocket;
    MessageCipher? cipher;
    double pingAt = double.MaxValue, authAt = double.MaxValue, responseDeadline = double.MaxValue;
    string host = "";

    public ServerConnection() => socket = new(Enqueue, IsFull);

    /// <summary>Called for each message and each connection event, in order: with its ID and the data that follows it.</summary>
    public Action<int, ByteBuffer>? Received { get; set; }

    public ServerType ServerType { get; private set; }
    /// <summary>Number of the last message from the server. Each message sent acknowledges it.</summary>
    public ushort ServerIndex { get; private set; }
    public bool IsConnected() => socket.IsConnected();
    /// <summary>Whether the game server has accepted this client. Clients that it rejects get no response.</summary>
    public bool IsAccepted { get; private set; }
    public KcpUdpClient? Udp => udpSocket;
    /// <summary>Simulates a bad connection. For tests.</summary>
    internal KcpUdpClient.IDatagramFilter? DatagramFilter { get; set; }
    /// <summary>Number of messages in the queue. For tests.</summary>
    internal int QueuedCount => mEvents.Count;

    /// <summary>Seconds since the start of the program.</summary>
    public static double Now => Stopwatch.GetElapsedTime(start).TotalSeconds;

    /// <summary>Drops the connection as if it had failed, which is reported like any other failure.</summary>
    internal void Break() => socket.Break();

    void Enqueue(TcpSocketClient from, int key, ByteBuffer data) => mEvents.Enqueue((from, key, data));
    bool IsFull() => mEvents.Count > maxQueued;

    /// <summary>Queues a message or a connection event. Thread-safe.</summary>
    public void AddEvent(int key, ByteBuffer data) => mEvents.Enqueue((null, key, data));

    public void ConnectLogin(string host, int port)
    {
        ServerType = ServerType.kLoginServer;
        ServerIndex = 0;
        Open(host);
        socket.ConnectWhenOnline(host, port);
    }

    public void ConnectGame(string host, int port, bool isReconnect)
    {
        ServerType = ServerType.kGameServer;
        Open(host);
        socket.Connect(host, port, isReconnect);
    }

    /// <summary>Closes the connection without reporting it.</summary>
    public void Close()
    {
        StopEncrypt();
        pingAt = authAt = responseDeadline = double.MaxValue;
        IsAccepted = false;
        socket.Close();
        socket = new(Enqueue, IsFull);
        udpSocket?.Dispose();
        udpSocket = null;
    }

    void Open(string host)
    {
        StopEncrypt();
        this.host = host;
        pingAt = responseDeadline = double.MaxValue;
        IsAccepted = false;
        // Events of the old connection are no longer of interest.
        socket.Close();
        socket = new(Enqueue, IsFull);
    }

    /// <summary>Host name or address by which this game reaches the server.</summary>
    public string Host => host;

    /// <summary>Encrypts all messages from now on. `secret`: eight bytes from the server.</summary>
    public void BeginEncrypt(byte[] secret)
    {
        MessageCipher newCipher = new(secret);
        StopEncrypt();
        cipher = newCipher;
    }

    void StopEncrypt()
    {
        cipher?.Dispose();
        cipher = null;
    }

    // Sending

    public bool Send(ReadOnlySpan<byte> message)
    {
        Span<byte> numbered = message.Length < 1024 ? stackalloc byte[message.Length + 2] : new byte[message.Length + 2];
        message.CopyTo(numbered);
        numbered[^2] = (byte)ServerIndex;
        numbered[^1] = (byte)(ServerIndex >> 8);
        if (!IsAccepted) responseDeadline = Now + signInTimeout;
        if (cipher == null && ServerType == ServerType.kLoginServer) numbered = numbered[..^2];
        return socket.Send(cipher?.DesEncode(numbered) ?? numbered.ToArray());
    }

    /// <summary>Sends match input over UDP or, if that does not work, over TCP. Returns false if it will not arrive.</summary>
    public bool SendInput(PooledByteBuf message)
    {
        bool isTaken = udpSocket?.AuthState == UdpAuthState.Success ? udpSocket.Send(message.RawBuffer, message.ReadableBytes)
            : cipher != null && Send(message.Readable);
        message.Release();
        return isTaken;
    }

    public void SendPlainUdp(byte[] message)
    {
        udpSocket ??= NewUdp();
        udpSocket.Send(message, message.Length);
    }

    public void ConnectUdp(string host, int port)
    {
        // Each match has a connection of its own.
        udpSocket?.Dispose();
        udpSocket = NewUdp();
        udpSocket.Connect(host, port);
    }

    KcpUdpClient NewUdp()
    {
        KcpUdpClient client = null!;
        client = new KcpUdpClient(Receive) { Filter = DatagramFilter };
        return client;

        void Receive(int key, ByteBuffer data)
        {
            if (!IsFull()) mEvents.Enqueue((client, key, data));
        }
    }

    public void SendPing()
    {
        PooledByteBuf ping = PooledByteBuf.Allocate(8, true);
        ping.WriteUShort(MessageId.Ping);
        ping.WriteFloat(KcpUdpClient.ToTimestamp(Now));
        Send(ping.Readable);
        ping.Release();
        pingAt = Now + 30;
    }

    public void AuthUdp()
    {
        authAt = double.MaxValue;
        if (udpSocket?.AuthState != UdpAuthState.ToAuth) return;
        SendPlainUdp([MessageId.UdpAnswer, 0]);
        authAt = Now + 1;
    }

    // Receiving

    /// <summary>Handles the queued messages, for at most `maxTickTime`. An exception loses only the message that caused
    /// it.</summary>
    public void Process()
    {
        // Do this first: otherwise a match would get its input a tick later.
        udpSocket?.Tick(Now);
        long since = Stopwatch.GetTimestamp();
        while (Stopwatch.GetElapsedTime(since) < maxTickTime && mEvents.TryDequeue(out var next))
        {
            if (next.From is TcpSocketClient old && old != socket || next.From is KcpUdpClient gone && gone != udpSocket)
                continue;
            var (_, key, data) = next;
            if (key == TcpSocketClient.Frame)
            {
                responseDeadline = double.MaxValue;
                IsAccepted = ServerType == ServerType.kGameServer;
                if (cipher != null) data = Decode(data);
                key = data.ReadShort();
                // Only `TcpSocketClient` may report the state of the connection, not a server.
                if (key is >= TcpSocketClient.Connected and <= TcpSocketClient.Frame or TcpSocketClient.ConnectedAgain) continue;
            }
            if (!Handle(key, data)) Received?.Invoke(key, data);
        }
        if (Now >= pingAt && IsConnected()) SendPing();
        if (Now >= authAt) AuthUdp();
        if (Now < responseDeadline) return;
        responseDeadline = double.MaxValue;
        if (IsConnected()) Break();
    }

    ByteBuffer Decode(ByteBuffer data)
    {
        byte[] plain = cipher!.DesDecode(data.ToBytes());
        if (ServerType == ServerType.kGameServer && plain.Length >= 2)
        {
            ushort index = (ushort)(plain[^2] | plain[^1] << 8);
            if (ServerIndex + 1 < index) Log.Warn($"lose packet: from {ServerIndex}, to {index}");
            ServerIndex = index;
        }
        return new(plain);
    }

    /// <summary>Handles messages about the connection itself. Returns false for all others.</summary>
    bool Handle(int key, ByteBuffer data)
    {
        switch (key)
        {
            case MessageId.Ping:
                udpSocket?.AddPingSample(Now, data.ReadFloat());
                return true;
            case MessageId.UdpAnswer:
                if (udpSocket?.AuthState != UdpAuthState.ToAuth) return true;
                udpSocket.AuthState = data.ReadByte() == 0 ? UdpAuthState.Failed : UdpAuthState.Success;
                if (udpSocket.AuthState == UdpAuthState.Success) udpSocket.StartKcp();
                return true;
            case MessageId.UdpEndpoint:
                int port = data.ReadInt();
                uint conversation = data.ReadUInt(), token = data.ReadUInt();
                string address = data.ReadString();
                byte[] rest = data.ReadRest();
                ConnectUdp(address == host ? socket.Address : address, port);
                // `rest` contains the key, if there is one, and the number of the message.
                udpSocket!.Seal = rest.Length >= DatagramSeal.KeySize ? new(rest, false) : null;
                (udpSocket.Conv, udpSocket.Token, udpSocket.AuthState) = (conversation, token, UdpAuthState.ToAuth);
                AuthUdp();
                return true;
            case MessageId.MatchOver:
                udpSocket?.Dispose();
                udpSocket = null;
                return true;
        }
        return false;
    }

    public void Dispose()
    {
        socket.Close();
        udpSocket?.Dispose();
        udpSocket = null;
        StopEncrypt();
    }
}
