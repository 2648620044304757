using System.Security.Cryptography;

namespace Server;

/// <summary>What hides the messages of a signed-in player from a glance. The protocol wants this cipher; what keeps strangers out
/// is the TLS around it.</summary>
public sealed class MessageCipher : IDisposable
{
    readonly DES des = DES.Create();

    public MessageCipher(byte[] key) => des.Key = key;

    public byte[] DesEncode(ReadOnlySpan<byte> bytes) => des.EncryptEcb(bytes, PaddingMode.PKCS7);
    public byte[] DesDecode(ReadOnlySpan<byte> bytes) => des.DecryptEcb(bytes, PaddingMode.PKCS7);
    public void Dispose() => des.Dispose();

    /// <summary>Eight letters and digits, so that a script can hand them on as they come.</summary>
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
