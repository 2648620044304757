/*
 * Reads the command line, plays the requested matches in parallel and prints their reports as JSON
 * lines or as a table. Run prepares the squads and the error listener, then calls Play once for
 * each seed. Play steps a match through a MatchRunner, lets a MatchObserver look at it after each
 * step, and fills in the report. A match stays on one thread from start to end, and both the error
 * count and the memory measurement rely on that.
 */
using System.Diagnostics;
using System.Globalization;
using Simulation;

namespace Game;

/// <summary>`./play simulate`: plays whole matches between two computer teams without a window, in parallel on all
/// cores.</summary>
static class SimulateCommand
{
    /// <summary>
    /// Undo 0 turns the undo check off, and Start None plays from the normal beginning.
    /// </summary>
    sealed record CommandOptions(int Matches, uint Seed, string Home, string Away, int Undo, bool Json, SetPieceType Start,
        int Kind = 1, string Skills = "");

    /// <summary>Number of errors in the match that this thread plays.</summary>
    [ThreadStatic] static int errors;
    /// <summary>
    /// Shared by all threads, unlike the count above, and therefore incremented with Interlocked.
    /// </summary>
    static int errorsShown;

    /// <summary>
    /// Runs on the thread that reports the error, so the error is added to the match which that
    /// thread plays. After 20 messages in the whole run, errors are still counted but no longer
    /// printed here.
    /// </summary>
    static void CountError(string message)
    {
        const int maxShown = 20;
        errors++;
        if (Interlocked.Increment(ref errorsShown) <= maxShown) Console.Error.WriteLine(message);
    }

    /// <summary>
    /// Returns the exit code: 2 for unusable arguments or squads, 1 if any match had errors,
    /// otherwise 0.
    /// </summary>
    public static int Run(string[] arguments)
    {
        CommandOptions? options = Read(arguments);
        if (options == null) return 2;
        GameContent content = GameContent.Instance;
        // Trying both squads first reports a bad one with a plain message, before any match
        // starts. In Play, the exception would escape from the parallel loop.
        try { foreach (string squad in (string[])[options.Home, options.Away]) content.LineUp(squad); }
        catch (Exception fault) when (fault is IOException or FormatException)
        {
            Console.Error.WriteLine(fault.Message);
            return 2;
        }
        MatchErrors.Install(CountError);

        var reports = new MatchReport[options.Matches];
        var printed = new object();
        int next = 0;
        Parallel.For(0, options.Matches, new ParallelOptions { MaxDegreeOfParallelism = Environment.ProcessorCount }, i =>
        {
            // Each match has its own seed: with seed 7 and three matches, they are 7, 8 and 9.
            reports[i] = Play(content, options, options.Seed + (uint)i);
            // Prints in the order of the seeds, whichever match ends first. If the third match is
            // done before the first, its report waits until the gap is filled, and the thread that
            // fills it prints both.
            lock (printed)
                for (; options.Json && next < reports.Length && reports[next] != null; next++)
                    Console.WriteLine(reports[next].ToJson());
        });
        if (!options.Json) MatchTable.Print(reports);
        return reports.Any(report => report.Errors > 0) ? 1 : 0;
    }

