using System.Security.Cryptography;
using System.Security.Cryptography.X509Certificates;

namespace Server;

/// <summary>The key fingerprint that identifies a server.</summary>
public static class ServerFingerprint
{
    /// <summary>Contains no letters that are easily confused: people read codes out to each other.</summary>
    public const string Alphabet = "ABCDEFGHJKLMNPQRSTUVWXYZ23456789";
    public const int CodeLength = 8;

    /// <summary>Returns the full fingerprint, as games store it.</summary>
    public static string Of(X509Certificate certificate) => Convert.ToHexString(SHA256.HashData(certificate.GetPublicKey()));

    /// <summary>Returns the short code that users type when they connect for the first time, so that no other server can take its
    /// place. Slow on purpose: otherwise somebody could generate keys until one has the same code.</summary>
    public static string GetCode(string key)
    {
        const int iterations = 100_000;
        byte[] bytes = Rfc2898DeriveBytes.Pbkdf2(Convert.FromHexString(key), "letters"u8, iterations, HashAlgorithmName.SHA256,
            CodeLength);
        return string.Create(CodeLength, bytes, static (letters, bytes) =>
        {
            for (int i = 0; i < letters.Length; i++) letters[i] = Alphabet[bytes[i] % Alphabet.Length];
        });
    }

    public static bool IsCode(string text) => text.Length == CodeLength && text.All(letter => Alphabet.Contains(letter));
}
