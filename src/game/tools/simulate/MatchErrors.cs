using System.Diagnostics;
using Simulation;

namespace Game;

/// <summary>Forwards errors that a match reports from any thread.</summary>
sealed class MatchErrors(Action<string> report) : TraceListener
{
    public static void Install(Action<string> report)
    {
        Trace.Listeners.Clear();
        Trace.Listeners.Add(new MatchErrors(report));
    }

    public override void TraceEvent(TraceEventCache? cache, string source, TraceEventType kind, int id, string? message)
    {
        if (kind <= TraceEventType.Error) report(message ?? "");
    }

    public override void Write(string? message) { }

    /// <summary>Prints trace output, which only special builds have.</summary>
    public override void WriteLine(string? message)
    {
        if (TacticParamSet.GetInstance().IsDebugLogEnabled()) Console.Error.WriteLine(message);
    }
}
