namespace Simulation;

/// <summary>Sends events of the match to the scripts. Like all signals, they wait until no rollback can undo them.</summary>
public sealed class MatchEventNotifier(MatchSimulation match)
{
    /// <summary>Reports an event, and the player concerned, in online matches only.</summary>
    public void NotifyMatchEvent(MatchEventCode code, int databaseId = 0, int side = 0, int value = 0)
    {
        if (match.Options.IsOnline) SendMatchEvent(code, databaseId, side, value);
    }

    /// <summary>Reports an event in any match.</summary>
    public void SendMatchEvent(MatchEventCode code, int databaseId, int side, int value) =>
        QueueLuaCall("Network", "MatchEventNotify", (int)code, databaseId, side, (uint)match.GetMatchTimeMs(), value);

    public void QueueLuaCall(string module, string function, params object[] arguments) =>
        match.Signals.Send(new MatchSignal(MatchSignalKind.ScriptCall, Text: module, Text2: function, Record: arguments));
}
