using System.Text;

namespace Engine;

/// <summary>Writes files atomically: the old version stays until the new one is completely on disk, even if the power
/// fails.</summary>
public static class AtomicFile
{
    public static void Write(string file, string text, bool isPrivate = false) =>
        Write(file, Encoding.UTF8.GetBytes(text), isPrivate);

    /// <summary>Writes a file. `isPrivate`: only the current user can read it.</summary>
    public static void Write(string file, ReadOnlySpan<byte> bytes, bool isPrivate = false)
    {
        Directory.CreateDirectory(Path.GetDirectoryName(Path.GetFullPath(file))!);
        string temporary = file + ".new";
        FileStreamOptions options = new() { Mode = FileMode.Create, Access = FileAccess.Write };
        if (isPrivate && !OperatingSystem.IsWindows()) options.UnixCreateMode = UnixFileMode.UserRead | UnixFileMode.UserWrite;
        using (FileStream to = new(temporary, options))
        {
            to.Write(bytes);
            to.Flush(true);
        }
        File.Move(temporary, file, true);
    }

    /// <summary>Locks a file against other programs while it is read and rewritten, until the returned stream is disposed.
    /// Returns `null` if another program holds the lock.</summary>
    public static FileStream? TryLock(string file)
    {
        string lockFile = Path.GetFullPath(file) + ".lock";
        Directory.CreateDirectory(Path.GetDirectoryName(lockFile)!);
        try { return new(lockFile, FileMode.OpenOrCreate, FileAccess.ReadWrite, FileShare.None); }
        catch (IOException) when (File.Exists(lockFile)) { return null; }
    }

    /// <summary>Locks a file like `TryLock`, but waits for up to `timeout` ms, then throws an IOException. Returns `null` if
    /// access to the lock file is denied: then the caller continues without a lock.</summary>
    public static FileStream? Lock(string file, int timeout = 2000)
    {
        const int step = 10;
        for (int waited = 0; waited < timeout; waited += step)
        {
            try { if (TryLock(file) is { } fileLock) return fileLock; }
            catch (UnauthorizedAccessException) { return null; }
            Thread.Sleep(step);
        }
        throw new IOException($"{file} is locked by another program.");
    }
}
