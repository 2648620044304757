using System.Collections.Concurrent;
using System.Globalization;
using Game;
using Simulation;

namespace Benchmarks;

/// <summary>Measures the value of skills in matches between all clubs. `skills sides MATCHES SEED`: one team has skills, the
/// other none. `skills person MATCHES SEED`: a simulated user who presses the skill key as soon as that is useful, then one who
/// never does; `key` and `keyless` run only one of the two. `worth`, `uses`: see `SkillWorth` and `SkillUses`. A number at the
/// end selects a single skill or technique. Both teams know the tactic routines 1001 to 1003.</summary>
static class Skills
{
    sealed class Use
    {
        public string Name = "";
        public int Side;
        public ulong Time;
        public bool Goal, KeepsBall, IsChecked;
    }

    public static void Measure(string[] words)
    {
        int matches = words.Length > 1 ? Number(words[1]) : 64, seed = words.Length > 2 ? Number(words[2]) : 1;
        int onlySkill = words.Length > 3 ? Number(words[3]) : 0;
        if (words is ["person" or "key", ..]) Play("with the skill key", matches, seed, onlySkill, true, true);
        if (words is ["person" or "keyless", ..]) Play("without the skill key", matches, seed, onlySkill, true, false);
        if (words is ["sides", ..]) Play("only one team has skills", matches, seed, onlySkill, false, false);
        if (words is ["uses", ..]) SkillUses.Measure(matches, seed, onlySkill);
        if (words is ["worth", ..]) SkillWorth.Measure(matches, seed, onlySkill);
    }

    static int Number(string word) => int.Parse(word, CultureInfo.InvariantCulture);

    static void Play(string name, int matches, int first, int only, bool hasUser, bool presses)
    {
        GameContent content = GameContent.Instance;
        string[] clubs = Clubs(content);
        var uses = new ConcurrentBag<Use>();
        int[] ends = new int[3], goals = new int[2], shots = new int[2];
        Parallel.For(first, first + matches, new ParallelOptions { MaxDegreeOfParallelism = Environment.ProcessorCount }, seed =>
        {
            int own = seed % 2;
            MatchSimulation match = Begin(content, clubs, seed, only, hasUser);
            var runner = new MatchRunner(match, hasUser ? new SkillKeyPlayer(match, seed, presses) : null);
            var watch = new Watch(match, uses);
            while (!match.IsGameOver() && match.GetMatchTimeMs() < Program.MatchLimit)
            {
                match.Signals.DispatchQueued(watch);
                runner.Tick();
                watch.Update();
            }
            MatchStatistics statistics = match.GetStatistics();
            int scored = statistics.GetGoalCount(own), conceded = statistics.GetGoalCount(1 - own);
            Interlocked.Increment(ref ends[scored > conceded ? 0 : scored == conceded ? 1 : 2]);
            for (int i = 0; i < 2; i++)
            {
                Interlocked.Add(ref goals[i], i == 0 ? scored : conceded);
                Interlocked.Add(ref shots[i], statistics.GetShots(i == 0 ? own : 1 - own));
            }
        });
        Console.WriteLine($"{name}: won {ends[0]}, drawn {ends[1]}, lost {ends[2]}, {100.0 * ends[0] / (ends[0] + ends[2]):f0} % "
            + $"of decided matches; goals {goals[0]}:{goals[1]}, shots {shots[0]}:{shots[1]}");
        foreach (var group in uses.GroupBy(use => use.Name).OrderBy(group => group.Key))
            Console.WriteLine($"  {group.Key,-18} {(double)group.Count() / matches,5:f2} per match, possession after 3 s "
                + $"{Share(group, use => use.KeepsBall),3:f0} %, goal within 8 s {Share(group, use => use.Goal),3:f0} %");

        static double Share(IEnumerable<Use> uses, Func<Use, bool> condition) => 100.0 * uses.Count(condition) / uses.Count();
    }

    public static string[] Clubs(GameContent content) => [.. Directory.EnumerateFiles(Path.Combine(content.Folder, "squads"))
        .Select(file => Path.GetFileNameWithoutExtension(file)).Order(StringComparer.Ordinal)];

    /// <summary>Creates a match. Each pair of clubs plays twice, with each of them as the user's team. Without a user, that team
    /// has skills and the other none. `everybody`: if a single skill is measured, all players of that team have it.</summary>
    public static MatchSimulation Begin(GameContent content, string[] clubs, int seed, int only, bool hasUser,
        bool everybody = false)
    {
        int own = seed % 2, pair = seed / 2, home = pair % clubs.Length;
        int away = (home + 1 + pair / clubs.Length % (clubs.Length - 1)) % clubs.Length;
        TeamData[] teams = [content.LineUp(clubs[home]), content.LineUp(clubs[away])];
        for (int side = 0; side < 2; side++)
        {
            (teams[side].perks[0], teams[side].perks[1], teams[side].perks[2]) = (1001, 1002, 1003);
            if (!hasUser && side != own) KeepOnly(teams[side], -1);
            else if (only > 0) KeepOnly(teams[side], only);
            if (everybody && only > 0 && side == own) GiveSkill(teams[side], only);
        }
        MatchOptions options = content.Options((uint)seed);
        if (hasUser) options = options with { UserSide = own, AILevel = 80 };
        return new MatchSimulation(options, teams[0], teams[1]);
    }

