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
sealed class MatchRelay : IDisposable
{
    const int minDatagram = 10, maxDatagram = 1450;

    readonly ServerOptions options;
    readonly Socket socket;
    readonly ConcurrentDictionary<uint, (RunningMatch Match, MatchClient Client)> conversations = new();
    readonly List<RunningMatch> matches = [];
    readonly AutoResetEvent matchStarted = new(false);
    readonly Thread readThread, matchThread;
    volatile bool isStopping;
    int lastId, lastConversation;
    /// <summary>The lower 16 bits of all conversation numbers, by which valid datagrams are recognised. Higher than any message
    /// ID in a match, so that clients can distinguish KCP datagrams from plain messages.</summary>
    readonly ushort conversationTag = (ushort)RandomNumberGenerator.GetInt32(60000, 65536);

    public MatchRelay(ServerOptions options, int port)
    {
        this.options = options;
        Disputes = new(options);
        Port = port;
        socket = new Socket(options.Address.AddressFamily, SocketType.Dgram, ProtocolType.Udp);
        if (options.Address.Equals(IPAddress.IPv6Any)) socket.DualMode = true;
        // On Windows, a datagram to a closed port would otherwise make the next read fail.
        const int reportsClosedPorts = unchecked((int)0x9800000C);
        if (OperatingSystem.IsWindows()) socket.IOControl(reportsClosedPorts, [0, 0, 0, 0], null);
        socket.ReceiveBufferSize = socket.SendBufferSize = 4 << 20;
        if (OperatingSystem.IsLinux()) AttachFilter(conversationTag);
        socket.Bind(new IPEndPoint(options.Address, port));
        readThread = new Thread(Read) { IsBackground = true, Name = "match link" };
        matchThread = new Thread(RunMatches) { IsBackground = true, Name = "match clock" };
        readThread.Start();
        matchThread.Start();
    }

    public int Port { get; }
    public bool IsStopping => isStopping;
    public ServerOptions Options => options;
    public Store Store { get; set; } = null!;
    public required OperatorLog Log { get; init; }
    public DisputeQueue Disputes { get; }
    public Action<RunningMatch>? MatchEnded { get; set; }
    /// <summary>Whether no new matches can begin. Running ones continue to their end.</summary>
    public bool RefusesMatches { get; set; }
    public int MatchCount
    {
        get { lock (matches) return matches.Count; }
    }
    /// <summary>Number of matches, without those that only wait for the judge.</summary>
    public int PlayingCount
    {
        get { lock (matches) return matches.Count(match => !match.HasTwoResults); }
    }

    /// <summary>Number of input batches sent since the start, and how many of them were more than 20 ms late.</summary>
    public long BatchesSent, LateBatches;

    public static long Now => Environment.TickCount64;

    /// <summary>Restores a match that was waiting for the judge when the server ended.</summary>
    public void Restore(DisputedMatch disputed) => Add(new(this, Interlocked.Increment(ref lastId), disputed));

    public RunningMatch Begin(Player[] players, string[] lineUps, bool[] auto)
    {
        int id = Interlocked.Increment(ref lastId);
        RunningMatch match = new(this, id, (uint)RandomNumberGenerator.GetInt32(1, int.MaxValue), players, lineUps, auto);
        foreach (Player player in players) player.Match = match;
        Add(match);
        return match;
    }

    void Add(RunningMatch match)
    {
        lock (matches) matches.Add(match);
        matchStarted.Set();
    }

    /// <summary>Attaches a socket filter: the kernel drops datagrams that belong to no match, without waking this process.
    /// Otherwise a flood of invalid datagrams would take as much processor time as a hundred matches.</summary>
    void AttachFilter(ushort tag)
    {
        const int socketLevel = 1, attachFilter = 26;
        const ulong load = 0x28, udpHeaderSize = 8, ifEqual = 0x15, elseSkipNext = 1 << 24, take = 0x06, all = uint.MaxValue,
            none = 0;
        ulong[] program =
        [
            load | udpHeaderSize << 32, ifEqual | elseSkipNext | (ulong)BinaryPrimitives.ReverseEndianness(tag) << 32,
            take | all << 32, take | none << 32,
        ];
        GCHandle handle = GCHandle.Alloc(program, GCHandleType.Pinned);
        try
        {
            nint[] filter = [program.Length, handle.AddrOfPinnedObject()];
            socket.SetRawSocketOption(socketLevel, attachFilter, MemoryMarshal.AsBytes<nint>(filter));
        }
        // Without the filter, `Read` drops these datagrams, as on other systems.
        catch (SocketException) { }
        finally { handle.Free(); }
    }

