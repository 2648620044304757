using System.Collections.Concurrent;

namespace LuaFramework;

/// <summary>Files and texts from the server. It is known by its key, as on the line of the game: nobody else has to vouch for
/// it.</summary>
static class ServerWeb
{
    static readonly ConcurrentDictionary<string, string> keys = [];
    static readonly HttpClient client = new(new HttpClientHandler
    {
        // Nobody is sent elsewhere, and nobody hears who the player is on this machine.
        AllowAutoRedirect = false, UseDefaultCredentials = false,
        ServerCertificateCustomValidationCallback = (request, certificate, _, faults) =>
        {
            string host = request.RequestUri!.Host;
            if (faults == System.Net.Security.SslPolicyErrors.None) return true;
            string known = keys.GetValueOrDefault(host, "");
            // Whether a server that has changed is meant, the player is asked when he signs in.
            if (ServerTrust.IsAnother(known, certificate)) return false;
            bool taken = ServerTrust.Accepts(host, known, certificate, out string key);
            if (taken) keys[host] = key;
            return taken;
        },
    })
    {
        Timeout = TimeSpan.FromSeconds(20),
        // For texts and lists; files go to the disk as they come.
        MaxResponseContentBufferSize = 16 << 20,
    };

    /// <summary>From the main thread: what is known of the server stands in the settings.</summary>
    public static Task<byte[]> Bytes(string address)
    {
        Know(address);
        return client.GetByteArrayAsync(address);
    }

    public static Task<string> Text(string address, CancellationToken end = default)
    {
        Know(address);
        return client.GetStringAsync(address, end);
    }

    /// <summary>What the server says about rules (0) or privacy (1), in the player's language.</summary>
    public static async Task<string> Agreement(int which)
    {
        string? text = await Last(which == 0 ? "rules" : "privacy", AppConst.UserAgreementUrl[which]);
        return LTLocalization.Half(ForPeople(text ?? "").Trim());
    }

    /// <summary>Nobody reads more, and the game would stand still while it is laid out.</summary>
    public static string ForPeople(string text) => text.Length > mostRead ? text[..mostRead] : text;
    const int mostRead = 100_000;

    /// <summary>A text that is shown also while its server is silent, as it was last. Null: nobody has ever read it.</summary>
    public static Task<string?> Last(string kind, string address) =>
        CacheDirectoryUtil.Last(kind, Util.md5(address), Text(address));

    /// <summary>From any thread.</summary>
    public static Task<HttpResponseMessage> Send(HttpRequestMessage request, CancellationToken end) =>
        client.SendAsync(request, HttpCompletionOption.ResponseHeadersRead, end);

    static void Know(string address)
    {
        if (!Uri.TryCreate(address, UriKind.Absolute, out Uri? uri)) return;
        if (ServerTrust.KeyOf(uri.Host) is { Length: > 0 } key) keys[uri.Host] = key;
    }
}