    /// <summary>Returns the skills for which the ring at the player's feet lights up.</summary>
    public static IEnumerable<SkillButtonTrigger> UsableSkills(MatchSimulation match, MatchPlayer me) =>
        me.Skills.KeyTriggers.Cast<SkillButtonTrigger>().Prepend(me.Skills.GetSkillComboTrigger()!)
            .Where(skill => skill.IsButtonEnabled() && SkillKey.SuitsSituation(skill, match.GetLocalTeam()));

    static void GiveSkill(TeamData team, int id)
    {
        foreach (PlayerData player in team.playerData)
            if (id < 2000) player.SetSkillID(id);
            else player.TechSlotInfos[0] = new TechSlotInfo { TechInfo = new TechInfo { ID = id } };
    }

    /// <summary>Removes all skills and techniques but one.</summary>
    static void KeepOnly(TeamData team, int only)
    {
        foreach (PlayerData player in team.playerData)
        {
            if (player.SkillID != only) player.SetSkillID(0);
            for (int i = 0; i < player.TechSlotInfos.Length; i++)
                if (player.TechSlotInfos[i]?.TechInfo?.ID != only) player.TechSlotInfos[i] = null;
        }
    }

    /// <summary>Recognises skills by the texts that the match displays, and records what they lead to.</summary>
    sealed class Watch(MatchSimulation match, ConcurrentBag<Use> all) : IMatchView
    {
        readonly List<Use> open = [];

        public void Show(in MatchSignal signal)
        {
            if (signal.Kind == MatchSignalKind.HeadBarText
                && (HeadBarTextType)signal.A is HeadBarTextType.SkillText or HeadBarTextType.TechText or HeadBarTextType.MiniText
                    or HeadBarTextType.Perfect)
                Begin(signal.Text, signal.Side, signal.Time);
            else if (signal is
            {
                Record: StrategyEventMessage { kind: StrategyEventKind.StrategyActive } strategy
            })
                Begin(strategy.skillName, signal.Side, signal.Time);
            else if (signal.Kind == MatchSignalKind.Goal)
                foreach (Use use in open) use.Goal |= use.Side == signal.Side;
        }

        void Begin(string name, int side, ulong time)
        {
            var use = new Use { Name = name, Side = side, Time = time };
            open.Add(use);
            all.Add(use);
        }

        public void Update()
        {
            ulong now = match.GetMatchTimeMs();
            foreach (Use use in open)
                if (!use.IsChecked && now >= use.Time + 3000)
                    (use.IsChecked, use.KeepsBall) = (true, match.GetPossessionTeamIndex() == use.Side);
            open.RemoveAll(use => now > use.Time + 8000);
        }
    }

    /// <summary>Plays like `KeyPlayer`, and also presses the skill key when a skill can be used and suits the
    /// situation.</summary>
    sealed class SkillKeyPlayer(MatchSimulation match, int seed, bool presses) : IMatchInput
    {
        readonly KeyPlayer keyPlayer = new(match, seed);
        readonly SkillKey key = new();
        readonly Random random = new(seed);
        ulong until, next = 6000;

        public int AvailableInputs => 1;

        public void Take(FrameInput side0, FrameInput side1)
        {
            keyPlayer.Take(side0, side1);
            if (!presses) return;
            FrameInput record = match.GetUserSide() == 1 ? side1 : side0;
            ulong now = match.GetMatchTimeMs();
            if (now >= next && match.IsClockRunning() && match.GetLocalTeam().GetActiveSlotPlayer() is { } me && WantsToPress(me))
                (until, next) = (now + 120, now + 1500);
            // Players with a shooting skill use it instead of a normal shot.
            else if (keyPlayer.TappedButton == ButtonFunction.e_ButtonFunction_Shot
                && match.GetLocalTeam().GetActiveSlotPlayer() is { } shooter
                && UsableSkills(match, shooter).Any(skill => skill.GetButtonFunction() == ButtonFunction.e_ButtonFunction_Shot))
                (until, next) = (now + 120, now + 1500);
            if (now < until)
            {
                record.buttons = 0;
                record.Press(ButtonFunction.e_ButtonFunction_Skill);
            }
            key.Apply(record, match);
        }

        /// <summary>Whether to press the skill key now. Once a skill can be used, a random delay imitates human
        /// reactions.</summary>
        bool WantsToPress(MatchPlayer me) => random.Next(8) == 0 && UsableSkills(match, me).Any();
    }
}
