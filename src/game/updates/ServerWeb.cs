using System.Collections.Concurrent;

namespace LuaFramework;

/// <summary>Downloads files and texts from the server. Like the game's connection, it identifies the server by its public key: no
/// certificate authority is needed.</summary>
static class ServerWeb
{
    static readonly ConcurrentDictionary<string, string> publicKeysByHost = [];
    static readonly HttpClient client = new(new HttpClientHandler
    {
        // No redirects to other servers, and no system credentials of the user.
        AllowAutoRedirect = false, UseDefaultCredentials = false,
        ServerCertificateCustomValidationCallback = (request, certificate, _, faults) =>
        {
            string host = request.RequestUri!.Host;
            if (faults == System.Net.Security.SslPolicyErrors.None) return true;
            string known = publicKeysByHost.GetValueOrDefault(host, "");
            // If the server's key has changed, the user is asked about it when signing in.
            if (ServerTrust.HasDifferentKey(known, certificate)) return false;
            bool taken = ServerTrust.Accepts(host, known, certificate, out string key);
            if (taken) publicKeysByHost[host] = key;
            return taken;
        },
    })
    {
        Timeout = TimeSpan.FromSeconds(20),
        // Enough for texts and lists. Files are streamed to the disk.
        MaxResponseContentBufferSize = 16 << 20,
    };

    /// <summary>Downloads a file. Call on the main thread, since the known keys are in the settings.</summary>
    public static Task<byte[]> DownloadBytes(string address)
    {
        LoadKey(address);
        return client.GetByteArrayAsync(address);
    }

    public static Task<string> DownloadText(string address, CancellationToken end = default)
    {
        LoadKey(address);
        return client.GetStringAsync(address, end);
    }

    /// <summary>Downloads the user agreement (0) or the privacy notice (1), in the user's language.</summary>
    public static async Task<string> DownloadAgreement(int which)
    {
        string? text = await GetLatest(which == 0 ? "rules" : "privacy", AppConst.UserAgreementUrl[which]);
        return LTLocalization.Half(Truncate(text ?? "").Trim());
    }

    /// <summary>Truncates a text that is too long to be read. Its layout would freeze the game.</summary>
    public static string Truncate(string text) => text.Length > maxLength ? text[..maxLength] : text;
    const int maxLength = 100_000;

    /// <summary>Downloads a text. If the server does not respond, returns the last version of it, or null if there is
    /// none.</summary>
    public static Task<string?> GetLatest(string kind, string address) =>
        CacheDirectoryUtil.GetResponseOrCached(kind, Util.md5(address), DownloadText(address));

    /// <summary>Sends a request. The task ends when the response begins. Thread-safe.</summary>
    public static Task<HttpResponseMessage> Send(HttpRequestMessage request, CancellationToken end) =>
        client.SendAsync(request, HttpCompletionOption.ResponseHeadersRead, end);

    static void LoadKey(string address)
    {
        if (!Uri.TryCreate(address, UriKind.Absolute, out Uri? uri)) return;
        if (ServerTrust.GetKnownKey(uri.Host) is { Length: > 0 } key) publicKeysByHost[uri.Host] = key;
    }
}
