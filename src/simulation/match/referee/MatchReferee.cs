namespace Simulation;

/// <summary>Enforces the rules: ends periods, notices when the ball is out of play, awards restarts and runs them until play
/// resumes. Times are in ms of match time and always those of a step, so they can be tested for equality.</summary>
public sealed partial class MatchReferee : Undoable
{
    /// <summary>Time between granting a requested time-out and placing the players.</summary>
    const ulong pauseCheckLead = 400;
    const ulong takeTimeout = 10000;
    /// <summary>Time after a restart for which the touch lines are ignored.</summary>
    const int kResumeGrace = 400;

    /// <summary>Delays: `kToStart` from the award of a restart to the placing of the players, `kToBegin` from there to the
    /// whistle. Kick-offs have their own, and each card adds `kPerCard`.</summary>
    const ulong kToStart = 1000;
    const ulong kToBegin = 1000;
    const ulong kGoalToStart = 3000;
    const ulong kPeriodToStart = 1500;
    const ulong kReplayToStart = 200;
    const ulong kKickOffToBegin = 3200;
    const ulong kPerCard = 1000;

    /// <summary>An attack is over when the defenders alone can play the ball and have this control ratio, or when they have won
    /// it and the attackers have not touched it for `kBallWonTime`.</summary>
    static readonly SFix kAttackOverRatio = new(14, 10);
    const ulong kBallWonTime = 2000;

    [Scratch] readonly MatchSimulation match;
    [Scratch] readonly GameDefines defines;

    readonly RestartState restart = new();
    readonly FoulJudge fouls;
    FoulRecord foul => fouls.Foul;
    readonly OffsideRule offside;
    /// <summary>Time of the last offside; 0: none yet.</summary>
    ulong offsideTime;
    int resumeGrace;
    /// <summary>Whether a restart has been taken and no other player has received the ball yet.</summary>
    bool restartUnderWay;
    [Scratch] ulong keeperHoldDeadline;
    bool periodKickOffPending = true;
    bool crowdAudioStarted;
    FixVector3 lastBallPosition;

    public MatchReferee(MatchSimulation match)
    {
        this.match = match;
        defines = match.Defines;
        fouls = new FoulJudge(match);
        offside = new OffsideRule(match);
        BeginMatch();
    }

    internal void BeginMatch()
    {
        restart.CopyFrom(new RestartState { active = true, kind = SetPieceType.KickOff, beginTime = 3000, periodStart = true });
        periodKickOffPending = true;
        fouls.PendingCards.Clear();
    }

    /// <summary>Returns whether a lesson sets up the current restart itself. The referee then leaves the players where they
    /// are.</summary>
    [Scratch] public Func<bool>? LessonArrangesRestart { get; set; }
    bool IsLesson => match.Options.RecorderEnable && LessonArrangesRestart?.Invoke() == true;

    /// <summary>Whether the user may switch between manual control and the AI.</summary>
    internal bool AllowChangeControl { get; set; }

    public RestartState GetRestartState() => restart;

    /// <summary>Applies the rules: watches play, and leads through restarts. Call once per step of the match.</summary>
    public void Tick()
    {
        if (IsPitchEmpty())
        {
            Abandon();
            return;
        }
        bool live = match.IsHoldFlagSet();
        bool stopped = match.IsPlayStopped();
        ulong now = match.GetMatchTimeMs();

        if (live && !stopped)
        {
            if (ShootOut.IsOn) WatchPenalty(now);
            else if (!WatchPlay()) return;
        }
        else if (live)
        {
            if (restart.takeDeadline != 0 && restart.takeDeadline <= now && now <= restart.takeDeadline + 200)
                AllowChangeControl = true;
            EnsureTaker();
        }
        else if (!stopped && restart.active)
        {
            if (!StepRestart(now)) return;
        }

        if (match.IsPlayStopped() && IsRestartTaken()) ResumePlay();
        if (resumeGrace > 0) resumeGrace -= GameDefines.kLogicFrameTime;
    }

    /// <summary>Whether no player is left on the pitch, so that nobody could take a restart.</summary>
    bool IsPitchEmpty()
    {
        for (int side = 0; side < 2; side++)
            foreach (MatchPlayer player in match.GetTeam(side)!.GetPlayers())
                if (player.IsOnPitch()) return false;
        return true;
    }

    /// <summary>Ends the match with its current score, because nobody is left on the pitch.</summary>
    void Abandon()
    {
        if (match.AnnouncedEnd != MatchEndType.None || MustWaitForInput()) return;
        match.ClearHoldFlag();
        match.AnnounceEnd(MatchEndType.MatchEnd);
    }

    /// <summary>Returns true, and stops the prediction, if a decision has to wait for the real inputs. It must not be based on
    /// predicted ones, which may be wrong.</summary>
    bool MustWaitForInput()
    {
        if (!match.IsPredicting()) return false;
        match.SetPredictionAllowed(false);
        return true;
    }

