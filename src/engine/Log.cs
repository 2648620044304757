using System.Collections.Concurrent;

namespace Engine;

public enum LogKind { Info, Warning, Error, Exception }

/// <summary>An entry of the log. `Trace`: the stack trace of an exception.</summary>
public readonly record struct LogEntry(LogKind Kind, string Text, DateTime At, string Trace = "")
{
    public bool IsError => Kind is LogKind.Error or LogKind.Exception;
}

/// <summary>Logs from any thread. `Written` is raised on the main thread, in the next tick.</summary>
public static class Log
{
    static readonly ConcurrentQueue<LogEntry> undelivered = new();
    static readonly ConcurrentDictionary<string, bool> warnedOnce = new();

    static int errorCount;

    /// <summary>Number of errors logged since the program started.</summary>
    public static int ErrorCount => errorCount;

    public static event Action<LogEntry>? Written;

    public static void Info(string text) => Write(LogKind.Info, text);
    public static void Warn(string text) => Write(LogKind.Warning, text);
    public static void Error(string text) => Write(LogKind.Error, text);
    /// <summary>Logs an exception. `text`: what failed. Script errors already contain their location, so they are logged without
    /// a trace.</summary>
    public static void Error(string text, Exception fault) =>
        Write(LogKind.Exception, $"{text}: {fault.Message}", $"{fault}" is var trace && trace != fault.Message ? trace : "");

    /// <summary>Logs a warning, but the same text only once.</summary>
    internal static void WarnOnce(string text)
    {
        if (warnedOnce.TryAdd(text, true)) Warn(text);
    }

    /// <summary>Logs an error, and prints it to the terminal even if the log goes to a file.</summary>
    public static void ShowError(string text)
    {
        if (file != null) Console.Error.WriteLine(text);
        Error(text);
    }

    /// <summary>Writes the log to this file instead of the terminal. If the file cannot be written, the terminal stays in
    /// use.</summary>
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

    static Log() => AppDomain.CurrentDomain.UnhandledException += OnUnhandledException;

    /// <summary>Writes the exception that crashes the game to the log file. .NET only prints it to the terminal, and a game
    /// started by a click has no terminal.</summary>
    internal static void OnUnhandledException(object? sender, UnhandledExceptionEventArgs end)
    {
        if (file != null) Print(LogKind.Exception, "The game has crashed:", $"{end.ExceptionObject}");
    }

    static void Print(LogKind kind, string text, string trace)
    {
        if (trace != "") text += "\n" + trace;
        if (file is not { } logFile) (kind == LogKind.Info ? Console.Out : Console.Error).WriteLine(text);
        else
            // A full disk must not stop the game.
            try { logFile.Write(text); }
            catch (Exception fault) when (fault is IOException or UnauthorizedAccessException or ObjectDisposedException) { }
    }

    static void Write(LogKind kind, string text, string trace = "")
    {
        LogEntry entry = new(kind, text, DateTime.Now, trace);
        if (entry.IsError) Interlocked.Increment(ref errorCount);
        Print(kind, text, trace);
        if (Written != null) undelivered.Enqueue(entry);
    }

    internal static void Deliver()
    {
        for (int remaining = undelivered.Count; remaining > 0 && undelivered.TryDequeue(out LogEntry entry); remaining--)
            try { Written?.Invoke(entry); }
            // Only prints the exception, because logging it would call the same event handler again.
            catch (Exception fault) { Console.Error.WriteLine(fault); }
    }
}
