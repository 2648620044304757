using System.Net;
using System.Net.Sockets;
using Microsoft.AspNetCore.Connections;
using Microsoft.AspNetCore.Server.Kestrel.Transport.Sockets;
using Microsoft.Extensions.Logging.Abstractions;

namespace Server;

/// <summary>Takes the calls. Who comes too often is refused before anything has been made for his line; and when all lines are
/// taken, somebody who has not said who he is makes room.</summary>
sealed class Door(ServerOptions options, Journal journal) : IConnectionListenerFactory
{
    /// <summary>At first as many as in two minutes.</summary>
    readonly Allowance newcomers = new(2 * options.NewLinesAMinute, 2);
    readonly Lock gate = new();
    readonly Dictionary<House, Household> houses = [];
    /// <summary>The oldest first.</summary>
    readonly LinkedList<Line> strangers = [];
    int lines;

    ServerOptions Options => options;

    /// <summary>So many lines a house has here, and so many of them are strangers'.</summary>
    internal sealed class Household
    {
        public int Lines, Strangers;
    }

    internal sealed class Line(Door door, House house, Household own)
    {
        public House House => house;
        public Household Own => own;
        /// <summary>He fetches files: that takes longer than to sign in.</summary>
        public bool Fetches { get; set; }
        public ConnectionContext? Context;
        public LinkedListNode<Line>? Place;
        public bool IsOver;

        /// <summary>He has signed in.</summary>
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

    /// <summary>Null: not now.</summary>
    Line? Enter(House house)
    {
        string why = "who comes too often.";
        if (newcomers.Take(house))
        {
            lock (gate)
            {
                if (!houses.TryGetValue(house, out Household? own)) houses[house] = own = new();
                if (own.Lines >= options.ConnectionsAnAddress) why = $"who has {own.Lines} lines already.";
                else if (lines >= options.Connections && !MakeRoom()) why = "as all lines are taken.";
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

    /// <summary>The oldest of the house with most strangers goes. Of those who sign in and those who fetch files it is one of the
    /// larger crowd: the others are in nobody's way.</summary>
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
        /// <summary>Two of the longest messages: whoever has to wait leaves no more of his here.</summary>
        readonly SocketConnectionContextFactory made = new(new() { MaxReadBufferSize = 1 << 16 }, NullLogger.Instance);
        /// <summary>Each with the time when he is hung up on, the earliest first.</summary>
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
                    // He has hung up already, or this computer has no more lines: then somebody has to go first.
                    if (fault.SocketErrorCode == SocketError.TooManyOpenSockets) await Task.Delay(100, CancellationToken.None);
                }
            }
        }

        /// <summary>Whoever is hung up on at once calls again at once.</summary>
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

        /// <summary>Many at a time: to wake up for each would cost more than the calls do.</summary>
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
