using System.Buffers.Binary;
using System.Collections.Concurrent;
using System.Diagnostics;
using System.Net;
using System.Net.Sockets;
using System.Runtime.InteropServices;
using System.Security.Cryptography;

namespace Server;

/// <summary>Runs all matches: one thread reads their UDP socket, another one advances them. Both sleep while there are no
/// matches.</summary>
sealed class MatchLink : IDisposable
{
    const int least = 10, most = 1450;

    readonly ServerOptions options;
    readonly Socket socket;
    readonly ConcurrentDictionary<uint, (RunningMatch Match, MatchSide Side)> conversations = new();
    readonly List<RunningMatch> matches = [];
    readonly AutoResetEvent somebodyPlays = new(false);
    readonly Thread reading, clock;
    volatile bool stops;
    int lastId, lastConversation;
    /// <summary>The lower half of each conversation's number. Its value also ensures that the first datagram is not mistaken for
    /// a message.</summary>
    readonly ushort mark = (ushort)RandomNumberGenerator.GetInt32(60000, 65536);

    public MatchLink(ServerOptions options, int port)
    {
        this.options = options;
        Quarrels = new(options);
        Port = port;
        socket = new Socket(options.Address.AddressFamily, SocketType.Dgram, ProtocolType.Udp);
        if (options.Address.Equals(IPAddress.IPv6Any)) socket.DualMode = true;
        // Otherwise a datagram to a client whose port is closed would end the reading.
        const int reportsClosedPorts = unchecked((int)0x9800000C);
        if (OperatingSystem.IsWindows()) socket.IOControl(reportsClosedPorts, [0, 0, 0, 0], null);
        socket.ReceiveBufferSize = socket.SendBufferSize = 4 << 20;
        if (OperatingSystem.IsLinux()) TakeOnly(mark);
        socket.Bind(new IPEndPoint(options.Address, port));
        reading = new Thread(Read) { IsBackground = true, Name = "match link" };
        clock = new Thread(Tick) { IsBackground = true, Name = "match clock" };
        reading.Start();
        clock.Start();
    }

    public int Port { get; }
    public bool IsOver => stops;
    public ServerOptions Options => options;
    public Store Store { get; set; } = null!;
    public required Journal Journal { get; init; }
    public Quarrels Quarrels { get; }
    public Action<RunningMatch>? Ended { get; set; }
    public int Count
    {
        get { lock (matches) return matches.Count; }
    }
    /// <summary>Number of matches, without those that only wait for the judge.</summary>
    public int Played
    {
        get { lock (matches) return matches.Count(match => !match.IsPlayed); }
    }

    /// <summary>Input batches since the start. Late ones were sent more than 20 ms after their time.</summary>
    public long PiecesMade, PiecesLate;

    public static long Now => Environment.TickCount64;

    /// <summary>Restores a match that was waiting for the judge when the server ended.</summary>
    public void Reopen(OpenMatch open)
    {
        RunningMatch match = new(this, Interlocked.Increment(ref lastId), open);
        lock (matches) matches.Add(match);
        somebodyPlays.Set();
    }

    public RunningMatch Begin(Player[] players, string[] lineUps, bool[] auto)
    {
        int id = Interlocked.Increment(ref lastId);
        RunningMatch match = new(this, id, (uint)RandomNumberGenerator.GetInt32(1, int.MaxValue),
            [new(players[0], lineUps[0], auto[0]), new(players[1], lineUps[1], auto[1])]);
        foreach (Player player in players) player.Match = match;
        lock (matches) matches.Add(match);
        somebodyPlays.Set();
        return match;
    }

    /// <summary>Attaches a socket filter: the kernel drops datagrams that belong to no match, without waking this process. A
    /// flood of invalid ones once took as much processor time as a hundred matches.</summary>
    void TakeOnly(ushort mark)
    {
        const int socketLevel = 1, attachFilter = 26;
        const ulong load = 0x28, headOfUdp = 8, ifEqual = 0x15, elseOneFurther = 1 << 24, take = 0x06, all = uint.MaxValue,
            none = 0;
        ulong[] program =
        [
            load | headOfUdp << 32, ifEqual | elseOneFurther | (ulong)BinaryPrimitives.ReverseEndianness(mark) << 32,
            take | all << 32, take | none << 32,
        ];
        GCHandle there = GCHandle.Alloc(program, GCHandleType.Pinned);
        try
        {
            nint[] where = [program.Length, there.AddrOfPinnedObject()];
            socket.SetRawSocketOption(socketLevel, attachFilter, MemoryMarshal.AsBytes<nint>(where));
        }
        // Then `Receive` drops them, as on other systems.
        catch (SocketException) { }
        finally { there.Free(); }
    }

