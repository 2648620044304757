using Simulation;

namespace Benchmarks;

/// <summary>Records what leads to corners, and the goals that follow them. The rows of the tally are the last touches before a
/// corner.</summary>
sealed class CornerWatch(MatchSimulation match, Tally tally) : MatchWatch
{
    /// <summary>Longest time in ms between a corner and a goal that counts as its result.</summary>
    const ulong goalWithin = 15000;

    readonly int[] corners = new int[2], goals = new int[2];
    readonly string[] causes = ["", ""];
    readonly ulong[] cornerTime = new ulong[2];

    public override void Update()
    {
        ulong now = match.GetMatchTimeMs();
        MatchStatistics statistics = match.GetStatistics();
        for (int side = 0; side < 2; side++)
        {
            if (statistics.GetCorners(side) != corners[side])
            {
                corners[side] = statistics.GetCorners(side);
                causes[side] = match.GetBall().GetBallTouchType().ToString();
                tally.Add(causes[side], "corners");
                cornerTime[side] = now;
            }
            // The time only starts when the corner is taken.
            if (match.IsTaking(SetPieceType.Corner) && cornerTime[side] > 0) cornerTime[side] = now;
            if (statistics.GetGoalCount(side) == goals[side]) continue;
            goals[side] = statistics.GetGoalCount(side);
            if (cornerTime[side] > 0 && now < cornerTime[side] + goalWithin) tally.Add(causes[side], "goals");
            cornerTime[side] = 0;
        }
    }

    public static void Print(Tally tally) => Console.WriteLine(
        $"{tally.Total("goals")} goals within 15 s of {tally.Total("corners")} corners; last touch before a corner: "
        + string.Join(", ", tally.Rows.OrderByDescending(cause => tally[cause, "corners"])
            .Select(cause => $"{cause} {tally[cause, "corners"]}")));
}
