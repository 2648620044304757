using System.Net;
using System.Net.Sockets;
using Microsoft.AspNetCore.Connections;
using Microsoft.AspNetCore.Server.Kestrel.Transport.Sockets;
using Microsoft.Extensions.Logging.Abstractions;

namespace Server;

/// <summary>Accepts connections. A client that connects too often is refused before anything is allocated for it. When all
/// connections are in use, one that has not signed in yet is closed to make room.</summary>
sealed class Door(ServerOptions options, Journal journal) : IConnectionListenerFactory
{
    /// <summary>New connections per client network. At first as many as in two minutes are allowed.</summary>
    readonly Allowance newcomers = new(2 * options.NewLinesAMinute, 2);
    readonly Lock gate = new();
    readonly Dictionary<House, Household> houses = [];
    /// <summary>Connections that have not signed in yet, the oldest first.</summary>
    readonly LinkedList<Line> strangers = [];
    int lines;

    ServerOptions Options => options;

    /// <summary>Number of connections from a client network, and of those that have not signed in yet.</summary>
    internal sealed class Household
    {
        public int Lines, Strangers;
    }

    internal sealed class Line(Door door, House house, Household own)
    {
        public House House => house;
        public Household Own => own;
        /// <summary>Whether the client downloads files, which takes longer than signing in.</summary>
        public bool Fetches { get; set; }
        public ConnectionContext? Context;
        public LinkedListNode<Line>? Place;
        public bool IsOver;

        /// <summary>Called when the client has signed in.</summary>
        public void IsKnown()
        {
            lock (door.gate) door.Forget(this);
        }

        public void Leave()
        {
            lock (door.gate) door.End(this);
        }
    }

    public ValueTask<IConnectionListener> BindAsync(EndPoint endpoint, CancellationToken end = default)
    {
        Socket socket = SocketTransportOptions.CreateDefaultBoundListenSocket(endpoint);
        socket.Listen(512);
        return new(new Listener(this, socket));
    }

    /// <summary>Returns `null` if the connection is refused.</summary>
    Line? Enter(House house)
    {
        string why = "too many new connections.";
        if (newcomers.Take(house))
        {
            lock (gate)
            {
                if (!houses.TryGetValue(house, out Household? own)) houses[house] = own = new();
                if (own.Lines >= options.ConnectionsAnAddress) why = $"it already has {own.Lines} connections.";
                else if (lines >= options.Connections && !MakeRoom()) why = "all connections are in use.";
                else
                {
                    lines++;
                    own.Lines++;
                    own.Strangers++;
                    Line line = new(this, house, own);
                    line.Place = strangers.AddLast(line);
                    return line;
                }
                if (own.Lines == 0) houses.Remove(house);
            }
        }
        journal.Refuse(house, why);
        return null;
    }

    /// <summary>Closes the oldest connection of the client network with the most unauthenticated ones. Chooses among downloads or
    /// among sign-ins, whichever are more: the others are not in the way.</summary>
    bool MakeRoom()
    {
        bool fetches = 2 * strangers.Count(static one => one.Fetches) > strangers.Count;
        if (strangers.Where(one => one.Fetches == fetches).MaxBy(static one => one.Own.Strangers) is not { } gone) return false;
        End(gone);
        gone.Context?.Abort();
        return true;
    }

    void Forget(Line line)
    {
        if (line.Place == null) return;
        strangers.Remove(line.Place);
        line.Place = null;
        line.Own.Strangers--;
    }

    void End(Line line)
    {
        if (line.IsOver) return;
        Forget(line);
        line.IsOver = true;
        lines--;
        if (--line.Own.Lines == 0) houses.Remove(line.House);
    }

    sealed class Listener(Door door, Socket socket) : IConnectionListener
    {
        /// <summary>The buffer holds two messages of maximum length: a client whose messages are delayed cannot fill any more
        /// memory.</summary>
        readonly SocketConnectionContextFactory made = new(new() { MaxReadBufferSize = 1 << 16 }, NullLogger.Instance);
        /// <summary>Refused connections, with the time to close each of them, the earliest first.</summary>
        readonly Queue<(Socket Call, long At)> refused = [];

        public EndPoint EndPoint { get; } = socket.LocalEndPoint!;

        public async ValueTask<ConnectionContext?> AcceptAsync(CancellationToken end = default)
        {
            while (true)
            {
                try
                {
                    Socket call = await socket.AcceptAsync(end);
                    call.NoDelay = true;
                    if (door.Enter(new((call.RemoteEndPoint as IPEndPoint)?.Address)) is not { } line)
                    {
                        Refuse(call);
                        continue;
                    }
                    line.Context = made.Create(call);
                    line.Context.Features.Set(line);
                    return line.Context;
                }
                catch (Exception fault) when (fault is ObjectDisposedException or OperationCanceledException
                    or SocketException { SocketErrorCode: SocketError.OperationAborted })
                {
                    return null;
                }
                catch (SocketException fault)
                {
                    // The client has disconnected already, or the process has no more file descriptors: then a connection has to
                    // end first.
                    if (fault.SocketErrorCode == SocketError.TooManyOpenSockets) await Task.Delay(100, CancellationToken.None);
                }
            }
        }

        /// <summary>Closes a connection after a delay: clients that are disconnected at once reconnect at once.</summary>
        void Refuse(Socket call)
        {
            const int most = 1000;
            lock (refused)
            {
                if (refused.Count < most)
                {
                    refused.Enqueue((call, Environment.TickCount64 + (long)(door.Options.FirstMessageWithin * 1000)));
                    if (refused.Count == 1) _ = HangUp();
                    return;
                }
            }
            call.Close(0);
        }

        /// <summary>Closes connections once per second: a timer for each would cost more than the connections
        /// themselves.</summary>
        async Task HangUp()
        {
            while (true)
            {
                await Task.Delay(1000);
                lock (refused)
                {
                    while (refused.TryPeek(out var next) && next.At <= Environment.TickCount64) refused.Dequeue().Call.Close(0);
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
            made.Dispose();
            return default;
        }
    }
}
