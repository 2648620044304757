using System.Buffers;
using System.Buffers.Binary;
using System.IO.Pipelines;
using System.Net;
using System.Security.Cryptography;
using System.Text;
using System.Text.Json;
using System.Text.Json.Nodes;
using System.Threading.Channels;
using Microsoft.AspNetCore.Connections;
using Microsoft.AspNetCore.Connections.Features;

namespace Server;

/// <summary>The TCP connection of a game, which exchanges messages. It needs next to no memory until the client has signed
/// in.</summary>
sealed class Connection
{
    const int mostUnread = 512, mostUnreadBytes = 1 << 19, firstFrame = 2000;
    /// <summary>Time to send the last messages before the connection is closed, in ms.</summary>
    const int lastWords = 2000;
    static readonly TimeSpan longestWait = TimeSpan.FromMinutes(1);

    readonly ConnectionContext context;
    readonly ServerOptions options;
    readonly Channel<byte[]> outgoing =
        Channel.CreateBounded<byte[]>(new BoundedChannelOptions(mostUnread) { SingleReader = true });
    readonly Lock sending = new();
    MessageCipher? cipher;
    ushort sent;
    /// <summary>Match results that were sent, each with the number of its message.</summary>
    readonly Queue<(long Result, ushort Message)> told = [];
    int unread;
    /// <summary>From then on, anything sent is dropped.</summary>
    bool isOver;

    // Rate limits
    double words;
    long countedAt = Environment.TickCount64;
    double orders = 2 * MatchSide.OrdersASecond;
    readonly Journal journal;
    readonly Allowance requests;

    public Connection(ConnectionContext context, ServerOptions options, Journal journal, Allowance requests)
    {
        this.context = context;
        this.options = options;
        this.journal = journal;
        words = options.MessagesAtOnce;
        this.requests = requests;
        House = House.Of(context);
        Called = context.LocalEndPoint is IPEndPoint own ? new(own.Address) : null;
    }

    /// <summary>Whether the connection is encrypted with TLS.</summary>
    public bool IsHidden => context.Features.Get<ITlsHandshakeFeature>() != null;
    /// <summary>Number of the last message that the client has received.</summary>
    public ushort Seen { get; private set; }
    public House House { get; }
    /// <summary>The address of this computer that the client has connected to.</summary>
    public OwnAddress? Called { get; }

    /// <summary>`null`: not signed in.</summary>
    public Player? Player
    {
        get;
        set
        {
            field = value;
            context.Features.Get<Door.Line>()?.IsKnown();
        }
    }

    // Match results are stored until the client has received them

    /// <summary>Call this after the message with the result.</summary>
    public void Told(long result)
    {
        lock (told) told.Enqueue((result, sent));
    }

    public bool WasTold(long result)
    {
        lock (told) return told.Any(one => one.Result == result);
    }

    /// <summary>Returns a result that the client has received, so that it need not be stored any more.</summary>
    public bool HasSeen(out long result)
    {
        lock (told)
        {
            bool seen = told.TryPeek(out var next) && (short)(Seen - next.Message) >= 0;
            result = next.Result;
            if (seen) told.Dequeue();
            return seen;
        }
    }

    /// <summary>From now on, both directions are encrypted and every message carries its number.</summary>
    public void BeginEncrypt(string key) => cipher = new MessageCipher(Encoding.ASCII.GetBytes(key));

    public void Send(int id, JsonObject content) => Send(ServerMessage.Of(id, content));

    public void Send(ReadOnlySpan<byte> message)
    {
        lock (sending)
        {
            if (isOver) return;
            byte[] body;
            if (cipher == null) body = message.ToArray();
            else
            {
                Span<byte> numbered = message.Length < 1024 ? stackalloc byte[message.Length + 2] : new byte[message.Length + 2];
                message.CopyTo(numbered);
                BinaryPrimitives.WriteUInt16LittleEndian(numbered[message.Length..], ++sent);
                body = cipher.DesEncode(numbered);
            }
            if (Interlocked.Add(ref unread, body.Length) > mostUnreadBytes || !outgoing.Writer.TryWrite(FrameReader.Frame(body)))
                Close();
        }
    }

