/*
 * Runs simulated turns for twelve pairs of speed and angle and prints one summary line per pair.
 * Measure fills one Turns record per pair in parallel, and Print reduces each record to counts,
 * times and clip names.
 */
using System.Globalization;
using Simulation;

namespace Content;

/// <summary>Measures how long dribblers take to change direction.</summary>
static class TurnTrials
{
    public readonly record struct Turns(double Speed, double Degrees, TurnResult[] All)
    {
        /// <summary>
        /// Leaves out results whose time is not above zero and sorts the rest upwards, so the first
        /// is the fastest and the last the slowest. Each access filters and sorts again.
        /// </summary>
        public double[] Times => [.. All.Where(r => r.Time > 0).Select(r => r.Time).Order()];
    }

    /// <summary>Measures turns at all speeds and angles, in all phases of the stride.</summary>
    public static Turns[] Measure(string build, AnimationLibrary library, Rig rig)
    {
        (double Speed, double Degrees)[] kinds =
            [.. new[] { 3.5, 5, 7 }.SelectMany(s => new[] { 45.0, 90, 135, 180 }.Select(t => (s, t)))];
        var turns = new Turns[kinds.Length];
        // Each pass writes only its own slot and creates its own TrialMatch, so no lock is needed
        // and the output keeps the order of `kinds`.
        Parallel.For(0, kinds.Length, i =>
        {
            var trials = new TrialMatch(build, library, rig);
            var (speed, degrees) = kinds[i];
            // Phases run from 0 to 92 in steps of 4.
            turns[i] = new(speed, degrees, [.. Enumerable.Range(0, 24).Select(p => trials.TryTurn(speed, p * 4, degrees))]);
        });
        return turns;
    }

    public static void Print(string build, AnimationLibrary library, Rig rig)
    {
        foreach (Turns turn in Measure(build, library, rig))
        {
            string clips = string.Join(", ",
                turn.All.GroupBy(r => r.Clip.Replace("_mirror", "")).OrderByDescending(g => g.Count())
                .Select(g => $"{g.Key} {g.Count()}"));
            double[] times = turn.Times;
            string time = times.Length == 0 ? "never"
                : FormattableString.Invariant($"{times.Average():0.00} s, {times[0]:0.00} to {times[^1]:0.00}");
            Console.WriteLine(string.Create(CultureInfo.InvariantCulture,
                $"turn {turn.Degrees} at {turn.Speed}: {times.Length} of {turn.All.Length}, {time}, ball up to "
                + $"{turn.All.Max(r => r.Ball):0.0} m away: {clips}"));
        }
    }
}
