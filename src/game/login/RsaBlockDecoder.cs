using System.Security.Cryptography;
using System.Text;

namespace Game;

/// <summary>Decodes text that only the holder of an RSA private key can have written: blocks of 128 bytes, each a message with
/// PKCS #1 v1.5 signature padding.</summary>
public sealed class RsaBlockDecoder(RSAParameters key)
{
    const int blockSize = 128;

    /// <summary>Decodes messages from the developers of this game, whichever server they are on.</summary>
    public static RsaBlockDecoder ForDeveloperNews { get; } = new(OwnKey());

    static RSAParameters OwnKey()
    {
        using Stream file = typeof(RsaBlockDecoder).Assembly.GetManifestResourceStream("news-key.pem")!;
        using RSA key = RSA.Create();
        key.ImportFromPem(new StreamReader(file).ReadToEnd());
        return key.ExportParameters(false);
    }

    readonly BigInteger publicExponent = Number(key.Exponent), modulus = Number(key.Modulus);

    static BigInteger Number(ReadOnlySpan<byte> bytes) => new(bytes, isUnsigned: true, isBigEndian: true);

    /// <summary>Returns the text in all valid blocks. Ignores an incomplete block at the end. `trim`: removes white space at both
    /// ends.</summary>
    public string Decode(ReadOnlySpan<byte> data, bool trim)
    {
        StringBuilder text = new();
        for (; data.Length >= blockSize; data = data[blockSize..]) text.Append(DecodeBlock(data[..blockSize]));
        return trim ? text.ToString().Trim() : text.ToString();
    }

    string DecodeBlock(ReadOnlySpan<byte> block)
    {
        byte[] padded = BigInteger.ModPow(Number(block), publicExponent, modulus).ToByteArray(isUnsigned: true,
            isBigEndian: true);
        // Format of a block: type 1, padding, a zero byte, the message.
        const int minPadding = 8;
        int end = Array.IndexOf(padded, (byte)0);
        bool isValid = padded is [1, ..] && end > minPadding && !padded.AsSpan(1, end - 1).ContainsAnyExcept((byte)0xFF);
        return isValid ? Encoding.UTF8.GetString(padded.AsSpan(end + 1)) : "";
    }
}
