using System.Globalization;
using Simulation;

namespace Content;

/// <summary>Tries all balls that players must be able to play, from every gait and in every phase of the stride.</summary>
static class TouchTrials
{
    readonly record struct Case(string Name, Func<TrialMatch, TouchResult> Run, double MaxWait = 9, string Details = "");

    /// <summary>Heights at which shots reach the goalkeeper, in metres.</summary>
    static readonly double[] heights = [0.2, 0.7, 1.2, 1.7, 2, 2.3];

    static List<Case> Cases() => [.. Running(), .. Crosses(), .. Shots(), .. BeatenKeepers(), .. Slides()];

    static string Invariant(FormattableString text) => FormattableString.Invariant(text);

    /// <summary>Balls for the feet and the chest: at rest, rolling towards the player, dropping, and dribbled.</summary>
    static IEnumerable<Case> Running()
    {
        // Maximum time from the order until the player goes for the ball, in seconds.
        const double maxWait = 0.3;
        (double Speed, double Reach)[] gaits = [(0, 0.4), (3.5, 0.57), (5, 0.67), (7, 0.7)];
        foreach (var (speed, reach) in gaits)
            for (int phase = 0; phase < 48; phase += speed == 0 ? 48 : 4)
            {
                int at = phase;
                // The touch comes about 0.4 s after the order.
                double run = speed * 0.4 + reach;
                Case Ball(PlayerActionType action, string ball, (double, double, double) from, (double, double, double) roll) =>
                    new(Invariant($"{action} at {speed}, {ball}"), t => t.TryTouch(action, speed, at, from, roll), 9,
                        $"phase {at}");
                foreach (PlayerActionType action in new[] { PlayerActionType.ShortPass, PlayerActionType.HighPass,
                    PlayerActionType.Shot, PlayerActionType.Trap })
                {
                    yield return Ball(action, "resting", (run, -0.1, 0.16), default);
                    yield return Ball(action, "coming at 5", (run + 2.2, -0.1, 0.16), (-5, 0, 0));
                    yield return Ball(action, "coming at 10", (run + 4.2, -0.1, 0.16), (-10, 0, 0));
                }
                foreach (double height in new[] { 0.3, 0.8, 1.3, 1.8, 2.3 })
                    yield return Ball(PlayerActionType.Trap, Invariant($"dropping through {height}"),
                        (run + 1.6, -0.1, height + 0.8), (-4, 0, -0.05));
                if (speed == 0) continue;
                foreach (double ahead in new[] { 0.9, 1.2, 1.6 })
                    foreach (double turn in new[] { 0.0, 20, 45, 90, 135, 180 })
                        yield return new(Invariant($"BallControl at {speed}, turning {turn}"),
                            t => t.TryTouch(PlayerActionType.BallControl, speed, at, (ahead, -0.1, 0.16), (speed + 0.4, 0, 0),
                                turn, turn > 45 ? Math.Min(speed, 3.5) : speed), maxWait,
                                Invariant($"ball {ahead} ahead, phase {at}"));
            }
    }

    /// <summary>High balls for headers.</summary>
    static IEnumerable<Case> Crosses()
    {
        foreach (double speed in new[] { 0.0, 5 })
            foreach (PlayerActionType action in new[] { PlayerActionType.Shot, PlayerActionType.ShortPass })
                foreach (double ahead in new[] { 5.5, 6, 6.5 })
                    yield return new(Invariant($"{action} at {speed}, a cross for the head"),
                        t => t.TryTouch(action, speed, 0, (ahead + speed * 0.4, -0.1, 3.6), (-11, 0, 0.5)), 9,
                        Invariant($"from {ahead} m"));
    }

    /// <summary>Shots that the goalkeeper must reach, with every intended outcome. Those that he should hold pass at most 1.8 m
    /// to his side.</summary>
    static IEnumerable<Case> Shots()
    {
        foreach (double left in new[] { 0, 0.4, 0.8, 1.2, 1.6, 1.8, 2, 2.2 })
            foreach (double height in heights)
                foreach (double flight in new[] { 0.25, 0.35, 0.5, 0.65, 0.8 })
                    foreach (BallTouchOutcome outcome in
                        new[] { BallTouchOutcome.Normal, BallTouchOutcome.Touch, BallTouchOutcome.HoldBall })
                        if (outcome != BallTouchOutcome.HoldBall || left <= 1.8)
                            yield return new(Invariant($"Deflect {outcome}, {left} aside"),
                                t => t.TrySave(left, height, flight, outcome), 9, Invariant($"{height} high, {flight} s"));
    }

