namespace Simulation;

// Events in the course of a match: touches of the ball, goals, time-outs.
public sealed partial class MatchTeam
{
    /// <summary>Records that a player of this team takes the ball. `clip` is `null` when it is given to him.</summary>
    internal void TakeBall(MatchPlayer player, ClipPlayback? clip, BallTouchKind intent)
    {
        match.Possession.RecordPassIntercepted(player);
        player.TakeBallTouch(clip, intent);
        var lead = match.GetPossessionTeamLeadPlayer();
        if (player != lead) match.SetLastPasser(lead);

        ballHolder = player;
        lastTouchAction = clip?.actionType ?? PlayerActionType.None;

        match.Possession.RecordTouch(teamIndex, intent);
        match.PendingSave.UpdatePairEvent(player, SetPieceType.None);
        match.Events.Raise(MatchEventKind.TouchBall, player, (int)SpecialMoveCommand.None);
        if (intent is BallTouchKind.IntentionalKicked or BallTouchKind.IntentionalNonkicked)
        {
            KeeperStaminaPenalty.ExpireStaminaDrain();
            GetOpponent().KeeperStaminaPenalty.ExpireStaminaDrain();
        }
        tacticRoutines.TryStartBehaviour(player, (int)lastTouchAction, null);
    }

    /// <summary>Keeps the whole team from sliding again for a while. The pause is twice as long against a user: users keep the
    /// ball for longer, which would invite twice as many slides.</summary>
    internal void OnSlide() =>
        nextSlide = match.GetMatchTimeMs() + (GetOpponent().HasHumanControl ? 2 * kSlidePause : kSlidePause);

    internal bool CanSlide() => match.GetMatchTimeMs() >= nextSlide;

    public void AddGoal() => goalCount++;

    public int GetGoalCount() => goalCount;

    // Time-outs

    public void RequestPause(int kind)
    {
        const ulong delay = 40;
        // `kind` 1 is the automatic request after an injury. It needs no answer if there are no time-outs.
        if (!match.HasTimeOuts && kind != 0) return;
        int type = match.HasTimeOuts ? teamData.GetPauseApplyType(kind != 0) : 0;
        if (type != 1) ShowPause("MatchPauseInfoShow", type);
        else if (match.Options.IsOnline) match.Notifier.RequestTimeOut();
        else
        {
            teamData.SetPauseApplyData(match.GetMatchTimeMs() + delay, 1);
            ShowPause("MatchPauseApplySuc", 1, match.GetMatchTimeMs() + delay);
        }
    }

    /// <summary>Makes the players recover faster for a minute, as the effect of a time-out.</summary>
    internal void BoostRecovery()
    {
        const ulong minute = 60000;
        // Because of rounding, this factor brings a fifth more per step, which adds up to a tenth of full stamina.
        SFix recoveryFactor = new(11, 10);
        foreach (var player in players)
            if (player.IsOnPitch()) player.Stamina.SetTimedFactor(recoveryFactor, minute);
    }

    void AnnouncePause()
    {
        if (teamData.PauseApplyEffectTimems == 0 || match.GetMatchTimeMs() < teamData.PauseApplyEffectTimems) return;
        teamData.PauseApplyEffectTimems = 0;
        ShowPause("MatchPauseInfoShow", teamData.PauseApplyType);
        if (teamData.PauseApplyType == 1) teamData.SetPauseApplyCount(1);
    }

    void ShowPause(string notice, int type, ulong time = 0) =>
        match.Signals.Send(new MatchSignal(MatchSignalKind.Notification, teamIndex, A: type, B: (long)time, Text: notice));

    // Stamina

    /// <summary>Changes the goalkeeper's stamina after he has conceded a goal, which tires him or spurs him on.</summary>
    internal void AddGoalkeeperFatigueReport()
    {
        SFix capacity = new SFix(GameDefines.GetConstant(match.Tables, "GoalKeeperCapacityFactor"), 10000);
        SFix score = new SFix(GameDefines.GetConstant(match.Tables, "GoalKeeperScoreFactor"), 10000);
        foreach (var player in players)
        {
            if (!player.IsOnPitch() || !player.IsGoalkeeper()) continue;
            var data = player.GetPlayerData();
            SFix value = player.Stamina.GetFatigueFactorInvMaxEx() * capacity + score * (data.Power - 70);
            player.Stamina.AddFatigueReport(value * (SFix.kOne + data.GetGreenStat(PlayerGreenStat.CapacityAtk)));
        }
    }

    /// <summary>Restores a fraction of the stamina that each player has lost, during a break.</summary>
    internal void ApplyFatigueRelief(SFix fraction)
    {
        foreach (var player in players)
        {
            if (!player.IsOnPitch()) continue;
            var data = player.GetPlayerData();
            SFix gain = fraction * (player.Stamina.GetFatigueFactorInvMax() - player.Stamina.GetFatigueFactorInv());
            player.Stamina.AddFatigueFactorInv(gain * (SFix.kOne + data.GetGreenStat(PlayerGreenStat.HealMulti))
                + data.GetGreenStat(PlayerGreenStat.HealEXValue));
        }
    }
}
