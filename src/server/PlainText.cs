using System.Globalization;
using System.Text;

namespace Server;

/// <summary>Cleans up text that other users will see, above all names.</summary>
public static class PlainText
{
    /// <summary>Returns the text on one line, without characters that could reorder or hide the text around it.</summary>
    public static string Clean(string text, int maxLength)
    {
        StringBuilder plain = new();
        foreach (Rune letter in text.EnumerateRunes())
        {
            if (plain.Length + letter.Utf16SequenceLength > maxLength) break;
            if (IsAllowed(letter)) plain.Append(letter);
        }
        return plain.ToString().Trim();
    }

    public static bool IsPlain(string text)
    {
        foreach (Rune letter in text.EnumerateRunes())
            if (!IsAllowed(letter)) return false;
        return true;
    }

    /// <summary>Whether others may see this character. Joiners are needed for some scripts and many emoji.</summary>
    static bool IsAllowed(Rune letter) => letter.Value is 0x200C or 0x200D || Rune.GetUnicodeCategory(letter) is not
        (UnicodeCategory.Control or UnicodeCategory.Format or UnicodeCategory.LineSeparator or UnicodeCategory.ParagraphSeparator
        or UnicodeCategory.PrivateUse);
}
