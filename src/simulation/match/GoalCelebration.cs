namespace Simulation;

/// <summary>The time after a goal: the celebration, part of it in slow motion, and the replay. Users can also open a replay at
/// other times. The match stands still while a replay is shown.</summary>
[PartOfOwner]
sealed class GoalCelebration
{
    /// <summary>Start and end of the slow motion, and start of the replay, in ms after the goal.</summary>
    const ulong kSlowMotionStart = 1300, kSlowMotionEnd = 2600, kReplayStart = 3000;
    static readonly SFix slowMotionRate = new(45, 100);

    [Scratch] readonly MatchSimulation match;

    public GoalCelebration(MatchSimulation match) => this.match = match;

    /// <summary>Milliseconds since the goal; 0: there was none, or its replay has begun.</summary>
    public ulong Time { get; private set; }
    public bool IsReplaying { get; private set; }

    public void Reset() => Time = 0;

    /// <summary>Measures the time since the goal, and starts the slow motion when it is due. Call once per step.</summary>
    public void Advance()
    {
        Time = match.GetRestartFlag() ? Time + GameDefines.kLogicFrameTime : 0;
        if (Time == kSlowMotionStart)
            match.Pace.StartSlowMotion(match.GetMatchTimeMs() + kSlowMotionEnd - kSlowMotionStart, slowMotionRate, true);
    }

    public void StartDueReplay()
    {
        if (Time != kReplayStart || match.Lesson.RecorderState == MatchRecorderState.Playing || match.Options.IsTraining) return;
        EnterPlayback();
        Time = 0;
    }

    public void EnterPlayback()
    {
        IsReplaying = true;
        match.Signals.Send(new MatchSignal(MatchSignalKind.PlaybackLight, A: 1));
        match.Signals.Send(new MatchSignal(MatchSignalKind.ReplayBegins, A: (long)kReplayStart));
        match.ResetTeamsBodyIK();
        match.Notifier.NotifyMatchEvent(MatchEventCode.ReplayBegins, value: 1);
    }

    public void CloseReplay()
    {
        if (!IsReplaying) return;
        IsReplaying = false;
        match.SyncReports.ClearVerificationData();
        match.Signals.Send(new MatchSignal(MatchSignalKind.PlaybackLight, A: 0));
        match.Signals.Send(new MatchSignal(MatchSignalKind.ReplayEnds));
        match.Notifier.SendMatchEvent(MatchEventCode.ReplayEnds, 0, 0, 1);
        // The replay did not follow a goal: play continues where it stopped.
        if (!match.GetRestartFlag()) return;
        // If the user opened the replay during the celebration, do not show the goal again.
        Time = Math.Max(Time, kReplayStart);
        MatchReferee referee = match.GetReferee();
        bool ended = referee.IsPeriodOver();
        if (ended) referee.EndPeriod(true);
        referee.RunPauseWindow(true, false, ended, true);
    }
}
