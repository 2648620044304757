/*
 * Values the AI's skills by playing each seed's match twice from the same start. `FindUses` runs
 * the first pass and queues a `Use` whenever the progress of a skill jumps. The second pass
 * replays the match; when its clock reaches a queued time, `PlayOn` branches off with and without
 * the skill, and `Trial` then brings the match back. This needs both passes to run alike, so they
 * get the same arguments and one step per tick. Seeds run in parallel and collect their pairs in
 * one concurrent bag, which `Print` sums up by skill and in total.
 */
using System.Collections.Concurrent;
using System.Globalization;
using System.Reflection;
using Game;
using Simulation;

namespace Benchmarks;

/// <summary>Measures the value of the skills that the AI uses. Each match is played twice. The second time, it is continued from
/// just before each use of a skill, several times with the skill and several times without it, for 10 s or until play stops.
/// Results are per 100 uses. If a single skill is measured, all players of one team have it.</summary>
static class SkillUses
{
    const ulong suppression = 4000;
    /// <summary>
    /// Each measured use adds this many pairs, so `Print` divides by it to get back to uses.
    /// </summary>
    const int tries = 4;

    /// <summary>
    /// `Step` is the match time in ms just before the step in which the skill started, not a count
    /// of steps.
    /// </summary>
    readonly record struct Use(long Step, int Side, int Player, int Skill);

    sealed record Pair(string Skill, int With, int Without, bool KeepsBall, bool KeepsBallWithout);

    public static void Measure(int matches, int first, int onlySkill)
    {
        GameContent content = GameContent.Instance;
        string[] clubs = Skills.Clubs(content);
        var pairs = new ConcurrentBag<Pair>();
        Parallel.For(first, first + matches, new ParallelOptions { MaxDegreeOfParallelism = Environment.ProcessorCount }, seed =>
        {
            Queue<Use> uses = FindUses(Skills.Begin(content, clubs, seed, onlySkill, false, everybody: true));
            MatchSimulation match = Skills.Begin(content, clubs, seed, onlySkill, false, everybody: true);
            // With more steps per tick, the clock could jump over a recorded time. That use would
            // then stay at the head of the queue and block those behind it.
            var runner = new MatchRunner(match) { StepsPerTick = 1 };
            while (uses.Count > 0 && !match.IsGameOver())
            {
                if ((long)match.GetMatchTimeMs() == uses.Peek().Step)
                {
                    // Of several uses that start in the same step, only the first is measured. The
                    // others must leave the queue too, because their time will have passed after
                    // the next tick.
                    Use use = uses.Dequeue();
                    while (uses.Count > 0 && uses.Peek().Step == use.Step) uses.Dequeue();
                    if (match.IsClockRunning() && match.IsPredictionAllowed())
                        for (int i = 0; i < tries; i++)
                        {
                            // Both branches get the same seed, so that they differ by the skill
                            // and not by luck. Seed 7 gives 700 to 703 for its four tries.
                            var (name, goal, keeps) = PlayOn(match, use, (uint)(seed * 100 + i), true);
                            var (_, without, kept) = PlayOn(match, use, (uint)(seed * 100 + i), false);
                            pairs.Add(new(name, goal, without, keeps, kept));
                        }
                }
                runner.Tick();
            }
        });
        // Without pairs there is no average: `DescribeGain` would throw on an empty list.
        if (pairs.IsEmpty)
        {
            Console.WriteLine("No skill was used.");
            return;
        }
        foreach (var group in pairs.GroupBy(pair => pair.Skill).OrderBy(group => group.Key))
            Print(group.Key, [.. group], matches);
        Print("all", [.. pairs], matches);
    }

    static void Print(string name, Pair[] pairs, int matches)
    {
        double Share(Func<Pair, bool> condition) => 100.0 * pairs.Count(condition) / pairs.Length;
        // Example: 80 pairs from 10 matches are 80 / 4 / 10 = 2.00 uses per match.
        Console.WriteLine(string.Create(CultureInfo.InvariantCulture,
            $"{name,-18} {(double)pairs.Length / tries / matches,5:f2} per match  "
            + $"{Trial.DescribeGain([.. pairs.Select(pair => pair.With - pair.Without)])} (with "
            + $"{Share(pair => pair.With == 1):f1}:{Share(pair => pair.With == -1):f1}, without "
            + $"{Share(pair => pair.Without == 1):f1}:{Share(pair => pair.Without == -1):f1}), possession after 4 s "
            + $"{Share(pair => pair.KeepsBall):f0} %, without {Share(pair => pair.KeepsBallWithout):f0} %"));
    }

