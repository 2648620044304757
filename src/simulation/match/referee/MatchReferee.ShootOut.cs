namespace Simulation;

// Penalty shoot-out.
public sealed partial class MatchReferee
{
    /// <summary>Time in ms for which the result of a penalty is visible before the next player steps up.</summary>
    const ulong kAfterPenalty = 2600;

    ShootOut ShootOut => match.GetStatistics().ShootOut;

    /// <summary>Whether the match is level and its rules require a shoot-out.</summary>
    bool NeedsShootOut => match.Options.HasRule(MatchRuleFlags.ShootOut) && IsScoreEven() && !ShootOut.IsDecided;

    void AwardPenalty(ulong toStart)
    {
        SetTimes(SetPieceType.Penalty, match.GetMatchTimeMs(), toStart, kToBegin);
        restart.pauseCheckTime = 0;
        restart.active = true;
        restart.periodStart = restart.afterGoal = false;
    }

    /// <summary>Places the goalkeepers and the taker. All others watch from the halfway line.</summary>
    void ArrangePenalty()
    {
        const long firstOffset = 30000, gap = 11000;
        ShootOut.NextTurn();
        restart.takerSide = ShootOut.Side;
        restart.position = defines.penaltyMarkPos;
        ArrangeRestart(SetPieceType.Penalty);
        for (int side = 0; side < 2; side++)
        {
            long offset = firstOffset;
            foreach (MatchPlayer player in match.GetTeam(side)!.GetPlayers())
            {
                if (!player.IsOnPitch() || player.IsGoalkeeper() || player == restart.taker) continue;
                player.PlaceAndFace(new FixVector3(0, side == 0 ? offset : -offset, 0), restart.position);
                offset += gap;
            }
        }
    }

    /// <summary>Whether a penalty is over: the ball is in, out, held or played again, a save was made shortly before, or it has
    /// taken too long.</summary>
    bool IsPenaltyOver(bool isGoal, ulong now)
    {
        const ulong maxDuration = 2500, saveDelay = 700;
        ulong kick = match.GetHistoryBaseTime();
        if (isGoal || match.GetHolder() != null || now > kick + maxDuration) return true;
        if (defines.IsOverGoalLine(lastBallPosition)) return true;
        if (match.GetPossessionTeamLeadPlayer() is not { } last) return false;
        return last.GetBallTakenTime() > kick && (last == restart.taker || last.GetBallTakenTime() + saveDelay < now);
    }

    void WatchPenalty(ulong now)
    {
        lastBallPosition = match.GetBall().CurrentPos();
        match.EnableInput();
        if (!match.IsPredicting()) match.SetPredictionAllowed(true);
        bool isGoal = match.IsBallInGoal();
        if (!IsPenaltyOver(isGoal, now) || MustWaitForInput()) return;

        match.ClearHoldFlag();
        Show(MatchSignalKind.PassRouteHidden);
        ShootOut.Count(isGoal);
        match.Signals.Send(new MatchSignal(MatchSignalKind.ShootOutKick, ShootOut.Side, restart.taker?.GetPlayerIndex() ?? -1,
            A: isGoal ? 1 : 0));
        if (isGoal) Show(MatchSignalKind.CrowdPhase, (long)(ShootOut.Side == 1 ? AudioPhase.AwayGoal : AudioPhase.HomeGoal));
        else match.Signals.Send(new MatchSignal(MatchSignalKind.AttackFailedSound, ShootOut.Side));
        if (ShootOut.IsOn)
        {
            AwardPenalty(kAfterPenalty);
            return;
        }
        SetTimes(SetPieceType.KickOff, now, kAfterPenalty, kKickOffToBegin);
        restart.active = restart.periodStart = true;
        Show(MatchSignalKind.Whistle, 3);
        Show(MatchSignalKind.PeriodEnds, (long)match.GetPeriod());
    }
}
