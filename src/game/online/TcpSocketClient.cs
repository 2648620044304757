using System.Net;
using System.Net.Security;
using System.Net.Sockets;
using Server;

namespace LuaFramework;

enum DisType { Exception, Disconnect }

/// <summary>A TCP connection to the server, which transmits whole messages. It reports events with `report`, on threads of its
/// own, until it is closed. To reconnect, create a new one. Nothing is read while `isFull` returns true.</summary>
public sealed class TcpSocketClient(Action<TcpSocketClient, int, ByteBuffer> report, Func<bool> isFull)
{
    /// <summary>Events passed to `report`. `Frame`: a message has arrived.</summary>
    public const int Connected = 101, Failed = 102, Ended = 103, Frame = 104, ConnectedAgain = 111;

    readonly Lock gate = new();
    TcpClient? client;
    Stream? stream;
    FrameReader frames = new();
    /// <summary>The last write, for which the next one waits.</summary>
    Task writing = Task.CompletedTask;
    volatile bool closed;

    /// <summary>The IP address at which the server was reached.</summary>
    public string Address { get; private set; } = "";

    public void InitReceiveStream() => frames = new();

    /// <summary>The DNS lookup. Replaced by tests.</summary>
    internal static Func<string, CancellationToken, Task<IPAddress[]>> ResolveHost { get; set; } = Dns.GetHostAddressesAsync;

    /// <summary>Whether the address is on this computer, where no encryption is needed. Replaced by tests.</summary>
    internal static Func<IPAddress, bool> IsLocal { get; set; } = IPAddress.IsLoopback;

    public bool IsConnected() => stream != null && client?.Connected == true;

    /// <summary>Connects to a server. Without a network, only tries one on this computer.</summary>
    public void ConnectWhenOnline(string host, int port)
    {
        if (host == AppConst.TestIP || host == "localhost" || Util.NetAvailable) Connect(host, port, false);
        else OnDisconnected(DisType.Exception, "there is no network");
    }

    /// <summary>Connects to a server. `bg`: reconnects in the background, without telling the user.</summary>
    public void Connect(string host, int port, bool bg)
    {
        InitReceiveStream();
        _ = OnConnect(host, port, bg, ServerTrust.GetKnownKey(host));
    }

    async Task OnConnect(string host, int port, bool bg, string known)
    {
        TcpClient? created = null;
        try
        {
            using CancellationTokenSource timeout = new(4000);
            IPAddress[] addresses = await ResolveHost(host, timeout.Token).ConfigureAwait(false);
            if (addresses.Length == 0) throw new SocketException((int)SocketError.HostNotFound);
            created = await ConnectToFirst(addresses, port, timeout.Token).ConfigureAwait(false);
            IPAddress reached = ((IPEndPoint)created.Client.RemoteEndPoint!).Address;
            Stream transport = created.GetStream();
            if (!IsLocal(reached))
            {
                SslStream encrypted = new(transport, false,
                    (_, certificate, _, _) => ServerTrust.Accepts(host, known, certificate, out _));
                await encrypted.AuthenticateAsClientAsync(new SslClientAuthenticationOptions { TargetHost = "server" },
                    timeout.Token).ConfigureAwait(false);
                transport = encrypted;
            }
            lock (gate)
            {
                if (closed)
                {
                    created.Dispose();
                    return;
                }
                (client, stream) = (created, transport);
                Address = $"{(reached.IsIPv4MappedToIPv6 ? reached.MapToIPv4() : reached)}";
            }
            report(this, bg ? ConnectedAgain : Connected, new());
            await OnRead(transport).ConfigureAwait(false);
        }
        catch (Exception fault) when (fault is not OutOfMemoryException)
        {
            created?.Dispose();
            OnDisconnected(DisType.Exception, fault.Message);
        }
    }

