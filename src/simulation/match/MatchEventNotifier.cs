namespace Simulation;

/// Speaks to the scripts and the server. It keeps nothing: what is said waits with the match's other signals.
public sealed class MatchEventNotifier(MatchSimulation match)
{
    /// A numbered notice that the server of an online match wants: 1 pause, 2 injury, 4 and 5 cards, 6 end, 7 forced end,
    /// 8 and 9 replay, 11 and 12 set piece, 13 minute reached.
    public void NotifyMatchEvent(int code, MatchPlayer? player = null, int value = 1)
    {
        if (!match.Options.IsOnline) return;
        match.View.Show(new MatchSignal(MatchSignalKind.ServerReport, player?.GetTeamIndex() ?? 0,
            player?.GetPlayerIndex() ?? -1, A: code, B: value, C: player?.GetPlayerData().DatabaseID ?? 0));
    }

    public void QueueLuaCall(string module, string function, params object[] arguments) =>
        match.View.Show(new MatchSignal(MatchSignalKind.ScriptCall, Text: module, Text2: function, Record: arguments));
}
