using Server;

namespace LuaFramework;

/// <summary>The code that friends give each other to meet in a match: the server's code and two check letters, which reveal
/// typing errors before the server is asked.</summary>
public static class FriendCode
{
    const int length = 6, checks = 2;

    public static string Show(string code) => code + Check(code);

    /// <summary>Extracts the code from typed text. Null if the check letters do not match; a code without them is not
    /// checked.</summary>
    public static string? Read(string typed)
    {
        string letters = string.Concat(typed.ToUpperInvariant().Where(char.IsAsciiLetterOrDigit));
        if (letters.Length != length + checks) return letters;
        string code = letters[..length];
        return letters[length..] == Check(code) ? code : null;
    }

    static string Check(string code)
    {
        int sum = Crc16.Compute(code), count = ServerKey.Alphabet.Length;
        // Folded this way, the check letters detect every single wrong letter and every swap of two letters.
        sum ^= sum >> 10;
        return $"{ServerKey.Alphabet[sum % count]}{ServerKey.Alphabet[sum / count % count]}";
    }
}
