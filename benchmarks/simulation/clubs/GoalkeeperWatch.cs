using Game;
using Simulation;

namespace Benchmarks;

/// <summary>Records the goalkeepers' stamina at full time, and headed goals for which they did not dive.</summary>
sealed class GoalkeeperWatch(MatchSimulation match, MatchReport report)
{
    /// <summary>A dive counts for goals up to this many ms later.</summary>
    const ulong diveWithin = 600;

    static readonly Lock staminaLock = new();
    static double staminaSum;
    static int headedGoals, withoutDive;
    readonly int[] conceded = new int[2];
    readonly ulong[] lastDive = new ulong[2];

    public void Update()
    {
        ulong now = match.GetMatchTimeMs();
        for (int side = 0; side < 2; side++)
        {
            MatchPlayer? goalkeeper = match.GetTeam(side)!.FindGoalkeeper();
            if (goalkeeper?.GetCurrentActionType() == PlayerActionType.Deflect) lastDive[side] = now;
            if (report.HeadedGoals[1 - side] == conceded[side]) continue;
            conceded[side] = report.HeadedGoals[1 - side];
            Interlocked.Increment(ref headedGoals);
            if (now > lastDive[side] + diveWithin) Interlocked.Increment(ref withoutDive);
        }
    }

    public void Finish()
    {
        lock (staminaLock)
            for (int side = 0; side < 2; side++) staminaSum += (float)match.GetTeam(side)!.FindGoalkeeper()!.Stamina.Fraction;
    }

    public static void Print(int matches) => Console.WriteLine($"goalkeepers' stamina {100 * staminaSum / 2 / matches:f0} %, "
        + $"no dive for {withoutDive} of {headedGoals} headed goals");
}
