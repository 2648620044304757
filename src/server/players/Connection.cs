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
    const int maxPendingMessages = 512, maxPendingBytes = 1 << 19, maxFirstFrame = 2000;
    /// <summary>Time to send the last messages before the connection is closed, in ms.</summary>
    const int closeTimeout = 2000;
    static readonly TimeSpan maxDelay = TimeSpan.FromMinutes(1);

    readonly ConnectionContext context;
    readonly ServerOptions options;
    readonly Channel<byte[]> outgoing =
        Channel.CreateBounded<byte[]>(new BoundedChannelOptions(maxPendingMessages) { SingleReader = true });
    readonly Lock sending = new();
    MessageCipher? cipher;
    ushort lastSent;
    /// <summary>IDs of the match results that were sent.</summary>
    readonly HashSet<long> sentResults = [];
    /// <summary>Those that the client has not received yet, each with the number of the message that contained it.</summary>
    readonly Queue<(long Result, ushort Message)> pendingResults = [];
    int pendingBytes;
    /// <summary>Whether the connection is closed: then anything sent is dropped.</summary>
    bool isClosed;

    // Rate limits
    readonly TokenBucket messages;
    /// <summary>Rate limit for match input. Allows bursts, as a slow connection may deliver delayed input all at once.</summary>
    readonly TokenBucket inputs = new(3 * ClientInput.MaxPerSecond, ClientInput.MaxPerSecond);
    readonly RateLimiter requests;
    readonly OperatorLog log;

    public Connection(ConnectionContext context, ServerOptions options, OperatorLog log, RateLimiter requests)
    {
        this.context = context;
        this.options = options;
        this.log = log;
        messages = new(options.MessageBurst, options.MessagesPerSecond);
        this.requests = requests;
        Network = ClientNetwork.Of(context);
        LocalAddress = context.LocalEndPoint is IPEndPoint own ? new(own.Address) : null;
    }

    /// <summary>Whether the connection is encrypted with TLS.</summary>
    public bool HasTls => context.Features.Get<ITlsHandshakeFeature>() != null;
    /// <summary>Number of the last message that the client has received.</summary>
    public ushort LastReceived { get; private set; }
    public ClientNetwork Network { get; }
    /// <summary>The address of this computer that the client has connected to.</summary>
    public LocalAddress? LocalAddress { get; }

    /// <summary>`null`: not signed in.</summary>
    public Player? Player
    {
        get;
        set
        {
            field = value;
            context.Features.Get<ConnectionLimiter.Slot>()?.OnSignedIn();
        }
    }

    // Match results are stored until the client has received them

    /// <summary>Sends the match result with this ID, unless this connection has sent it before.</summary>
    public void SendResult(long result, byte[] message)
    {
        lock (sending)
        {
            if (sentResults.Contains(result)) return;
            Send(message);
            MarkSent(result);
        }
    }

    /// <summary>Remembers that the match result with this ID was sent, in the last message or before.</summary>
    public void MarkSent(long result)
    {
        lock (sending)
            if (sentResults.Add(result)) pendingResults.Enqueue((result, lastSent));
    }

    /// <summary>Returns the ID of a match result that the client has received, so that it need not be stored any more.</summary>
    public bool TryTakeReceived(out long result)
    {
        lock (sending)
        {
            bool isReceived = pendingResults.TryPeek(out var next) && (short)(LastReceived - next.Message) >= 0;
            result = next.Result;
            if (isReceived) pendingResults.Dequeue();
            return isReceived;
        }
    }

    /// <summary>Encrypts both directions from now on, and numbers every message.</summary>
    public void BeginEncrypt(string key) => cipher = new MessageCipher(Encoding.ASCII.GetBytes(key));

    public void Send(int id, JsonObject content) => Send(ServerMessage.Of(id, content));

    public void Send(ReadOnlySpan<byte> message)
    {
        lock (sending)
        {
            if (isClosed) return;
            byte[] body;
            if (cipher == null) body = message.ToArray();
            else
            {
                Span<byte> numbered = message.Length < 1024 ? stackalloc byte[message.Length + 2] : new byte[message.Length + 2];
                message.CopyTo(numbered);
                BinaryPrimitives.WriteUInt16LittleEndian(numbered[message.Length..], ++lastSent);
                body = cipher.DesEncode(numbered);
            }
            if (Interlocked.Add(ref pendingBytes, body.Length) > maxPendingBytes
                || !outgoing.Writer.TryWrite(FrameReader.Frame(body)))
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
            if (!IsClientError(fault)) options.Log($"Error on a connection: {fault}");
            else if (fault is InvalidDataException or JsonException or FormatException or CryptographicException)
                log.ReportRefusal(Network, $"{Player?.Account.Code} {fault.Message}".Trim());
        }
        outgoing.Writer.TryComplete();
        // The client can still read the last messages, but only for a limited time.
        if (await Task.WhenAny(writing, Task.Delay(closeTimeout)) != writing) Close();
        await writing;
        lock (sending)
        {
            isClosed = true;
            cipher?.Dispose();
        }
    }

    /// <summary>Whether the client caused the error: by damaged or hostile data, or by disconnecting.</summary>
    static bool IsClientError(Exception fault) => fault is IOException or OperationCanceledException or InvalidDataException
        or JsonException or FormatException or CryptographicException;

    async Task Read(Action<Connection, byte[]> receive)
    {
        FrameReader frames = new() { Limit = maxFirstFrame };
        using var timeout = CancellationTokenSource.CreateLinkedTokenSource(context.ConnectionClosed);
        timeout.CancelAfter(TimeSpan.FromSeconds(options.FirstMessageTimeout));
        while (true)
        {
            ReadResult read = await context.Transport.Input.ReadAsync(timeout.Token);
            foreach (ReadOnlyMemory<byte> part in read.Buffer) frames.Append(part.Span);
            context.Transport.Input.AdvanceTo(read.Buffer.End);
            while (frames.Next() is { } body)
            {
                if (cipher != null)
                {
                    if (cipher.DesDecode(body) is not [.. var message, var low, var high])
                        throw new InvalidDataException("A message has no number.");
                    body = message;
                    LastReceived = (ushort)(low | high << 8);
                }
                int id = ServerMessage.IdOf(body);
                if (!IsWithinLimits(id)) throw new InvalidDataException("Too many messages.");
                // Frequent requests do not end the connection: they are delayed, and other clients are not.
                if (id is MessageId.Invite or >= MessageId.LoadClub
                    && requests.Reserve(Network, maxDelay) is { Ticks: > 0 } wait)
                    await Task.Delay(wait, timeout.Token);
                receive(this, body);
                if (Player == null) continue;
                frames.Limit = FrameReader.MaxBytes;
                timeout.CancelAfter(TimeSpan.FromSeconds(options.ConnectionTimeout));
            }
            if (read.IsCompleted) return;
        }
    }

    /// <summary>Whether the client may send a message with this ID now. If UDP is blocked, match input arrives many times per
    /// second; all other messages are rare.</summary>
    bool IsWithinLimits(int id)
    {
        long now = Environment.TickCount64;
        if (id == MessageId.Input) return inputs.TryTake(now);
        return id >= MessageId.LoadClub || messages.TryTake(now);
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
                Interlocked.Add(ref pendingBytes, -written);
            }
        }
        catch (Exception fault) when (fault is not OutOfMemoryException)
        {
            if (!IsClientError(fault)) options.Log($"Error on a connection: {fault}");
        }
        // From now on, writers find the channel closed.
        outgoing.Writer.TryComplete();
        await output.CompleteAsync();
    }
}