    public void Open(RunningMatch match, MatchSide side)
    {
        Close(side);
        side.Conversation = (uint)Interlocked.Increment(ref lastConversation) << 16 | mark;
        side.Token = (uint)RandomNumberGenerator.GetInt32(1, int.MaxValue);
        conversations[side.Conversation] = (match, side);
    }

    public void Close(MatchSide side)
    {
        if (side.Conversation != 0) conversations.TryRemove(side.Conversation, out _);
        side.Conversation = 0;
    }

    /// <summary>Datagrams that the socket rejects are dropped, as KCP sends them again.</summary>
    public void Send(MatchSide side, byte[] bytes, int length)
    {
        if (side.Address is not { } to) return;
        if (side.Kcp is { IsRead: false })
        {
            if (side.Unread <= 0) return;
            side.Unread -= length;
        }
        Send(side, bytes.AsSpan(0, length), to);
    }

    public void Send(MatchSide side, ReadOnlySpan<byte> bytes, SocketAddress to)
    {
        Span<byte> datagram = stackalloc byte[bytes.Length + DatagramSeal.Size];
        bytes.CopyTo(datagram);
        datagram = datagram[..(side.Seal?.Close(datagram, bytes.Length) ?? bytes.Length)];
        try
        {
            if (side.Called?.Send(socket, datagram, to) != true) socket.SendTo(datagram, SocketFlags.None, to);
        }
        catch (SocketException) { }
    }

    void Read()
    {
        byte[] datagram = new byte[2048];
        SocketAddress from = new(socket.AddressFamily);
        while (!stops)
        {
            try
            {
                int length = socket.ReceiveFrom(datagram, SocketFlags.None, from);
                if (length is >= least and <= most) Receive(datagram.AsSpan(0, length), from);
                // Reading several datagrams per wake-up is cheaper: waking up for one costs more than processing it. On Windows
                // the sleep would take too long.
                if (!OperatingSystem.IsWindows() && socket.Available == 0) Thread.Sleep(1);
            }
            catch (SocketException) when (!stops) { }
            catch (Exception) when (stops) { return; }
            catch (Exception fault) { options.Log($"Error in a datagram: {fault}"); }
        }
    }

    /// <summary>Unknown senders get no answer.</summary>
    void Receive(ReadOnlySpan<byte> datagram, SocketAddress from)
    {
        uint conversation = BinaryPrimitives.ReadUInt32LittleEndian(datagram),
            token = BinaryPrimitives.ReadUInt32LittleEndian(datagram[4..]);
        if (!conversations.TryGetValue(conversation, out var found)) return;
        bool isNewest = true;
        if (found.Side.Seal is { } seal && !seal.Open(ref datagram, out isNewest) || datagram.Length < least) return;
        ReadOnlySpan<byte> content = datagram[8..];
        if (token == 0)
        {
            // A ping: its timestamp is returned. The sender is not authenticated, so the answer is shorter than the request.
            if (content.Length < 4 || found.Side.Address?.Equals(from) != true) return;
            Span<byte> answer = stackalloc byte[6];
            BinaryPrimitives.WriteUInt16LittleEndian(answer, MessageId.Ping);
            content[..4].CopyTo(answer[2..]);
            Send(found.Side, answer, from);
            found.Match.Ping(found.Side, content.Length);
        }
        else if (token == found.Side.Token) found.Match.Receive(found.Side, content, from, isNewest);
    }

    void Tick()
    {
        List<RunningMatch> now = [], over = [];
        while (!stops)
        {
            lock (matches)
            {
                now.Clear();
                now.AddRange(matches);
            }
            if (now.Count == 0)
            {
                somebodyPlays.WaitOne();
                continue;
            }
            double next = double.MaxValue, time = Time;
            foreach (RunningMatch match in now)
            {
                try
                {
                    double due = match.Advance(time);
                    next = Math.Min(next, due);
                    if (match.IsDone) over.Add(match);
                }
                catch (Exception fault)
                {
                    options.Log($"Error in match {match.Id}: {fault}");
                    match.Abandon();
                    over.Add(match);
                }
            }
            foreach (RunningMatch match in over)
            {
                lock (matches) matches.Remove(match);
                foreach (MatchSide side in match.Sides) Close(side);
                // Event handlers may wait for the disk; other matches must not.
                Task.Run(() => Ended?.Invoke(match));
            }
            over.Clear();
            // Batches may be a millisecond late: waiting for the exact time would take half a processor core.
            Thread.Sleep(Math.Clamp((int)Math.Ceiling(next - Time), 1, 50));
        }
    }

    /// <summary>In ms.</summary>
    static double Time => Stopwatch.GetTimestamp() * 1000.0 / Stopwatch.Frequency;

    public void Dispose()
    {
        if (stops) return;
        stops = true;
        somebodyPlays.Set();
        socket.Dispose();
        reading.Join();
        clock.Join();
        somebodyPlays.Dispose();
    }
}
