namespace Simulation;

// Offside. Where the line runs says `DribbleEvaluator.ComputeOffsideLineX`.
public sealed partial class MatchReferee
{
    /// <summary>A side has got the ball. Whoever of it stood offside before is punished when it is he, but not before the next
    /// step: this one may only be guessed, and is not played again when the guess was right.</summary>
    public void CheckOffside()
    {
        int side = match.GetPossessionTeamIndex();
        if (side < 0) return;
        bool rule = match.Options.HasRule(MatchRuleFlags.Offside);
        if (match.IsClockRunning() && !restart.active && match.GetTeam(side)!.GetBallHolder() is { } holder)
        {
            int mark = IndexOfMark(holder);
            if (mark >= 0) (caughtOffside, offsideSpot) = offsideMarks[mark];
        }
        offsideMarks.Clear();
        if (rule) MarkOffsidePlayers(side);
    }

    void PunishOffside()
    {
        MatchPlayer offender = caughtOffside!;
        caughtOffside = null;
        foul.advantage = false;
        if (!TryAwardFoulRestart()) AwardOffside(offender.GetTeamIndex(), offender, offsideSpot);
    }

    void ForgetOffside()
    {
        offsideMarks.Clear();
        caughtOffside = null;
    }

    int IndexOfMark(MatchPlayer player)
    {
        for (int i = 0; i < offsideMarks.Count; i++)
            if (offsideMarks[i].Player == player) return i;
        return -1;
    }

    /// <summary>A linesman keeps his flag up until the free kick may be taken.</summary>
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

    /// <summary>Players may be a step off the pitch; a ball that lies there cannot be played.</summary>
    FixVector3 InsideLines(FixVector3 spot)
    {
        const long margin = 5000;
        long x = defines.pitchHalfWL - margin, y = defines.pitchHalfHL - margin;
        return new(SFixMath.ClampLong(spot.x, -x, x), SFixMath.ClampLong(spot.y, -y, y), spot.z);
    }

    void MarkOffsidePlayers(int attackingSide)
    {
        // Nobody is offside who gets the ball from one of these.
        if (!match.IsHoldFlagSet() || match.IsTaking(SetPieceType.ThrowIn) || match.IsTaking(SetPieceType.GoalKick)
            || match.IsTaking(SetPieceType.Corner)) return;
        MatchTeam team = match.GetTeam(attackingSide)!;
        long line = DribbleEvaluator.ComputeOffsideLineX(match, match.Memory.GetEvaluatorAtTime(0), Other(attackingSide), 0);
        int own = team.GetDefendedSide();
        players.Clear();
        team.AddActivePlayers(players);
        foreach (MatchPlayer player in players)
        {
            if (player == team.GetBallHolder()) continue;
            FixVector3 position = player.GetPosition();
            if (position.x * own >= line * own - kOffsideMargin) continue;
            if (Math.Abs(position.x) >= defines.pitchHalfWL)
                position = position.WithX((defines.pitchHalfWL - 5000) * team.GetAttackDirection());
            offsideMarks.Add(new OffsideMark(player, position));
        }
    }
}
