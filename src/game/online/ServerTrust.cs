using System.Net;
using System.Net.NetworkInformation;
using System.Security.Cryptography.X509Certificates;
using Server;

namespace LuaFramework;

/// <summary>Verifies servers by their public key. `UserIdentity` identifies the user to them.</summary>
public static class ServerTrust
{
    const string serverKey = AppConst.AppPrefix + "ServerKey_";
    /// <summary>Marks a code that the user has typed. The complete key replaces it at the first contact.</summary>
    internal const char CodePrefix = '#';

    /// <summary>By host: keys that were rejected because they differ from the known ones.</summary>
    static readonly Dictionary<string, string> rejectedKeys = [];
    static bool hasChanged;

    /// <summary>The server's complete key, or the code that the user has typed. Empty if unknown.</summary>
    internal static string GetKnownKey(string host) => Settings.Get(serverKey + host, "");

    /// <summary>Selects the server that the user has typed, as "host" or "host#CODE". Returns false if the name is
    /// invalid.</summary>
    internal static bool SelectServer(string name)
    {
        string[] parts = name.Split(CodePrefix, 2);
        string host = parts[0].Trim('[', ']'), code = parts.Length > 1 ? parts[1].ToUpperInvariant() : "";
        if (Uri.CheckHostName(host) == UriHostNameType.Unknown) return false;
        if (code != "" && !ServerFingerprint.IsCode(code)) return false;
        // Users who run a server may type the address that they give to friends: connect locally, as if they had typed nothing.
        if (IsThisComputer(host)) (host, code) = (AppConst.LocalServerIP, "");
        AppConst.UseServer(host);
        // Typing the code also confirms a server whose key has changed.
        if (code != "" && !HasCode(GetKnownKey(host), code)) Settings.Set(serverKey + host, CodePrefix + code);
        return true;
    }

    static bool IsThisComputer(string host) => IPAddress.TryParse(host, out IPAddress? named)
        && NetworkInterface.GetAllNetworkInterfaces()
        .SelectMany(adapter => adapter.GetIPProperties().UnicastAddresses).Any(info => info.Address.Equals(named));

    static bool HasCode(string key, string code) =>
        key is [not CodePrefix, ..] && ServerFingerprint.GetCode(key) == code;

    /// <summary>Accepts a new server if its key matches the code that the user has typed, if any. Rejects a server whose key has
    /// changed until the user has confirmed it. Runs on the connection's thread.</summary>
    internal static bool Accepts(string host, string known, X509Certificate? certificate, out string key)
    {
        string currentKey = key = GetKey(certificate);
        if (key == "" || key == known) return key != "";
        if (known == "" || known[0] == CodePrefix && HasCode(key, known[1..]))
        {
            App.Post(() => Settings.Set(serverKey + host, currentKey));
            return true;
        }
        lock (rejectedKeys)
        {
            rejectedKeys[host] = key;
            hasChanged = true;
        }
        return false;
    }

    /// <summary>Whether the server's key differs from the known one.</summary>
    internal static bool HasDifferentKey(string known, X509Certificate? certificate) =>
        known is [not CodePrefix, ..] && known != GetKey(certificate);

    internal static string GetKey(X509Certificate? certificate) => certificate == null ? "" : ServerFingerprint.Of(certificate);

    /// <summary>Whether the last connection failed because the server's key has changed. Calling this resets it.</summary>
    internal static bool HasChanged()
    {
        lock (rejectedKeys)
        {
            bool changed = hasChanged;
            hasChanged = false;
            return changed;
        }
    }

    /// <summary>Returns the short code of the rejected key. The user can compare it with the code that the server's operator
    /// sees.</summary>
    internal static string GetRejectedCode(string host)
    {
        lock (rejectedKeys) return rejectedKeys.TryGetValue(host, out string? key) ? ServerFingerprint.GetCode(key) : "";
    }

    /// <summary>Trusts the server's new key, which the user has confirmed.</summary>
    internal static void AcceptRejectedKey(string host)
    {
        lock (rejectedKeys)
            if (rejectedKeys.Remove(host, out string? key)) Settings.Set(serverKey + host, key);
    }

    /// <summary>Forgets the key of the server that runs on this computer. Call after its damaged database was replaced by a new
    /// one, which has a new key.</summary>
    internal static void ForgetLocalServerKey() => Settings.Set(serverKey + AppConst.LocalServerIP, "");
}