    static IEnumerable<(int Side, int Player, SkillButtonTrigger Skill)> AllSkills(MatchSimulation match)
    {
        for (int side = 0; side < 2; side++)
            for (int i = 1; i <= 11; i++)
            {
                if (match.GetTeam(side)!.GetPlayerByIndex(i) is not { } player) continue;
                if (player.Skills.GetSkillComboTrigger() is { skillId: not 0 } own) yield return (side, i, own);
                foreach (SkillKeyTrigger technique in player.Skills.KeyTriggers)
                    if (technique.skillId > 1000) yield return (side, i, technique);
            }
    }

    static Queue<Use> FindUses(MatchSimulation match)
    {
        var uses = new Queue<Use>();
        var runner = new MatchRunner(match) { StepsPerTick = 1 };
        var progress = new Dictionary<(int, int, int), float>();
        while (!match.IsGameOver() && match.GetMatchTimeMs() < Program.MatchLimit)
        {
            // Read before the tick, because a trial has to branch off before the step that starts
            // the skill.
            long before = (long)match.GetMatchTimeMs();
            runner.Tick();
            foreach (var (side, player, skill) in AllSkills(match))
            {
                float now = skill.GetActiveProgress();
                // Compares with the previous step, where a missing entry counts as 0. A jump from
                // 0 to 1 is a use; a fall from 1 to 0.98, or a rise of 0.05 per step, is not.
                if (now > progress.GetValueOrDefault((side, player, skill.skillId)) + 0.1f)
                    uses.Enqueue(new(before, side, player, skill.skillId));
                progress[(side, player, skill.skillId)] = now;
            }
        }
        return uses;
    }

    /// <summary>Continues the match and then restores it. Unless `usesSkill`, the skill is suppressed for a while.</summary>
    static (string Name, int Goal, bool Keeps) PlayOn(MatchSimulation match, Use use, uint seed, bool usesSkill)
    {
        Trial.Begin(match);
        ulong begin = match.GetMatchTimeMs();
        bool keeps = false, judged = false;
        // The use was recorded in another match object, so its trigger is looked up again here by
        // side, player and skill.
        SkillButtonTrigger skill = AllSkills(match)
            .First(other => (other.Side, other.Player, other.Skill.skillId) == (use.Side, use.Player, use.Skill)).Skill;
        if (!usesSkill) Suppress(skill, match.GetMatchClock() + suppression);
        // The first step still runs on the random state of the replay, so that the skill starts as
        // it did in the first pass.
        bool isSeeded = false;
        while (match.GetMatchTimeMs() < begin + Trial.Duration)
        {
            if (!Trial.Step(match)) break;
            // The skill has now been used, or suppressed. From here on, each try gets other random numbers.
            if (!isSeeded) match.Random.SetState(seed);
            isSeeded = true;
            // Possession is judged once, after the first step that brings the trial to 4 s.
            if (judged || match.GetMatchTimeMs() - begin < Trial.PossessionCheck) continue;
            (judged, keeps) = (true, match.GetPossessionTeamIndex() == use.Side);
        }
        // The result must be read before `Trial.End` restores the match.
        int goal = Trial.Goal(match, match.GetTeam(use.Side)!);
        // Play stopped before 4 s, so possession at that moment counts instead.
        if (!judged) keeps = match.GetPossessionTeamIndex() == use.Side;

        Trial.End(match);
        return (skill.displayName, goal, keeps);
    }

    /// <summary>Disables a skill by reflection, because the game never disables a single one.</summary>
    static void Suppress(SkillButtonTrigger skill, ulong until) => typeof(SkillSystem)
        .GetField("cooldownEnd", BindingFlags.NonPublic | BindingFlags.Instance)!.SetValue(skill, until);
}
