using System.Text.Json;
using Microsoft.AspNetCore.Http;

namespace Server;

/// <summary>Short records of how players fare, for whoever runs this server and has said where they go: one a line. Nobody else's
/// game sends any.</summary>
sealed class Records(ServerOptions options)
{
    /// <summary>Where games knock with them.</summary>
    public const string Path = "/logstores/";
    /// <summary>Then a new file begins, and the one before is kept beside it.</summary>
    const long most = 64 << 20;

    readonly Allowance each = new(60, 60);
    readonly Lock gate = new();

    /// <summary>False: none are taken here.</summary>
    public bool Take(HttpRequest request, House from)
    {
        if (options.Records is not { } file) return false;
        if (!each.Take(from)) return true;
        Dictionary<string, string> record = new() { ["time"] = DateTime.UtcNow.ToString("s") };
        foreach (var (name, value) in request.Query) record.TryAdd(name, value.ToString());
        try
        {
            lock (gate)
            {
                if (new FileInfo(file) is { Exists: true, Length: > most }) File.Move(file, file + ".before", true);
                File.AppendAllText(file, JsonSerializer.Serialize(record) + "\n");
            }
        }
        catch (Exception fault) when (fault is IOException or UnauthorizedAccessException)
        {
            options.Log($"A record could not be kept: {fault.Message}");
        }
        return true;
    }
}
