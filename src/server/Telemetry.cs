using System.Text.Json;
using Microsoft.AspNetCore.Http;

namespace Server;

/// <summary>Telemetry from games, as one JSON object per line. It is off unless the server's operator has chosen a file for it,
/// and games only send it if their settings name this server.</summary>
sealed class Telemetry(ServerOptions options)
{
    /// <summary>URL path that games send their records to.</summary>
    public const string Path = "/logstores/";
    /// <summary>Maximum size of the file in bytes. A larger file is renamed, which overwrites the previously renamed one, and a
    /// new file begins.</summary>
    const long maxLength = 64 << 20;

    readonly RateLimiter limiter = new(60, 60);
    readonly Lock gate = new();

    /// <summary>Saves a record, unless this client network sends too many. Returns false if telemetry is off.</summary>
    public bool TrySave(HttpRequest request, ClientNetwork network)
    {
        if (options.TelemetryFile is not { } file) return false;
        if (!limiter.TryTake(network)) return true;
        Dictionary<string, string> record = new() { ["time"] = DateTime.UtcNow.ToString("s") };
        foreach (var (name, value) in request.Query) record.TryAdd(name, value.ToString());
        try
        {
            lock (gate)
            {
                if (new FileInfo(file) is { Exists: true, Length: > maxLength }) File.Move(file, file + ".before", true);
                File.AppendAllText(file, JsonSerializer.Serialize(record) + "\n");
            }
        }
        catch (Exception fault) when (fault is IOException or UnauthorizedAccessException)
        {
            options.Log($"Telemetry could not be saved: {fault.Message}");
        }
        return true;
    }
}
