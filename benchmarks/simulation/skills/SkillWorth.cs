/*
 * Compares pressing the skill key with leaving it alone, from the same moment of a match.
 * `Measure` lets a `KeyPlayer` play the user's side and, whenever a skill is usable and its pause
 * is over, calls `PlayOn` in pairs: once with a delayed press, once without. `PlayOn` simulates
 * ahead with its own input and then restores both the match and its controllers, so the main match
 * goes on from where it was. Matches run in parallel and add to one concurrent bag, from which
 * `Print` reports goals, shots, possession and ground gained.
 */
using System.Collections.Concurrent;
using System.Globalization;
using Game;
using Simulation;

namespace Benchmarks;

/// <summary>Measures the value of a single press of the skill key. Whenever the ring at the player's feet shows that a skill can
/// be used, the match is continued several times with the press and without it, for 10 s or until play stops. About ten matches
/// are enough to see differences, which would disappear in the randomness of whole matches. Results are per 100 uses.</summary>
static class SkillWorth
{
    /// <summary>
    /// Match time in ms before the same skill is sampled again, so that one long opportunity does
    /// not fill the results.
    /// </summary>
    const ulong pause = 4000;
    const int tries = 3;

    /// <summary>
    /// `Goal` is 1 for a goal by the user's team, -1 for one against it and 0 for none. `Gain` is
    /// in metres towards the opponents' goal.
    /// </summary>
    readonly record struct Outcome(int Goal, bool Shot, bool KeepsBall, double Gain);

    sealed record Pair(string Skill, Outcome With, Outcome Without);

    public static void Measure(int matches, int first, int onlySkill)
    {
        GameContent content = GameContent.Instance;
        string[] clubs = Skills.Clubs(content);
        var pairs = new ConcurrentBag<Pair>();
        Parallel.For(first, first + matches, new ParallelOptions { MaxDegreeOfParallelism = Environment.ProcessorCount }, seed =>
        {
            MatchSimulation match = Skills.Begin(content, clubs, seed, onlySkill, true, everybody: true);
            var runner = new MatchRunner(match, new KeyPlayer(match, seed));
            // Maps a skill's id to the match time from which it may be sampled again. A missing
            // entry reads as 0, so the first chance counts at once.
            var next = new Dictionary<int, ulong>();
            while (!match.IsGameOver() && match.GetMatchTimeMs() < Program.MatchLimit)
            {
                runner.Tick();
                if (!runner.NeedsInput || !match.IsClockRunning() || !match.IsPredictionAllowed()) continue;
                if (match.GetLocalTeam().GetActiveSlotPlayer() is not { } me) continue;
                ulong now = match.GetMatchTimeMs();
                SkillButtonTrigger? usable =
                    Skills.UsableSkills(match, me).FirstOrDefault(skill => now >= next.GetValueOrDefault(skill.skillId));
                if (usable == null) continue;
                next[usable.skillId] = now + pause;
                for (int i = 0; i < tries; i++)
                {
                    // Humans need some time to react.
                    int wait = 100 + 120 * i;
                    // The waits are 100, 220 and 340 ms. Both trials of a pair share a seed, so
                    // the key press is what sets them apart; -1 means no press.
                    pairs.Add(new Pair(usable.displayName, PlayOn(match, seed * 100 + i, wait),
                        PlayOn(match, seed * 100 + i, -1)));
                }
            }
        });
        foreach (var group in pairs.GroupBy(pair => pair.Skill).OrderBy(group => group.Key)) Print(group.Key, [.. group]);
        Print("all", [.. pairs]);
    }

    static void Print(string name, Pair[] pairs)
    {
        // Taken pair by pair: a goal scored with the skill and one conceded without it make a gain
        // of 2.
        string worth = Trial.DescribeGain([.. pairs.Select(pair => pair.With.Goal - pair.Without.Goal)]);
        Console.WriteLine($"{name,-18} {pairs.Length,5}  {worth}");
        foreach (bool with in (bool[])[true, false])
        {
            Outcome[] all = [.. pairs.Select(pair => with ? pair.With : pair.Without)];
            double Share(Func<Outcome, bool> condition) => 100.0 * all.Count(condition) / all.Length;
            Console.WriteLine(string.Create(CultureInfo.InvariantCulture,
                $"  {(with ? "with" : "without"),-8} goals {Share(outcome => outcome.Goal == 1):f1} "
                + $"against {Share(outcome => outcome.Goal == -1):f1}, "
                + $"shots {Share(outcome => outcome.Shot):f0}, possession after 4 s {Share(outcome => outcome.KeepsBall):f0} %, "
                + $"{all.Average(outcome => outcome.Gain):f1} m gained"));
        }
    }

    /// <summary>Continues the match and then restores it. `press`: ms until the key is pressed; below 0: never.</summary>
    static Outcome PlayOn(MatchSimulation match, int seed, int press)
    {
        InputController[] controllers = match.GetControllers();
        Trial.Begin(match);
        // `Trial` handles only the snapshots of the match, so those of the controllers are taken
        // here and restored at the end.
        foreach (InputController controller in controllers) controller.TakeSnapshot();

        int side = match.GetUserSide(), steps = 0;
        ulong begin = match.GetMatchTimeMs();
        MatchTeam team = match.GetLocalTeam();
        int shots = match.GetStatistics().GetShots(side);
        long from = match.GetBall().PredictL(0).x, to = from;
        bool keeps = false, judged = false;
        // A new player and key for each trial keep the state of earlier trials out, and let both
        // trials of a pair start alike.
        var keyPlayer = new KeyPlayer(match, seed);
        var key = new SkillKey();
        FrameInput[] records = [new(), new()];
        while (match.GetMatchTimeMs() < begin + Trial.Duration)
        {
            ulong since = match.GetMatchTimeMs() - begin;
            // Input is renewed in steps 0, 3, 6 and so on; the steps between get no new input.
            if (steps++ % 3 == 0)
            {
                foreach (FrameInput record in records) record.Reset();
                keyPlayer.Take(records[0], records[1]);
                FrameInput own = records[side];
                // Holds the key for 120 ms: a press at 220 lasts until just before 340. The sign
                // is tested first, because -1 would become a huge number as `ulong`.
                if (press >= 0 && since >= (ulong)press && since < (ulong)press + 120)
                {
                    // Clears what `keyPlayer` chose, so that the skill key is the only button
                    // held.
                    own.buttons = 0;
                    own.Press(ButtonFunction.e_ButtonFunction_Skill);
                }
                // Must follow the choice of buttons and precede `SetInput`, which hands the
                // finished record to the controller.
                key.Apply(own, match);
                controllers[0].SetInput(own);
                controllers[0].Sample(default);
            }
            if (!Trial.Step(match)) break;
            if (judged || since < Trial.PossessionCheck) continue;
            (judged, keeps, to) = (true, match.GetPossessionTeamIndex() == side, match.GetBall().PredictL(0).x);
        }
        // If play stopped early, possession and the ball's position at that moment are used.
        if (!judged) (keeps, to) = (match.GetPossessionTeamIndex() == side, match.GetBall().PredictL(0).x);
        // Multiplying by the attack direction makes forward positive: from 50000 to 20000 with
        // direction -1 is 3.0 m gained.
        var course = new Outcome(Trial.Goal(match, team), match.GetStatistics().GetShots(side) > shots, keeps,
            (to - from) * team.GetAttackDirection() / 10000.0);

        Trial.End(match);
        foreach (InputController controller in controllers)
        {
            controller.RestoreSnapshot(true);
            controller.ClearSnapshots();
        }
        return course;
    }
}
