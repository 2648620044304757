using System.Security.Cryptography;

namespace Server;

/// <summary>Obfuscates the messages of a signed-in player. The protocol requires this cipher, but the actual protection is the
/// TLS around it.</summary>
public sealed class MessageCipher : IDisposable
{
    readonly DES des = DES.Create();

    public MessageCipher(byte[] key) => des.Key = key;

    public byte[] DesEncode(ReadOnlySpan<byte> bytes) => des.EncryptEcb(bytes, PaddingMode.PKCS7);
    public byte[] DesDecode(ReadOnlySpan<byte> bytes) => des.DecryptEcb(bytes, PaddingMode.PKCS7);
    public void Dispose() => des.Dispose();

    /// <summary>Returns a random DES key of eight letters and digits, so that scripts can handle it as text. Skips weak
    /// keys.</summary>
    public static string NewKey()
    {
        while (true)
        {
            string key = RandomNumberGenerator.GetString("ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789", 8);
            byte[] bytes = System.Text.Encoding.ASCII.GetBytes(key);
            if (!DES.IsWeakKey(bytes) && !DES.IsSemiWeakKey(bytes)) return key;
        }
    }
}
