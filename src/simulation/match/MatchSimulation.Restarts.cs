namespace Simulation;

public sealed partial class MatchSimulation
{
    /// <summary>Stops play until the restart is taken.</summary>
    public void BeginSetPiece(SetPieceType kind)
    {
        setPieceType = kind;
        playStopped = true;
        View.Show(new MatchSignal(MatchSignalKind.RestartBegins, A: (long)kind));
        Notifier.NotifyMatchEvent(MatchEventCode.RestartBegins, value: 1);
        Events.Raise(MatchEventKind.SetPiece);
        // The local device needs this even if its inputs come back over the network.
        if (GetAimReference(kind) is { } aim) localController.SetAimReference(aim, false);
    }

    FixVector3? GetAimReference(SetPieceType kind)
    {
        var position = ball.PredictL(0);
        return kind switch
        {
            SetPieceType.FreeKick or SetPieceType.Penalty =>
                GetLocalTeam().GetAttackDirection() > 0 ? FixVector3.UnitX : FixVector3.NegUnitX,
            SetPieceType.Corner =>
                new FixVector3(-50000 * SFixMath.SignLong(position.x), -150000 * SFixMath.SignLong(position.y), 0)
                    .NormalizedOr(default),
            _ => null,
        };
    }

    /// <summary>The restart has been taken. Players remember nothing from before it.</summary>
    public void EndSetPiece()
    {
        playStopped = false;
        lastRestartTime = stepClock;
        View.Show(new MatchSignal(MatchSignalKind.PlayResumes, A: (long)setPieceType));
        Notifier.NotifyMatchEvent(MatchEventCode.RestartTaken, value: 1);
    }

    /// <summary>Places ball and players and clears everything that happened before.</summary>
    public void ResetSituation(FixVector3 position)
    {
        ballHolder = null;
        goalScored = ballInGoal = false;
        Memory.Clear();
        Array.Fill(lastTouchSide, -1);
        possessionSide = controlSide = previousOwnerId = attackingSide = -1;
        lastPasser = scorer = null;
        Balance.Clear();
        deflections.Reset();
        lastRestartTime = 0;
        ballPositionBefore = default;
        ball.ResetSituation(position.ToSVector3());
        teams[0].ResetSituation(position);
        teams[1].ResetSituation(position);
        statistics.ResetSituation();
        Events.ResetSituation();
        PairEvent.Reset();
        goalCelebrationTime = 0;
        Pace.StopSlowMotion();
        ResetTeamsBodyIK();
    }

    /// <summary>Called when the display jumps to another scene: heads must find the ball again instead of turning there from
    /// their old pose.</summary>
    void ResetTeamsBodyIK()
    {
        foreach (var team in teams) team.ResetBodyIK();
    }

    /// <summary>Starts from a recorded situation. Returns true if the taker is in team 1.</summary>
    public bool ResetMatchState(FixVector3 position, ulong time, MatchPlayer? taker)
    {
        if (Defines.kFirstHalfTime < time) SetPeriod(MatchPeriod.SecondHalf);
        else period = MatchPeriod.FirstHalf;
        SetClocks(time);
        ResetSituation(position);
        teams[0].ResetMatchState();
        teams[1].ResetMatchState();
        officialsCrew.PlaceOfficials(position);

        ballOwner = taker ?? FindNearestActivePlayer(position);
        int side = ballOwner?.GetTeamIndex() ?? 0;
        statistics.ResetForRecording(side);
        return side == 1;
    }

    /// <summary>Puts the ball at the player's feet as if he had just controlled it. Otherwise he would have to fight for it and
    /// might kick it away.</summary>
    public void GiveBall(MatchPlayer player)
    {
        MatchTeam team = player.GetTeam();
        ballOwner = player;
        controlSide = team.GetIndex();
        team.TakeBall(player, null, BallTouchKind.IntentionalKicked);
        UpdateReachTime();
    }

    /// <summary>Sets clocks and period to a displayed minute. Returns the match time.</summary>
    public ulong SetClockByMinute(int minute)
    {
        ulong time = Defines.GetMatchTimeByShowTime(minute);
        SetClocks(time);
        period = minute switch
        {
            < 45 => MatchPeriod.FirstHalf,
            < 90 => MatchPeriod.SecondHalf,
            < 105 => MatchPeriod.FirstExtraTime,
            <= 119 => MatchPeriod.SecondExtraTime,
            _ => period,
        };
        return time;
    }

    void SetClocks(ulong time)
    {
        shownClock = runningTime = stepClock = time;
        Pace.StartFrom(time);
    }

    public void SetPeriod(MatchPeriod value)
    {
        period = value;
        switch (value)
        {
            case MatchPeriod.FirstHalf:
                shownClock = 0;
                break;
            case MatchPeriod.SecondHalf:
                shownClock = Defines.kFirstHalfTime;
                teams[0].ApplyFatigueRelief(GameDefines.FatigueHalfRelexP);
                teams[1].ApplyFatigueRelief(GameDefines.FatigueHalfRelexP);
                break;
            case MatchPeriod.FirstExtraTime:
                shownClock = Defines.kSecondHalfTime;
                break;
            case MatchPeriod.SecondExtraTime:
                shownClock = Defines.kFirstExtraTime;
                break;
            case MatchPeriod.Penalties:
                shownClock = Defines.kSecondExtraTime;
                // In small teams everybody runs more. Without a rest, hardly any penalty would hit the goal.
                if (!Options.IsSmallPitch) break;
                teams[0].ApplyFatigueRelief(SFix.kOne);
                teams[1].ApplyFatigueRelief(SFix.kOne);
                break;
        }
    }

    /// <summary>Whether the referee is showing a card before play resumes.</summary>
    public bool InRestartPositioningWindow()
    {
        var restart = referee.GetRestartState();
        return !ballInPlay && restart.active && referee.GetFoulSeverity() is 2 or 3
            && restart.awardTime + 1000 < stepClock && stepClock < restart.startTime;
    }

    public bool IsRestartPause() => !IsClockRunning() && referee.GetRestartState().kind != SetPieceType.ThrowIn;
}
