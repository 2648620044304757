using System.Buffers.Binary;

namespace Server;

/// <summary>Splits a stream of bytes into messages, each of which is preceded by its length in network byte order.</summary>
public sealed class FrameReader
{
    public const int MaxBytes = short.MaxValue;

    byte[] received = new byte[1024];
    int start, end;

    /// <summary>Maximum length of a message: longer ones end the stream. Clients that have not signed in get a lower
    /// limit.</summary>
    public int Limit { get; set; } = MaxBytes;

    public void Append(ReadOnlySpan<byte> bytes)
    {
        if (end + bytes.Length > received.Length)
        {
            int unread = end - start;
            byte[] buffer = unread + bytes.Length > received.Length ? new byte[(unread + bytes.Length) * 2] : received;
            received.AsSpan(start, unread).CopyTo(buffer);
            (received, start, end) = (buffer, 0, unread);
        }
        bytes.CopyTo(received.AsSpan(end));
        end += bytes.Length;
    }

    /// <summary>Returns the next message, or `null` if it is not complete. Throws if the stream is invalid.</summary>
    public byte[]? Next()
    {
        if (end - start < 2) return null;
        int length = BinaryPrimitives.ReadInt16BigEndian(received.AsSpan(start));
        if (length <= 0 || length > Limit) throw new InvalidDataException($"A message cannot have {length} bytes.");
        if (end - start - 2 < length) return null;
        byte[] body = received.AsSpan(start + 2, length).ToArray();
        start += 2 + length;
        if (start == end) start = end = 0;
        return body;
    }

    public static byte[] Frame(ReadOnlySpan<byte> body)
    {
        if (body.Length is 0 or > MaxBytes)
            throw new ArgumentException($"A message must have 1 to {MaxBytes} bytes, not {body.Length}.");
        byte[] frame = new byte[2 + body.Length];
        BinaryPrimitives.WriteInt16BigEndian(frame, (short)body.Length);
        body.CopyTo(frame.AsSpan(2));
        return frame;
    }
}
