using System.Collections.Concurrent;
using Simulation;

namespace Benchmarks;

/// <summary>Records what leads to corners, and the goals that follow them.</summary>
sealed class CornerWatch(MatchSimulation match)
{
    /// <summary>Goals up to this many ms after a corner count as its result.</summary>
    const ulong goalWithin = 15000;

    static int count, goalCount;
    static readonly ConcurrentDictionary<PlayerActionType, int> causes = [];
    readonly int[] corners = new int[2], goals = new int[2];
    readonly ulong[] cornerTime = new ulong[2];

    public void Update()
    {
        ulong now = match.GetMatchTimeMs();
        MatchStatistics statistics = match.GetStatistics();
        for (int side = 0; side < 2; side++)
        {
            if (statistics.GetCorners(side) != corners[side])
            {
                corners[side] = statistics.GetCorners(side);
                Interlocked.Increment(ref count);
                causes.AddOrUpdate(match.GetBall().GetBallTouchType(), 1, (_, sum) => sum + 1);
                cornerTime[side] = now;
            }
            // The time only starts when the corner is taken.
            if (match.IsTaking(SetPieceType.Corner) && cornerTime[side] > 0) cornerTime[side] = now;
            if (statistics.GetGoalCount(side) == goals[side]) continue;
            goals[side] = statistics.GetGoalCount(side);
            if (cornerTime[side] > 0 && now < cornerTime[side] + goalWithin) Interlocked.Increment(ref goalCount);
            cornerTime[side] = 0;
        }
    }

    public static void Print() =>
        Console.WriteLine($"{goalCount} goals within 15 s of {count} corners; last touch before a corner: "
        + string.Join(", ", causes.OrderByDescending(cause => cause.Value).Select(cause => $"{cause.Key} {cause.Value}")));
}
