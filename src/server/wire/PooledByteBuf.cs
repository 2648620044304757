using System.Buffers.Binary;
using System.Numerics;

namespace Server;

/// <summary>A byte buffer with one index for reading and one for writing. Released buffers are reused, so that the messages and
/// datagrams of a match allocate no memory.</summary>
public sealed class PooledByteBuf
{
    const int maxPooled = 200;
    static readonly List<PooledByteBuf> pool = new(maxPooled);

    byte[] array;
    int writerIndex;
    readonly bool pooled;
    bool released;

    PooledByteBuf(int capacity, bool pooled)
    {
        array = new byte[capacity];
        this.pooled = pooled;
    }

    /// <summary>Returns an empty buffer, which grows when needed. One from the pool may have another capacity than
    /// requested.</summary>
    public static PooledByteBuf Allocate(int capacity, bool fromPool)
    {
        if (!fromPool) return new PooledByteBuf(capacity, false);
        lock (pool)
        {
            if (pool.Count == 0) return new PooledByteBuf(capacity, true);
            PooledByteBuf last = pool[^1];
            pool.RemoveAt(pool.Count - 1);
            last.released = false;
            return last;
        }
    }

    /// <summary>Returns the buffer to the pool. Must be called when it is no longer used; further calls have no effect.</summary>
    public void Release()
    {
        lock (pool)
        {
            if (released) return;
            released = true;
            Clear();
            if (pooled && pool.Count < maxPooled) pool.Add(this);
            else array = [];
        }
    }

    public void Clear() => ReaderIndex = writerIndex = 0;

    /// <summary>Index of the first byte that has not been read.</summary>
    public int ReaderIndex { get; private set; }
    public int ReadableBytes => writerIndex - ReaderIndex;
    /// <summary>The underlying array.</summary>
    public byte[] RawBuffer => array;
    public ReadOnlySpan<byte> Readable => array.AsSpan(ReaderIndex, ReadableBytes);
    public byte[] ToArray() => Readable.ToArray();

    public void WriteBytes(ReadOnlySpan<byte> source) => source.CopyTo(Grow(source.Length));

    public void WriteByte(byte value) => Grow(1)[0] = value;
    public void WriteShort(short value) => BinaryPrimitives.WriteInt16LittleEndian(Grow(2), value);
    public void WriteUShort(ushort value) => BinaryPrimitives.WriteUInt16LittleEndian(Grow(2), value);
    public void WriteInt(int value) => BinaryPrimitives.WriteInt32LittleEndian(Grow(4), value);
    public void WriteUInt(uint value) => BinaryPrimitives.WriteUInt32LittleEndian(Grow(4), value);
    public void WriteFloat(float value) => BinaryPrimitives.WriteSingleLittleEndian(Grow(4), value);

    Span<byte> Grow(int count)
    {
        int needed = writerIndex + count;
        if (needed > array.Length)
        {
            int capacity = GetLargerCapacity(array.Length);
            Array.Resize(ref array, capacity >= needed ? capacity : GetLargerCapacity(needed));
        }
        Span<byte> target = array.AsSpan(writerIndex, count);
        writerIndex = needed;
        return target;
    }

    static int GetLargerCapacity(int capacity) => capacity == 0 ? 2 : (int)BitOperations.RoundUpToPowerOf2((uint)capacity) * 2;
}
