using System.Buffers.Binary;
using System.Text;

namespace LuaFramework;

/// <summary>A network message, for the game and for scripts: either empty, to be written, or received, to be read. Numbers are
/// little-endian; strings are preceded by their length in bytes.</summary>
public sealed class ByteBuffer
{
    byte[] bytes;
    int length, position;
    readonly bool isReadOnly;
    bool closed;

    public ByteBuffer() => bytes = new byte[32];

    /// <summary>Creates a message to read from an array, which is not copied. `null`: creates an empty message to
    /// write.</summary>
    public ByteBuffer(byte[]? data)
    {
        (bytes, length, isReadOnly) = (data ?? new byte[32], data?.Length ?? 0, data != null);
    }

    // Writing

    public void WriteByte(byte value) => Reserve(1)[0] = value;
    public void WriteShort(ushort value) => BinaryPrimitives.WriteUInt16LittleEndian(Reserve(2), value);
    public void WriteInt(int value) => BinaryPrimitives.WriteInt32LittleEndian(Reserve(4), value);
    public void WriteUInt(uint value) => BinaryPrimitives.WriteUInt32LittleEndian(Reserve(4), value);
    public void WriteLong(long value) => BinaryPrimitives.WriteInt64LittleEndian(Reserve(8), value);
    public void WriteFloat(float value) => BinaryPrimitives.WriteSingleLittleEndian(Reserve(4), value);
    public void WriteDouble(double value) => BinaryPrimitives.WriteDoubleLittleEndian(Reserve(8), value);

    public void WriteString(string value)
    {
        int count = Encoding.UTF8.GetByteCount(value);
        if (count > ushort.MaxValue) throw new ArgumentException($"A string of {count} bytes is too long for a message.");
        WriteShort((ushort)count);
        Encoding.UTF8.GetBytes(value, Reserve(count));
    }

    public void WriteBytes(byte[] value)
    {
        WriteInt(value.Length);
        WriteRawBytes(value);
    }

    public void WriteRawBytes(byte[] value) => value.CopyTo(Reserve(value.Length));
    public void WriteRawBytes(byte[] value, int size) => value.AsSpan(0, size).CopyTo(Reserve(size));
    public void WriteBuffer(byte[] value) => WriteBytes(value);
    public void WriteRawBuffer(byte[] value) => WriteRawBytes(value);

    Span<byte> Reserve(int count)
    {
        if (closed || isReadOnly) throw new InvalidOperationException("This message cannot be written to.");
        if (length + count > bytes.Length) Array.Resize(ref bytes, Math.Max(bytes.Length * 2, length + count));
        length += count;
        return bytes.AsSpan(length - count, count);
    }

    // Reading

    public byte ReadByte() => Take(1)[0];
    public ushort ReadShort() => BinaryPrimitives.ReadUInt16LittleEndian(Take(2));
    public int ReadInt() => BinaryPrimitives.ReadInt32LittleEndian(Take(4));
    public uint ReadUInt() => BinaryPrimitives.ReadUInt32LittleEndian(Take(4));
    public long ReadLong() => BinaryPrimitives.ReadInt64LittleEndian(Take(8));
    public float ReadFloat() => BinaryPrimitives.ReadSingleLittleEndian(Take(4));
    public double ReadDouble() => BinaryPrimitives.ReadDoubleLittleEndian(Take(8));

    /// <summary>Reads a text. If the message ends early, returns the part that has arrived.</summary>
    public string ReadString() => Encoding.UTF8.GetString(TakeUpTo(ReadShort()));
    public byte[] ReadBytes() => TakeUpTo(ReadInt()).ToArray();
    public byte[] ReadBuffer() => ReadBytes();
    /// <summary>Returns the whole message, regardless of the read position.</summary>
    public byte[] ReadRawBuffer() => ToBytes();

    /// <summary>Reads all remaining bytes.</summary>
    internal byte[] ReadRest() => TakeUpTo(length).ToArray();

    ReadOnlySpan<byte> Take(int count)
    {
        if (closed || !isReadOnly) throw new InvalidOperationException("This message cannot be read from.");
        if (count > length - position) throw new EndOfStreamException("The message ends too early.");
        position += count;
        return bytes.AsSpan(position - count, count);
    }

    ReadOnlySpan<byte> TakeUpTo(int count) =>
        count >= 0
            ? Take(Math.Min(count, length - position)) : throw new InvalidDataException("The length is negative.");

    // Whole message

    public byte[] ToBytes() => closed ? throw new ObjectDisposedException(nameof(ByteBuffer)) : bytes.AsSpan(0, length).ToArray();

    public void Flush()
    {
        if (closed || isReadOnly) throw new InvalidOperationException("This message cannot be written to.");
    }

    public void Close()
    {
        closed = true;
        bytes = [];
    }
}
