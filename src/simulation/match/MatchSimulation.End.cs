namespace Simulation;

// Time-outs, the end of a match, and a new start.
public sealed partial class MatchSimulation
{
    /// <summary>Whether teams may take time-outs, which is never the case in extra time.</summary>
    internal bool HasTimeOuts => clock.RunningTime < Defines.kSecondHalfTime && Options.HasRule(MatchRuleFlags.PauseRule);

    /// <summary>Begins a time-out if a team has requested one, and returns whether it has. No step runs until
    /// `ContinueAfterPause`.</summary>
    public bool RequestPause()
    {
        if (!HasTimeOuts) return false;
        int side = -1;
        // `GetPauseApplyCount` consumes the request, so both teams have to be asked.
        foreach (var team in teams)
        {
            if (team.GetTeamData().GetPauseApplyCount() < 1) continue;
            side = team.GetIndex();
            team.BoostRecovery();
        }
        if (side < 0) return false;
        isSetting = true;
        ResetTeamsBodyIK();
        Signals.Send(new MatchSignal(MatchSignalKind.PauseWindow, side, A: 3));
        Notifier.NotifyMatchEvent(MatchEventCode.PauseBegins, value: 1);
        return true;
    }

    public void ContinueAfterPause() => isSetting = false;

    /// <summary>Announces the end of the match when its scheduled time has come. During a time-out or a replay, announces it
    /// immediately, because match time stands still.</summary>
    internal void CheckMatchEnd()
    {
        ulong endTime = statistics.matchEndTimems;
        if (endTime == 0 || clock.StepClock < endTime && !IsSetting() && !IsPlayback()) return;
        if (statistics.matchEndType == (int)MatchEndType.MatchEnd) return;
        statistics.matchEndTimems = 0;
        AnnounceEnd((MatchEndType)statistics.matchEndType);
    }

    /// <summary>Announces that play is over. `GameOver` follows when the end has been displayed.</summary>
    internal void AnnounceEnd(MatchEndType reason)
    {
        AnnouncedEnd = reason;
        Signals.Send(new MatchSignal(MatchSignalKind.MatchEnds, A: (long)reason));
    }

    [NoSnapshot] public MatchEndType AnnouncedEnd { get; private set; } = MatchEndType.None;

    /// <summary>Records the results and stops the match. Called when the end has been displayed.</summary>
    public void GameOver(MatchEndType reason)
    {
        if (gameOver) return;
        gameOver = true;
        // Read the clock before `SimGameData`, which lets scripts simulate the rest of the match: the players have only played
        // until now.
        ulong endTime = clock.DisplayedTime;
        if (reason == MatchEndType.MatchEnd) statistics.SimGameData(this, Options.MatchBG?.SkipType ?? -1);
        statistics.GameOver(GetLocalTeam().GetIndex(), reason, endTime);
        storyDirector?.UpdateTasks();
        // Detach the line-ups from the match: otherwise their players would still be tired when the line-ups are used again.
        foreach (var team in teams) team.GetTeamData().Match = null;
        ResetTeamsBodyIK();
    }

    /// <summary>Releases the line-ups. Nothing may use the match after this.</summary>
    public void Dispose()
    {
        try
        {
            foreach (var team in teams) team.Release();
            Events.Release();
            Pools.ClearAll();
        }
        catch (Exception error)
        {
            MatchDebugLog.LogError("Match Destory Error =  " + error);
        }
    }

    /// <summary>Starts the match over with the same line-ups.</summary>
    public void RestartMatch()
    {
        foreach (var team in teams) team.GetTeamData().Match = this;
        ballInPlay = playStopped = gameOver = false;
        AnnouncedEnd = MatchEndType.None;
        Signals.Send(new MatchSignal(MatchSignalKind.PassRouteHidden));
        storyDirector?.Reset();
        statistics.Reset(false);
        if (Options.MatchBG is { } story)
        {
            if (Options.IsRolePlay && story.ReduceDifficulty) Difficulty.EaseAfterDefeat();
            referee.BeginStoryRestart(story);
        }
        else
        {
            SetClocks(0);
            period = MatchPeriod.PreMatch;
            referee.BeginMatch();
        }
        teams[0].ResetMatchState();
        teams[1].ResetMatchState();
        // Must come last, because the reset above clears the players' statistics.
        if (Options.MatchBG != null) StoryMatchDirector.ApplyStoryGoals(this, Options.MatchBG, notify: false);
        Signals.Send(new MatchSignal(MatchSignalKind.SituationBegins));
    }
}
