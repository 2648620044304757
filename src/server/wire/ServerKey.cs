using System.Security.Cryptography;
using System.Security.Cryptography.X509Certificates;

namespace Server;

/// <summary>By which a server is known again.</summary>
public static class ServerKey
{
    /// <summary>Without letters that are easily taken for others: people read them to each other.</summary>
    public const string Alphabet = "ABCDEFGHJKLMNPQRSTUVWXYZ23456789";
    public const int Letters = 8;

    /// <summary>The whole key, as a game keeps it.</summary>
    public static string Of(X509Certificate certificate) => Convert.ToHexString(SHA256.HashData(certificate.GetPublicKey()));

    /// <summary>What is typed of it at the first contact, so that nobody else is taken for the server. It takes a moment: else
    /// somebody could make keys until one has the same letters.</summary>
    public static string LettersOf(string key)
    {
        const int rounds = 100_000;
        byte[] bytes = Rfc2898DeriveBytes.Pbkdf2(Convert.FromHexString(key), "letters"u8, rounds, HashAlgorithmName.SHA256,
            Letters);
        return string.Create(Letters, bytes, static (letters, bytes) =>
        {
            for (int i = 0; i < letters.Length; i++) letters[i] = Alphabet[bytes[i] % Alphabet.Length];
        });
    }

    public static bool AreLetters(string text) => text.Length == Letters && text.All(letter => Alphabet.Contains(letter));
}
