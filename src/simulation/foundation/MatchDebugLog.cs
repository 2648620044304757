using System.Diagnostics;
using System.Globalization;

namespace Simulation;

/// <summary>Diagnostics of the match. Without the symbol MATCH_TRACE, the compiler removes all calls but those that log errors,
/// together with their arguments, so they cost nothing in a step. Errors go to the listeners of
/// `System.Diagnostics.Trace`.</summary>
public static class MatchDebugLog
{
#if MATCH_TRACE
    public const bool IsOn = true;
#else
    public const bool IsOn = false;
#endif

    [Conditional("MATCH_TRACE")]
    public static void Log(string format, params object?[] arguments) => Write(format, arguments);

    [Conditional("MATCH_TRACE")]
    public static void LogTrace(string format, params object?[] arguments) => Write(format, arguments);

    [Conditional("MATCH_TRACE")]
    public static void LogDebug(string format, params object?[] arguments) => Write(format, arguments);

    [Conditional("MATCH_TRACE")]
    public static void LogInfo(string format, params object?[] arguments) => Write(format, arguments);

    [Conditional("MATCH_TRACE")]
    public static void LogVector(System.Numerics.Vector3 vector) => Trace.WriteLine(vector);

    [Conditional("MATCH_TRACE")]
    public static void Assert(bool condition) => Trace.WriteLineIf(!condition, "Match assertion failed.");

#pragma warning disable RS0030 // Timestamps of log lines.
    public static void LogErrorWithTime(string format, params object?[] arguments) =>
        LogError(ErrorLine(DateTime.Now, format, arguments));

    public static void LogError(string message) => Trace.TraceError(message);

    internal static string ErrorLine(DateTime now, string format, object?[] arguments)
    {
        string time = now.ToString("M-d HH:mm:ss.fff", CultureInfo.InvariantCulture);
        return $" [ {time} ]{string.Format(CultureInfo.InvariantCulture, format, arguments)}";
    }
#pragma warning restore RS0030

    static void Write(string format, object?[] arguments) =>
        Trace.WriteLine(arguments.Length == 0 ? format : string.Format(CultureInfo.InvariantCulture, format, arguments));
}
