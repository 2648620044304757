namespace Simulation;

/// <summary>Reports events of the match to the script `Network`. Like all signals, the reports wait until no rollback can undo
/// them.</summary>
public sealed class MatchEventNotifier(MatchSimulation match)
{
    /// <summary>Script function with which a team requests a time-out in an online match.</summary>
    public const string PauseRequest = "MatchPauseRequest";

    /// <summary>Reports an event, and the player concerned, in online matches only.</summary>
    public void NotifyMatchEvent(MatchEventCode code, int databaseId = 0, int side = 0, int value = 0)
    {
        if (match.Options.IsOnline) SendMatchEvent(code, databaseId, side, value);
    }

    /// <summary>Reports an event in any match.</summary>
    internal void SendMatchEvent(MatchEventCode code, int databaseId, int side, int value) =>
        QueueLuaCall("Network", "MatchEventNotify", (int)code, databaseId, side, (uint)match.GetMatchTimeMs(), value);

    /// <summary>Reports a goal for the team `side`. `scorerId`: database ID; -1: unknown. `scorerSide`: his own team.</summary>
    internal void NotifyGoal(int side, int scorerId, int scorerSide) =>
        QueueLuaCall("Network", "MatchGoalNotify", side, scorerId, scorerSide, (uint)match.GetMatchTimeMs());

    /// <summary>Reports that a player replaces a goalkeeper who has left the pitch.</summary>
    internal void ReportKeeperReplacement(MatchPlayer keeper, MatchPlayer replacement) => QueueLuaCall("Network",
        "SwitchTeamPlayerRequest", keeper.GetPlayerData().DatabaseID, replacement.GetPlayerData().DatabaseID);

    /// <summary>Asks the server for a time-out.</summary>
    public void RequestTimeOut() => QueueLuaCall("Network", PauseRequest);

    /// <summary>Reports when the clock shows 30 or 60 minutes. Call once per step.</summary>
    internal void NotifyMinuteMarks()
    {
        // While the clock stands still at a mark, do not report it again.
        if (!match.Options.IsOnline && !match.Options.IsChallenge || !match.IsClockRunning()) return;
        ulong halfHour = match.Defines.GetMatchTimeByShowTime(30), shown = match.GetPeriodStartTime();
        int mark = shown == halfHour ? 1 : shown == 2 * halfHour ? 2 : 0;
        if (mark != 0) SendMatchEvent(MatchEventCode.MinuteMark, 0, 0, mark);
    }

    /// <summary>Calls a function of a script.</summary>
    public void QueueLuaCall(string module, string function, params object[] arguments) =>
        match.Signals.Send(new MatchSignal(MatchSignalKind.ScriptCall, Text: module, Text2: function, Record: arguments));
}
