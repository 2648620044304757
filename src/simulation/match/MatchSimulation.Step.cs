namespace Simulation;

public sealed partial class MatchSimulation
{
    /// <summary>Time from a goal to its replay.</summary>
    const ulong kCelebration = 3000;
    /// <summary>Between these times after a goal, the celebration is shown in slow motion. The screen transition
    /// follows.</summary>
    const ulong kSlowMotionStart = 1300, kSlowMotionEnd = 2600;

    /// <summary>Number of steps so far. It identifies the reports that two machines compare.</summary>
    int stepCount;
    /// <summary>The first half of a step has run. The second half must follow, even if slow motion has started in
    /// between.</summary>
    [Scratch] bool hasStepBegun;

    public int GetStepCount() => stepCount;

    /// <summary>First half of a step: the consequences of the last one, the referee, the ball's flight, what players
    /// see.</summary>
    public void ApplyFrameInput()
    {
        if (gameOver) ballInPlay = false;
        if (isPlayback || !Pace.IsStepDue) return;
        if (isPredicting)
        {
            if (teams[0].IsExitDue() || teams[1].IsExitDue())
            {
                // A player cannot be brought back onto the pitch, so he leaves only with the real inputs.
                isPredictionAllowed = false;
                hasExitStoppedPrediction = true;
                return;
            }
        }
        else if (hasExitStoppedPrediction)
        {
            isPredictionAllowed = true;
            hasExitStoppedPrediction = false;
        }

        hasStepBegun = true;
        Scratch.skillChain.BeginHalfStep();
        if (ballInPlay) deflections.ResolveAccidentalBallContact();
        CheckGoal();
        PairEvent.UpdatePairEvent(null, SetPieceType.None);
        referee.Tick();
        if (isPredicting && !isPredictionAllowed) return;

        ballPositionBefore = ball.PredictL(0);
        ball.Process();
        Memory.Capture();
        teams[0].RotateSlots();
        teams[1].RotateSlots();
        teams[0].Step();
        teams[1].Step();
        UpdateAttackingSide();
    }

    /// <summary>Second half of a step: players move, the ball changes hands, bodies collide, the clocks advance.</summary>
    public void Step()
    {
        if (!isPlayback)
        {
            if (!Pace.IsStepDue && !hasStepBegun) return;
            hasStepBegun = false;
            Play();
        }
        if (goalCelebrationTime == kCelebration && RecorderState != MatchRecorderState.Playing && !Options.IsTraining)
        {
            EnterPlayback();
            goalCelebrationTime = 0;
        }
        storyDirector?.Step();
        Difficulty.UpdateDynamicDifficulty();
        FrameClock.Tick();
    }

    void Play()
    {
        Scratch.skillChain.BeginHalfStep();
        Events.Step();
        teams[0].StepPlayers();
        teams[1].StepPlayers();
        officialsCrew.Step();
        UpdateReachTime();
        teams[0].UpdateControlledPlayer();
        teams[1].UpdateControlledPlayer();

        UpdateControlSide();
        previousOwnerId = ballOwner?.GetPlayerIndex() ?? -1;
        ChooseBallOwner();
        collisions.ResolveBodyCollisions();

        if (IsClockRunning() && !IsClockPaused && !statistics.ShootOut.IsOn)
        {
            shownClock += GameDefines.kLogicFrameTime;
            runningTime += GameDefines.kLogicFrameTime;
            if (ballOwner != null) statistics.AddPossessionTime_10ms(ballOwner.GetTeamIndex(), this);
        }
        else
        {
            stoppedTime += GameDefines.kLogicFrameTime;
        }
        stepClock += GameDefines.kLogicFrameTime;
        statistics.Process(this);
        goalCelebrationTime = goalScored ? goalCelebrationTime + GameDefines.kLogicFrameTime : 0;
        if (goalCelebrationTime == kSlowMotionStart)
            Pace.StartSlowMotion(stepClock + kSlowMotionEnd - kSlowMotionStart, new SFix(45, 100), true);
        UpdateBalance();
        NotifyMinuteMarks();
        stepCount++;
        if (netplayMode) SyncReports.RecordStep();
    }

    void UpdateAttackingSide()
    {
        if (attackingSide < 0)
        {
            attackingSide = teams[0].IsAttacking() ? 0 : 1;
            return;
        }
        // Under a high ball both teams consider themselves attacking. The ball then stays with the team that had it.
        if (teams[attackingSide].IsAttacking() || !teams[1 - attackingSide].IsAttacking()) return;
        attackingSide = 1 - attackingSide;
        Events.Raise(MatchEventKind.BallOwnerTeamSwitch, teams[attackingSide].GetControlledPlayer());
    }

    void UpdateControlSide()
    {
        if (ballHolder != null)
        {
            controlSide = ballHolder.GetTeamIndex();
            return;
        }
        int home = teams[0].GetMinReachTime(), away = teams[1].GetMinReachTime();
        controlSide = home < away ? 0 : away < home ? 1 : -1;
    }

