using System.Buffers.Binary;
using System.IO.Compression;
using System.Text.Json.Nodes;
using static Server.MatchProtocol;

namespace Server;

/// <summary>The messages that both clients of a match get in the same order: batches with the input of both players, and events
/// between them. All are recorded, so that a client that reconnects can quickly replay what it has missed.</summary>
sealed class MatchStream(MatchClient[] clients)
{
    /// <summary>Match time covered by one batch, in ms. Also the real time between two batches.</summary>
    public const double BatchDuration = StepsPerInput * StepDuration;
    /// <summary>Size of a record entry in bytes: six for the input of each player, as in the message. Entries for events begin
    /// with four bytes of 255, which is no valid input.</summary>
    public const int EntrySize = 12;

    byte[] record = new byte[EntrySize * 1024];

    /// <summary>Number of entries in the record.</summary>
    public int EntryCount { get; private set; }

    /// <summary>Adds a batch with the input of both players since the last one.</summary>
    public void AddInput()
    {
        Span<byte> message = stackalloc byte[2 + EntrySize];
        BinaryPrimitives.WriteUInt16LittleEndian(message, MessageId.Inputs);
        Span<byte> entry = message[2..];
        for (int i = 0; i < 2; i++)
        {
            var (input, mode) = clients[i].Input.Take();
            BinaryPrimitives.WriteInt32LittleEndian(entry[(6 * i)..], input & InputBits.All);
            BinaryPrimitives.WriteInt16LittleEndian(entry[(6 * i + 4)..], mode);
        }
        Add(message, entry);
    }

    /// <summary>Marks where play continues after a replay or a time-out.</summary>
    public void AddContinuation()
    {
        Span<byte> entry = stackalloc byte[EntrySize];
        entry.Fill(255);
        Add(ServerMessage.Of(MessageId.GoOn), entry);
    }

    /// <summary>Adds an event, scheduled for the same match time on both clients. `kind`: its code in the record.</summary>
    public void AddEvent(MatchClient client, int id, byte kind, JsonObject content)
    {
        // Don't trust the steps that clients report: they cannot be further than the input sent so far plus the few inputs that
        // they may predict.
        int step = Math.Min(Math.Max(clients[0].Input.Step, clients[1].Input.Step),
            (EntryCount + MaxPredictedInputs) * StepsPerInput);
        // Schedule the event a second later, as neither client has played that far.
        int time = step * StepDuration + 1000;
        content["side"] = client.Side;
        content["time"] = time;
        Span<byte> entry = [255, 255, 255, 255, (byte)client.Side, kind, 0, 0, 0, 0, 0, 0];
        BinaryPrimitives.WriteInt32LittleEndian(entry[6..], time);
        Add(ServerMessage.Of(id, content), entry);
    }

    void Add(ReadOnlySpan<byte> message, ReadOnlySpan<byte> entry)
    {
        if ((EntryCount + 1) * EntrySize > record.Length) Array.Resize(ref record, record.Length * 2);
        entry.CopyTo(record.AsSpan(EntryCount++ * EntrySize));
        foreach (MatchClient client in clients) client.Transport.Send(message);
    }

    /// <summary>Returns the record as messages. Each contains the total number of entries, and as many of them as fit.</summary>
    public IEnumerable<byte[]> GetRecord()
    {
        const int maxEntries = 2500;
        int from = 0;
        do
        {
            int count = Math.Min(maxEntries, EntryCount - from);
            byte[] content = new byte[4 + count * EntrySize];
            BinaryPrimitives.WriteInt32LittleEndian(content, EntryCount);
            record.AsSpan(from * EntrySize, count * EntrySize).CopyTo(content.AsSpan(4));
            yield return ServerMessage.Of(MessageId.Record, content);
            from += count;
        }
        while (from < EntryCount);
    }

    /// <summary>Returns the record in a compressed form, for `Restore`.</summary>
    public byte[] Pack()
    {
        MemoryStream packed = new();
        using (DeflateStream compressor = new(packed, CompressionLevel.Fastest))
            compressor.Write(record, 0, EntryCount * EntrySize);
        return packed.ToArray();
    }

    public void Restore(byte[] packed)
    {
        using DeflateStream decompressor = new(new MemoryStream(packed), CompressionMode.Decompress);
        MemoryStream content = new();
        decompressor.CopyTo(content);
        record = content.ToArray();
        EntryCount = record.Length / EntrySize;
    }
}
