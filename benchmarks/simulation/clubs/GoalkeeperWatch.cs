using Game;
using Simulation;

namespace Benchmarks;

/// <summary>Records the goalkeepers' stamina at full time, and headed goals for which they did not dive.</summary>
sealed class GoalkeeperWatch(MatchSimulation match, MatchReport report, Tally tally) : MatchWatch
{
    /// <summary>Longest time in ms between a goalkeeper's dive and the goal that it was meant to prevent.</summary>
    const ulong diveWithin = 600;

    readonly int[] conceded = new int[2];
    readonly ulong[] lastDive = new ulong[2];

    public override void Update()
    {
        ulong now = match.GetMatchTimeMs();
        for (int side = 0; side < 2; side++)
        {
            MatchPlayer? goalkeeper = match.GetTeam(side)!.FindGoalkeeper();
            if (goalkeeper?.GetCurrentActionType() == PlayerActionType.Deflect) lastDive[side] = now;
            if (report.HeadedGoals[1 - side] == conceded[side]) continue;
            conceded[side] = report.HeadedGoals[1 - side];
            tally.Add("headed goals", now > lastDive[side] + diveWithin ? "without dive" : "with dive");
        }
    }

    public override void Finish()
    {
        for (int side = 0; side < 2; side++)
            tally.Add("goalkeepers", "stamina", (float)match.GetTeam(side)!.FindGoalkeeper()!.Stamina.Fraction);
    }

    public static void Print(Tally tally, int matches)
    {
        double without = tally["headed goals", "without dive"], all = without + tally["headed goals", "with dive"];
        Console.WriteLine($"goalkeepers' stamina {100 * tally["goalkeepers", "stamina"] / 2 / matches:f0} %, "
            + $"no dive for {without} of {all} headed goals");
    }
}
