using System.Numerics;
using System.Security.Cryptography;
using System.Text;

namespace Content;

/// <summary>`news FILE --key KEY` signs a news entry, so that players can verify on any server that it comes from the developers
/// of the game. `news new-key KEY` creates that key.</summary>
static class NewsCommand
{
    /// <summary>The public key. It is embedded in the game.</summary>
    const string publicKeyFile = "src/game/login/news-key.pem";
    /// <summary>Bytes per RSA block, and the minimum padding in each.</summary>
    const int blockSize = 128, minPadding = 11;

    public static int Run(string root, string[] arguments)
    {
        try
        {
            switch (arguments)
            {
                case ["new-key", var file]:
                    using (RSA key = RSA.Create(blockSize * 8))
                        ReleaseCommand.SaveKeyPair(key, file, Path.Combine(root, publicKeyFile));
                    Console.WriteLine($"{file} signs the news from now on. Keep it secret.");
                    return 0;
                case [var news, "--key", var file]:
                    Console.WriteLine($"{{<signed>{Sign(File.ReadAllText(news), File.ReadAllText(file))}</signed>}}");
                    return 0;
            }
        }
        catch (Exception fault) when (fault is IOException or CryptographicException or ArgumentException
            or UnauthorizedAccessException)
        {
            Console.Error.WriteLine(fault.Message);
            return 1;
        }
        Console.Error.WriteLine("news FILE --key KEY, or: news new-key KEY");
        return 2;
    }

    /// <summary>Signs the text in RSA blocks with PKCS #1 signature padding; no character is split between two. A SHA-256 hash at
    /// the end of the text keeps blocks from being left out or reused in other news.</summary>
    public static string Sign(string text, string privateKey)
    {
        text = text.Trim();
        text += Convert.ToHexStringLower(SHA256.HashData(Encoding.UTF8.GetBytes(text)));
        using RSA key = RSA.Create();
        key.ImportFromPem(privateKey);
        if (key.KeySize != blockSize * 8)
            throw new ArgumentException($"The key has {key.KeySize} bits instead of {blockSize * 8}.");
        RSAParameters parameters = key.ExportParameters(true);
        List<byte> signed = [], message = [];
        foreach (Rune letter in text.EnumerateRunes())
        {
            byte[] bytes = Encoding.UTF8.GetBytes(letter.ToString());
            if (message.Count + bytes.Length > blockSize - minPadding) SignBlock();
            message.AddRange(bytes);
        }
        SignBlock();
        return Convert.ToBase64String([.. signed]);

        void SignBlock()
        {
            byte[] padded = new byte[blockSize];
            padded.AsSpan(2, blockSize - 3 - message.Count).Fill(0xFF);
            padded[1] = 1;
            message.CopyTo(padded, blockSize - message.Count);
            byte[] power = BigInteger.ModPow(Number(padded), Number(parameters.D!), Number(parameters.Modulus!))
                .ToByteArray(true, true);
            signed.AddRange([.. new byte[blockSize - power.Length], .. power]);
            message.Clear();
        }

        static BigInteger Number(byte[] bytes) => new(bytes, isUnsigned: true, isBigEndian: true);
    }
}
