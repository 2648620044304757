namespace Simulation;

/// <summary>State of the crowd's sound.</summary>
public enum AudioPhase
{
    Default = 0,
    KickOff = 1,
    HomeCrit = 2,
    HomeGoal = 3,
    AwayCrit = 4,
    AwayGoal = 5,
}

// Every restart goes through the same stages: award, placing of the players, whistle, and the touch that resumes play.
public sealed partial class MatchReferee
{
    internal void AwardRestart(SetPieceType kind, bool shortDelay)
    {
        ulong now = match.GetMatchTimeMs();
        if (kind == SetPieceType.KickOff)
        {
            ulong cards = (ulong)fouls.PendingCards.Count * kPerCard;
            SetTimes(kind, now, cards + (shortDelay ? kReplayToStart : kPeriodToStart), kKickOffToBegin);
            restart.position = match.Options.CentrePoint;
            restart.active = true;
            restart.periodStart = true;
            restart.takerSide = match.GetPeriod() is MatchPeriod.FirstHalf or MatchPeriod.FirstExtraTime ? 1 : 0;
            return;
        }

        SetTimes(kind, now, foul.severity > 1 ? kToStart + kPerCard : kToStart, kToBegin);
        if (kind == SetPieceType.Penalty)
        {
            restart.position = defines.penaltyMarkPos * foul.offender!.GetTeam().GetDefendedSide();
        }
        else
        {
            restart.position = InsideLines(foul.position);
            match.GetStatistics().AddFreekicks(foul.victim!.GetTeamIndex());
        }
    }

    void SetTimes(SetPieceType kind, ulong now, ulong toStart, ulong toBegin)
    {
        restart.kind = kind;
        restart.awardTime = now;
        restart.startTime = now + toStart;
        restart.pauseCheckTime = restart.startTime - pauseCheckLead;
        restart.beginTime = restart.startTime + toBegin;
    }

    /// <summary>Runs the current stage of a restart. Returns false if the step ends here.</summary>
    bool StepRestart(ulong now)
    {
        if (MustWaitForInput()) return false;
        if (now == restart.awardTime + 300 && !periodKickOffPending && restart.kind != SetPieceType.KickOff)
            Show(MatchSignalKind.Whistle, 1);
        ShowPendingCards();
        if (restart.pauseCheckTime != 0 && now == restart.pauseCheckTime) RunPauseWindow(true, true, false, false);
        if (now == restart.startTime && !StartRestart()) return false;
        if (now == restart.startTime + 50) Notify("PreShowStrategyEvent");
        if (now >= restart.startTime + 2300 && !crowdAudioStarted)
        {
            crowdAudioStarted = true;
            Show(MatchSignalKind.CrowdPhase, (long)AudioPhase.KickOff);
        }
        if (restart.beginTime == now + 1500 && periodKickOffPending && restart.taker is { } taker) AnnouncePeriod(taker);
        if (now == restart.beginTime) BeginRestart();
        return true;
    }

    void AnnouncePeriod(MatchPlayer taker)
    {
        string? key = match.GetPeriod() switch
        {
            MatchPeriod.FirstHalf => "Game1",
            MatchPeriod.SecondHalf => "Game2",
            MatchPeriod.Penalties => "ShootOut",
            _ => null,
        };
        bool isOurs = taker.GetTeamIndex() == match.GetLocalTeam().GetIndex();
        // In a shoot-out nobody needs the arrows that show the direction of play.
        if (key != null) Announce(key, 2, 0, isOurs && match.GetPeriod() != MatchPeriod.Penalties);
    }

    /// <summary>Grants a time-out that a team has requested. If there is none, a kick-off starts with a screen
    /// transition.</summary>
    internal void RunPauseWindow(bool applyPause, bool requireNoGoal, bool suppressMask, bool maskValue)
    {
        if (IsMatchOver || match.GetPeriod() == MatchPeriod.FirstExtraTime && !IsScoreEven()) return;
        if (applyPause && !(requireNoGoal && match.GetRestartFlag()) && match.RequestPause())
        {
            restart.pauseCheckTime = 0;
            return;
        }
        if (!suppressMask && restart.kind == SetPieceType.KickOff && !IsLesson) Notify("ShowMatchMask", maskValue ? 1 : 0);
    }

