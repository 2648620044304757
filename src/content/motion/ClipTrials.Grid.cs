using Simulation;

namespace Content;

/// The balls that a footballer has to be able to play, from every gait and in every phase of his stride.
sealed partial class ClipTrials
{
    readonly record struct Case(string Name, Func<ClipTrials, Result> Run, double Latest = 9);

    static List<Case> Cases()
    {
        var cases = new List<Case>();
        (double Speed, double Reach)[] gaits = [(0, 0.4), (3.5, 0.57), (5, 0.67), (7, 0.7)];
        foreach (var (speed, reach) in gaits)
            for (int phase = 0; phase < 48; phase += speed == 0 ? 48 : 4)
            {
                int at = phase;
                // The touch comes about 0.4 s after the order.
                double run = speed * 0.4 + reach;
                void Add(PlayerActionType action, string ball, (double, double, double) from, (double, double, double) roll) =>
                    cases.Add(new(FormattableString.Invariant($"{action} at {speed}, {ball}"), t => t.Try(action, speed, at, from, roll)));
                foreach (PlayerActionType action in new[] { PlayerActionType.ShortPass, PlayerActionType.HighPass, PlayerActionType.Shot, PlayerActionType.Trap })
                {
                    Add(action, "resting", (run, -0.1, 0.16), default);
                    Add(action, "coming at 5", (run + 2.2, -0.1, 0.16), (-5, 0, 0));
                    Add(action, "coming at 10", (run + 4.2, -0.1, 0.16), (-10, 0, 0));
                }
                foreach (double high in new[] { 0.3, 0.8, 1.3, 1.8, 2.3 })
                    Add(PlayerActionType.Trap, FormattableString.Invariant($"dropping through {high}"), (run + 1.6, -0.1, high + 0.8), (-4, 0, -0.05));
                if (phase % 12 == 0)
                    foreach (double ahead in new[] { 0.9, 1.2, 1.6 })
                        foreach (double turn in new[] { 0.0, 20, 45, 90, 135, 180 })
                        {
                            if (speed == 0) continue;
                            cases.Add(new(FormattableString.Invariant($"BallControl at {speed}, turning {turn}"),
                                t => t.Try(PlayerActionType.BallControl, speed, at, (ahead, -0.1, 0.16), (speed + 0.4, 0, 0), turn, turn > 45 ? Math.Min(speed, 3.5) : speed), 0.3));
                        }
            }
        foreach (double left in new[] { 0, 0.4, 0.8, 1.2, 1.6, 2.0, 2.2 })
            foreach (double high in new[] { 0.2, 0.7, 1.2, 1.7, 2.2 })
                foreach (double flight in new[] { 0.3, 0.45, 0.6, 0.8 })
                    foreach (BallTouchOutcome outcome in new[] { BallTouchOutcome.Normal, BallTouchOutcome.HoldBall })
                        if (outcome != BallTouchOutcome.HoldBall || left < 1.8)
                            cases.Add(new(FormattableString.Invariant($"Deflect {outcome}, {left} aside, {high} high, {flight} s"), t => t.Save(left, high, flight, outcome)));
        return cases;
    }

    public static List<string> Grid(Func<ClipTrials> pitch)
    {
        List<Case> cases = Cases();
        var results = new Result[cases.Count];
        int next = 0;
        Parallel.For(0, Environment.ProcessorCount, _ =>
        {
            // Players tire and learn: every few balls a fresh match.
            const int each = 12;
            for (int from; (from = Interlocked.Add(ref next, each)) < cases.Count + each;)
            {
                ClipTrials trials = pitch();
                for (int i = from - each; i < Math.Min(from, cases.Count); i++) results[i] = cases[i].Run(trials);
            }
        });
        var lines = new List<string>();
        foreach (var group in cases.Select((c, i) => (c, r: results[i])).GroupBy(p => p.c.Name))
        {
            var all = group.ToList();
            var met = all.Where(p => p.r.Touched).Select(p => p.r).ToList();
            int late = all.Count(p => p.r.Touched && p.r.Wait > p.c.Latest);
            string clips = string.Join(" ", met.GroupBy(r => r.Clip.Replace("_mirror", "")).OrderByDescending(g => g.Count()).Take(4).Select(g => $"{g.Key}*{g.Count()}"));
            lines.Add(FormattableString.Invariant($"{met.Count,3}/{all.Count,-3} late {late,2} mean {(met.Count == 0 ? 0 : met.Average(r => r.Distance)):0.00} worst {(met.Count == 0 ? 0 : met.Max(r => r.Distance)):0.00}  {group.Key}: {clips}"));
        }
        double[] distances = [.. results.Where(r => r.Touched).Select(r => r.Distance).Order()];
        lines.Add(FormattableString.Invariant($"{distances.Length} touches of {cases.Count}, half within {distances[distances.Length / 2]:0.00}, nine in ten within {distances[distances.Length * 9 / 10]:0.00}, worst {distances[^1]:0.00}"));
        return lines;
    }
}
