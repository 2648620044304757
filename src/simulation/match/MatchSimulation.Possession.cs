namespace Simulation;

/// <summary>Possession: the players and teams that have, had or are about to get the ball.</summary>
public sealed partial class MatchSimulation
{
    /// <summary>The dribbler; kept while the ball is loose.</summary>
    public MatchPlayer? GetPossessionPlayer() => ballOwner;
    /// <summary>The player with the ball in his hands.</summary>
    public MatchPlayer? GetHolder() => ballHolder;
    public void SetBallHolder(MatchPlayer? player) => ballHolder = player;
    public void SetLastPasser(MatchPlayer? player) => lastPasser = player;
    public int GetPossessionTeamIndex() => possessionSide;
    public int GetControlSide() => controlSide;
    public int GetEventSide() => scoringSide;
    public int GetPreviousOwnerId() => previousOwnerId;
    public MatchPlayer? GetPreviousOwner() => FindPlayerById(previousOwnerId);
    public int GetLastTouchSide(BallTouchKind kind) => lastTouchSide[(int)kind];

    /// <summary>Team 0 while nobody has the ball.</summary>
    public MatchTeam GetPossessionTeam() => teams[possessionSide < 0 ? 0 : possessionSide];
    /// <summary>The last player of the team in possession who took the ball.</summary>
    public MatchPlayer? GetPossessionTeamLeadPlayer() => GetPossessionTeam().GetBallHolder();

    /// <summary>1 when the team in possession has just taken the ball (with `sinceControl`: controlled it), falling to 0 over
    /// `duration` ms.</summary>
    public SFix GetPossessionHolderTimeDecay(int duration, bool sinceControl = false, ulong now = 0) =>
        GetPossessionTeam().GetBallHolderTimeDecay(duration, sinceControl, now);

    /// <summary>Called when a team touches the ball.</summary>
    public void RecordTouch(int side, BallTouchKind kind)
    {
        lastTouchSide[(int)kind] = side;
        possessionSide = side;
        if (Options.HasRule(MatchRuleFlags.Offside)) referee.CheckOffside();
    }

    /// <summary>`receiver` has taken the ball. From an opponent it counts as a steal, unless that was a shot.</summary>
    public void RecordPassIntercepted(MatchPlayer receiver)
    {
        var loser = GetPossessionTeamLeadPlayer();
        if (loser == null || loser.GetTeamIndex() == receiver.GetTeamIndex()) return;
        if (PairEvent.IsBy(loser)) return;
        statistics.AddSteals(receiver.GetTeamIndex(), receiver);
        statistics.AddPassFails(loser.GetTeamIndex(), loser.GetPlayerData());
    }
}
