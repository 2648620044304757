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

/// <summary>One line to a game: frames in, frames out. Until somebody has signed in it takes next to nothing.</summary>
sealed class Connection
{
    const int mostUnread = 512, mostUnreadBytes = 1 << 19, firstFrame = 2000;
    /// <summary>In ms.</summary>
    const int lastWords = 2000;
    static readonly TimeSpan longestWait = TimeSpan.FromMinutes(1);

    readonly ConnectionContext context;
    readonly ServerOptions options;
    readonly Channel<byte[]> outgoing =
        Channel.CreateBounded<byte[]>(new BoundedChannelOptions(mostUnread) { SingleReader = true });
    readonly Lock sending = new();
    MessageCipher? cipher;
    ushort sent;
    /// <summary>Results, each with the number of the message that told it.</summary>
    readonly Queue<(long Result, ushort Message)> told = [];
    int unread;
    /// <summary>Whoever still wants to say something says it to nobody.</summary>
    bool isOver;

    // How much he may still say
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

    /// <summary>Nobody on the way reads what is said here.</summary>
    public bool IsHidden => context.Features.Get<ITlsHandshakeFeature>() != null;
    /// <summary>The number of the last message that he has seen.</summary>
    public ushort Seen { get; private set; }
    public House House { get; }
    /// <summary>Where he has reached this computer.</summary>
    public OwnAddress? Called { get; }

    /// <summary>Null: not signed in.</summary>
    public Player? Player
    {
        get;
        set
        {
            field = value;
            context.Features.Get<Door.Line>()?.IsKnown();
        }
    }

    // How his matches have ended is kept until he has seen it

    /// <summary>The last message says it.</summary>
    public void Told(long result)
    {
        lock (told) told.Enqueue((result, sent));
    }

    public bool WasTold(long result)
    {
        lock (told) return told.Any(one => one.Result == result);
    }

    /// <summary>One that need not be kept any more.</summary>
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

    /// <summary>From now on both ways are encrypted, and every message carries its number.</summary>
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

    /// <summary>Lets out what was said before.</summary>
    public void CloseAfterSending() => outgoing.Writer.TryComplete();

    public async Task Run(Action<Connection, byte[]> receive)
    {
        Task writing = Write();
        try { await Read(receive); }
        catch (Exception fault) when (fault is not OutOfMemoryException)
        {
            // Whatever happened, only this line ends.
            if (!IsHisFault(fault)) options.Log($"A line: {fault}");
            else if (fault is InvalidDataException or JsonException or FormatException or CryptographicException)
                journal.Refuse(House, $"{Player?.Account.Code} {fault.Message}".Trim());
        }
        outgoing.Writer.TryComplete();
        // He may read the last words, but nobody waits for ever until he does.
        if (await Task.WhenAny(writing, Task.Delay(lastWords)) != writing) Close();
        await writing;
        lock (sending)
        {
            isOver = true;
            cipher?.Dispose();
        }
    }

    /// <summary>Damaged, hostile or simply gone.</summary>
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
                        throw new InvalidDataException("A message ends before its number.");
                    (body, Seen) = (message, (ushort)(low | high << 8));
                }
                int id = ServerMessage.IdOf(body);
                if (!MaySay(id)) throw new InvalidDataException("Too many messages.");
                // Nobody loses his line for saving often, and nobody else waits for him.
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

    /// <summary>The orders of a match come many times a second where UDP is closed; everything else is rare.</summary>
    bool MaySay(int id)
    {
        long now = Environment.TickCount64;
        double passed = (now - countedAt) / 1000.0;
        countedAt = now;
        words = Math.Min(options.MessagesAtOnce, words + passed * options.MessagesASecond);
        // What a slow line holds back comes all at once.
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
            if (!IsHisFault(fault)) options.Log($"A line: {fault}");
        }
        // Whoever still writes finds the line closed.
        outgoing.Writer.TryComplete();
        await output.CompleteAsync();
    }
}
