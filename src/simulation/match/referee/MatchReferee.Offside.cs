namespace Simulation;

// Offside. `DribbleEvaluator.ComputeOffsideLineX` says where the line is.
public sealed partial class MatchReferee
{
    /// <summary>Called when a team touches the ball. If its player was in an offside position at the previous touch, he is
    /// punished in the next step: the current one may be predicted, and is not repeated if the prediction was right.</summary>
    public void CheckOffside()
    {
        int side = match.GetPossessionTeamIndex();
        if (side < 0) return;
        bool rule = match.Options.HasRule(MatchRuleFlags.Offside);
        if (match.IsClockRunning() && !restart.active && match.GetTeam(side)!.GetBallHolder() is { } holder)
        {
            int mark = IndexOfMark(holder);
            if (mark >= 0) (offsidePlayer, offsideSpot) = offsideMarks[mark];
        }
        offsideMarks.Clear();
        if (rule) MarkOffsidePlayers(side);
    }

    void PunishOffside()
    {
        MatchPlayer offender = offsidePlayer!;
        offsidePlayer = null;
        foul.advantage = false;
        if (!TryAwardFoulRestart()) AwardOffside(offender.GetTeamIndex(), offender, offsideSpot);
    }

    void ForgetOffside()
    {
        offsideMarks.Clear();
        offsidePlayer = null;
    }

    int IndexOfMark(MatchPlayer player)
    {
        for (int i = 0; i < offsideMarks.Count; i++)
            if (offsideMarks[i].Player == player) return i;
        return -1;
    }

    /// <summary>Whether a linesman has his flag up, which he keeps until the free kick may be taken.</summary>
    public bool IsOffsideFlagged =>
        restart.active && offsideTime != 0 && restart.awardTime == offsideTime && match.GetMatchTimeMs() < restart.beginTime;

    void AwardOffside(int side, MatchPlayer offender, FixVector3 spot)
    {
        match.ClearHoldFlag();
        Show(MatchSignalKind.PassRouteHidden);
        offsideTime = match.GetMatchTimeMs();
        SetTimes(SetPieceType.FreeKick, offsideTime, kToStart, kToBegin);
        restart.position = InsideLines(spot);
        restart.takerSide = Other(side);
        restart.active = true;
        Announce("Game5", 2, 1, false);
        match.GetStatistics().AddOffSide(side);
        offender.GetPlayerData().AddOffSide(1);
        match.GetStatistics().AddFreekicks(Other(side));
    }

    /// <summary>Players may stand slightly off the pitch, but a ball there could not be played.</summary>
    FixVector3 InsideLines(FixVector3 spot)
    {
        const long margin = 5000;
        long x = defines.pitchHalfWL - margin, y = defines.pitchHalfHL - margin;
        return new(SFixMath.ClampLong(spot.x, -x, x), SFixMath.ClampLong(spot.y, -y, y), spot.z);
    }

    void MarkOffsidePlayers(int attackingSide)
    {
        // There is no offside from these restarts.
        if (!match.IsHoldFlagSet() || match.IsTaking(SetPieceType.ThrowIn) || match.IsTaking(SetPieceType.GoalKick)
            || match.IsTaking(SetPieceType.Corner)) return;
        MatchTeam team = match.GetTeam(attackingSide)!;
        long line = DribbleEvaluator.ComputeOffsideLineX(match, match.Memory.GetEvaluatorAtTime(0), Other(attackingSide), 0);
        int defendedSide = team.GetDefendedSide();
        players.Clear();
        team.AddActivePlayers(players);
        foreach (MatchPlayer player in players)
        {
            if (player == team.GetBallHolder()) continue;
            FixVector3 position = player.GetPosition();
            if (position.x * defendedSide >= line * defendedSide - kOffsideMargin) continue;
            if (Math.Abs(position.x) >= defines.pitchHalfWL)
                position = position.WithX((defines.pitchHalfWL - 5000) * team.GetAttackDirection());
            offsideMarks.Add(new OffsideMark(player, position));
        }
    }
}
