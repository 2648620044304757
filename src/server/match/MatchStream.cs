using System.Buffers.Binary;
using System.IO.Compression;

namespace Server;

/// <summary>All input batches of a match, which a reconnecting client replays in a moment.</summary>
sealed class MatchRecord
{
    public const int BatchSize = 12;

    byte[] bytes = new byte[BatchSize * 1024];

    public int Count { get; private set; }

    public MatchRecord() { }

    public MatchRecord(byte[] packed)
    {
        using DeflateStream decompressor = new(new MemoryStream(packed), CompressionMode.Decompress);
        MemoryStream content = new();
        decompressor.CopyTo(content);
        bytes = content.ToArray();
        Count = bytes.Length / BatchSize;
    }

    public void Add(ReadOnlySpan<byte> batch)
    {
        if ((Count + 1) * BatchSize > bytes.Length) Array.Resize(ref bytes, bytes.Length * 2);
        batch.CopyTo(bytes.AsSpan(Count++ * BatchSize));
    }

    /// <summary>Returns the record as messages. Each contains the total number of batches, and as many of them as fit.</summary>
    public IEnumerable<byte[]> Messages()
    {
        const int maxBatches = 2500;
        int from = 0;
        do
        {
            int count = Math.Min(maxBatches, Count - from);
            byte[] content = new byte[4 + count * BatchSize];
            BinaryPrimitives.WriteInt32LittleEndian(content, Count);
            bytes.AsSpan(from * BatchSize, count * BatchSize).CopyTo(content.AsSpan(4));
            yield return ServerMessage.Of(MessageId.Record, content);
            from += count;
        }
        while (from < Count);
    }

    public byte[] Pack()
    {
        MemoryStream packed = new();
        using (DeflateStream compressor = new(packed, CompressionLevel.Fastest)) compressor.Write(bytes, 0, Count * BatchSize);
        return packed.ToArray();
    }
}
