using System.Net;
using System.Net.Sockets;
using Server;

namespace LuaFramework;

public enum UdpAuthState { None, ToAuth, Success, Failed }

/// <summary>The UDP connection of a match: plain datagrams until the server has accepted the client, then KCP, which delivers
/// whole messages in order.</summary>
public sealed class KcpUdpClient(Action<int, ByteBuffer> received) : IDisposable
{
    const int maxSamples = 6;
    const double pingInterval = 5;
    /// <summary>Ping timestamps wrap around to 0 after this many seconds. Otherwise these 32-bit floats would become too coarse
    /// after a day.</summary>
    const double timestampRange = 1024;

    /// <summary>For tests: alters outgoing and incoming datagrams, to simulate a bad connection.</summary>
    internal interface IDatagramFilter
    {
        void Send(byte[] datagram, Action<byte[]> send);
        void Receive(byte[] datagram, Action<byte[]> receive);
    }

    readonly Lock gate = new();
    readonly float[] rtt = new float[maxSamples];
    Socket? udp;
    EndPoint? endpoint;
    KcpSession? kcp;
    double lastPingTime;
    int pingsSent, pingsAnswered;

    public uint Conv { get; set; }
    public uint Token { get; set; }
    /// <summary>Authenticates all datagrams. `null` if the server is on this computer.</summary>
    internal DatagramSeal? Seal { get; set; }
    public UdpAuthState AuthState { get; set; }
    internal IDatagramFilter? Filter { get; set; }

    /// <summary>Mean round-trip time in seconds.</summary>
    public float RoundTrip => pingsAnswered == 0 ? 0 : rtt.Sum() / Math.Min(pingsAnswered, maxSamples);

    public void Connect(string host, int port)
    {
        IPAddress[] addresses = Dns.GetHostAddresses(host);
        if (addresses.Length == 0)
        {
            Log.Error("host invalid");
            return;
        }
        lock (gate)
        {
            udp?.Dispose();
            endpoint = new IPEndPoint(addresses[0], port);
            udp = new Socket(addresses[0].AddressFamily, SocketType.Dgram, ProtocolType.Udp);
            udp.Connect(endpoint);
            lastPingTime = 0;
            pingsSent = pingsAnswered = 0;
            Array.Clear(rtt);
        }
        _ = Receive(udp);
    }

    async Task Receive(Socket socket)
    {
        byte[] buffer = new byte[2048];
        while (true)
        {
            int length;
            try { length = await socket.ReceiveAsync(buffer).ConfigureAwait(false); }
            // The server is not listening yet, or no longer: later datagrams may still arrive.
            catch (SocketException fault)
                when (fault.SocketErrorCode is SocketError.ConnectionRefused or SocketError.ConnectionReset)
            {
                await Task.Delay(50).ConfigureAwait(false);
                continue;
            }
            catch (Exception fault) when (fault is SocketException or ObjectDisposedException) { return; }
            NetTrafficCounter.AddBytes(length);
            if (Filter == null) OnReceive(buffer.AsSpan(0, length));
            else Filter.Receive(buffer.AsSpan(0, length).ToArray(), datagram => OnReceive(datagram));
        }
    }

    void OnReceive(ReadOnlySpan<byte> datagram)
    {
        lock (gate)
        {
            if (Seal?.Open(ref datagram, out _) == false) return;
            if (kcp != null && datagram.Length >= 16) kcp.Input(datagram, true, true);
            else Report(datagram.ToArray());
        }
    }

    void Report(byte[] message)
    {
        if (message.Length < 2) return;
        ByteBuffer buffer = new(message);
        received(buffer.ReadShort(), buffer);
    }

    public void StartKcp()
    {
        lock (gate)
        {
            kcp = new KcpSession(Conv, (bytes, length) => SendPlain(bytes.AsSpan(0, length), true));
            kcp.NoDelay(1, 10, 2, 1);
            kcp.WndSize(128, 128);
        }
    }

    /// <summary>Sends a message. Returns false if too many are still unacknowledged: the connection is probably lost, and the
    /// input would arrive too late to matter.</summary>
    public bool Send(byte[] data, int length)
    {
        lock (gate)
        {
            if (kcp == null) SendPlain(data.AsSpan(0, length), true);
            else if (kcp.Unacknowledged >= 30) return false;
            else
            {
                kcp.Send(data, 0, length);
                kcp.Flush(false);
            }
            return true;
        }
    }

    void SendPlain(ReadOnlySpan<byte> data, bool withToken)
    {
        if (udp == null) return;
        PooledByteBuf datagram = PooledByteBuf.Allocate(data.Length + 10, true);
        datagram.WriteUInt(Conv);
        datagram.WriteUInt(withToken ? Token : 0);
        datagram.WriteBytes(data);
        if (Seal != null)
        {
            Span<byte> sealedDatagram = stackalloc byte[datagram.ReadableBytes + DatagramSeal.Size];
            datagram.Readable.CopyTo(sealedDatagram);
            Seal.Close(sealedDatagram, datagram.ReadableBytes);
            datagram.WriteBytes(sealedDatagram[^DatagramSeal.Size..]);
        }
        if (Filter == null) SendNow(datagram.Readable);
        else Filter.Send(datagram.ToArray(), bytes => SendNow(bytes));
        datagram.Release();
    }

    void SendNow(ReadOnlySpan<byte> datagram)
    {
        try
        {
            udp?.Send(datagram);
            NetTrafficCounter.AddBytes(datagram.Length);
        }
        // KCP treats it as lost and sends it again.
        catch (Exception fault) when (fault is SocketException or ObjectDisposedException) { }
    }

    /// <summary>Sends pings and pending datagrams, and reports received messages. `now`: real time in seconds.</summary>
    public void Tick(double now)
    {
        if (kcp == null) return;
        if (now - lastPingTime > pingInterval) SendPing(now);
        lock (gate)
        {
            kcp.Tick();
            while (kcp.PeekSize() is >= 0 and var size)
            {
                byte[] message = new byte[size];
                kcp.Recv(message);
                Report(message);
            }
        }
    }

    void SendPing(double now)
    {
        PooledByteBuf ping = PooledByteBuf.Allocate(16, true);
        ping.WriteFloat(ToTimestamp(now));
        if (pingsAnswered > 0)
        {
            ping.WriteFloat(RoundTrip);
            ping.WriteFloat((float)pingsAnswered / pingsSent);
        }
        lock (gate) SendPlain(ping.Readable, false);
        ping.Release();
        lastPingTime = now;
        pingsSent++;
    }

    internal static float ToTimestamp(double now) => (float)(now % timestampRange);

    /// <summary>Measures the round trip of a ping that the server has returned. `sent`: its timestamp.</summary>
    public void AddPingSample(double now, float sent)
    {
        double passed = now % timestampRange - sent;
        // The timestamp has wrapped around since the ping was sent.
        if (passed < -timestampRange / 2) passed += timestampRange;
        rtt[pingsAnswered % maxSamples] = (float)passed;
        pingsAnswered++;
    }

    public void Dispose()
    {
        lock (gate)
        {
            udp?.Dispose();
            udp = null;
            kcp = null;
        }
    }
}