    /// <summary>Connects to the first address that responds. Each gets a short head start before the next one is tried in
    /// parallel, since many networks drop either IPv4 or IPv6 traffic.</summary>
    static async Task<TcpClient> ConnectToFirst(IPAddress[] addresses, int port, CancellationToken end)
    {
        const int headStart = 250;
        using CancellationTokenSource others = CancellationTokenSource.CreateLinkedTokenSource(end);
        List<Task<TcpClient>> attempts = [];
        for (int next = 0; ;)
        {
            if (next < addresses.Length) attempts.Add(TryConnect(addresses[next++]));
            List<Task> steps = [.. attempts];
            if (next < addresses.Length) steps.Add(Task.Delay(headStart, end));
            if (await Task.WhenAny(steps).ConfigureAwait(false) is not Task<TcpClient> done) continue;
            attempts.Remove(done);
            if (!done.IsCompletedSuccessfully && (attempts.Count > 0 || next < addresses.Length)) continue;
            await others.CancelAsync().ConfigureAwait(false);
            foreach (Task<TcpClient> late in attempts)
                _ = late.ContinueWith(static attempt => { if (attempt.IsCompletedSuccessfully) attempt.Result.Dispose(); },
                    TaskScheduler.Default);
            return await done.ConfigureAwait(false);
        }

        async Task<TcpClient> TryConnect(IPAddress address)
        {
            TcpClient candidate = new(address.AddressFamily) { NoDelay = true };
            try
            {
                await candidate.ConnectAsync(address, port, others.Token).ConfigureAwait(false);
                return candidate;
            }
            catch
            {
                candidate.Dispose();
                throw;
            }
        }
    }

    async Task OnRead(Stream source)
    {
        byte[] buffer = new byte[8192];
        while (true)
        {
            int count = await source.ReadAsync(buffer).ConfigureAwait(false);
            if (closed) return;
            if (count < 1)
            {
                OnDisconnected(DisType.Disconnect, "bytesRead < 1");
                return;
            }
            NetTrafficCounter.AddBytes(count);
            frames.Append(buffer.AsSpan(0, count));
            while (frames.Next() is { } body) report(this, Frame, new(body));
            while (isFull() && !closed) await Task.Delay(10).ConfigureAwait(false);
        }
    }

    void OnDisconnected(DisType reason, string text)
    {
        lock (gate)
        {
            if (closed) return;
            Drop();
        }
        Log.Warn($"Connection was closed by the server:>{text} Distype:>{reason}");
        int key = reason == DisType.Exception ? Failed : Ended;
        report(this, key, new([(byte)key, 0]));
    }

    /// <summary>Sends a message. Returns false if there is no connection, or if the message is too long.</summary>
    public bool Send(byte[] body)
    {
        if (body.Length > FrameReader.MaxBytes)
        {
            Log.Error($"A message of {body.Length} bytes is too long: the maximum is {FrameReader.MaxBytes}.");
            return false;
        }
        lock (gate)
        {
            if (!IsConnected())
            {
                Log.Warn("client.connected----->>false");
                return false;
            }
            writing = OnWrite(writing, stream!, FrameReader.Frame(body));
        }
        NetTrafficCounter.AddBytes(body.Length + 2);
        return true;
    }

    static async Task OnWrite(Task previous, Stream target, byte[] frame)
    {
        try
        {
            await previous.ConfigureAwait(false);
            await target.WriteAsync(frame).ConfigureAwait(false);
        }
        catch (Exception fault) when (fault is IOException or ObjectDisposedException or InvalidOperationException)
        {
            // `OnRead` reports the error.
        }
    }

    /// <summary>Closes the connection as if it had failed, which is reported.</summary>
    internal void Break()
    {
        try { client?.Client.Shutdown(SocketShutdown.Both); }
        catch (SocketException)
        {
            // The server has just closed the connection, which `OnRead` reports.
        }
    }

    /// <summary>Closes the connection. Nothing is reported any more after this.</summary>
    public void Close()
    {
        lock (gate)
        {
            closed = true;
            Drop();
        }
    }

    void Drop()
    {
        stream?.Dispose();
        client?.Dispose();
        stream = null;
        client = null;
    }
}
