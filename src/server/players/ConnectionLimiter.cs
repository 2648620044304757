using System.Net;
using System.Net.Sockets;
using Microsoft.AspNetCore.Connections;
using Microsoft.AspNetCore.Server.Kestrel.Transport.Sockets;
using Microsoft.Extensions.Logging.Abstractions;

namespace Server;

/// <summary>Accepts connections. A client that connects too often is refused before anything is allocated for it. When all
/// connections are in use, one that has not signed in yet is closed to make room.</summary>
sealed class ConnectionLimiter(ServerOptions options, OperatorLog log) : IConnectionListenerFactory
{
    /// <summary>Rate limit for new connections per client network. Allows bursts of two minutes' worth.</summary>
    readonly RateLimiter newConnections = new(2 * options.NewConnectionsPerMinute, 2);
    readonly Lock gate = new();
    readonly Dictionary<ClientNetwork, NetworkCounts> networks = [];
    /// <summary>Connections that have not signed in yet, the oldest first.</summary>
    readonly LinkedList<Slot> unauthenticated = [];
    int count;

    ServerOptions Options => options;

    /// <summary>Number of connections from a client network, and how many of them have not signed in yet.</summary>
    internal sealed class NetworkCounts
    {
        public int Connections, Unauthenticated;
    }

    internal sealed class Slot(ConnectionLimiter limiter, ClientNetwork network, NetworkCounts counts)
    {
        public ClientNetwork Network => network;
        public NetworkCounts Counts => counts;
        /// <summary>Whether the client downloads files, which takes longer than signing in.</summary>
        public bool IsDownload { get; set; }
        public ConnectionContext? Context;
        public LinkedListNode<Slot>? ListNode;
        public bool IsReleased;

        /// <summary>Stops counting the connection as unauthenticated, when its client has signed in.</summary>
        public void OnSignedIn()
        {
            lock (limiter.gate) limiter.RemoveUnauthenticated(this);
        }

        public void OnDisconnected()
        {
            lock (limiter.gate) limiter.Release(this);
        }
    }

    public ValueTask<IConnectionListener> BindAsync(EndPoint endpoint, CancellationToken end = default)
    {
        Socket socket = SocketTransportOptions.CreateDefaultBoundListenSocket(endpoint);
        socket.Listen(512);
        return new(new Listener(this, socket));
    }

    /// <summary>Admits a new connection, and returns its slot. Returns `null` if it is refused.</summary>
    Slot? TryAdmit(ClientNetwork network)
    {
        string reason = "too many new connections.";
        if (newConnections.TryTake(network))
        {
            lock (gate)
            {
                NetworkCounts own = networks.GetValueOrDefault(network) ?? new();
                if (own.Connections >= options.MaxConnectionsPerNetwork)
                    reason = $"it already has {own.Connections} connections.";
                else if (count >= options.MaxConnections && !MakeRoom()) reason = "all connections are in use.";
                else
                {
                    // `MakeRoom` may have closed this network's only connection, and removed its counts.
                    networks[network] = own;
                    count++;
                    own.Connections++;
                    own.Unauthenticated++;
                    Slot slot = new(this, network, own);
                    slot.ListNode = unauthenticated.AddLast(slot);
                    return slot;
                }
            }
        }
        log.ReportRefusal(network, reason);
        return null;
    }

    /// <summary>Closes the oldest connection of the client network with the most unauthenticated ones. Chooses among downloads if
    /// most of these connections are downloads, otherwise among sign-ins.</summary>
    bool MakeRoom()
    {
        bool isDownload = 2 * unauthenticated.Count(static slot => slot.IsDownload) > unauthenticated.Count;
        if (unauthenticated.Where(slot => slot.IsDownload == isDownload).MaxBy(static slot => slot.Counts.Unauthenticated)
            is not { } evicted)
            return false;
        Release(evicted);
        evicted.Context?.Abort();
        return true;
    }

    void RemoveUnauthenticated(Slot slot)
    {
        if (slot.ListNode == null) return;
        unauthenticated.Remove(slot.ListNode);
        slot.ListNode = null;
        slot.Counts.Unauthenticated--;
    }

    void Release(Slot slot)
    {
        if (slot.IsReleased) return;
        RemoveUnauthenticated(slot);
        slot.IsReleased = true;
        count--;
        if (--slot.Counts.Connections == 0) networks.Remove(slot.Network);
    }

    sealed class Listener(ConnectionLimiter limiter, Socket socket) : IConnectionListener
    {
        /// <summary>Limits read buffers to two messages of maximum length, so that a client whose messages are delayed cannot
        /// fill the memory.</summary>
        readonly SocketConnectionContextFactory contextFactory = new(new() { MaxReadBufferSize = 1 << 16 }, NullLogger.Instance);
        /// <summary>Refused connections, with the time to close each of them, the earliest first.</summary>
        readonly Queue<(Socket Socket, long CloseAt)> refused = [];

        public EndPoint EndPoint { get; } = socket.LocalEndPoint!;

        public async ValueTask<ConnectionContext?> AcceptAsync(CancellationToken end = default)
        {
            while (true)
            {
                try
                {
                    Socket accepted = await socket.AcceptAsync(end);
                    accepted.NoDelay = true;
                    if (limiter.TryAdmit(new((accepted.RemoteEndPoint as IPEndPoint)?.Address)) is not { } slot)
                    {
                        CloseLater(accepted);
                        continue;
                    }
                    slot.Context = contextFactory.Create(accepted);
                    slot.Context.Features.Set(slot);
                    return slot.Context;
                }
                catch (Exception fault) when (fault is ObjectDisposedException or OperationCanceledException
                    or SocketException { SocketErrorCode: SocketError.OperationAborted })
                {
                    return null;
                }
                catch (SocketException fault)
                {
                    // The client has disconnected already, or the process has run out of file descriptors: in that case, wait for
                    // another connection to end.
                    if (fault.SocketErrorCode == SocketError.TooManyOpenSockets) await Task.Delay(100, CancellationToken.None);
                }
            }
        }

        /// <summary>Closes a refused connection after a delay, as many clients reconnect as soon as they are
        /// disconnected.</summary>
        void CloseLater(Socket call)
        {
            const int maxRefused = 1000;
            lock (refused)
            {
                if (refused.Count < maxRefused)
                {
                    refused.Enqueue((call, Environment.TickCount64 + (long)(limiter.Options.FirstMessageTimeout * 1000)));
                    if (refused.Count == 1) _ = CloseRefused();
                    return;
                }
            }
            call.Close(0);
        }

        /// <summary>Closes refused connections when their time has come. Checks once per second: a timer for each would cost more
        /// than the connections themselves.</summary>
        async Task CloseRefused()
        {
            while (true)
            {
                await Task.Delay(1000);
                lock (refused)
                {
                    while (refused.TryPeek(out var next) && next.CloseAt <= Environment.TickCount64)
                        refused.Dequeue().Socket.Close(0);
                    if (refused.Count == 0) return;
                }
            }
        }

        public ValueTask UnbindAsync(CancellationToken end = default)
        {
            socket.Dispose();
            return default;
        }

        public ValueTask DisposeAsync()
        {
            socket.Dispose();
            contextFactory.Dispose();
            return default;
        }
    }
}
