namespace Simulation;

public sealed partial class MatchSimulation
{
    /// <summary>Stops play until the restart is taken.</summary>
    public void BeginSetPiece(SetPieceType kind)
    {
        setPieceType = kind;
        playStopped = true;
        Signals.Send(new MatchSignal(MatchSignalKind.RestartBegins, A: (long)kind));
        Notifier.NotifyMatchEvent(MatchEventCode.RestartBegins, value: 1);
        Events.Raise(MatchEventKind.SetPiece);
        DeviceController.BeginAiming(kind);
    }

    /// <summary>Resumes play, because the restart has been taken. Players forget what they saw before it.</summary>
    internal void EndSetPiece()
    {
        playStopped = false;
        lastRestartTime = clock.StepClock;
        Signals.Send(new MatchSignal(MatchSignalKind.PlayResumes, A: (long)setPieceType));
        Notifier.NotifyMatchEvent(MatchEventCode.RestartTaken, value: 1);
    }

    /// <summary>Prepares a restart: puts the ball at rest at `position`, and clears everything that happened before.</summary>
    public void ResetSituation(FixVector3 position)
    {
        Possession.Reset();
        goalDetector.Reset();
        Perception.Clear();
        PlayBalance.Clear();
        deflections.Reset();
        lastRestartTime = 0;
        ballPositionBefore = default;
        ball.ResetSituation(position.ToSVector3());
        teams[0].ResetSituation(position);
        teams[1].ResetSituation(position);
        statistics.ResetSituation();
        Events.ResetSituation();
        PendingSave.Reset();
        celebration.Reset();
        Pace.StopSlowMotion();
        ResetTeamsBodyIK();
    }

    /// <summary>Resets where all players look. Call when the display jumps to another scene: otherwise their heads would visibly
    /// turn from the old direction.</summary>
    internal void ResetTeamsBodyIK()
    {
        foreach (var team in teams) team.ResetBodyIK();
    }

    /// <summary>Starts the match from a recorded situation. `taker`: the player with the ball; `null`: the nearest one. Returns
    /// whether the player with the ball is in team 1.</summary>
    internal bool ResetMatchState(FixVector3 position, ulong time, MatchPlayer? taker)
    {
        if (Defines.kFirstHalfTime < time) SetPeriod(MatchPeriod.SecondHalf);
        else period = MatchPeriod.FirstHalf;
        SetClocks(time);
        ResetSituation(position);
        teams[0].ResetMatchState();
        teams[1].ResetMatchState();
        officialsCrew.PlaceOfficials(position);

        Possession.Owner = taker ?? Possession.FindNearestPlayer(position);
        int side = Possession.Owner?.GetTeamIndex() ?? 0;
        statistics.ResetForRecording(side);
        return side == 1;
    }

    /// <summary>Sets clocks and period to a minute on the scoreboard. Returns the match time in ms.</summary>
    internal ulong SetClockByMinute(int minute)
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
        clock.Set(time);
        Pace.SetTimeBudget(time);
    }

    public void SetPeriod(MatchPeriod value)
    {
        period = value;
        clock.DisplayedTime = value switch
        {
            MatchPeriod.FirstHalf => 0,
            MatchPeriod.SecondHalf => Defines.kFirstHalfTime,
            MatchPeriod.FirstExtraTime => Defines.kSecondHalfTime,
            MatchPeriod.SecondExtraTime => Defines.kFirstExtraTime,
            MatchPeriod.Penalties => Defines.kSecondExtraTime,
            _ => clock.DisplayedTime,
        };
        SFix recovery = value switch
        {
            MatchPeriod.SecondHalf => GameDefines.FatigueHalfRelexP,
            // Players run more on small pitches. Without a rest they would be too tired to hit the goal with their penalties.
            MatchPeriod.Penalties when Options.IsSmallPitch => SFix.kOne,
            _ => SFix.kZero,
        };
        if (recovery == SFix.kZero) return;
        foreach (var team in teams) team.ApplyFatigueRelief(recovery);
    }

    /// <summary>Whether the referee is showing a card before play resumes.</summary>
    internal bool InRestartPositioningWindow()
    {
        var restart = referee.GetRestartState();
        return !ballInPlay && restart.active && referee.GetFoulSeverity() is 2 or 3
            && restart.awardTime + 1000 < clock.StepClock && clock.StepClock < restart.startTime;
    }

    public bool IsRestartPause() => !IsClockRunning() && referee.GetRestartState().kind != SetPieceType.ThrowIn;
}
