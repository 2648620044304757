using System.Diagnostics;

namespace Game;

/// Hands what a match reports as an error to the engine's log, from whatever thread.
sealed class MatchErrors : TraceListener
{
    public static void Install()
    {
        Trace.Listeners.Clear();
        Trace.Listeners.Add(new MatchErrors());
    }

    public override void TraceEvent(TraceEventCache? cache, string source, TraceEventType kind, int id, string? message)
    {
        if (kind <= TraceEventType.Error) Log.Error(message ?? "");
    }

    public override void Write(string? message) { }
    public override void WriteLine(string? message) { }
}
