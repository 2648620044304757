namespace Simulation;

// What befalls a side: the ball, goals, pauses.
public sealed partial class MatchTeam
{
    /// <summary>A player of this side takes the ball: with a clip, or with none when it is given to him.</summary>
    public void TakeBall(MatchPlayer player, ClipPlayback? clip, BallTouchKind intent)
    {
        match.RecordPassIntercepted(player);
        player.TakeBallTouch(clip, intent);
        var lead = match.GetPossessionTeamLeadPlayer();
        if (player != lead) match.SetLastPasser(lead);

        ballHolder = player;
        lastTouchAction = clip?.actionType ?? PlayerActionType.None;

        match.RecordTouch(teamIndex, intent);
        match.PairEvent.UpdatePairEvent(player, SetPieceType.None);
        match.Events.Raise(MatchEventKind.TouchBall, player, (int)SpecialMoveCommand.None);
        if (intent is BallTouchKind.IntentionalKicked or BallTouchKind.IntentionalNonkicked)
        {
            KeeperPressure.ExpireStaminaDrain();
            GetOpponent().KeeperPressure.ExpireStaminaDrain();
        }
        tacticRoutines.TryStartBehaviour(player, (int)lastTouchAction, null);
    }

    /// <summary>After one of his side has slid, the others stay on their feet for a while. Against a person, who keeps the ball
    /// at his feet for longer, they would slide twice as often.</summary>
    public void NoteSlide() =>
        nextSlide = match.GetMatchTimeMs() + (GetOpponent().HasHumanControl ? 2 * kSlidePause : kSlidePause);

    public bool MaySlide() => match.GetMatchTimeMs() >= nextSlide;

    public void AddGoal() => goalCount++;

    public int GetGoalCount() => goalCount;

    // Pauses

    public void RequestPause(int kind)
    {
        const ulong soon = 40;
        // Nobody has asked for the one that comes when a man is hurt.
        if (!match.HasTimeOuts && kind != 0) return;
        int type = match.HasTimeOuts ? teamData.GetPauseApplyType(kind != 0) : 0;
        if (type != 1) ShowPause("MatchPauseInfoShow", type);
        else if (match.GetSecondaryFlag())
            match.View.Show(new MatchSignal(MatchSignalKind.ScriptCall, teamIndex, Text: "Network", Text2: "MatchPauseRequest"));
        else
        {
            teamData.SetPauseApplyData(match.GetMatchTimeMs() + soon, 1);
            ShowPause("MatchPauseApplySuc", 1, match.GetMatchTimeMs() + soon);
        }
    }

    /// <summary>A time-out stops no clock: its men get their breath back in the minute after it.</summary>
    public void CatchBreath()
    {
        const ulong minute = 60000;
        // So little comes back in a step that this is a fifth more: a tenth of all that legs hold.
        SFix faster = new(11, 10);
        foreach (var player in players)
            if (player.IsOnPitch()) player.Stamina.SetTimedFactor(faster, minute);
    }

    void AnnouncePause()
    {
        if (teamData.PauseApplyEffectTimems == 0 || match.GetMatchTimeMs() < teamData.PauseApplyEffectTimems) return;
        teamData.PauseApplyEffectTimems = 0;
        ShowPause("MatchPauseInfoShow", teamData.PauseApplyType);
        if (teamData.PauseApplyType == 1) teamData.SetPauseApplyCount(1);
    }

    void ShowPause(string notice, int type, ulong time = 0) =>
        match.View.Show(new MatchSignal(MatchSignalKind.Notification, teamIndex, A: type, B: (long)time, Text: notice));

    // Stamina

    /// <summary>A goal against him costs the keeper, or drives him.</summary>
    public void AddGoalkeeperFatigueReport()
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

    /// <summary>The break gives back a share of what each player has lost.</summary>
    public void ApplyFatigueRelief(SFix share)
    {
        foreach (var player in players)
        {
            if (!player.IsOnPitch()) continue;
            var data = player.GetPlayerData();
            SFix gain = share * (player.Stamina.GetFatigueFactorInvMax() - player.Stamina.GetFatigueFactorInv());
            player.Stamina.AddFatigueFactorInv(gain * (SFix.kOne + data.GetGreenStat(PlayerGreenStat.HealMulti))
                + data.GetGreenStat(PlayerGreenStat.HealEXValue));
        }
    }
}
