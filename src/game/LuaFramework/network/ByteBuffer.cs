using System.Buffers.Binary;
using System.Text;

namespace LuaFramework;

/// <summary>A network message, for the game and for scripts: either empty, to be written, or received, to be read. Numbers are
/// little-endian; strings are preceded by their length in bytes.</summary>
public sealed class ByteBuffer
{
    byte[] bytes;
    int length, position;
    readonly bool reads;
    bool closed;

    public ByteBuffer() => bytes = new byte[32];

    /// <summary>Reads the array without copying it. Null creates an empty message to write.</summary>
    public ByteBuffer(byte[]? data)
    {
        (bytes, length, reads) = (data ?? new byte[32], data?.Length ?? 0, data != null);
    }

    // Writing

    public void WriteByte(byte value) => Room(1)[0] = value;
    public void WriteShort(ushort value) => BinaryPrimitives.WriteUInt16LittleEndian(Room(2), value);
    public void WriteInt(int value) => BinaryPrimitives.WriteInt32LittleEndian(Room(4), value);
    public void WriteUInt(uint value) => BinaryPrimitives.WriteUInt32LittleEndian(Room(4), value);
    public void WriteLong(long value) => BinaryPrimitives.WriteInt64LittleEndian(Room(8), value);
    public void WriteFloat(float value) => BinaryPrimitives.WriteSingleLittleEndian(Room(4), value);
    public void WriteDouble(double value) => BinaryPrimitives.WriteDoubleLittleEndian(Room(8), value);

    public void WriteString(string value)
    {
        int count = Encoding.UTF8.GetByteCount(value);
        if (count > ushort.MaxValue) throw new ArgumentException($"A string of {count} bytes is too long for a message.");
        WriteShort((ushort)count);
        Encoding.UTF8.GetBytes(value, Room(count));
    }

    public void WriteBytes(byte[] value)
    {
        WriteInt(value.Length);
        WriteRawBytes(value);
    }

    public void WriteRawBytes(byte[] value) => value.CopyTo(Room(value.Length));
    public void WriteRawBytes(byte[] value, int size) => value.AsSpan(0, size).CopyTo(Room(size));
    public void WriteBuffer(byte[] value) => WriteBytes(value);
    public void WriteRawBuffer(byte[] value) => WriteRawBytes(value);

    Span<byte> Room(int count)
    {
        if (closed || reads) throw new InvalidOperationException("This message cannot be written to.");
        if (length + count > bytes.Length) Array.Resize(ref bytes, Math.Max(bytes.Length * 2, length + count));
        length += count;
        return bytes.AsSpan(length - count, count);
    }

    // Reading

    public byte ReadByte() => Next(1)[0];
    public ushort ReadShort() => BinaryPrimitives.ReadUInt16LittleEndian(Next(2));
    public int ReadInt() => BinaryPrimitives.ReadInt32LittleEndian(Next(4));
    public uint ReadUInt() => BinaryPrimitives.ReadUInt32LittleEndian(Next(4));
    public long ReadLong() => BinaryPrimitives.ReadInt64LittleEndian(Next(8));
    public float ReadFloat() => BinaryPrimitives.ReadSingleLittleEndian(Next(4));
    public double ReadDouble() => BinaryPrimitives.ReadDoubleLittleEndian(Next(8));

    /// <summary>If the message ends early, returns what is left of it.</summary>
    public string ReadString() => Encoding.UTF8.GetString(UpTo(ReadShort()));
    public byte[] ReadBytes() => UpTo(ReadInt()).ToArray();
    public byte[] ReadBuffer() => ReadBytes();
    /// <summary>The whole message, regardless of the read position.</summary>
    public byte[] ReadRawBuffer() => ToBytes();

    /// <summary>All bytes not read yet.</summary>
    internal byte[] ReadRest() => UpTo(length).ToArray();

    ReadOnlySpan<byte> Next(int count)
    {
        if (closed || !reads) throw new InvalidOperationException("This message cannot be read from.");
        if (count > length - position) throw new EndOfStreamException("The message ends too early.");
        position += count;
        return bytes.AsSpan(position - count, count);
    }

    ReadOnlySpan<byte> UpTo(int count) =>
        count >= 0
            ? Next(Math.Min(count, length - position)) : throw new InvalidDataException("The length is negative.");

    // Whole message

    public byte[] ToBytes() => closed ? throw new ObjectDisposedException(nameof(ByteBuffer)) : bytes.AsSpan(0, length).ToArray();

    public void Flush()
    {
        if (closed || reads) throw new InvalidOperationException("This message cannot be written to.");
    }

    public void Close()
    {
        closed = true;
        bytes = [];
    }
}
