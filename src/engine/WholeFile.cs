using System.Text;

namespace Engine;

/// <summary>Files that are there whole or not at all: the old one stays until the new one is written, even if the power
/// fails.</summary>
public static class WholeFile
{
    public static void Write(string file, string text, bool isPrivate = false) =>
        Write(file, Encoding.UTF8.GetBytes(text), isPrivate);

    /// <summary>Private: no other user of this machine can read it.</summary>
    public static void Write(string file, ReadOnlySpan<byte> bytes, bool isPrivate = false)
    {
        Directory.CreateDirectory(Path.GetDirectoryName(Path.GetFullPath(file))!);
        string fresh = file + ".new";
        FileStreamOptions options = new() { Mode = FileMode.Create, Access = FileAccess.Write };
        if (isPrivate && !OperatingSystem.IsWindows()) options.UnixCreateMode = UnixFileMode.UserRead | UnixFileMode.UserWrite;
        using (FileStream to = new(fresh, options))
        {
            to.Write(bytes);
            to.Flush(true);
        }
        File.Move(fresh, file, true);
    }

    /// <summary>For who reads something and writes it anew: until the turn is given back no other program gets one. None as long as
    /// another one has it.</summary>
    public static FileStream? TryTurn(string file)
    {
        string mark = Path.GetFullPath(file) + ".lock";
        Directory.CreateDirectory(Path.GetDirectoryName(mark)!);
        try { return new(mark, FileMode.OpenOrCreate, FileAccess.ReadWrite, FileShare.None); }
        catch (IOException) when (File.Exists(mark)) { return null; }
    }

    /// <summary>Waits for it, so many milliseconds. None: who has the mark may not be asked, so nobody is waited for.</summary>
    public static FileStream? TakeTurn(string file, int patience = 2000)
    {
        const int step = 10;
        for (int waited = 0; waited < patience; waited += step)
        {
            try { if (TryTurn(file) is { } turn) return turn; }
            catch (UnauthorizedAccessException) { return null; }
            Thread.Sleep(step);
        }
        throw new IOException($"Another program writes {file}.");
    }
}
