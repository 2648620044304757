using Simulation;

namespace Benchmarks;

/// <summary>Counts tackles, and how many of them touch or win the ball.</summary>
sealed class TackleWatch(MatchSimulation match, Tally tally) : MatchWatch
{
    /// <summary>Time in ms after which a tackle is judged, and within which it has to touch the ball.</summary>
    const ulong judgedAfter = 2000, touchesWithin = 1000;

    const string slide = "slide tackles", standing = "standing tackles";

    readonly PlayerActionType[] lastActions = new PlayerActionType[2 * GameDefines.kPlayerNum];
    readonly List<(MatchPlayer Player, ulong Time, string Kind)> pending = [];

    public override void Update()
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
                    pending.Add((player, now, action == PlayerActionType.Sliding ? slide : standing));
                last = action;
            }
        foreach (var (player, time, kind) in pending)
            if (now >= time + judgedAfter) Judge(player, time, kind);
        pending.RemoveAll(tackle => now >= tackle.Time + judgedAfter);
    }

    void Judge(MatchPlayer player, ulong time, string kind)
    {
        tally.Add(kind, "all");
        if (player.GetBallTakenTime() >= time && player.GetBallTakenTime() < time + touchesWithin)
            tally.Add(kind, "touched");
        if (match.GetPossessionTeamIndex() == player.GetTeamIndex()) tally.Add(kind, "won");
    }

    public static void Print(Tally tally)
    {
        Console.WriteLine($"{Describe(slide)}; {Describe(standing)}");

        string Describe(string kind)
        {
            double all = Math.Max(1, tally[kind, "all"]);
            return $"{kind} {tally[kind, "all"]}, touched {100 * tally[kind, "touched"] / all:f0} %, "
                + $"won {100 * tally[kind, "won"] / all:f0} %";
        }
    }
}
