using System.Text;

namespace Game;

/// <summary>CRC-16/ARC checksum.</summary>
public static class Crc16
{
    static readonly ushort[] table = CreateTable();

    static ushort[] CreateTable()
    {
        ushort[] entries = new ushort[256];
        for (int i = 0; i < entries.Length; i++)
        {
            int value = i;
            for (int bit = 0; bit < 8; bit++) value = (value & 1) != 0 ? value >> 1 ^ 0xA001 : value >> 1;
            entries[i] = (ushort)value;
        }
        return entries;
    }

    public static ushort Compute(ReadOnlySpan<byte> bytes)
    {
        ushort crc = 0;
        foreach (byte next in bytes) crc = (ushort)(crc >> 8 ^ table[(crc ^ next) & 0xFF]);
        return crc;
    }

    public static ushort Compute(string text) => Compute(text, Encoding.UTF8);
    public static ushort Compute(string text, Encoding encoding) => Compute(encoding.GetBytes(text));
}
