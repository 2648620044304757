using System.Text;
using Microsoft.AspNetCore.Http;

namespace Server;

/// <summary>Serves updates, news and the user agreement over HTTP, and no files outside the configured folders.</summary>
sealed class WebFiles(ServerOptions options)
{
    readonly string[] roots = [.. (options.WebFolders ?? "").Split(Path.PathSeparator, StringSplitOptions.RemoveEmptyEntries)
        .Select(folder => Path.GetFullPath(folder) + Path.DirectorySeparatorChar)];

    readonly Telemetry telemetry = new(options);

    public async Task Respond(HttpContext context)
    {
        string path = context.Request.Path.Value ?? "";
        if (!HttpMethods.IsGet(context.Request.Method)) context.Response.StatusCode = StatusCodes.Status405MethodNotAllowed;
        else if (path.StartsWith(Telemetry.Path, StringComparison.Ordinal)
            && telemetry.TrySave(context.Request, new(context.Connection.RemoteIpAddress))) context.Response.ContentLength = 0;
        else if (FindFile(path) is { } file) await context.Response.SendFileAsync(file);
        else if (options.FallbackFiles.TryGetValue(path.TrimStart('/'), out string? text))
        {
            context.Response.ContentLength = Encoding.UTF8.GetByteCount(text);
            await context.Response.WriteAsync(text);
        }
        else context.Response.StatusCode = StatusCodes.Status404NotFound;
    }

    /// <summary>Returns the file with this URL path, or `null`. Only accepts plain names, which rules out parent folders, drives,
    /// alternate data streams and hidden files.</summary>
    string? FindFile(string path)
    {
        if (path.Length < 2) return null;
        foreach (string name in path[1..].Split('/'))
            if (name == "" || name[0] == '.' || !name.All(IsPlain)) return null;
        foreach (string root in roots)
        {
            string file = Path.GetFullPath(path[1..], root);
            if (file.StartsWith(root, StringComparison.Ordinal) && File.Exists(file)) return file;
        }
        return null;

        static bool IsPlain(char letter) => char.IsAsciiLetterOrDigit(letter) || letter is '.' or '_' or '-';
    }
}
