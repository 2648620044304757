/*
 * Reports how fast matches run alone and eight at a time, how much they allocate, and what a
 * rollback costs. `Measure` first plays a series one by one, whose mean rate is the yardstick for
 * the parallel runs, so it has to come first. `Play` supplies simulated seconds and allocations
 * for both, while `RollBack` steps through its own matches and uses `Advance` to predict and
 * repeat steps.
 */
using System.Diagnostics;
using Game;
using Simulation;

namespace Benchmarks;

/// <summary>Measures the speed of whole matches between two AI teams. Needs build/content. Counts CPU time where possible,
/// because other programs may use the machine at the same time. Matches differ: the speed of a single one is the mean of a
/// series, all other figures are medians.</summary>
static class Matches
{
    const int series = 32;
    const int runs = 3;
    const int parallelMatches = 8;
    const int rollbackSteps = 9;

    public static void Measure()
    {
        GameContent content = GameContent.Instance;
        // Warm up, so that the JIT compiler optimises the code.
        Play(content, 100);
        // Seeds 100 and 101 lie outside the measured series, which uses 1 to 32.
        Play(content, 101);

        double singleRate = 0;
        var bytes = new double[series];
        int collections = GC.CollectionCount(0);
        for (int match = 0; match < series; match++)
        {
            TimeSpan start = Environment.CpuUsage.TotalTime;
            (double seconds, bytes[match]) = Play(content, (uint)match + 1);
            // Adds this match's share of the mean. A match of 600 s that takes 2 s of CPU time
            // runs at 300 times real time.
            singleRate += seconds / (Environment.CpuUsage.TotalTime - start).TotalSeconds / series;
        }
        collections = GC.CollectionCount(0) - collections;
        Console.WriteLine($"one match              {singleRate,7:f1} times real time on one core");
        Console.WriteLine($"                       {Benchmark.Median(bytes),7:f0} bytes per step, "
            + $"{collections} garbage collections in {series} matches");

        var rates = new double[runs];
        for (int run = 0; run < runs; run++)
        {
            var seconds = new double[parallelMatches];
            TimeSpan start = Environment.CpuUsage.TotalTime;
            long clock = Stopwatch.GetTimestamp();
            var threads = new Thread[parallelMatches];
            for (int i = 0; i < parallelMatches; i++)
            {
                // The lambda needs a copy of its own: all threads would share `i`, which changes
                // while they start. Each thread writes only its own element of `seconds`, so no
                // lock is needed.
                int match = i;
                threads[i] = new Thread(() => seconds[match] = Play(content, (uint)match + 1).Seconds);
                threads[i].Start();
            }
            foreach (Thread thread in threads) thread.Join();
            double wall = Stopwatch.GetElapsedTime(clock).TotalSeconds;
            double cpu = (Environment.CpuUsage.TotalTime - start).TotalSeconds;
            // Simulated time per CPU second, times eight, is the speed if each match had a core to
            // itself. With 240 against a single rate of 300, that is 240 * 8 / 300 = 6.4. The
            // figure by the clock divides by elapsed time instead, so it also depends on how many
            // cores are free.
            rates[run] = seconds.Sum() / cpu * parallelMatches / singleRate;
            Console.WriteLine(
                $"eight in parallel      {rates[run],7:f1} times the speed of one, "
                + $"{seconds.Sum() / wall / singleRate:f1} by the clock");
        }
        Console.WriteLine($"                       {Benchmark.Median(rates),7:f1} median");
        Console.WriteLine(
            $"roll back {rollbackSteps} steps      "
            + $"{Benchmark.Median([.. Enumerable.Range(1, runs).Select(seed => RollBack(content, (uint)seed))]),7:f2} ms");
    }

    /// <summary>
    /// The clubs stay the same, so that matches differ only by their seed.
    /// </summary>
    static MatchSimulation NewMatch(GameContent content, uint seed) =>
        new(content.Options(seed), content.LineUp("redmoor"), content.LineUp("bluehaven"));

    /// <summary>Plays a match. Returns its length in seconds, and the bytes allocated per step after the first half
    /// minute.</summary>
    static (double Seconds, double Bytes) Play(GameContent content, uint seed)
    {
        MatchSimulation match = NewMatch(content, seed);
        var runner = new MatchRunner(match);
        runner.RunUntil(30000);
        // This counter covers the current thread only, so matches on other threads do not distort
        // it.
        long allocated = GC.GetAllocatedBytesForCurrentThread();
        runner.RunUntil(Program.MatchLimit);
        allocated = GC.GetAllocatedBytesForCurrentThread() - allocated;
        // Steps are counted as 10 ms each: a match of 90000 ms has 6000 of them after the first 30
        // s.
        return (match.GetMatchTimeMs() / 1000.0, allocated / ((match.GetMatchTimeMs() - 30000) / 10.0));
    }

    /// <summary>Measures the cost of a late network message: rolling back to its step and simulating up to the present
    /// again.</summary>
    static double RollBack(GameContent content, uint seed)
    {
        MatchSimulation match = NewMatch(content, seed);
        var runner = new MatchRunner(match) { StepsPerTick = 1 };
        var times = new List<double>();
        while (match.GetMatchTimeMs() < 120000)
        {
            runner.Tick();
            if (match.GetMatchTimeMs() % 300 != 0 || !match.IsPredictionAllowed() || match.IsPlayback()) continue;
            match.SetPredicting(true);
            // Predicts nine steps first, with a snapshot before each, to have something to roll
            // back. If play stops on the way, nothing is timed.
            if (Advance(match, rollbackSteps))
            {
                long start = Stopwatch.GetTimestamp();
                match.RestoreSnapshot(true);
                match.ClearSnapshots();
                match.Pace.AdvanceTimeBudget();
                // The first step is repeated by hand, because the snapshot was taken after
                // `ApplyFrameInput`. `Advance` then adds the other eight.
                match.TakeSnapshot();
                match.Step();
                Advance(match, rollbackSteps - 1);
                times.Add(Stopwatch.GetElapsedTime(start).TotalMilliseconds);
            }
            // Needed after a failed prediction, too. The match is not taken back here, but goes on
            // from the step it has reached.
            match.ClearSnapshots();
            match.SetPredicting(false);
            match.SetPredictionAllowed(true);
        }
        return Benchmark.Median([.. times]);
    }

    static bool Advance(MatchSimulation match, int steps)
    {
        for (int i = 0; i < steps; i++)
        {
            // Repeats until the time budget allows a step, but gives up in slow motion.
            while (!match.Pace.AdvanceTimeBudget())
                if (match.Pace.GetSlowMotionEndTime() != 0) return false;
            match.ApplyFrameInput();
            if (!match.IsPredictionAllowed() || match.IsPlayback()) return false;
            // Comes after the input and before the step; `RollBack` relies on this order when it
            // resumes.
            match.TakeSnapshot();
            match.Step();
        }
        return true;
    }
}
