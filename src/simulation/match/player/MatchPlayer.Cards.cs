namespace Simulation;

// Cards and injuries.
public sealed partial class MatchPlayer
{
    ulong sendOffTime;
    ulong injuryExitTime;

    // Cards

    public void GiveYellowCard(ulong leaveTime)
    {
        playerData.GiveYellowCard();
        team.GetTeamData().AddCards();
        sendOffTime = leaveTime;
        NotifyScripts(MatchEventCode.YellowCard);
        match.Signals.Send(new MatchSignal(MatchSignalKind.YellowCard, GetTeamIndex(), playerIndex, A: playerData.DatabaseID));
    }

    internal void GiveRedCard(ulong leaveTime)
    {
        playerData.GiveRedCard();
        team.GetTeamData().AddCards();
        sendOffTime = leaveTime;
        NotifyScripts(MatchEventCode.RedCard);
        match.Signals.Send(new MatchSignal(MatchSignalKind.RedCard, GetTeamIndex(), playerIndex, A: playerData.DatabaseID));
    }

    void NotifyScripts(MatchEventCode code) => match.Notifier.NotifyMatchEvent(code, playerData.DatabaseID, GetTeamIndex(), 1);

    /// <summary>Whether a red card or a serious injury takes the player off the pitch now. Such a step must not be predicted,
    /// since a player who has left cannot be brought back.</summary>
    internal bool MustLeaveNow()
    {
        ulong now = match.GetMatchTimeMs();
        return active && (IsSentOffBy(now) || playerData.InjuryState == 2 && injuryExitTime <= now);
    }

    bool IsSentOffBy(ulong now) => playerData.RedCards > 0 && sendOffTime <= now;

    void Leave()
    {
        if (IsSentOffBy(match.GetMatchTimeMs()))
        {
            SendOff();
            return;
        }
        team.RequestPause(1);
        LeaveMatch();
    }

    public void SendOff()
    {
        // The result is unused, but without this draw all later random numbers would change.
        match.Random.RandomFixRange(0, 3);
        LeaveMatch();
        playerData.SendOffPlayer();
    }

    // Injuries

    /// <summary>Makes the player stumble or fall. `level`: severity of the collision. Returns whether he is injured.</summary>
    internal bool OnBodyCollision(FixVector3 direction, int level, MatchPlayer other)
    {
        const uint minInterval = 2000;
        RequestTrip(direction, level);
        ulong now = match.GetMatchTimeMs();
        if (level <= 1 || other == lastCollision.player || now - lastCollision.time <= minInterval || other.team == team)
            return false;
        lastCollision.player = other;
        lastCollision.time = now;
        return RollInjury(other);
    }

    bool RollInjury(MatchPlayer other)
    {
        SFix chance = new SFix(4, 100);
        if (other.GetCurrentActionType() == PlayerActionType.Sliding) chance += new SFix(3, 100);
        chance += other.Skills.ConsumeHurtBuffs();
        chance = SFix.Max(chance - GetStat(PlayerProperty.PhyInvaliding) / 10, default);
        if (match.Random.Random(default, SFix.kOne) > chance) return false;
        // The result is unused, but without this draw all later random numbers would change.
        match.Random.Random(default, 10);
        if (!match.Options.HasRule(MatchRuleFlags.Hurt)) return false;

        playerData.SetInjuryState(1);
        injuryExitTime = match.GetMatchTimeMs() + 500;
        NotifyScripts(MatchEventCode.Injury);
        ShowEvent(MatchPlayerEventKind.MinorInjury);
        return true;
    }
}
