using System.Buffers.Binary;
using System.Numerics;
using System.Security.Cryptography;

namespace Server;

/// <summary>Authenticates datagrams: everybody on the same WLAN can read those of a match, but only the two ends can send valid
/// ones. Each datagram ends with its number and the SipHash-2-4 of everything before that, which takes a twentieth of the time of
/// the hashes in TLS. Both ends get the key over the encrypted connection.</summary>
public sealed class DatagramSeal
{
    public const int Size = 12, KeySize = 16;

    readonly ulong key0, key1;
    readonly bool isServer;
    int lastSent;
    uint lastReceived;

    public DatagramSeal(ReadOnlySpan<byte> key, bool isServer)
    {
        key0 = BinaryPrimitives.ReadUInt64LittleEndian(key);
        key1 = BinaryPrimitives.ReadUInt64LittleEndian(key[8..KeySize]);
        this.isServer = isServer;
    }

    public static byte[] NewKey() => RandomNumberGenerator.GetBytes(KeySize);

    /// <summary>Adds number and hash after the first `length` bytes, and returns the new length. Thread-safe.</summary>
    public int Close(Span<byte> datagram, int length)
    {
        BinaryPrimitives.WriteUInt32LittleEndian(datagram[length..], (uint)Interlocked.Increment(ref lastSent));
        BinaryPrimitives.WriteUInt64LittleEndian(datagram[(length + 4)..], Hash(datagram[..(length + 4)], isServer));
        return length + Size;
    }

    /// <summary>Removes number and hash. Returns false if the datagram does not come from the other end. `isFresh`: it is not a
    /// copy of an earlier datagram, so its source address is that of the other end.</summary>
    public bool Open(ref ReadOnlySpan<byte> datagram, out bool isFresh)
    {
        isFresh = false;
        if (datagram.Length < Size) return false;
        if (Hash(datagram[..^8], !isServer) != BinaryPrimitives.ReadUInt64LittleEndian(datagram[^8..])) return false;
        uint number = BinaryPrimitives.ReadUInt32LittleEndian(datagram[^Size..]);
        isFresh = number > lastReceived;
        if (isFresh) lastReceived = number;
        datagram = datagram[..^Size];
        return true;
    }

    /// <summary>Returns the hash of a datagram in one direction. Each direction has a key of its own, so that no datagram can be
    /// sent back to its sender.</summary>
    ulong Hash(ReadOnlySpan<byte> bytes, bool fromServer) => SipHash(fromServer ? ~key0 : key0, key1, bytes);

    internal static ulong SipHash(ulong key0, ulong key1, ReadOnlySpan<byte> bytes)
    {
        ulong a = key0 ^ 0x736f6d6570736575, b = key1 ^ 0x646f72616e646f6d, c = key0 ^ 0x6c7967656e657261,
            d = key1 ^ 0x7465646279746573, last = (ulong)bytes.Length << 56;
        for (; bytes.Length >= 8; bytes = bytes[8..]) Add(BinaryPrimitives.ReadUInt64LittleEndian(bytes));
        for (int i = 0; i < bytes.Length; i++) last |= (ulong)bytes[i] << 8 * i;
        Add(last);
        c ^= 0xff;
        for (int i = 0; i < 4; i++) Round();
        return a ^ b ^ c ^ d;

        void Add(ulong word)
        {
            d ^= word;
            Round();
            Round();
            a ^= word;
        }

        void Round()
        {
            a += b;
            b = BitOperations.RotateLeft(b, 13) ^ a;
            a = BitOperations.RotateLeft(a, 32);
            c += d;
            d = BitOperations.RotateLeft(d, 16) ^ c;
            a += d;
            d = BitOperations.RotateLeft(d, 21) ^ a;
            c += b;
            b = BitOperations.RotateLeft(b, 17) ^ c;
            c = BitOperations.RotateLeft(c, 32);
        }
    }
}
