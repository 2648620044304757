using Server;

namespace LuaFramework;

/// <summary>What friends read to each other: the code that the server knows, and two letters that follow from it. A slip shows
/// before anybody is asked.</summary>
public static class FriendCode
{
    const int length = 6, checks = 2;

    public static string Show(string code) => code + Check(code);

    /// <summary>The code out of what was typed. Null: there is a slip in it. Without the two letters it is taken so.</summary>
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
        // Folded like this no single wrong letter goes unseen, and no two that changed places.
        sum ^= sum >> 10;
        return $"{ServerKey.Alphabet[sum % count]}{ServerKey.Alphabet[sum / count % count]}";
    }
}
