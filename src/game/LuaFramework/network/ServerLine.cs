using System.Collections.Concurrent;
using System.Diagnostics;
using Server;

namespace LuaFramework;

public enum ServerType { kLoginServer, kGameServer }

/// <summary>Everything between a player's game and the server: one line for all that is said, and in matches a quicker one.
/// Whatever comes in waits here until somebody asks for it.</summary>
public sealed class ServerLine : IDisposable
{
    /// <summary>Another program may have the server's place: who says nothing to a sign-in for so many seconds is no
    /// server.</summary>
    const float patience = 4;
    /// <summary>So much can wait here: no honest server says more.</summary>
    const int mostWaiting = 5000;
    /// <summary>What takes longer in one tick goes on in the next: a server may say something without end.</summary>
    static readonly TimeSpan longest = TimeSpan.FromMilliseconds(5);

    static readonly long start = Stopwatch.GetTimestamp();

    readonly ConcurrentQueue<(object? From, int Key, ByteBuffer Data)> mEvents = new();
    TcpSocketClient socket;
    KcpUdpClient? udpSocket;
    MessageCipher? cipher;
    double pingAt = double.MaxValue, authAt = double.MaxValue, answerUntil = double.MaxValue;
    string host = "";

    public ServerLine() => socket = new(Tell, IsFull);

    /// <summary>Each message and each event of the line, in their order: key, and what stands behind the message's
    /// number.</summary>
    public Action<int, ByteBuffer>? Received { get; set; }

    public ServerType ServerType { get; private set; }
    /// <summary>Of the last message that the server has counted; goes back with each one.</summary>
    public ushort ServerIndex { get; private set; }
    public bool IsConnected() => socket.IsConnected();
    /// <summary>The game's server has answered: whoever it refuses hears nothing.</summary>
    public bool HasLetIn { get; private set; }
    public KcpUdpClient? Udp => udpSocket;
    /// <summary>For tests.</summary>
    internal KcpUdpClient.ILine? BadLine { get; set; }
    /// <summary>How much has come in that nobody has asked for yet. For tests.</summary>
    internal int Waiting => mEvents.Count;

    /// <summary>Seconds, on one clock for all.</summary>
    public static float Now => (float)Stopwatch.GetElapsedTime(start).TotalSeconds;

    /// <summary>As if somebody had pulled the plug: everybody hears of it.</summary>
    internal void Break() => socket.Break();

    void Tell(TcpSocketClient from, int key, ByteBuffer data) => mEvents.Enqueue((from, key, data));
    bool IsFull() => mEvents.Count > mostWaiting;

    /// <summary>From any thread.</summary>
    public void AddEvent(int key, ByteBuffer data) => mEvents.Enqueue((null, key, data));

    public void ConnectLogin(string host, int port)
    {
        ServerType = ServerType.kLoginServer;
        ServerIndex = 0;
        Open(host);
        socket.ConnectWhenOnline(host, port);
    }

    public void ConnectGame(string host, int port, bool again)
    {
        ServerType = ServerType.kGameServer;
        Open(host);
        socket.Connect(host, port, again);
    }

    /// <summary>Nobody hears of it.</summary>
    public void Close()
    {
        StopEncrypt();
        pingAt = authAt = answerUntil = double.MaxValue;
        HasLetIn = false;
        socket.Close();
        socket = new(Tell, IsFull);
        udpSocket?.Dispose();
        udpSocket = null;
    }

    void Open(string host)
    {
        StopEncrypt();
        this.host = host;
        pingAt = answerUntil = double.MaxValue;
        HasLetIn = false;
        // What the old one has still to say is of no interest to anybody.
        socket.Close();
        socket = new(Tell, IsFull);
    }

    /// <summary>The name by which this game reaches the server.</summary>
    public string Host => host;

    /// <summary>Eight bytes that the server has given out.</summary>
    public void BeginEncrypt(byte[] secret)
    {
        MessageCipher made = new(secret);
        StopEncrypt();
        cipher = made;
    }

    void StopEncrypt()
    {
        cipher?.Dispose();
        cipher = null;
    }

    // Out

    public bool Send(ReadOnlySpan<byte> message)
    {
        Span<byte> numbered = message.Length < 1024 ? stackalloc byte[message.Length + 2] : new byte[message.Length + 2];
        message.CopyTo(numbered);
        numbered[^2] = (byte)ServerIndex;
        numbered[^1] = (byte)(ServerIndex >> 8);
        if (!HasLetIn) answerUntil = Now + patience;
        if (cipher == null && ServerType == ServerType.kLoginServer) numbered = numbered[..^2];
        return socket.Send(cipher?.DesEncode(numbered) ?? numbered.ToArray());
    }

    /// <summary>The orders of a match: by the quick line, or where there is none by the other one. False: they will not
    /// arrive.</summary>
    public bool SendQuickly(PooledByteBuf message)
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
        // A new match has a new line.
        udpSocket?.Dispose();
        udpSocket = NewUdp();
        udpSocket.Connect(host, port);
    }

    KcpUdpClient NewUdp()
    {
        KcpUdpClient made = null!;
        made = new KcpUdpClient(Take) { Line = BadLine };
        return made;

        void Take(int key, ByteBuffer data)
        {
            if (!IsFull()) mEvents.Enqueue((made, key, data));
        }
    }

    public void SendPing()
    {
        PooledByteBuf ping = PooledByteBuf.Allocate(8, true);
        ping.WriteUShort(MessageId.Ping);
        ping.WriteFloat(Now);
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

    // In

    /// <summary>Tells what has come in, what comes in meanwhile included. A fault in one message loses that one.</summary>
    public void Process()
    {
        // First, or a match would get its pieces a tick later.
        udpSocket?.Tick(Now);
        long since = Stopwatch.GetTimestamp();
        while (Stopwatch.GetElapsedTime(since) < longest && mEvents.TryDequeue(out var next))
        {
            if (next.From is TcpSocketClient old && old != socket || next.From is KcpUdpClient gone && gone != udpSocket)
                continue;
            var (_, key, data) = next;
            if (key == TcpSocketClient.Frame)
            {
                answerUntil = double.MaxValue;
                HasLetIn = ServerType == ServerType.kGameServer;
                if (cipher != null) data = Decode(data);
                key = data.ReadShort();
                // What becomes of the line is no server's to say.
                if (key is >= TcpSocketClient.Connected and <= TcpSocketClient.Frame or TcpSocketClient.ConnectedAgain) continue;
            }
            if (!Handle(key, data)) Received?.Invoke(key, data);
        }
        if (Now >= pingAt && IsConnected()) SendPing();
        if (Now >= authAt) AuthUdp();
        if (Now < answerUntil) return;
        answerUntil = double.MaxValue;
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

    /// <summary>What concerns the lines themselves.</summary>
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
                string named = data.ReadString();
                byte[] rest = data.ReadRest();
                ConnectUdp(named == host ? socket.Address : named, port);
                // Behind the key stands the message's own number.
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
