using System.Diagnostics;
using Simulation;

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

    /// <summary>Only a game built for it says why its players do what they do.</summary>
    public override void WriteLine(string? message)
    {
        if (TacticParamSet.GetInstance().IsDebugLogEnabled()) Console.Error.WriteLine(message);
    }
}