    bool IsScoreEven() => match.GetStatistics().GetGoalCount(0) == match.GetStatistics().GetGoalCount(1);

    /// <summary>Places players and ball. Returns false if no restart follows: the match is over, a shoot-out begins, or a
    /// training match continues at once.</summary>
    bool StartRestart()
    {
        if (restart.periodStart && IsForcedEnd())
        {
            match.AnnounceEnd(MatchEndType.MatchEnd);
            return false;
        }
        if (restart.periodStart)
        {
            switch (match.GetPeriod())
            {
                case MatchPeriod.PreMatch:
                    match.SetPeriod(MatchPeriod.FirstHalf);
                    break;
                case MatchPeriod.Penalties when NeedsShootOut:
                    AwardPenalty(kToStart);
                    return false;
                case MatchPeriod.FirstExtraTime when !match.Options.HasRule(MatchRuleFlags.Overtime):
                case MatchPeriod.Penalties:
                    match.Notifier.NotifyMatchEvent(MatchEventCode.MatchEnds);
                    match.AnnounceEnd(MatchEndType.MatchEnd);
                    return false;
                case MatchPeriod.FirstExtraTime when !IsScoreEven():
                    match.AnnounceEnd(MatchEndType.MatchEnd);
                    return false;
            }
            restart.periodStart = false;
        }

        if (match.Options.IsTraining)
        {
            if (match.GetPeriodStartTime() == 0) ArrangeRestart(restart.kind);
            ResumePlay();
            match.EnableInput();
            return false;
        }

        if (match.GetPeriod() == MatchPeriod.Penalties) ArrangePenalty();
        else ArrangeRestart(restart.kind);
        if (restart.kind != SetPieceType.KickOff) return true;
        if (restart.afterGoal)
        {
            match.GetTeam(Math.Abs(match.GetEventSide() - 1))?.AddGoalkeeperFatigueReport();
            Show(MatchSignalKind.CrowdPhase, (long)AudioPhase.KickOff);
        }
        Notify("MatchPhaseEvent");
        if (periodKickOffPending) Notify("ShowTeamLogo", 1);
        return true;
    }

    /// <summary>Lets the taker play the ball, and blows the whistle at the beginning of a period.</summary>
    void BeginRestart()
    {
        if (periodKickOffPending)
        {
            periodKickOffPending = false;
            Show(MatchSignalKind.Whistle, 1);
        }
        match.SetHoldFlag();
        restart.takeDeadline = restart.beginTime + takeTimeout;
        match.EnableInput();
        match.BeginSetPiece(restart.kind);
        if (!restart.afterGoal) return;
        // Raised only now, when the scorer has been shown and its effects are visible.
        restart.afterGoal = false;
        match.Events.Raise(MatchEventKind.CenterKickOff);
    }

    public void ResumePlay()
    {
        restart.active = false;
        match.EndSetPiece();
        match.SetPredictionAllowed(true);
        match.GetTeam(0)!.GetPositioning().ArrangeForRestart(SetPieceType.None, -1, TutorialCheckType.None);
        match.GetTeam(1)!.GetPositioning().ArrangeForRestart(SetPieceType.None, -1, TutorialCheckType.None);
        resumeGrace = kResumeGrace;
        restartUnderWay = true;
        foul.offender = null;
        foul.severity = 0;
        offside.Offender = null;
        if (match.GetPeriod() == MatchPeriod.PreMatch) match.SetPeriod(MatchPeriod.FirstHalf);
        AllowChangeControl = true;
        Notify("ShowTeamLogo");
        if (restart.kind is SetPieceType.Penalty or SetPieceType.FreeKick or SetPieceType.Corner)
            Show(MatchSignalKind.CameraView, kUsersView);
    }
}
