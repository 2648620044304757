using System.Security.Cryptography;
using System.Text;

namespace LuaFramework;

/// <summary>Identifies the user to servers. There are no passwords: each server gets a different token, derived from its key and
/// a secret that never leaves this computer.</summary>
public static class UserIdentity
{
    const string secretKey = AppConst.AppPrefix + "Secret";

    /// <summary>ID of the current account, which distinguishes it from others on this computer. Never sent to a server.</summary>
    internal static string Uid => Convert.ToHexStringLower(SHA256.HashData(Convert.FromHexString(GetToken(""))))[..16];

    /// <summary>Returns the token that identifies the user to the server with this key, and to no other.</summary>
    public static string GetToken(string server)
    {
        // A code that the user has typed is not a key. No server gets a token before its complete key is known.
        byte[] key = server is [ServerTrust.CodePrefix, ..] ? [] : Convert.FromHexString(server);
        return Convert.ToHexString(SHA256.HashData([.. GetOrCreateSecret(), .. key]));
    }

    /// <summary>Signs a text with the user's secret. By the signature, the game later recognises texts that this user has
    /// written, wherever they were stored.</summary>
    public static string Seal(string text) =>
        Convert.ToHexString(HMACSHA256.HashData(GetOrCreateSecret(), Encoding.UTF8.GetBytes(text)));

    static byte[] GetOrCreateSecret()
    {
        string own = secretKey + LocalAccounts.Suffix, secret = Settings.Get(own, "");
        if (secret.Length != 64) Settings.Set(own, secret = Convert.ToHexString(RandomNumberGenerator.GetBytes(32)));
        return Convert.FromHexString(secret);
    }
}
