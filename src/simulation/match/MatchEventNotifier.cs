namespace Simulation;

/// <summary>Word from the match to the scripts. It leaves with all other signals, once nothing can undo it.</summary>
public sealed class MatchEventNotifier(MatchSimulation match)
{
    /// <summary>What happened, and to whom; only online matches say so.</summary>
    public void NotifyMatchEvent(MatchEventCode code, int databaseId = 0, int side = 0, int value = 0)
    {
        if (match.Options.IsOnline) Tell(code, databaseId, side, value);
    }

    /// <summary>In any match.</summary>
    public void Tell(MatchEventCode code, int databaseId, int side, int value) =>
        QueueLuaCall("Network", "MatchEventNotify", (int)code, databaseId, side, (uint)match.GetMatchTimeMs(), value);

    public void QueueLuaCall(string module, string function, params object[] arguments) =>
        match.View.Show(new MatchSignal(MatchSignalKind.ScriptCall, Text: module, Text2: function, Record: arguments));
}
