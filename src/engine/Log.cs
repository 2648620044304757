using System.Collections.Concurrent;

namespace Engine;

public enum LogKind { Info, Warning, Error }

public readonly record struct LogEntry(LogKind Kind, string Text, DateTime At);

/// <summary>From any thread. Written is told on the main thread, in the next tick.</summary>
public static class Log
{
    static readonly ConcurrentQueue<LogEntry> waiting = new();
    static readonly ConcurrentDictionary<string, bool> missing = new();

    static int errors;

    /// <summary>How many this program has told of.</summary>
    public static int Errors => errors;

    public static event Action<LogEntry>? Written;

    public static void Info(string text) => Write(LogKind.Info, text);
    public static void Warn(string text) => Write(LogKind.Warning, text);
    public static void Error(string text) => Write(LogKind.Error, text);

    /// <summary>What is not found is told once.</summary>
    internal static void Missing(string text)
    {
        if (missing.TryAdd(text, true)) Warn(text);
    }

    static void Write(LogKind kind, string text)
    {
        if (kind == LogKind.Error) Interlocked.Increment(ref errors);
        (kind == LogKind.Info ? Console.Out : Console.Error).WriteLine(text);
        if (Written != null) waiting.Enqueue(new(kind, text, DateTime.Now));
    }

    internal static void Deliver()
    {
        for (int left = waiting.Count; left > 0 && waiting.TryDequeue(out LogEntry entry); left--)
            try { Written?.Invoke(entry); }
            // Told here only: in the log it would come to the same listener again.
            catch (Exception fault) { Console.Error.WriteLine(fault); }
    }
}