    /// <summary>Opens a conversation, and returns its number. All datagrams with this number belong to this client.</summary>
    public uint OpenConversation(RunningMatch match, MatchClient client)
    {
        uint conversation = (uint)Interlocked.Increment(ref lastConversation) << 16 | conversationTag;
        conversations[conversation] = (match, client);
        return conversation;
    }

    public void CloseConversation(uint conversation) => conversations.TryRemove(conversation, out _);

    /// <summary>Sends a datagram. Errors are ignored, as KCP sends it again. `from`: the address of this computer to use; `null`:
    /// any.</summary>
    public void Send(ReadOnlySpan<byte> datagram, SocketAddress to, LocalAddress? from)
    {
        try
        {
            if (from?.Send(socket, datagram, to) != true) socket.SendTo(datagram, SocketFlags.None, to);
        }
        catch (SocketException) { }
    }

    void Read()
    {
        byte[] datagram = new byte[2048];
        SocketAddress from = new(socket.AddressFamily);
        while (!isStopping)
        {
            try
            {
                int length = socket.ReceiveFrom(datagram, SocketFlags.None, from);
                // Unknown senders get no answer.
                if (length is >= minDatagram and <= maxDatagram
                    && conversations.TryGetValue(BinaryPrimitives.ReadUInt32LittleEndian(datagram), out var found))
                    found.Match.Receive(found.Client, datagram.AsSpan(0, length), from);
                // Reading several datagrams per wake-up is cheaper: waking up for one costs more than processing it. On Windows
                // the sleep would take too long.
                if (!OperatingSystem.IsWindows() && socket.Available == 0) Thread.Sleep(1);
            }
            catch (SocketException) when (!isStopping) { }
            catch (Exception) when (isStopping) { return; }
            catch (Exception fault) { Log.Warn(default, $"Error in a datagram: {fault}"); }
        }
    }

    void RunMatches()
    {
        List<RunningMatch> current = [], ended = [];
        while (!isStopping)
        {
            lock (matches)
            {
                current.Clear();
                current.AddRange(matches);
            }
            if (current.Count == 0)
            {
                matchStarted.WaitOne();
                continue;
            }
            double next = double.MaxValue, time = Time;
            foreach (RunningMatch match in current)
            {
                try
                {
                    double due = match.Advance(time);
                    next = Math.Min(next, due);
                    if (match.IsDone) ended.Add(match);
                }
                catch (Exception fault)
                {
                    options.Log($"Error in match {match.Id}: {fault}");
                    match.Abandon();
                    ended.Add(match);
                }
            }
            foreach (RunningMatch match in ended)
            {
                lock (matches) matches.Remove(match);
                foreach (MatchClient client in match.Clients) client.Transport.Close();
                // Use another thread, as event handlers may wait for the disk: other matches must not.
                Task.Run(() => MatchEnded?.Invoke(match));
            }
            ended.Clear();
            // Batches may be a millisecond late: waiting for the exact time would take half a processor core.
            Thread.Sleep(Math.Clamp((int)Math.Ceiling(next - Time), 1, 50));
        }
    }

    /// <summary>Like `Now`, but with fractions of a millisecond.</summary>
    static double Time => Stopwatch.GetTimestamp() * 1000.0 / Stopwatch.Frequency;

    public void Dispose()
    {
        if (isStopping) return;
        isStopping = true;
        matchStarted.Set();
        socket.Dispose();
        readThread.Join();
        matchThread.Join();
        matchStarted.Dispose();
    }
}
