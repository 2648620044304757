namespace Simulation;

// Free kicks, penalties and cards for fouls.
public sealed partial class MatchReferee
{
    public MatchPlayer? GetFoulOffender() => foul.offender;
    /// <summary>The player who is being shown a card before play resumes.</summary>
    public MatchPlayer? BookedPlayer =>
        foul.severity > 1 && !match.IsHoldFlagSet() && match.GetMatchTimeMs() < restart.startTime ? foul.offender : null;

    /// <summary>The player who is waiting for the free kick that he has won.</summary>
    public MatchPlayer? FouledPlayer =>
        foul.severity > 0 && !match.IsHoldFlagSet() && match.GetMatchTimeMs() < restart.startTime ? foul.victim : null;

    /// <summary>Severity of the last foul: 0 none, 1 foul, 2 yellow card, 3 red card.</summary>
    public int GetFoulSeverity() => foul.severity;

    internal void JudgeContactFoul(MatchPlayer victim, MatchPlayer offender, int contactKind)
    {
        if (!restart.active) fouls.JudgeContact(victim, offender, contactKind);
    }

    /// <summary>Awards a free kick or penalty for the recorded foul. Returns whether play stops.</summary>
    bool TryAwardFoulRestart()
    {
        bool penalty = foul.severity > 0 && fouls.IsFoulInAttackedBox() && match.Options.HasRule(MatchRuleFlags.Penalty);
        fouls.UpdateAdvantage(penalty);
        if (foul.severity <= 0 || foul.advantage || foul.handled) return false;
        if (MustWaitForInput()) return true;

        MatchPlayer offender = foul.offender!;
        Show(MatchSignalKind.Whistle, penalty ? 0 : 1);
        match.ClearHoldFlag();
        Show(MatchSignalKind.PassRouteHidden);
        AwardRestart(penalty ? SetPieceType.Penalty : SetPieceType.FreeKick, false);
        restart.takerSide = foul.victim!.GetTeamIndex();
        restart.active = true;
        CountFoul(offender);
        match.Signals.Send(new MatchSignal(MatchSignalKind.Foul, offender.GetTeamIndex(), offender.GetPlayerIndex(),
            foul.victim.GetPlayerIndex(), A: penalty ? 1 : 0, B: (long)(match.GetMatchTimeMs() - foul.time)));
        ShowFoulCard(penalty ? "Game7" : "Game6");
        foul.handled = true;
        return true;
    }

    void ShowFoulCard(string key)
    {
        if (foul.severity > 1)
        {
            MatchPlayer offender = foul.offender!;
            Notify("PlayerEvent", record: new List<MatchPlayerEventRecord> { GiveCard(offender, foul.severity, 1000) });
        }
        Announce(key, 2, 1, false);
    }

    MatchPlayerEventRecord GiveCard(MatchPlayer offender, int severity, ulong delay)
    {
        ulong time = match.GetMatchTimeMs() + delay;
        MatchPlayerEventKind kind = MatchPlayerEventKind.RedCard;
        if (severity == 2)
        {
            offender.GiveYellowCard(time);
            kind = offender.GetPlayerData().RedCards < 1 ? MatchPlayerEventKind.YellowCard : MatchPlayerEventKind.YellowToRed;
        }
        else
        {
            offender.GiveRedCard(time);
        }
        return new MatchPlayerEventRecord(offender.GetPlayerData(), offender.GetTeamData(), kind, match.GetPeriodStartTime());
    }

    void CountFoul(MatchPlayer offender)
    {
        match.GetStatistics().AddFoul(offender.GetTeamIndex());
        offender.GetPlayerData().AddFoul(1);
    }

    /// <summary>Shows the cards that waited while the referee played advantage. Goalkeepers are spared.</summary>
    void ShowPendingCards()
    {
        List<FoulRecord> pendingCards = fouls.PendingCards;
        if (pendingCards.Count == 0) return;
        var records = new List<MatchPlayerEventRecord>(pendingCards.Count);
        foreach (FoulRecord card in pendingCards)
            if (card.offender is { } offender && !offender.IsGoalkeeper())
            {
                CountFoul(offender);
                records.Add(GiveCard(offender, card.severity, DelayForCard(offender, card.severity) ? kPerCard : 40));
            }
        Notify("PlayerEvent", record: records);
        pendingCards.Clear();
    }

    /// <summary>Delays the restart by a second while the referee shows this card, unless another card or a goal is being
    /// shown.</summary>
    bool DelayForCard(MatchPlayer offender, int severity)
    {
        if (restart.kind == SetPieceType.KickOff || foul.severity > 1) return false;
        foul.offender = offender;
        foul.severity = severity;
        foul.handled = true;
        if (restart.pauseCheckTime != 0) restart.pauseCheckTime += kPerCard;
        restart.startTime += kPerCard;
        restart.beginTime += kPerCard;
        return true;
    }
}
