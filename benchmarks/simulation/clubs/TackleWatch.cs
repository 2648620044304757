using Simulation;

namespace Benchmarks;

/// <summary>Counts tackles, and how many of them touch or win the ball.</summary>
sealed class TackleWatch(MatchSimulation match)
{
    /// <summary>Time in ms after which a tackle is judged, and within which it has to touch the ball.</summary>
    const ulong judgedAfter = 2000, touchesWithin = 1000;

    sealed class Totals
    {
        public int Count, Touched, Won;

        public override string ToString() =>
            $"{Count}, touched {100.0 * Touched / Math.Max(1, Count):f0} %, won {100.0 * Won / Math.Max(1, Count):f0} %";
    }

    static readonly Totals slides = new(), standing = new();
    readonly PlayerActionType[] lastActions = new PlayerActionType[2 * GameDefines.kPlayerNum];
    readonly List<(MatchPlayer Player, ulong Time, Totals Totals)> pending = [];

    public void Update()
    {
        ulong now = match.GetMatchTimeMs();
        for (int side = 0; side < 2; side++)
            for (int i = 0; i < match.GetTeam(side)!.GetPlayers().Count; i++)
            {
                MatchPlayer player = match.GetTeam(side)!.GetPlayers()[i];
                if (!player.IsOnPitch()) continue;
                PlayerActionType action = player.GetCurrentActionType();
                ref PlayerActionType last = ref lastActions[side * GameDefines.kPlayerNum + i];
                if (action != last && action is PlayerActionType.Sliding or PlayerActionType.Interfere
                    && match.IsClockRunning() && match.GetPossessionTeamIndex() != side)
                    pending.Add((player, now, action == PlayerActionType.Sliding ? slides : standing));
                last = action;
            }
        foreach (var (player, time, totals) in pending)
            if (now >= time + judgedAfter) Judge(player, time, totals);
        pending.RemoveAll(tackle => now >= tackle.Time + judgedAfter);
    }

    void Judge(MatchPlayer player, ulong time, Totals totals)
    {
        Interlocked.Increment(ref totals.Count);
        if (player.GetBallTakenTime() >= time && player.GetBallTakenTime() < time + touchesWithin)
            Interlocked.Increment(ref totals.Touched);
        if (match.GetPossessionTeamIndex() == player.GetTeamIndex()) Interlocked.Increment(ref totals.Won);
    }

    public static void Print() => Console.WriteLine($"slide tackles {slides}; standing tackles {standing}");
}
