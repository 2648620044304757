using System.Text;

namespace Game;

/// <summary>CRC-16/ARC checksum.</summary>
public static class Crc16
{
    static readonly ushort[] table = MakeTable();

    static ushort[] MakeTable()
    {
        ushort[] made = new ushort[256];
        for (int i = 0; i < made.Length; i++)
        {
            int value = i;
            for (int bit = 0; bit < 8; bit++) value = (value & 1) != 0 ? value >> 1 ^ 0xA001 : value >> 1;
            made[i] = (ushort)value;
        }
        return made;
    }

    public static ushort Compute(ReadOnlySpan<byte> bytes)
    {
        ushort crc = 0;
        foreach (byte one in bytes) crc = (ushort)(crc >> 8 ^ table[(crc ^ one) & 0xFF]);
        return crc;
    }

    public static ushort Compute(string text) => Compute(text, Encoding.UTF8);
    public static ushort Compute(string text, Encoding encoding) => Compute(encoding.GetBytes(text));
}