    void ChooseBallOwner()
    {
        if (ballHolder?.IsOnPitch() == false) ballHolder = null;
        if (ballHolder != null) ballOwner = ballHolder;
        else if (ballOwner?.IsOnPitch() != true) ballOwner = FindNearestActivePlayer(ball.PredictL(0));
        else if (controlSide < 0) ballOwner = ballOwner.GetTeam().GetControlledPlayer();
        else if (TakesOver(ballOwner, teams[controlSide].GetControlledPlayer()))
            ballOwner = teams[controlSide].GetControlledPlayer();

        if (ballOwner == null) return;
        Events.Raise(MatchEventKind.BallOwnerInDistance, ballOwner);
        if (ballOwner.GetPlayerIndex() != previousOwnerId) Events.Raise(MatchEventKind.BallOwnerSwitch, ballOwner);
    }

    /// <summary>In m/s. No ball is ever that fast, but the gameplay was tuned with this value.</summary>
    static readonly SFix overrideBallSpeed = SFix.FromInt(60000);

    /// <summary>When a player has pushed the ball too far ahead, a teammate who reaches it this much sooner may take over, in
    /// ms.</summary>
    const uint takeOverLead = 500;

    bool TakesOver(MatchPlayer owner, MatchPlayer candidate)
    {
        if (candidate.GetTeam().GetSameGroupPartner() != null && ball.GetMovement().GetLength() > overrideBallSpeed) return true;
        bool isContested = owner != GetPossessionTeamLeadPlayer() || ball.GetBallTouchType() != PlayerActionType.BallControl
            || candidate.GetTeamIndex() != owner.GetTeamIndex() || owner.IsInDragClip()
            || candidate.Reach.GetReachTime() + takeOverLead < owner.Reach.GetReachTime();
        if (!isContested || candidate == owner) return false;

        SFix threshold = new SFix(85, 100);
        if (controlSide != owner.GetTeamIndex() && !candidate.IsGoalkeeper() && !candidate.GetTeam().IsUserTeam())
            threshold = SFix.Clamp(threshold * Difficulty.GetAiLevel(), SFix.kDotThree, threshold);
        return SFix.FromInt(candidate.Reach.GetReachTime() + 10) / SFix.FromInt(owner.Reach.GetReachTime() + 10) < threshold;
    }

    MatchPlayer? FindNearestActivePlayer(FixVector3 point)
    {
        CollectPlayers(Scratch.players);
        MatchPlayer? nearest = null;
        long minDistance = long.MaxValue;
        foreach (var player in Scratch.players)
        {
            long distance = (player.GetPosition() - point).SqrMagnitude();
            if (distance >= minDistance) continue;
            minDistance = distance;
            nearest = player;
        }
        return nearest;
    }

    void UpdateBalance()
    {
        if (!ballInPlay || controlSide < 0) return;
        SFix lean = default;
        foreach (var team in teams) lean += (team.GetSmoothedControlRatio() - SFix.kHalf) * team.GetDefendedSide();
        Balance.Add(lean);
    }

    void NotifyMinuteMarks()
    {
        // While the clock stands still at a mark, do not report it again.
        if (!Options.IsOnline && !Options.IsChallenge || !IsClockRunning()) return;
        int mark = shownClock == minute30Time ? 1 : shownClock == minute60Time ? 2 : 0;
        if (mark != 0) Notifier.SendMatchEvent(MatchEventCode.MinuteMark, 0, 0, mark);
    }

    /// <summary>Starts the replay of a goal, or of the last scenes if a user asks for it. The match stands still until the replay
    /// is closed.</summary>
    public void EnterPlayback()
    {
        isPlayback = true;
        View.Show(new MatchSignal(MatchSignalKind.PlaybackLight, A: 1));
        View.Show(new MatchSignal(MatchSignalKind.ReplayBegins, A: (long)kCelebration));
        ResetTeamsBodyIK();
        Notifier.NotifyMatchEvent(MatchEventCode.ReplayBegins, value: 1);
    }

    public void CloseReplay()
    {
        if (!isPlayback) return;
        isPlayback = false;
        SyncReports.ClearVerificationData();
        View.Show(new MatchSignal(MatchSignalKind.PlaybackLight, A: 0));
        View.Show(new MatchSignal(MatchSignalKind.ReplayEnds));
        Notifier.SendMatchEvent(MatchEventCode.ReplayEnds, 0, 0, 1);
        // The user only looked back: play continues where it stopped.
        if (!goalScored) return;
        // If he opened the replay during the celebration, he has seen the goal: do not show it again.
        goalCelebrationTime = Math.Max(goalCelebrationTime, kCelebration);
        bool ended = referee.IsPeriodOver();
        if (ended) referee.EndPeriod(true);
        referee.RunPauseWindow(true, false, ended, true);
    }
}
