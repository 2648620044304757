using System.Collections.Concurrent;
using Game;
using Simulation;
using static Simulation.ButtonFunction;

namespace Benchmarks;

/// <summary>Measures how a match responds to the keys that a simulated user presses in whole matches. All times are match time,
/// which passes as fast as real time.</summary>
static class Keys
{
    const int matches = 96, penalties = 64;

    static readonly (ButtonFunction Button, string Name)[] kicks =
    [
        (e_ButtonFunction_ShortPass, "pass"), (e_ButtonFunction_LongPass, "through pass"), (e_ButtonFunction_Shot, "shot"),
        (e_ButtonFunction_HighPass, "high pass"),
    ];

    public static void Measure(int[] levels)
    {
        foreach (int level in levels.Length > 0 ? levels : [40, 80])
        {
            var watches = new ConcurrentBag<KeyWatch>();
            Each(matches, seed => watches.Add(Play(seed, level)));
            Print(level, [.. watches]);
        }
        if (levels.Length > 0) return;
        int scored = 0;
        Each(penalties, seed => Interlocked.Add(ref scored, ScoresPenalty(seed) ? 1 : 0));
        Console.WriteLine($"penalties into a corner {100.0 * scored / penalties,6:f0} % scored");
    }

    static void Each(int count, Action<int> play) =>
        Parallel.For(1, count + 1, new ParallelOptions { MaxDegreeOfParallelism = Environment.ProcessorCount }, play);

    static KeyWatch Play(int seed, int level)
    {
        MatchSimulation match = UserMatch.Begin(seed, level);
        var player = new KeyPlayer(match, seed);
        var runner = new MatchRunner(match, player);
        var watch = new KeyWatch(match, player);
        while (!match.IsGameOver() && match.GetMatchTimeMs() < Program.MatchLimit)
        {
            runner.Tick();
            watch.Update();
        }
        return watch;
    }

    static bool ScoresPenalty(int seed)
    {
        GameContent content = GameContent.Instance;
        var match = new MatchSimulation(content.Options((uint)seed) with
        {
            UserSide = 0,
            IsRolePlay = true,
            AILevel = 80,
            MatchBG = new()
            {
                StartMinute = 60, StartSide = 0, StartRestartType = SetPieceTakers.GetStoryRestartType(SetPieceType.Penalty),
            },
        }, content.LineUp("redmoor"), content.LineUp("bluehaven"));
        var runner = new MatchRunner(match, new KeyPlayer(match, seed));
        ulong taken = 0;
        while (!match.IsGameOver() && (taken == 0 || match.GetMatchTimeMs() < taken + KeyWatch.TimeLimit))
        {
            runner.Tick();
            if (taken == 0 && match.IsClockRunning()) taken = match.GetMatchTimeMs();
            if (match.GetStatistics().GetGoalCount(0) > 0) return true;
        }
        return false;
    }

    static void Print(int level, KeyWatch[] watches)
    {
        Console.WriteLine(
            $"level {level,3}: won {watches.Count(w => w.Goals > w.Against)}, drawn {watches.Count(w => w.Goals == w.Against)}"
            + $" of {watches.Length}; goals {watches.Sum(w => w.Goals)}:{watches.Sum(w => w.Against)}, shots "
            + $"{watches.Sum(w => w.Shots)}");
        foreach (var (button, name) in kicks)
        {
            double[] times =
                [.. watches.SelectMany(w => w.Kicks).Where(k => k.Button == button && k.KickDelay > 0)
                    .Select(k => k.KickDelay / 1000.0)];
            Tap[] all = [.. watches.SelectMany(w => w.Kicks).Where(k => k.Button == button)];
            Console.WriteLine($"  {name,-14} {Benchmark.Median(times),5:f2} s from the tap to the kick, {all.Length} taps, "
                + $"{Share(all, k => k.KickDelay == 0):f0} % without a kick, "
                + $"{Share(all, k => k.Lost && k.KickDelay == 0):f0} % tackled before, "
                + $"{Share(all, k => k.Lost && k.KickDelay > 0):f0} % lost afterwards");
        }
        Tap[] taps = [.. watches.SelectMany(w => w.Kicks).Where(k => k.AtFeet)];
        foreach (var (button, name) in kicks)
        {
            Tap[] all = [.. taps.Where(k => k.Button == button)];
            Line("", $"{name}: {all.Length}, " + string.Join(", ", all.GroupBy(k => k.End).OrderByDescending(g => g.Count())
                .Select(g => $"{Share(all, k => k.End == g.Key):f0} % {Describe(g.Key)}")));
        }
        Line("wasted taps",
            $"{Share(taps, k => k.IsWasted):f1} % of those with the ball at the feet (no kick, or the ball lost within 2 s), "
            + $"{Share(taps, k => k.End is TapOutcome.Refused or TapOutcome.Robbed):f1} % without a kick, "
            + $"{Share(taps, k => k.Regained && k.Button != e_ButtonFunction_Shot):f1} % won the ball back");
        Line("turn",
            $"{MedianOf(w => w.TurnsWith):f2} s after the stick with the ball ({watches.Sum(w => w.TurnsWith.Count)} times), "
            + $"{MedianOf(w => w.TurnsWithout):f2} s without it ({watches.Sum(w => w.TurnsWithout.Count)})");
        Line("standstill",
            $"{MedianOf(w => w.Stops.Select(s => s.Seconds)):f2} s and {MedianOf(w => w.Stops.Select(s => s.Metres)):f1} m "
            + $"from a sprint ({watches.Sum(w => w.Stops.Count)} times)");
        Line("wrong keys",
            $"{100.0 * watches.Sum(w => w.WrongKeysMs) / Math.Max(1, watches.Sum(w => w.OpponentBallMs)):f1} % of the opponent's "
            + "possession with the keys for attacking");

        static void Line(string name, string text) => Console.WriteLine($"  {name,-14} {text}");
        double MedianOf(Func<KeyWatch, IEnumerable<double>> values) => Benchmark.Median([.. watches.SelectMany(values)]);
    }

    static string Describe(TapOutcome end) => end switch
    {
        TapOutcome.Kept => "kept",
        TapOutcome.Refused => "not kicked",
        TapOutcome.Whistled => "stopped by the referee before the kick",
        TapOutcome.Robbed => "tackled before the kick",
        TapOutcome.Intercepted => "intercepted",
        TapOutcome.LostByReceiver => "lost by the receiver",
        _ => "out of play",
    };

    static double Share(Tap[] taps, Func<Tap, bool> condition) => 100.0 * taps.Count(condition) / Math.Max(1, taps.Length);
}
