using System.Net;
using System.Net.NetworkInformation;
using System.Security.Cryptography;
using System.Security.Cryptography.X509Certificates;
using System.Text;
using Server;

namespace LuaFramework;

/// <summary>Which server this is, and who the player is to it. Nobody has a password: a secret that never leaves this machine
/// speaks for him, to each server with another voice.</summary>
public static class ServerTrust
{
    const string secretKey = AppConst.AppPrefix + "Secret", serverKey = AppConst.AppPrefix + "ServerKey_";
    /// <summary>Stands before letters that the player has typed: the whole key comes with the first contact.</summary>
    const char expected = '#';

    /// <summary>The keys of servers that are not the ones from last time, by their names.</summary>
    static readonly Dictionary<string, string> refused = [];
    static bool hasChanged;

    /// <summary>All of the server's key, or what the player has typed of it. Empty: nobody knows it yet.</summary>
    internal static string KeyOf(string host) => Settings.Get(serverKey + host, "");

    /// <summary>The player names a server, "host" or "host#LETTERS". False: that is no name.</summary>
    internal static bool Use(string name)
    {
        string[] parts = name.Split(expected, 2);
        string host = parts[0].Trim('[', ']'), letters = parts.Length > 1 ? parts[1].ToUpperInvariant() : "";
        if (Uri.CheckHostName(host) == UriHostNameType.Unknown || letters != "" && !ServerKey.AreLetters(letters)) return false;
        // Whoever serves his friends may type what he has to tell them: on this computer he plays as without it.
        if (IsOwn(host)) (host, letters) = (AppConst.OwnServer, "");
        AppConst.UseServer(host);
        // Also the answer to the question whether a server that has changed is meant.
        if (letters != "" && !IsExpected(KeyOf(host), letters)) Settings.Set(serverKey + host, expected + letters);
        return true;
    }

    static bool IsOwn(string host) => IPAddress.TryParse(host, out IPAddress? named) && NetworkInterface.GetAllNetworkInterfaces()
        .SelectMany(one => one.GetIPProperties().UnicastAddresses).Any(own => own.Address.Equals(named));

    static bool IsExpected(string key, string letters) => key is [not expected, ..] && ServerKey.LettersOf(key) == letters;

    /// <summary>A new server is taken, if it has the letters that the player knows of it. One that has changed is not, until he
    /// has said that he means it. From the thread of the connection.</summary>
    internal static bool Accepts(string host, string known, X509Certificate? certificate, out string key)
    {
        string shown = key = KeyOf(certificate);
        if (key == "" || key == known) return key != "";
        if (known == "" || known[0] == expected && IsExpected(key, known[1..]))
        {
            App.Post(() => Settings.Set(serverKey + host, shown));
            return true;
        }
        lock (refused)
        {
            refused[host] = key;
            hasChanged = true;
        }
        return false;
    }

    /// <summary>Not the one whose key is known.</summary>
    internal static bool IsAnother(string known, X509Certificate? certificate) =>
        known is [not expected, ..] && known != KeyOf(certificate);

    internal static string KeyOf(X509Certificate? certificate) => certificate == null ? "" : ServerKey.Of(certificate);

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

    /// <summary>What its owner can read to the player, of the key that was refused.</summary>
    internal static string LettersOfChanged(string host)
    {
        lock (refused) return refused.TryGetValue(host, out string? key) ? ServerKey.LettersOf(key) : "";
    }

    /// <summary>The player has been asked, and means it.</summary>
    internal static void TakeChanged(string host)
    {
        lock (refused)
            if (refused.Remove(host, out string? key)) Settings.Set(serverKey + host, key);
    }

    /// <summary>The own server has lost its data, and its key with them.</summary>
    internal static void ForgetOwn() => Settings.Set(serverKey + AppConst.OwnServer, "");

    /// <summary>Tells the players of this computer apart. No server hears it.</summary>
    internal static string Uid => Convert.ToHexStringLower(SHA256.HashData(Convert.FromHexString(SecretFor(""))))[..16];

    /// <summary>What the player shows to the server with this key; it cannot show it to another one.</summary>
    public static string SecretFor(string server)
    {
        // Letters that were typed are no key yet: who has not met this server shows it nothing.
        byte[] key = server is [expected, ..] ? [] : Convert.FromHexString(server);
        return Convert.ToHexString(SHA256.HashData([.. Secret(), .. key]));
    }

    /// <summary>Proves to this player that he has written a text himself, whoever has kept it since.</summary>
    public static string Seal(string text) => Convert.ToHexString(HMACSHA256.HashData(Secret(), Encoding.UTF8.GetBytes(text)));

    static byte[] Secret()
    {
        string own = secretKey + LocalAccounts.Mark, secret = Settings.Get(own, "");
        if (secret.Length != 64) Settings.Set(own, secret = Convert.ToHexString(RandomNumberGenerator.GetBytes(32)));
        return Convert.FromHexString(secret);
    }
}
