using System.Diagnostics;
using Simulation;

namespace Game;

/// <summary>Forwards errors that a match reports from any thread.</summary>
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

    /// <summary>Trace output, which only special builds have.</summary>
    public override void WriteLine(string? message)
    {
        if (TacticParamSet.GetInstance().IsDebugLogEnabled()) Console.Error.WriteLine(message);
    }
}
