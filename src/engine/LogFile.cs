using System.Text;

namespace Engine;

/// <summary>A log that begins anew with each start, unless another window of the game still writes it: then each line goes behind
/// the last one, whoever wrote that, and says which window it comes from.</summary>
sealed class LogFile : IDisposable
{
    /// <summary>A part of the game that fails in every tick writes a gigabyte in an hour.</summary>
    internal const long Most = 16 << 20;

    readonly string path, mark = "";
    readonly FileStream stream;

    public LogFile(string path)
    {
        this.path = path;
        Directory.CreateDirectory(Path.GetDirectoryName(path)!);
        using FileStream? turn = WholeFile.TakeTurn(path);
        // Nobody else has it for himself while another window has it open.
        try { new FileStream(path, FileMode.Create, FileAccess.Write, FileShare.None).Dispose(); }
        catch (IOException) when (File.Exists(path)) { mark = $"[{Environment.ProcessId}] "; }
        stream = new(path, FileMode.OpenOrCreate, FileAccess.ReadWrite, FileShare.ReadWrite | FileShare.Delete, 0);
    }

    public void Write(string text)
    {
        byte[] line = Encoding.UTF8.GetBytes($"{DateTime.Now:HH:mm:ss} {mark}{text}{Environment.NewLine}");
        lock (stream)
        {
            using FileStream? turn = Turn();
            long length = stream.Seek(0, SeekOrigin.End);
            if (length >= Most) return;
            stream.Write(line);
            if (length + line.Length >= Most) stream.Write("Nothing more is written until the next start."u8);
        }
    }

    /// <summary>No game stands still for a window that does not give its turn back.</summary>
    FileStream? Turn()
    {
        const int patience = 50;
        try { return WholeFile.TakeTurn(path, patience); }
        catch (IOException) { return null; }
    }

    public void Dispose() => stream.Dispose();
}
