namespace Simulation;

public sealed partial class MatchTeam
{
    public void Step()
    {
        AnnouncePause();
        if (match.IsPlayback()) return;
        AssignIdleSlots();
        if (match.IsClockRunning()) StepPositioning();

        lastDefender = DribbleEvaluator.FindLastGoalSideDefender(this, match.GetBall());
        if (lastDefender != null)
            match.Events.Raise(MatchEventKind.BecomeSpecialRole, lastDefender, (int)SpecialRoleType.LastOneOfDefense);
        contest.UpdateInControl();
        ControlMode = GetNextControlMode();
        tacticRoutines.Step();
    }

    /// <summary>Updates where the players should be. The teams take turns, and markers are assigned 100 ms before the formation
    /// slots.</summary>
    void StepPositioning()
    {
        const ulong period = 400, half = period / 2, markers = 100;
        positioning.Step();
        ulong time = match.GetMatchTimeMs() + half * (ulong)teamIndex;
        if (time % period == 0) positioning.ReassignFormationSlots();
        if ((time + markers) % period == 0) positioning.AssignMarkers();
    }

    /// <summary>Smoothed control ratio from which a team that has just had the ball keeps attacking.</summary>
    static readonly SFix kAttackingRatio = new(75, 100);

    ControlMode GetNextControlMode()
    {
        const int fresh = 1200;
        // The team only watches, so its buttons do nothing.
        if (IsDefendingInShootOut) return ControlMode.OpponentKickOff;
        var restart = match.GetReferee().GetRestartState();
        if (restart.active)
        {
            if (restart.takerSide == teamIndex) return ControlMode.OwnRestart;
            return restart.kind == SetPieceType.KickOff ? ControlMode.OpponentKickOff : ControlMode;
        }
        SFix threshold = (SFix.kOne - GetBallHolderTimeDecay(fresh, true)) / 4 + kAttackingRatio;
        return !contest.IsInControl && contest.ControlRatio < threshold ? ControlMode.Defence : AttackMode;
    }

    internal void StepPlayers()
    {
        foreach (var player in players)
            if (player.IsOnPitch()) player.Step(teamIndex, player.GetPlayerIndex());
    }

    /// <summary>Whether a player has to leave the pitch in the next step. Such a step must not be predicted.</summary>
    internal bool IsExitDue()
    {
        foreach (var player in players)
            if (player.MustLeaveNow()) return true;
        return false;
    }

    internal void UpdateReachTime()
    {
        foreach (var player in players)
            if (player.IsOnPitch()) player.Reach.Update();
        contest.Update();
        ReleaseStrayPass();
    }

    /// <summary>Leaves a pass that has gone astray to the first player who reaches it. Otherwise, closer players would run
    /// alongside the ball and leave it to its intended receiver.</summary>
    void ReleaseStrayPass()
    {
        const uint muchSooner = 1200;
        if (firstToBallOverride is not { HeldBySlot: false } receiver) return;
        foreach (var player in players)
        {
            if (!player.IsOnPitch() || player == ballHolder
                || player.Reach.GetInterceptTime() + muchSooner >= receiver.Reach.GetInterceptTime()) continue;
            firstToBallOverride = null;
            return;
        }
    }

    // Direction of play

    /// <summary>Returns the sign of x at the goal that this team defends.</summary>
    public int GetDefendedSide()
    {
        int side = teamIndex == 0 ? -1 : 1;
        bool endsSwitched = match.GetPeriod() switch
        {
            MatchPeriod.SecondHalf or MatchPeriod.SecondExtraTime => true,
            MatchPeriod.Penalties => match.GetStatistics().ShootOut.Side == 1,
            _ => false,
        };
        return endsSwitched ? -side : side;
    }

    public int GetAttackDirection() => -GetDefendedSide();

    /// <summary>Centre of the goal line.</summary>
    public FixVector3 OwnGoal => new(GetDefendedSide() * match.Defines.pitchHalfWL, 0, 0);
    public FixVector3 AttackedGoal => new(GetAttackDirection() * match.Defines.pitchHalfWL, 0, 0);

    internal FixVector3 GetOwnGoalDirection() => new(GetDefendedSide() * 10000, 0, 0);

    // For rendering: `PreparePutBuffers` records the poses of a step, `FetchPutBuffers` interpolates between steps

    public void PreparePutBuffers(ulong time)
    {
        foreach (var player in players)
            if (player.IsOnPitch()) player.BeginFrame(time);
    }

    public void FetchPutBuffers(ulong time)
    {
        foreach (var player in players)
            if (player.IsOnPitch()) player.EndFrame(time);
    }

    internal void ResetBodyIK()
    {
        foreach (var player in players)
            if (player.IsOnPitch()) player.GetMatchHumanoid().ResetLookAt();
    }
}
