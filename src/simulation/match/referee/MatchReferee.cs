namespace Simulation;

/// <summary>Keeps the rules: when a period is over, when the ball has left play, which restart follows, and what happens until
/// play runs again. Times are ms of match time; the tests for equality meet each moment in exactly one step.</summary>
public sealed partial class MatchReferee : Undoable
{
    /// <summary>A side that asked for a pause gets it so long before the players are placed.</summary>
    const ulong pauseCheckLead = 400;
    const ulong takeTimeout = 10000;
    /// <summary>Right after a restart nobody looks at the touch line.</summary>
    const int kResumeGrace = 400;

    /// <summary>From the award to the placing of the players, from there to the whistle, and both for kick-offs.</summary>
    const ulong kToStart = 1000;
    const ulong kToBegin = 1000;
    const ulong kGoalToStart = 3000;
    const ulong kPeriodToStart = 1500;
    const ulong kReplayToStart = 200;
    const ulong kKickOffToBegin = 3200;
    const ulong kPerCard = 1000;

    /// <summary>A side that controls the ball alone with this ratio has ended the other's attack, and so has one that has won the
    /// ball when the others have not touched it for so long.</summary>
    static readonly SFix kAttackOver = new(14, 10);
    const ulong kBallWon = 2000;

    [Scratch] readonly MatchSimulation match;
    [Scratch] readonly GameDefines defines;

    readonly RestartState restart = new();
    readonly FoulRecord foul = new() { handled = true };
    readonly List<FoulRecord> pendingCards = new(4);
    /// <summary>Players who stood offside when their side last got the ball, and where.</summary>
    readonly List<OffsideMark> offsideMarks = new(11);
    /// <summary>One of them has got the ball.</summary>
    MatchPlayer? caughtOffside;
    FixVector3 offsideSpot;
    /// <summary>When the last offside was given; 0: none yet.</summary>
    ulong offsideTime;
    int resumeGrace;
    /// <summary>The ball of a restart is on its way to whoever plays it next.</summary>
    bool restartUnderWay;
    [Scratch] ulong keeperHoldDeadline;
    bool periodKickOffPending = true;
    bool crowdAudioStarted;
    FixVector3 lastBallPosition;

    [Scratch] readonly List<MatchPlayer> players = new(22);

    readonly record struct OffsideMark(MatchPlayer Player, FixVector3 Spot);

    public MatchReferee(MatchSimulation match)
    {
        this.match = match;
        defines = match.Defines;
        BeginMatch();
    }

    public void BeginMatch()
    {
        restart.CopyFrom(new RestartState { active = true, kind = SetPieceType.KickOff, beginTime = 3000, periodStart = true });
        periodKickOffPending = true;
        pendingCards.Clear();
    }

    /// <summary>A lesson may set up a restart itself: it then answers true, and the referee leaves the players where they
    /// are.</summary>
    [Scratch] public Func<bool>? LessonArrangesRestart { get; set; }
    bool IsLesson => match.Options.RecorderEnable && LessonArrangesRestart?.Invoke() == true;

    /// <summary>The user may change between steering and coaching.</summary>
    public bool AllowChangeControl { get; set; }

    public RestartState GetRestartState() => restart;

