using System.Diagnostics;

namespace Game;

/// <summary>Hands on what a match reports as an error, from whatever thread.</summary>
sealed class MatchErrors(Action<string> tell) : TraceListener
{
    public static void Install(Action<string> tell)
    {
        Trace.Listeners.Clear();
        Trace.Listeners.Add(new MatchErrors(tell));
    }

    public override void TraceEvent(TraceEventCache? cache, string source, TraceEventType kind, int id, string? message)
    {
        if (kind <= TraceEventType.Error) tell(message ?? "");
    }

    public override void Write(string? message) { }
    public override void WriteLine(string? message) { }
}