    bool WatchPlay()
    {
        lastBallPosition = match.GetBall().CurrentPos();
        if (match.GetPossessionTeamLeadPlayer() != restart.taker) restartUnderWay = false;
        // Input is only disabled for single steps, while a penalty is about to be given.
        match.EnableInput();
        // Allow predictions again: the decision that stopped them was not confirmed, or its restart is over.
        if (!match.IsPredicting()) match.SetPredictionAllowed(true);
        // After a goal, neither time nor offside matters any more.
        if (!match.GetRestartFlag() && TryStopPlay()) return false;
        CheckGoalLine();
        if (resumeGrace == 0 && match.IsHoldFlagSet()) CheckTouchLine();
        TryAwardFoulRestart();
        return true;
    }

    /// <summary>Stops play if time is up or a player has been caught offside. Returns true if the step ends here.</summary>
    bool TryStopPlay()
    {
        if (IsPeriodOver() && !IsAttackInProgress())
        {
            if (MustWaitForInput()) return true;
            foul.advantage = false;
            if (!TryAwardFoulRestart()) EndPeriod(false);
            return true;
        }
        if (offside.Offender == null) return false;
        if (!MustWaitForInput()) PunishOffside();
        return true;
    }

    bool IsRestartTaken()
    {
        if (restart.kind == SetPieceType.KickOff) return restart.taker == match.GetPossessionTeamLeadPlayer();
        return restart.taker is { } taker && taker.HasPlannedTouch() && !taker.IsPlannedTouchAhead();
    }

    // Periods

    internal bool IsPeriodOver()
    {
        ulong clock = match.GetPeriodStartTime();
        bool over = match.GetPeriod() switch
        {
            MatchPeriod.FirstHalf => clock > defines.kFirstHalfTime,
            MatchPeriod.SecondHalf => clock > defines.kSecondHalfTime,
            MatchPeriod.FirstExtraTime => clock > defines.kFirstExtraTime,
            MatchPeriod.SecondExtraTime => clock > defines.kSecondExtraTime,
            _ => false,
        };
        return over || IsForcedEnd();
    }

    /// <summary>Whether a story match has reached its early end.</summary>
    bool IsForcedEnd() => defines.kForceEndTime != 0 && match.GetPeriodStartTime() > defines.kForceEndTime;

    /// <summary>Whether the period must not end yet: a restart has not reached a player, or the ball is in the air or near a goal
    /// and the defenders do not clearly have it.</summary>
    bool IsAttackInProgress()
    {
        const long high = 20000;
        if (restartUnderWay) return true;
        if (match.GetHolder() == null && lastBallPosition.z > high) return true;
        long x = lastBallPosition.x;
        int defendedByFirst = match.GetTeam(0)!.GetDefendedSide();
        if (x > defines.CriticalWidthL && !HasWonBall(match.GetTeam(defendedByFirst == -1 ? 1 : 0)!)) return true;
        return x < -defines.CriticalWidthL && !HasWonBall(match.GetTeam(defendedByFirst == -1 ? 0 : 1)!);
    }

    bool HasWonBall(MatchTeam team)
    {
        if (team.CanPlayBallAlone() && team.GetSmoothedControlRatio() >= kAttackOverRatio) return true;
        int side = team.GetIndex();
        return match.GetPossessionTeamIndex() == side && match.GetControlSide() == side
            && team.GetOpponent().GetBallHolderTime() + kBallWonTime < match.GetMatchTimeMs();
    }

    public void EndPeriod(bool shortDelay)
    {
        // A lesson may end the period before a throw-in has been taken.
        if (match.IsPlayStopped()) match.EndSetPiece();
        match.ClearHoldFlag();
        Show(MatchSignalKind.PassRouteHidden);
        Show(MatchSignalKind.Whistle, 3);
        AwardRestart(SetPieceType.KickOff, shortDelay);
        // No period follows a forced end.
        if (IsForcedEnd()) return;

        Show(MatchSignalKind.PeriodEnds, (long)match.GetPeriod());
        MatchPeriod next = match.GetPeriod() is var period and >= MatchPeriod.FirstHalf and <= MatchPeriod.SecondExtraTime
            ? period + 1
            : MatchPeriod.PreMatch;
        match.SetPeriod(next);
        match.Events.Raise(MatchEventKind.MatchPhaseChange, null, (int)next);
        periodKickOffPending = true;
    }

    /// <summary>Whether the final whistle has gone. Until the result appears, the players show their joy or
    /// disappointment.</summary>
    public bool IsMatchOver => restart is { active: true, periodStart: true } && match.GetPeriod() switch
    {
        MatchPeriod.FirstExtraTime => !match.Options.HasRule(MatchRuleFlags.Overtime) || !IsScoreEven(),
        MatchPeriod.Penalties => !NeedsShootOut,
        _ => IsForcedEnd(),
    };

    // Signals

    void Show(MatchSignalKind kind, long a = 0) => match.Signals.Send(new MatchSignal(kind, A: a));

    void Notify(string name, long a = 0, object? record = null) =>
        match.Signals.Send(new MatchSignal(MatchSignalKind.Notification, A: a, Text: name, Record: record));

    /// <summary>Shows the text with this key on the screen.</summary>
    void Announce(string key, int seconds, int icon, bool showsDirection) =>
        match.SendMatchEventNotify(key, seconds, icon, showsDirection ? "1" : "0");
}
