using Server;

namespace LuaFramework;

/// <summary>The code by which users add each other as friends: the player's code on the server, then two check letters, which
/// reveal typing errors before the server is asked.</summary>
public static class FriendCode
{
    const int codeLength = 6, checkLength = 2;

    public static string Show(string code) => code + GetCheckLetters(code);

    /// <summary>Extracts the code from typed text. `null` if the check letters do not match; a code without them is not
    /// checked.</summary>
    public static string? Read(string typed)
    {
        string letters = string.Concat(typed.ToUpperInvariant().Where(char.IsAsciiLetterOrDigit));
        if (letters.Length != codeLength + checkLength) return letters;
        string code = letters[..codeLength];
        return letters[codeLength..] == GetCheckLetters(code) ? code : null;
    }

    static string GetCheckLetters(string code)
    {
        int checksum = Crc16.Compute(code), count = ServerFingerprint.Alphabet.Length;
        // Folded this way, the check letters detect every single wrong letter and every swap of two letters.
        checksum ^= checksum >> 10;
        return $"{ServerFingerprint.Alphabet[checksum % count]}{ServerFingerprint.Alphabet[checksum / count % count]}";
    }
}
