namespace Simulation;

/// <summary>Targets of a corner, and tasks of the attacking players.</summary>
public enum CornerTask { NearPost, FarPost, PenaltySpot, Short, Edge, Count }

// Corners. Each player has a position and keeps it until somebody touches the ball.
public sealed partial class TeamPositioning
{
    /// <summary>Time in ms after which the ball of a corner has come down, whether somebody has touched it or not.</summary>
    const ulong kCornerFlight = 3000;

    /// <summary>Each player's position while the ball is in the air, by his index in the line-up.</summary>
    readonly FixVector3[] cornerPositions = new FixVector3[GameDefines.kPlayerNum];
    readonly MatchPlayer?[] cornerPlayers = new MatchPlayer?[(int)CornerTask.Count];

    static int GetLineUpIndex(MatchPlayer player) => player.GetPlayerIndex() % GameDefines.kPlayerNum;

    /// <summary>Whether a corner is in the air and nobody has touched it yet.</summary>
    bool IsCornerInFlight() => match.GetSetPieceType() == SetPieceType.Corner
        && match.GetMatchTimeMs() - match.GetHistoryBaseTime() <= kCornerFlight
        && match.GetPossessionTeam().GetBallHolderTime() == match.GetHistoryBaseTime();

    /// <summary>Returns the position to which a player runs while a corner is in the air. The result is false at any other time,
    /// and for the taker.</summary>
    public bool TryGetCornerPosition(MatchPlayer player, out FixVector3 position)
    {
        position = cornerPositions[GetLineUpIndex(player)];
        return player != setPieceTaker && IsCornerInFlight();
    }

    /// <summary>Returns the player for whom a corner with this aim is meant, and where he will be.</summary>
    public MatchPlayer? GetCornerTarget(CornerTask task, out FixVector3 position)
    {
        var player = cornerPlayers[(int)task];
        position = player == null ? default : cornerPositions[GetLineUpIndex(player)];
        return player?.IsOnPitch() == true ? player : null;
    }

    void ArrangeCorner(List<MatchPlayer> outfield, bool awarded, FixVector3 ball)
    {
        Array.Clear(cornerPlayers);
        if (awarded) AssignCornerTasks(outfield, ball);
        foreach (var player in outfield)
            if (Array.IndexOf(cornerPlayers, player) < 0) cornerPositions[GetLineUpIndex(player)] = player.GetPosition();
    }

    /// <summary>Gives the tasks of a corner to the attacking players. The best ones in the air go where the ball comes down. They
    /// start from deeper and run in when it is kicked.</summary>
    void AssignCornerTasks(List<MatchPlayer> outfield, FixVector3 ball)
    {
        const long metre = 10000;
        candidates.Clear();
        foreach (var player in outfield)
        {
            if (player == setPieceTaker) continue;
            var role = player.GetFormationEntry().role;
            if (role is PlayerRole.LB or PlayerRole.RB) PlaceFullBack(player, role == PlayerRole.LB ? -1 : 1, ball);
            else candidates.Add(player);
        }
        for (var task = CornerTask.NearPost; task < CornerTask.Count; task++)
        {
            if (PickForCorner(task) is not { } player) return;
            var (depth, aside, run) = task switch
            {
                CornerTask.NearPost => (9 * metre, 4 * metre, 7 * metre),
                CornerTask.FarPost => (10 * metre, -4 * metre, 6 * metre),
                CornerTask.PenaltySpot => (11 * metre, 0, 5 * metre),
                CornerTask.Short => (5 * metre, HalfWidth - 9 * metre, 0),
                _ => (19 * metre, 3 * metre, 0),
            };
            long end = -DefendedSide, near = SFixMath.SignLong(ball.y);
            var position = new FixVector3(end * (HalfLength - depth), near * aside, 0);
            cornerPlayers[(int)task] = player;
            cornerPositions[GetLineUpIndex(player)] = position;
            player.PlaceAndFace(FindFreePosition(player, position.WithX(position.x - end * run)), ball);
        }
    }

    /// <summary>Places a full back near the halfway line, where he waits for clearances. `wing`: -1 for the left back, 1 for the
    /// right one.</summary>
    void PlaceFullBack(MatchPlayer player, int wing, FixVector3 ball)
    {
        const long ahead = 30000, aside = 60000;
        player.PlaceAndFace(new(-DefendedSide * ahead, DefendedSide * wing * aside, 0), ball);
    }

    /// <summary>Picks a player for a task: for the first three tasks the best one in the air, for the others the best
    /// passer.</summary>
    MatchPlayer? PickForCorner(CornerTask task)
    {
        MatchPlayer? best = null;
        foreach (var player in candidates)
            if (best == null || Rate(player) > Rate(best)) best = player;
        if (best != null) candidates.Remove(best);
        return best;

        SFix Rate(MatchPlayer player) => task < CornerTask.Short
            ? player.GetStat(PlayerProperty.TechHeader) + player.GetStat(PlayerProperty.PhyJump)
            : player.GetStat(PlayerProperty.TechShortPass);
    }
}