    /// <summary>Once per step of the match.</summary>
    public void Tick()
    {
        if (IsDeserted())
        {
            Abandon();
            return;
        }
        bool live = match.IsHoldFlagSet();
        bool stopped = match.IsPlayStopped();
        ulong now = match.GetMatchTimeMs();

        if (live && !stopped)
        {
            if (ShootOut.IsOn) WatchKick(now);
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

    /// <summary>Everybody has been sent off or carried off: nobody could take a restart any more.</summary>
    bool IsDeserted()
    {
        for (int side = 0; side < 2; side++)
            foreach (MatchPlayer player in match.GetTeam(side)!.GetPlayers())
                if (player.IsOnPitch()) return false;
        return true;
    }

    /// <summary>The score stands.</summary>
    void Abandon()
    {
        if (match.AnnouncedEnd != MatchEndType.None || MustWait()) return;
        match.ClearHoldFlag();
        match.AnnounceEnd(MatchEndType.MatchEnd);
    }

    /// <summary>What is decided now could still be undone: the step waits until it is certain.</summary>
    bool MustWait()
    {
        if (!match.IsPredicting()) return false;
        match.SetPredictionAllowed(false);
        return true;
    }

    bool WatchPlay()
    {
        lastBallPosition = match.GetBall().CurrentPos();
        if (match.GetPossessionTeamLeadPlayer() != restart.taker) restartUnderWay = false;
        // Only for a step at a time does a penalty that is about to be given take the controls from the user.
        match.EnableInput();
        // A guess that stopped here was wrong, or its restart is over.
        if (!match.IsPredicting()) match.SetPredictionAllowed(true);
        // A goal stands, however late it comes and whoever touches the ball behind the line.
        if (!match.GetRestartFlag() && StopsPlay()) return false;
        CheckGoalLine();
        if (resumeGrace == 0 && match.IsHoldFlagSet()) CheckTouchLine();
        TryAwardFoulRestart();
        return true;
    }

    /// <summary>Time is up, or somebody has been caught offside.</summary>
    bool StopsPlay()
    {
        if (IsPeriodOver() && !IsAttackInProgress())
        {
            if (MustWait()) return true;
            foul.advantage = false;
            if (!TryAwardFoulRestart()) EndPeriod(false);
            return true;
        }
        if (caughtOffside == null) return false;
        if (!MustWait()) PunishOffside();
        return true;
    }

    bool IsRestartTaken()
    {
        if (restart.kind == SetPieceType.KickOff) return restart.taker == match.GetPossessionTeamLeadPlayer();
        return restart.taker is { } taker && taker.HasPlannedTouch() && !taker.IsPlannedTouchAhead();
    }

    // Periods

    public bool IsPeriodOver()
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
        return over || IsCutOff();
    }

    /// <summary>A story ends before its time.</summary>
    bool IsCutOff() => defines.kForceEndTime != 0 && match.GetPeriodStartTime() > defines.kForceEndTime;

    /// <summary>Nobody whistles before a restart has found somebody, and while the ball is in the air or near a goal, unless
    /// those who defend it clearly have it.</summary>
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
        if (team.CanPlayBallAlone() && team.GetSmoothedControlRatio() >= kAttackOver) return true;
        int side = team.GetIndex();
        return match.GetPossessionTeamIndex() == side && match.GetControlSide() == side
            && team.GetOpponent().GetBallHolderTime() + kBallWon < match.GetMatchTimeMs();
    }

    public void EndPeriod(bool shortDelay)
    {
        // A lesson may end it while a throw-in is waited for.
        if (match.IsPlayStopped()) match.EndSetPiece();
        match.ClearHoldFlag();
        Show(MatchSignalKind.PassRouteHidden);
        Show(MatchSignalKind.Whistle, 3);
        AwardRestart(SetPieceType.KickOff, shortDelay);
        // There is no next period.
        if (IsCutOff()) return;

        Show(MatchSignalKind.PeriodEnds, (long)match.GetPeriod());
        MatchPeriod next = match.GetPeriod() is var period and >= MatchPeriod.FirstHalf and <= MatchPeriod.SecondExtraTime
            ? period + 1
            : MatchPeriod.PreMatch;
        match.SetPeriod(next);
        match.Events.Raise(MatchEventKind.MatchPhaseChange, null, (int)next);
        periodKickOffPending = true;
    }

    /// <summary>The last whistle has gone: winners and losers show it until the result stands over them.</summary>
    public bool IsOver => restart is { active: true, periodStart: true } && match.GetPeriod() switch
    {
        MatchPeriod.FirstExtraTime => !match.Options.HasRule(MatchRuleFlags.Overtime) || !IsScoreEven(),
        MatchPeriod.Penalties => !GoesToShootOut,
        _ => IsCutOff(),
    };

    // Signals

    void Show(MatchSignalKind kind, long a = 0) => match.View.Show(new MatchSignal(kind, A: a));

    void Notify(string name, long a = 0, object? record = null) =>
        match.View.Show(new MatchSignal(MatchSignalKind.Notification, A: a, Text: name, Record: record));

    /// <summary>A line of text on the screen, by the key of the text.</summary>
    void Announce(string key, int style, int icon, bool own) =>
        match.SendMatchEventNotify(key, style, icon, own ? "1" : "0");
}
