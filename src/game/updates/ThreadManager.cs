using System.Diagnostics;
using System.Net;

namespace LuaFramework;

/// <summary>A slow job for a background thread: "UpdateDownload", "UpdateExtract", "UpdateFileSize" or "ReadConfigBin".</summary>
public sealed class ThreadEvent
{
    public string? key { get; set; }
    /// <summary>A URL, or the path of the tables.</summary>
    public string url { get; set; } = "";
    public string file { get; set; } = "";
    /// <summary>Maximum size in bytes, since a server could send data without end.</summary>
    public long maxBytes { get; init; } = 1L << 30;
    /// <summary>Cancels the job.</summary>
    internal CancellationToken end { get; init; }
}

/// <summary>The result or the progress of a job.</summary>
public sealed class ThreadNotifyData(string eventName, string? param, float sizeKB = 0)
{
    public string eventName { get; } = eventName;
    public string? param { get; } = param;
    public float sizeKB { get; internal set; } = sizeKB;
    public float speedKBps { get; internal set; }
    public Config.Table? table { get; internal init; }
}

/// <summary>A background thread for jobs that would freeze the game. The callback of a job runs on the thread that did the
/// job.</summary>
public sealed class ThreadManager : Manager
{
    /// <summary>Name of the event for a download that has failed.</summary>
    public const string DownloadFailed = "UpdateDownloadFailed";

    /// <summary>Timeout when a server stops sending.</summary>
    static readonly TimeSpan timeout = TimeSpan.FromSeconds(20);

    readonly Lock m_lockObject = new();
    readonly Queue<(ThreadEvent Job, Action<ThreadNotifyData>? Callback)> events = [];
    readonly SemaphoreSlim waiting = new(0);
    readonly CancellationTokenSource end = new();

    public void AddEvent(ThreadEvent ev, Action<ThreadNotifyData>? func)
    {
        lock (m_lockObject) events.Enqueue((ev, func));
        waiting.Release();
    }

    protected override void OnCreate() => new Thread(Work) { IsBackground = true, Name = "jobs" }.Start();

    /// <summary>Cancels the current download, and drops the waiting jobs.</summary>
    protected override void OnDestroy() => end.Cancel();

    void Work()
    {
        while (true)
        {
            try { waiting.Wait(end.Token); }
            catch (OperationCanceledException) { return; }
            (ThreadEvent job, Action<ThreadNotifyData>? callback) next;
            lock (m_lockObject) next = events.Dequeue();
            // Outside the lock, so that adding a job does not wait for the current one.
            try { Do(next.job, next.callback); }
            catch (Exception fault) { Log.Error($"{next.job.key} {next.job.url}: {fault.Message}"); }
        }
    }

    void Do(ThreadEvent job, Action<ThreadNotifyData>? callback)
    {
        switch (job.key)
        {
            case NotiConst.UPDATE_EXTRACT: callback?.Invoke(new(NotiConst.UPDATE_DOWNLOAD, null)); break;
            // The next job can run during the download.
            case NotiConst.UPDATE_DOWNLOAD: _ = Download(job, callback); break;
            case NotiConst.UPDATE_FileSize: callback?.Invoke(new(job.key, job.file, GetRemoteSize(job.url) / 1024f)); break;
            case NotiConst.READ_CONFIG_BIN: callback?.Invoke(new(job.key, null) { table = ReadTables(job.url) }); break;
        }
    }

    async Task Download(ThreadEvent job, Action<ThreadNotifyData>? callback)
    {
        var (url, file) = (job.url, job.file);
        try
        {
            // Scripts can download files, too, but only to the user's folder.
            if (!Path.GetFullPath(file).StartsWith(GameFolders.Data + Path.DirectorySeparatorChar, StringComparison.Ordinal))
                throw new UnauthorizedAccessException($"{file} is outside the game's folder");
            Directory.CreateDirectory(Path.GetDirectoryName(file)!);
            Stopwatch clock = Stopwatch.StartNew();
            using var timeoutSource = CancellationTokenSource.CreateLinkedTokenSource(end.Token, job.end);
            timeoutSource.CancelAfter(timeout);
            using HttpRequestMessage request = new(HttpMethod.Get, url);
            using HttpResponseMessage response = await ServerWeb.Send(request, timeoutSource.Token).ConfigureAwait(false);
            response.EnsureSuccessStatusCode();
            long received = 0;
            ThreadNotifyData updateSpeedData = new(NotiConst.UPDATE_DOWNLOAD_Speed, "");
            await using (Stream from = await response.Content.ReadAsStreamAsync(timeoutSource.Token).ConfigureAwait(false))
            await using (FileStream to = File.Create(file))
            {
                byte[] part = new byte[1 << 16];
                for (int count; (count = await from.ReadAsync(part, timeoutSource.Token).ConfigureAwait(false)) > 0;)
                {
                    await to.WriteAsync(part.AsMemory(0, count), timeoutSource.Token).ConfigureAwait(false);
                    timeoutSource.CancelAfter(timeout);
                    received += count;
                    if (received > job.maxBytes)
                        throw new HttpIOException(HttpRequestError.Unknown, $"the file is larger than {job.maxBytes} bytes");
                    updateSpeedData.sizeKB = received / 1024f;
                    updateSpeedData.speedKBps = updateSpeedData.sizeKB / (float)Math.Max(0.001, clock.Elapsed.TotalSeconds);
                    callback?.Invoke(updateSpeedData);
                }
            }
            if (response.Content.Headers.ContentLength is { } whole && whole != received)
                throw new HttpIOException(HttpRequestError.ResponseEnded, $"only {received} of {whole} bytes arrived");
            callback?.Invoke(new(NotiConst.UPDATE_DOWNLOAD, file));
        }
        catch (Exception fault)
        {
            if (end.IsCancellationRequested) return;
            if (job.end.IsCancellationRequested) File.Delete(file);
            else Log.Error($"{url} could not be downloaded: {fault.Message}");
            callback?.Invoke(new(DownloadFailed, file));
        }
    }

    /// <summary>Asks a server for the size of a file, in bytes. Returns 0 if the server does not send it.</summary>
    static long GetRemoteSize(string url)
    {
        if (!Uri.TryCreate(url, UriKind.Absolute, out Uri? address)) return 0;
        if (address.Scheme == Uri.UriSchemeFtp)
        {
#pragma warning disable SYSLIB0014 // .NET has no other FTP client.
            var request = (FtpWebRequest)WebRequest.Create(address);
#pragma warning restore SYSLIB0014
            (request.Method, request.UseBinary) = (WebRequestMethods.Ftp.GetFileSize, true);
            request.Timeout = (int)timeout.TotalMilliseconds;
            using WebResponse response = request.GetResponse();
            return response.ContentLength;
        }
        if (address.Scheme != Uri.UriSchemeHttp && address.Scheme != Uri.UriSchemeHttps) return 0;
        using CancellationTokenSource silence = new(timeout);
        using HttpResponseMessage found = ServerWeb.Send(new(HttpMethod.Head, address), silence.Token).GetAwaiter().GetResult();
        return found.EnsureSuccessStatusCode().Content.Headers.ContentLength ?? 0;
    }

    /// <summary>Reads the game's tables. Returns null if the file is missing or damaged, so that the caller still gets a
    /// result.</summary>
    static Config.Table? ReadTables(string path)
    {
        try
        {
            using FileStream file = File.OpenRead(path);
            return Config.Table.Read(file);
        }
        catch (Exception fault)
        {
            Log.Error($"{path}: {fault.Message}");
            return null;
        }
    }
}
