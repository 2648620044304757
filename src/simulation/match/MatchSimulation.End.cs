namespace Simulation;

/// <summary>Pauses, the end of a match, and what comes after it.</summary>
public sealed partial class MatchSimulation
{
    /// <summary>Extra time has none.</summary>
    public bool HasTimeOuts => runningTime < Defines.kSecondHalfTime && Options.HasRule(MatchRuleFlags.PauseRule);

    /// <summary>Play stands: grants the pause that a side asked for. No step runs until `ContinueAfterPause`.</summary>
    public bool RequestPause()
    {
        if (!HasTimeOuts) return false;
        int side = -1;
        // Asking takes the request, so both are asked.
        foreach (var team in teams)
        {
            if (team.GetTeamData().GetPauseApplyCount() < 1) continue;
            side = team.GetIndex();
            team.CatchBreath();
        }
        if (side < 0) return false;
        isSetting = true;
        ResetTeamsBodyIK();
        View.Show(new MatchSignal(MatchSignalKind.PauseWindow, side, A: 3));
        Notifier.NotifyMatchEvent(MatchEventCode.PauseBegins, value: 1);
        return true;
    }

    public void ContinueAfterPause() => isSetting = false;

    /// <summary>Reports an end that was announced for a time, once that time has come. In a time-out and in a replay the clock
    /// stands, and it would never come.</summary>
    public void CheckMatchEnd()
    {
        if (statistics.matchEndTimems == 0 || stepClock < statistics.matchEndTimems && !IsSetting() && !IsPlayback()) return;
        if (statistics.matchEndType == (int)MatchEndType.MatchEnd) return;
        statistics.matchEndTimems = 0;
        AnnounceEnd((MatchEndType)statistics.matchEndType);
    }

    /// <summary>Play is over. The match goes on until somebody who has shown it calls `GameOver`.</summary>
    public void AnnounceEnd(MatchEndType reason)
    {
        AnnouncedEnd = reason;
        View.Show(new MatchSignal(MatchSignalKind.MatchEnds, A: (long)reason));
    }

    [ByHand] public MatchEndType AnnouncedEnd { get; private set; } = MatchEndType.None;

    /// <summary>The end has been shown: results are booked, no step runs any more.</summary>
    public void GameOver(MatchEndType reason)
    {
        if (gameOver) return;
        gameOver = true;
        // The scripts may play on from here; the players have played up to here.
        ulong endTime = shownClock;
        if (reason == MatchEndType.MatchEnd) statistics.SimGameData(this, Options.MatchBG?.SkipType ?? -1);
        statistics.GameOver(GetLocalTeam().GetIndex(), reason, endTime);
        storyDirector?.UpdateTasks();
        // Whoever keeps the line-ups finds fresh players in them.
        foreach (var team in teams) team.GetTeamData().Match = null;
        ResetTeamsBodyIK();
    }

    /// <summary>Nothing uses the match any more: the line-ups let go of it.</summary>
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
            MatchDebugLog.LogError("Match Destory Error =  " + error.Message);
            MatchDebugLog.LogError("Match Destory Error =  " + error.Source);
            MatchDebugLog.LogError("Match Destory Error =  " + error.StackTrace);
        }
    }

    /// <summary>The same line-ups again, from the start.</summary>
    public void RestartMatch()
    {
        foreach (var team in teams) team.GetTeamData().Match = this;
        ballInPlay = playStopped = gameOver = false;
        AnnouncedEnd = MatchEndType.None;
        View.Show(new MatchSignal(MatchSignalKind.PassRouteHidden));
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
        // Only now: the players have just forgotten what they did.
        if (Options.MatchBG != null) ApplyStoryGoals(Options.MatchBG, notify: false);
        View.Show(new MatchSignal(MatchSignalKind.SituationBegins));
    }
}
