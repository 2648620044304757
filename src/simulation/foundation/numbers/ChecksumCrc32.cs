/*
 * Turns text into bytes with an encoding, UTF-8 by default, and folds each byte into a running
 * checksum through a 256-entry table that is built once.
 */
using System.Text;

namespace Simulation;

/// <summary>Standard CRC-32, as used in zip files. Gives the same value on every machine.</summary>
static class ChecksumCrc32
{
    static readonly uint[] Table = BuildTable();

    public static uint Compute(string text) => ComputeWithEncoding(text, Encoding.UTF8);

    public static uint ComputeWithEncoding(string text, Encoding encoding)
    {
        // This is the worst case, so GetBytes cannot run out of room. In UTF-8, 340 characters
        // give (340 + 1) * 3 = 1023 and stay on the stack; 341 go to the heap.
        int size = encoding.GetMaxByteCount(text.Length);
        Span<byte> bytes = size <= 1024 ? stackalloc byte[1024] : new byte[size];
        return ComputeBytes(bytes[..encoding.GetBytes(text, bytes)]);
    }

    public static uint ComputeBytes(ReadOnlySpan<byte> bytes)
    {
        uint value = uint.MaxValue;
        foreach (byte b in bytes)
            value = Table[(byte)(b ^ value)] ^ value >> 8;
        return ~value;
    }

    static uint[] BuildTable()
    {
        var table = new uint[256];
        for (uint i = 0; i < table.Length; i++)
        {
            uint entry = i;
            for (int bit = 0; bit < 8; bit++)
                entry = (entry & 1) != 0 ? entry >> 1 ^ 0xEDB88320 : entry >> 1;
            table[i] = entry;
        }
        return table;
    }
}
