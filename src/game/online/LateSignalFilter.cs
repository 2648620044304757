using Simulation;

namespace LuaFramework;

/// <summary>Drops signals that are out of date because the match has to catch up, so that users don't see and hear all of them at
/// once.</summary>
sealed class LateSignalFilter(MatchRunner runner)
{
    /// <summary>Maximum age of a signal in ms of match time.</summary>
    const ulong maxAge = 1000;

    /// <summary>Passes a signal on to `view`, unless it is out of date.</summary>
    public void Show(in MatchSignal signal, IMatchView view)
    {
        bool isOld = runner.IsCatchingUp || runner.Match.GetMatchTimeMs() > signal.Time + maxAge;
        if (!isOld || CountsWhenLate(signal.Kind)) view.Show(signal);
        // Don't show an old goal, but update the score.
        else if (signal.Kind == MatchSignalKind.Goal)
            view.Show(new(MatchSignalKind.Notification, Text: NotiConst.Goal_Scored) { Time = signal.Time });
    }

    /// <summary>Whether the screen would show a wrong state without this signal.</summary>
    bool CountsWhenLate(MatchSignalKind kind) => kind switch
    {
        MatchSignalKind.ReplayBegins => runner.Match.IsPlayback(),
        MatchSignalKind.PauseWindow => runner.Match.IsSetting(),
        // A late goal is still worth showing until the next kick-off.
        MatchSignalKind.Goal => !runner.IsCatchingUp && runner.Match.GetRestartFlag(),
        MatchSignalKind.PeriodEnds => false,
        >= MatchSignalKind.CameraView and <= MatchSignalKind.PlayResumes => true,
        _ => false,
    };
}
