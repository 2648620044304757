using System.Security.Cryptography;
using System.Security.Cryptography.X509Certificates;

namespace LuaFramework;

/// <summary>Which server this is, and who the player is to it. Nobody has a password: a secret that never leaves this machine
/// speaks for him, to each server with another voice.</summary>
public static class ServerTrust
{
    const string secretKey = AppConst.AppPrefix + "Secret", serverKey = AppConst.AppPrefix + "ServerKey_";

    /// <summary>Servers that have changed, and that were refused once for it.</summary>
    static readonly HashSet<string> refused = [];
    static bool hasChanged;

    internal static string KeyOf(string host) => Settings.Get(serverKey + host, "");

    /// <summary>The first time any server is taken. One that has changed is refused once, and the player is told; if he tries
    /// again he means it. From the thread of the connection.</summary>
    internal static bool Accepts(string host, string known, X509Certificate? certificate, out string key)
    {
        string shown = key = KeyOf(certificate);
        if (key == "" || key == known) return key != "";
        lock (refused)
        {
            if (known != "" && refused.Add(host + key))
            {
                hasChanged = true;
                return false;
            }
        }
        App.Post(() => Settings.Set(serverKey + host, shown));
        return true;
    }

    internal static string KeyOf(X509Certificate? certificate) =>
        certificate == null ? "" : Convert.ToHexString(SHA256.HashData(certificate.GetPublicKey()));

    /// <summary>The line that has just failed was refused: its server is not the one from last time. Said once.</summary>
    internal static bool HasChanged()
    {
        lock (refused)
        {
            bool changed = hasChanged;
            hasChanged = false;
            return changed;
        }
    }

    /// <summary>What the player shows to the server with this key; it cannot show it to another one.</summary>
    public static string SecretFor(string server)
    {
        string secret = Settings.Get(secretKey, "");
        if (secret.Length != 64) Settings.Set(secretKey, secret = Convert.ToHexString(RandomNumberGenerator.GetBytes(32)));
        return Convert.ToHexString(SHA256.HashData([.. Convert.FromHexString(secret), .. Convert.FromHexString(server)]));
    }
}
