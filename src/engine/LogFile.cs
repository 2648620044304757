using System.Text;

namespace Engine;

/// <summary>A log file that starts empty with each run, unless another window of the game still writes to it: then lines are
/// appended, marked with the process ID.</summary>
sealed class LogFile : IDisposable
{
    /// <summary>Size limit in bytes: code that fails in every tick writes a gigabyte per hour.</summary>
    internal const long MaxLength = 16 << 20;

    readonly string path, linePrefix = "";
    readonly FileStream stream;

    public LogFile(string path)
    {
        this.path = path;
        Directory.CreateDirectory(Path.GetDirectoryName(path)!);
        using FileStream? fileLock = AtomicFile.Lock(path);
        // Opening it exclusively fails while another window has it open.
        try { new FileStream(path, FileMode.Create, FileAccess.Write, FileShare.None).Dispose(); }
        catch (IOException) when (File.Exists(path)) { linePrefix = $"[{Environment.ProcessId}] "; }
        stream = new(path, FileMode.OpenOrCreate, FileAccess.ReadWrite, FileShare.ReadWrite | FileShare.Delete, 0);
    }

    public void Write(string text)
    {
        byte[] line = Encoding.UTF8.GetBytes($"{DateTime.Now:HH:mm:ss} {linePrefix}{text}{Environment.NewLine}");
        lock (stream)
        {
            using FileStream? fileLock = TryLock();
            long length = stream.Seek(0, SeekOrigin.End);
            if (length >= MaxLength) return;
            stream.Write(line);
            if (length + line.Length >= MaxLength) stream.Write("The log is full. It continues after the next start."u8);
        }
    }

    /// <summary>Locks the file. Returns `null` if another window holds the lock for too long: the game must not freeze because of
    /// it.</summary>
    FileStream? TryLock()
    {
        const int timeout = 50;
        try { return AtomicFile.Lock(path, timeout); }
        catch (IOException) { return null; }
    }

    public void Dispose() => stream.Dispose();
}
