using Game;
using Simulation;

namespace Benchmarks;

/// <summary>Compares the AI levels: for a beginner at the keyboard, for the beginner and the good player of `HumanLikePlayer`,
/// and for a user who lets the AI play at its usual strength.</summary>
static class Levels
{
    /// <summary>Measures these levels. `onlyHumanLike`: only for the beginner and the good player of `HumanLikePlayer`.</summary>
    public static void Measure(int[] levels, int matches = 48, int firstSeed = 1, bool onlyHumanLike = false)
    {
        foreach (int level in levels)
        {
            Console.WriteLine($"level {level}");
            if (!onlyHumanLike) Print("keyboard", (match, seed) => new KeyPlayer(match, seed));
            Print("beginner", (match, seed) => new HumanLikePlayer(match, seed, false));
            Print("good player", (match, seed) => new HumanLikePlayer(match, seed, true));
            if (!onlyHumanLike) Print("AI plays", (match, _) => new Spectator(match));

            void Print(string name, Func<MatchSimulation, int, IMatchInput> makePlayer) =>
                Console.WriteLine($"  {name,-11} {Play(level, matches, firstSeed, makePlayer)}");
        }
    }

    static string Play(int level, int matches, int firstSeed, Func<MatchSimulation, int, IMatchInput> makePlayer)
    {
        int won = 0, drawn = 0, goals = 0, against = 0, shots = 0, shotsAgainst = 0;
        Parallel.For(firstSeed, firstSeed + matches, seed =>
        {
            MatchSimulation match = UserMatch.Begin(seed, level);
            new MatchRunner(match, makePlayer(match, seed)).RunUntil(Program.MatchLimit);
            MatchStatistics statistics = match.GetStatistics();
            int side = match.GetUserSide();
            int own = statistics.GetGoalCount(side), other = statistics.GetGoalCount(1 - side);
            Interlocked.Add(ref won, own > other ? 1 : 0);
            Interlocked.Add(ref drawn, own == other ? 1 : 0);
            Interlocked.Add(ref goals, own);
            Interlocked.Add(ref against, other);
            Interlocked.Add(ref shots, statistics.GetShots(side));
            Interlocked.Add(ref shotsAgainst, statistics.GetShots(1 - side));
        });
        return $"won {won,2}, drawn {drawn,2}, lost {matches - won - drawn,2}; goals {goals}:{against}, "
            + $"shots {shots}:{shotsAgainst}";
    }

    sealed class Spectator : IMatchInput
    {
        public Spectator(MatchSimulation match) => match.DeviceController.AutoMode = true;

        public int AvailableInputs => 1;
        public void Take(FrameInput side0, FrameInput side1) => side0.modeSwitch = side1.modeSwitch = 0;
    }
}