    static MatchReport Play(GameContent content, CommandOptions options, uint seed)
    {
        var report = new MatchReport { Seed = seed };
        // Threads play several matches one after another, so the count of the previous one must be
        // cleared.
        errors = 0;
        var match = new MatchSimulation(CreateOptions(content, options, seed),
            content.LineUp(options.Home), content.LineUp(options.Away));
        var runner = new MatchRunner(match);
        if (options.Undo > 0) runner.UndoCheck = new UndoCheck { StepsAhead = options.Undo };
        var observer = new MatchObserver(match, report);

        // Longer than any match, so that a stopped clock does not block the series. With `--start`, only the outcome of the
        // restart matters.
        ulong maxTime = options.Start == SetPieceType.None ? 1800000u : 15000;
        // While stepsThen is 0, the starting point of the memory measurement has not been taken.
        long allocated = 0, stepsThen = 0;
        long started = Stopwatch.GetTimestamp();
        try
        {
            while (!match.IsGameOver() && match.GetMatchTimeMs() < maxTime)
            {
                runner.Tick();
                observer.Update();
                if (stepsThen != 0 || match.GetMatchTimeMs() < 30000) continue;
                // A step is 10 ms of match time, so this is 3000 or slightly more.
                stepsThen = (long)match.GetMatchTimeMs() / 10;
                allocated = GC.GetAllocatedBytesForCurrentThread();
            }
        }
        catch (Exception error)
        {
            // A crash ends only this match. It counts as an error, and the report is still
            // completed with what was gathered so far.
            errors++;
            Console.Error.WriteLine($"Seed {seed} at {match.GetMatchTimeMs()} ms: {error}");
        }
        double seconds = Stopwatch.GetElapsedTime(started).TotalSeconds;
        allocated = GC.GetAllocatedBytesForCurrentThread() - allocated;

        observer.Finish();
        report.Steps = (long)match.GetMatchTimeMs() / 10;
        // A match of 600000 ms has 60000 steps, so the allocation is divided by about 57000.
        // Matches that end before the measurement starts report 0.
        report.BytesPerStep = stepsThen == 0 ? 0 : Math.Round(allocated / Math.Max(1.0, report.Steps - stepsThen));
        report.RealTimeFactor = Math.Round(match.GetMatchTimeMs() / 1000.0 / seconds, 1);
        report.Errors = errors + (runner.UndoCheck?.Faults.Count ?? 0);
        foreach (string fault in runner.UndoCheck?.Faults ?? []) Console.Error.WriteLine(fault);
        FinishReport(report, match);
        return report;
    }

    /// <summary>Returns the options of a match. With `--start`, the teams take the restart in turn.</summary>
    static MatchOptions CreateOptions(GameContent content, CommandOptions command, uint seed)
    {
        MatchOptions options = content.Options(seed).WithMatchDefine(command.Kind);
        // Using the match's seed here too makes the random skills repeatable.
        if (command.Skills == "random") options = options with { SkillFiles = RandomSkills.Make(content.Skills, seed) };
        // Even seeds give the restart to side 0, odd seeds to side 1.
        return command.Start == SetPieceType.None ? options : options with
        {
            MatchBG = new()
            {
                StartSide = (int)(seed % 2), StartRestartType = SetPieceTakers.GetStoryRestartType(command.Start),
                FreeKickSpot = [30, 4],
            },
        };
    }

    /// <summary>
    /// Rounds only now, after the last step, because rounding the sums earlier would lose the small
    /// amounts added in each step.
    /// </summary>
    static void FinishReport(MatchReport report, MatchSimulation match)
    {
        report.BallInPlay = Math.Round((double)match.GetMatchClock() / Math.Max(1, match.GetMatchTimeMs()), 3);
        report.Frozen = Math.Round(report.Frozen, 1);
        report.Skating = Math.Round(report.Skating, 1);
        report.Outside = Math.Round(report.Outside, 1);
        report.LongestUntouched = Math.Round(report.LongestUntouched, 1);
        report.Checksum = match.Checksum().ToString("x16", CultureInfo.InvariantCulture);
    }

    /// <summary>
    /// Returns null if the command line is not valid. That is asked last, after all options have
    /// been read.
    /// </summary>
    static CommandOptions? Read(string[] arguments)
    {
        CommandLine given = new("simulate", arguments);
        CommandOptions options = new(given.Number("--matches", 1, matches => matches is > 0 and <= 100000),
            given.Number("--seed", 1u),
            given.Squad("--home", "redmoor"), given.Squad("--away", "bluehaven"),
            given.Number("--undo", 0, steps => steps is > 0 and <= 9), given.Has("--json"),
            given.Kind<SetPieceType>("--start", fits: kind => kind is > SetPieceType.None and < SetPieceType.Tutorial),
            given.Number("--kind", 1, kind => GameContent.Instance.Tables.GetMatchDefineByID(kind) != null),
            given.Text("--skills", skills => skills == "random") ?? "");
        return given.IsValid() ? options : null;
    }
}