    /// <summary>Shots that beat the goalkeeper, because he is meant to miss them or because they pass too far away. He must still
    /// dive. Shots closer to him are left out, because the match never lets a goalkeeper dive out of their way.</summary>
    static IEnumerable<Case> BeatenKeepers()
    {
        foreach (double left in new[] { 0.6, 0.8, 1.2, 1.6, 2.2, 2.6, 3.0, 3.5 })
            foreach (double height in heights)
                foreach (double flight in new[] { 0.25, 0.5, 0.8 })
                    foreach (BallTouchOutcome outcome in new[] { BallTouchOutcome.Miss, BallTouchOutcome.Normal })
                        if (outcome == BallTouchOutcome.Miss || left > 2.8)
                            yield return new(Invariant($"Deflect {outcome} beaten, {left} aside"),
                                t => t.TrySave(left, height, flight, outcome), 9, Invariant($"{height} high, {flight} s"));
    }

    /// <summary>Slide tackles. Unlike other touches, they start as soon as they are ordered, so the ball must already be within
    /// reach. The player turns towards it while he goes down.</summary>
    static IEnumerable<Case> Slides()
    {
        foreach (double speed in new[] { 0.0, 5, 7 })
            foreach (double left in new[] { -70.0, -35, 0, 35, 70 })
                foreach (double further in new[] { -0.2, 0, 0.2 })
                {
                    // A sprinting player cannot turn that far.
                    if (speed == 7 && Math.Abs(left) > 35) continue;
                    double reach = (speed == 0 ? 1.5 : 1.05 + speed * 0.08) + further, angle = left * Math.PI / 180,
                        run = speed * 0.1;
                    (double Ahead, double Left, double) ball =
                        (run * Math.Cos(angle / 2) + reach * Math.Cos(angle), run * Math.Sin(angle / 2) + reach * Math.Sin(angle),
                            0.16);
                    yield return new(Invariant($"Sliding at {speed}, {left} to the left"),
                        t => t.TryTouch(PlayerActionType.Sliding, speed, 0, ball, default, left, 8), 0.3,
                        Invariant($"reaching {reach:0.00} m"));
                }
    }

    /// <summary>The results of all trials.</summary>
    public sealed class Outcome
    {
        internal List<(string Name, string More, double Latest, TouchResult Result)> All = [];

        /// <summary>Balls that the player did not reach, and shots that should have beaten the goalkeeper but did not.</summary>
        public IEnumerable<string> Missed => All
            .Where(t => !t.Result.Touched || t.Name.Contains("beaten") && !t.Result.Beaten).Select(t => $"{t.Name}, {t.More}");
        public IEnumerable<string> TooLate => All.Where(t => t.Result.Touched && t.Result.Wait > t.Latest)
            .Select(t => FormattableString.Invariant($"{t.Name}, {t.More}: {t.Result.Wait:0.00} s"));
        /// <summary>Distances from the ball to the nearest part of the body, sorted. Dives that are meant to fail are left
        /// out.</summary>
        public double[] Distances => [.. All.Where(t => t.Result is { Touched: true, Beaten: false })
            .Select(t => t.Result.Distance).Order()];

        public void Print()
        {
            foreach (var group in All.GroupBy(t => t.Name))
            {
                TouchResult[] met = [.. group.Select(t => t.Result).Where(r => r.Touched)];
                string clips = string.Join(", ", met.GroupBy(r => r.Clip.Replace("_mirror", ""))
                    .Select(g => $"{g.Key} {g.Count()}"));
                double mean = met.Length == 0 ? 0 : met.Average(r => r.Distance);
                Console.WriteLine(
                    FormattableString.Invariant($"{met.Length,3} of {group.Count(),-3} {mean:0.00} m  {group.Key}: {clips}"));
            }
            foreach (string missed in Missed) Console.WriteLine("missed: " + missed);
            foreach (string late in TooLate) Console.WriteLine("late: " + late);
            double[] d = Distances;
            Console.WriteLine(string.Create(CultureInfo.InvariantCulture,
                $"{d.Length} touches in {All.Count} trials; distance: median {d[d.Length / 2]:0.00} m, 90% within "
                + $"{d[d.Length * 9 / 10]:0.00} m, maximum {d[^1]:0.00} m"));
        }
    }

    /// <summary>Runs all trials. If `every` is above 1, runs only every second, third, ... one.</summary>
    public static Outcome Run(string build, AnimationLibrary library, Rig rig, int every = 1)
    {
        List<Case> cases = [.. Cases().Where((_, i) => i % every == 0)];
        var results = new TouchResult[cases.Count];
        int next = 0;
        Parallel.For(0, Environment.ProcessorCount, _ =>
        {
            // Players tire, so there is a new match after every few trials.
            const int trialsPerMatch = 12;
            for (int from; (from = Interlocked.Add(ref next, trialsPerMatch)) < cases.Count + trialsPerMatch;)
            {
                var trials = new TrialMatch(build, library, rig);
                for (int i = from - trialsPerMatch; i < Math.Min(from, cases.Count); i++) results[i] = cases[i].Run(trials);
            }
        });
        return new() { All = [.. cases.Select((c, i) => (c.Name, c.Details, c.MaxWait, results[i]))] };
    }
}
