using System.Collections.Concurrent;

namespace Engine;

public enum LogKind { Info, Warning, Error, Exception }

/// <summary>Trace: where it happened, for an exception.</summary>
public readonly record struct LogEntry(LogKind Kind, string Text, DateTime At, string Trace = "")
{
    /// <summary>Something that nobody meant to happen.</summary>
    public bool IsFault => Kind is LogKind.Error or LogKind.Exception;
}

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
    /// <summary>Text: what was being done. A fault of a script says by itself where it was.</summary>
    public static void Error(string text, Exception fault) =>
        Write(LogKind.Exception, $"{text}: {fault.Message}", $"{fault}" is var trace && trace != fault.Message ? trace : "");

    /// <summary>What is not found is told once.</summary>
    internal static void Missing(string text)
    {
        if (missing.TryAdd(text, true)) Warn(text);
    }

    /// <summary>For whoever has started the program, wherever all else goes.</summary>
    public static void Tell(string text)
    {
        if (file != null) Console.Error.WriteLine(text);
        Error(text);
    }

    /// <summary>Takes all that is told, in place of the terminal; where it cannot be written the terminal stays.</summary>
    public static string? File
    {
        set
        {
            LogFile? before = file;
            file = null;
            before?.Dispose();
            if (value == null) return;
            try { file = new(value); }
            catch (Exception fault) when (fault is IOException or UnauthorizedAccessException) { }
        }
    }
    static volatile LogFile? file;

    static Log() => AppDomain.CurrentDomain.UnhandledException += Crash;

    /// <summary>The terminal hears of it anyway, but whoever has started the game with a click has none.</summary>
    internal static void Crash(object? sender, UnhandledExceptionEventArgs end)
    {
        if (file != null) Print(LogKind.Exception, "The game has crashed:", $"{end.ExceptionObject}");
    }

    static void Print(LogKind kind, string text, string trace)
    {
        if (trace != "") text += "\n" + trace;
        if (file is not { } kept) (kind == LogKind.Info ? Console.Out : Console.Error).WriteLine(text);
        else
            // A full disk stops no game.
            try { kept.Write(text); }
            catch (Exception fault) when (fault is IOException or UnauthorizedAccessException or ObjectDisposedException) { }
    }

    static void Write(LogKind kind, string text, string trace = "")
    {
        LogEntry entry = new(kind, text, DateTime.Now, trace);
        if (entry.IsFault) Interlocked.Increment(ref errors);
        Print(kind, text, trace);
        if (Written != null) waiting.Enqueue(entry);
    }

    internal static void Deliver()
    {
        for (int left = waiting.Count; left > 0 && waiting.TryDequeue(out LogEntry entry); left--)
            try { Written?.Invoke(entry); }
            // Told here only: in the log it would come to the same listener again.
            catch (Exception fault) { Console.Error.WriteLine(fault); }
    }
}
