using Game;
using Simulation;

namespace Benchmarks;

/// <summary>Compares the AI levels: for a beginner at the keyboard, for the beginner and the good player of `HumanLikePlayer`,
/// and for a user who lets the AI play his team at its usual strength.</summary>
static class Levels
{
    static int matches = 48, firstSeed = 1;

    /// <summary>Only the beginner and the good player of `HumanLikePlayer`.</summary>
    public static void MeasureHumanLike(int[] levels, int matches, int seed)
    {
        (Levels.matches, firstSeed) = (matches, seed);
        foreach (int level in levels)
        {
            Console.WriteLine(
                $"level {level,3}: beginner    {Play(level, (match, seed) => new HumanLikePlayer(match, seed, false))}");
            Console.WriteLine($"           good player {Play(level, (match, seed) => new HumanLikePlayer(match, seed, true))}");
        }
    }

    public static void Measure(int[] levels)
    {
        foreach (int level in levels)
        {
            Console.WriteLine($"level {level,3}: keyboard    {Play(level, (match, seed) => new KeyPlayer(match, seed))}");
            Console.WriteLine($"           beginner    {Play(level, (match, seed) => new HumanLikePlayer(match, seed, false))}");
            Console.WriteLine($"           good player {Play(level, (match, seed) => new HumanLikePlayer(match, seed, true))}");
            Console.WriteLine($"           AI plays    {Play(level, (match, _) => new Spectator(match))}");
        }
    }

    static string Play(int level, Func<MatchSimulation, int, IMatchInput> makePlayer)
    {
        GameContent content = GameContent.Instance;
        int won = 0, drawn = 0, goals = 0, against = 0, shots = 0, shotsAgainst = 0;
        Parallel.For(firstSeed, firstSeed + matches, seed =>
        {
            MatchSimulation match = Keys.Begin(content, seed, level);
            new MatchRunner(match, makePlayer(match, seed)).RunUntil(1800000);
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
        public Spectator(MatchSimulation match) => match.GetInputController(0).AutoMode = true;

        public int AvailableInputs => 1;
        public void Take(FrameInput side0, FrameInput side1) => side0.modeSwitch = side1.modeSwitch = 0;
    }
}