    public void Close() => context.Abort();

    /// <summary>Closes the connection once all pending messages are sent.</summary>
    public void CloseAfterSending() => outgoing.Writer.TryComplete();

    public async Task Run(Action<Connection, byte[]> receive)
    {
        Task writing = Write();
        try { await Read(receive); }
        catch (Exception fault) when (fault is not OutOfMemoryException)
        {
            // Whatever happened, only this connection ends.
            if (!IsHisFault(fault)) options.Log($"Error on a connection: {fault}");
            else if (fault is InvalidDataException or JsonException or FormatException or CryptographicException)
                journal.Refuse(House, $"{Player?.Account.Code} {fault.Message}".Trim());
        }
        outgoing.Writer.TryComplete();
        // The client can still read the last messages, but only for a limited time.
        if (await Task.WhenAny(writing, Task.Delay(lastWords)) != writing) Close();
        await writing;
        lock (sending)
        {
            isOver = true;
            cipher?.Dispose();
        }
    }

    /// <summary>Whether the client caused the error: by damaged or hostile data, or by disconnecting.</summary>
    static bool IsHisFault(Exception fault) => fault is IOException or OperationCanceledException or InvalidDataException
        or JsonException or FormatException or CryptographicException;

    async Task Read(Action<Connection, byte[]> receive)
    {
        FrameReader frames = new() { Limit = firstFrame };
        using var patience = CancellationTokenSource.CreateLinkedTokenSource(context.ConnectionClosed);
        patience.CancelAfter(TimeSpan.FromSeconds(options.FirstMessageWithin));
        while (true)
        {
            ReadResult read = await context.Transport.Input.ReadAsync(patience.Token);
            foreach (ReadOnlyMemory<byte> part in read.Buffer) frames.Append(part.Span);
            context.Transport.Input.AdvanceTo(read.Buffer.End);
            while (frames.Next() is { } body)
            {
                if (cipher != null)
                {
                    if (cipher.DesDecode(body) is not [.. var message, var low, var high])
                        throw new InvalidDataException("A message has no number.");
                    (body, Seen) = (message, (ushort)(low | high << 8));
                }
                int id = ServerMessage.IdOf(body);
                if (!MaySay(id)) throw new InvalidDataException("Too many messages.");
                // Frequent requests do not end the connection: they are delayed, and other clients are not.
                if (id is MessageId.Invite or >= MessageId.LoadClub
                    && requests.TakeLater(House, longestWait) is { Ticks: > 0 } wait)
                    await Task.Delay(wait, patience.Token);
                receive(this, body);
                if (Player == null) continue;
                frames.Limit = FrameReader.MostBytes;
                patience.CancelAfter(TimeSpan.FromSeconds(options.SilenceEndsLine));
            }
            if (read.IsCompleted) return;
        }
    }

    /// <summary>If UDP is blocked, match input arrives many times per second; all other messages are rare.</summary>
    bool MaySay(int id)
    {
        long now = Environment.TickCount64;
        double passed = (now - countedAt) / 1000.0;
        countedAt = now;
        words = Math.Min(options.MessagesAtOnce, words + passed * options.MessagesASecond);
        // A slow connection may deliver delayed input all at once.
        orders = Math.Min(3 * MatchSide.OrdersASecond, orders + passed * MatchSide.OrdersASecond);
        if (id == MessageId.Input) return --orders > 0;
        return id >= MessageId.LoadClub || --words > 0;
    }

    async Task Write()
    {
        PipeWriter output = context.Transport.Output;
        try
        {
            while (await outgoing.Reader.WaitToReadAsync())
            {
                int written = 0;
                while (outgoing.Reader.TryRead(out byte[]? frame))
                {
                    output.Write(frame);
                    written += frame.Length - 2;
                }
                if ((await output.FlushAsync()).IsCompleted) break;
                Interlocked.Add(ref unread, -written);
            }
        }
        catch (Exception fault) when (fault is not OutOfMemoryException)
        {
            if (!IsHisFault(fault)) options.Log($"Error on a connection: {fault}");
        }
        // From now on, writers find the channel closed.
        outgoing.Writer.TryComplete();
        await output.CompleteAsync();
    }
}
