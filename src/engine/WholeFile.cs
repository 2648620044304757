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

    /// <summary>For who reads a file and writes it anew: until the turn is given back no other program takes one. Null: who has
    /// the mark may not be asked, so nobody is waited for.</summary>
    public static FileStream? TakeTurn(string file)
    {
        const int patience = 2000, step = 10;
        Directory.CreateDirectory(Path.GetDirectoryName(Path.GetFullPath(file))!);
        for (int waited = 0; ; waited += step)
            try { return new(file + ".lock", FileMode.OpenOrCreate, FileAccess.ReadWrite, FileShare.None); }
            catch (UnauthorizedAccessException) { return null; }
            catch (IOException) when (waited < patience && File.Exists(file + ".lock")) { Thread.Sleep(step); }
    }
}
