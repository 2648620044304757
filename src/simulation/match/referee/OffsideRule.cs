namespace Simulation;

/// <summary>Remembers who is in an offside position when his team plays the ball, and catches him if he is the next to take it.
/// `DribbleEvaluator.ComputeOffsideLineX` says where the line is.</summary>
[PartOfOwner]
sealed class OffsideRule
{
    /// <summary>Distance beyond the offside line up to which a player still counts as level, 10000 = 1 m.</summary>
    const long kMargin = 5000;

    readonly record struct Mark(MatchPlayer Player, FixVector3 Spot);

    [Scratch] readonly MatchSimulation match;
    readonly List<Mark> marks = new(11);

    public OffsideRule(MatchSimulation match) => this.match = match;

    /// <summary>The player who was caught offside and has not been punished yet.</summary>
    public MatchPlayer? Offender { get; set; }
    /// <summary>Where the offender was when his teammate played the ball.</summary>
    public FixVector3 Spot { get; private set; }

    public void Forget()
    {
        marks.Clear();
        Offender = null;
    }

    /// <summary>Judges a touch by this team: whether the player with the ball was offside, and which teammates are in an offside
    /// position now.</summary>
    public void Check(MatchTeam team, bool isRestart)
    {
        if (match.IsClockRunning() && !isRestart && team.GetBallHolder() is { } holder)
            foreach (Mark mark in marks)
                if (mark.Player == holder)
                    (Offender, Spot) = mark;
        marks.Clear();
        // There is no offside from these restarts.
        if (!match.IsHoldFlagSet() || match.IsTaking(SetPieceType.ThrowIn) || match.IsTaking(SetPieceType.GoalKick)
            || match.IsTaking(SetPieceType.Corner)) return;
        MarkOffsidePlayers(team);
    }

    void MarkOffsidePlayers(MatchTeam team)
    {
        int defendedSide = team.GetDefendedSide();
        long line = DribbleEvaluator.ComputeOffsideLineX(match, match.Perception.GetEvaluatorAtTime(0),
            team.GetOpponent().GetIndex(), 0);
        long goalLine = match.Defines.pitchHalfWL;
        foreach (MatchPlayer player in team.GetPlayers())
        {
            if (!player.IsOnPitch() || player == team.GetBallHolder()) continue;
            FixVector3 position = player.GetPosition();
            if (position.x * defendedSide >= line * defendedSide - kMargin) continue;
            if (Math.Abs(position.x) >= goalLine) position = position.WithX((goalLine - 5000) * team.GetAttackDirection());
            marks.Add(new Mark(player, position));
        }
    }
}
