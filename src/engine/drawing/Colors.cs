using System.Globalization;

namespace Engine;

/// <summary>Colours in text form: red, #c33, #cc3333, #cc333380.</summary>
public static class Colors
{
    static readonly Dictionary<string, uint> named = new(StringComparer.OrdinalIgnoreCase)
    {
        ["white"] = 0xffffffff, ["black"] = 0x000000ff, ["red"] = 0xff0000ff, ["green"] = 0x008000ff, ["blue"] = 0x0000ffff,
        ["yellow"] = 0xffeb04ff, ["orange"] = 0xffa500ff, ["gray"] = 0x808080ff, ["grey"] = 0x808080ff, ["cyan"] = 0x00ffffff,
        ["magenta"] = 0xff00ffff, ["purple"] = 0x800080ff, ["brown"] = 0xa52a2aff, ["lime"] = 0x00ff00ff, ["clear"] = 0,
    };

    public static bool TryParse(ReadOnlySpan<char> text, out Color color)
    {
        text = text.Trim();
        color = Color.One;
        if (named.GetAlternateLookup<ReadOnlySpan<char>>().TryGetValue(text, out uint value))
        {
            color = Unpack(value);
            return true;
        }
        if (text.Length is not (4 or 5 or 7 or 9) || text[0] != '#') return false;
        text = text[1..];
        Span<char> full = stackalloc char[8];
        full.Fill('f');
        if (text.Length <= 4)
            for (int i = 0; i < text.Length; i++) full[2 * i] = full[2 * i + 1] = text[i];
        else text.CopyTo(full);
        if (!uint.TryParse(full, NumberStyles.HexNumber, CultureInfo.InvariantCulture, out value)) return false;
        color = Unpack(value);
        return true;
    }

    static Color Unpack(uint value) =>
        new Color(value >> 24, value >> 16 & 255, value >> 8 & 255, value & 255) / 255;

    /// <summary>Packs a colour into four bytes, red first in memory.</summary>
    internal static uint Pack(Color color)
    {
        Color c = Vector4.Clamp(color, Vector4.Zero, Vector4.One) * 255 + new Vector4(0.5f);
        return (uint)c.X | (uint)c.Y << 8 | (uint)c.Z << 16 | (uint)c.W << 24;
    }
}
