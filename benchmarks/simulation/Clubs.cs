using System.Collections.Concurrent;
using System.Globalization;
using Game;
using LuaFramework;
using Simulation;

namespace Benchmarks;

/// <summary>Measures matches between clubs, each pair at home and away: goals, draws, corners, cards, and whether the stronger
/// team wins. `clubs MATCHES SEED [HOME-AWAY...]`: a club may have a style and a formation, as in redmoor/2/352. `CLUB+` plays
/// the club with all abilities raised by 5 points against itself with 5 points less. `kind3` and `kind4`: three and five a
/// side.</summary>
static class Clubs
{
    static readonly string[] defaultPairs =
    [
        "redmoor-bluehaven", "dunmarsh-ironquay", "redmoor-ironquay", "ironquay-bluehaven", "cindermoor-zellmoor",
        "eastermarsh-saltmere", "jorvale-oakenness", "kestermouth-wexhollow", "nettlewick-yewhollow", "pellhaven-undermere",
        "saltmere-dunmarsh", "wexhollow-cindermoor",
    ];

    public static void Measure(string[] words)
    {
        GameContent content = GameContent.Instance;
        int kind = 1;
        var numbers = new List<int>();
        var pairs = new List<string>();
        foreach (string word in words)
            if (word.StartsWith("kind", StringComparison.Ordinal)) kind = int.Parse(word[4..], CultureInfo.InvariantCulture);
            else if (int.TryParse(word, out int number)) numbers.Add(number);
            else if (word.Contains('-') || word.EndsWith('+')) pairs.Add(word);
        int matches = numbers.Count > 0 ? numbers[0] : 24;
        uint seed = numbers.Count > 1 ? (uint)numbers[1] : 1;
        if (pairs.Count == 0) pairs.AddRange(defaultPairs);

        var reports = new ConcurrentBag<(int Pair, bool Swapped, MatchReport Report)>();
        Parallel.For(0, pairs.Count * matches, new ParallelOptions { MaxDegreeOfParallelism = 8 }, i =>
        {
            int pair = i % pairs.Count, number = i / pairs.Count;
            bool swapped = number % 2 == 1;
            TeamData[] clubs = pairs[pair].EndsWith('+')
                ? [WithAbilitiesChanged(content, pairs[pair][..^1], 5), WithAbilitiesChanged(content, pairs[pair][..^1], -5)]
                : [.. pairs[pair].Split('-').Select(club => LineUp(content, club))];
            string[] names = pairs[pair].Contains('/') ? pairs[pair].Split('-') : ["all", "all"];
            if (swapped)
            {
                Array.Reverse(clubs);
                Array.Reverse(names);
            }
            uint own = seed + (uint)i;
            var match = new MatchSimulation(content.Options(own).WithMatchDefine(kind), clubs[0], clubs[1]);
            var runner = new MatchRunner(match);
            var report = new MatchReport { Seed = own };
            var observer = new MatchObserver(match, report);
            var slides = new DuelWatch(match, report);
            var shots = new ShotWatch(match);
            var attacks = new AttackWatch(match, names);
            while (!match.IsGameOver() && match.GetMatchTimeMs() < 1800000)
            {
                runner.Tick();
                observer.Update();
                slides.Look();
                shots.Update();
                attacks.Update();
            }
            observer.Finish();
            slides.Finish();
            attacks.Finish();
            reports.Add((pair, swapped, report));
        });
        for (int pair = 0; pair < pairs.Count; pair++) Print(pairs[pair], [.. reports.Where(one => one.Pair == pair)]);
        Print("all", [.. reports]);
        ShotWatch.Print(reports.Count);
        AttackWatch.Print();
        Console.WriteLine($"slide tackles {DuelWatch.Slides}, "
            + $"ball touched {100.0 * DuelWatch.Touched / Math.Max(1, DuelWatch.Slides):f0} %, "
            + $"won after 2 s {100.0 * DuelWatch.Won / Math.Max(1, DuelWatch.Slides):f0} %; standing tackles "
            + $"{DuelWatch.Pokes}, touched {100.0 * DuelWatch.PokesTouched / Math.Max(1, DuelWatch.Pokes):f0} %, won "
            + $"{100.0 * DuelWatch.PokesWon / Math.Max(1, DuelWatch.Pokes):f0} %; loose balls "
            + $"{DuelWatch.LooseBalls} in {reports.Count} matches; goalkeepers' stamina {DuelWatch.Keepers / reports.Count:f0} %, "
            + $"no dive for {DuelWatch.HeadersWithoutDive} of {DuelWatch.HeadedGoals} headed goals");
        Console.WriteLine($"{DuelWatch.CornerGoals} goals within 15 s of {DuelWatch.Corners} corners; last touch "
            + "before a corner: " + string.Join(", ", DuelWatch.CornerCauses.OrderByDescending(cause => cause.Value)
                .Select(cause => $"{cause.Key} {cause.Value}")));
    }

    /// <summary>`word` is CLUB, CLUB/STYLE or CLUB/STYLE/FORMATION. A style is the ID of a row in TeamTactic; a formation is
    /// written without dashes.</summary>
    static TeamData LineUp(GameContent content, string word)
    {
        string[] words = word.Split('/');
        if (words.Length == 1) return content.LineUp(word);
        Squad squad = Squad.Parse(File.ReadAllText(GameContent.FindSquad(words[0], content.Folder)!));
        string formation = words.Length > 2 ? string.Join('-', words[2].ToCharArray()) : squad.Formation;
        TeamData team = squad.CreateLineUp(content.Tables, Formation.Parse(content.Tables,
            File.ReadAllText(Path.Combine(content.Folder, "formations", formation + ".txt"))));
        if (content.Tables.GetTeamTacticByID(int.Parse(words[1], CultureInfo.InvariantCulture)) is { } style)
            ClubLineUp.SetStyle(team, style);
        return team;
    }

    static TeamData WithAbilitiesChanged(GameContent content, string club, int points)
    {
        Squad squad = Squad.Parse(File.ReadAllText(GameContent.FindSquad(club, content.Folder)!)).WithRaisedAbilities(points);
        string formation = File.ReadAllText(Path.Combine(content.Folder, "formations", squad.Formation + ".txt"));
        return squad.CreateLineUp(content.Tables, Formation.Parse(content.Tables, formation));
    }

    /// <summary>Records what comes of tackles, corners, loose balls and headers.</summary>
    sealed class DuelWatch(MatchSimulation match, MatchReport report)
    {
        public static int Slides, Touched, Won, Pokes, PokesTouched, PokesWon;
        readonly PlayerActionType[] before = new PlayerActionType[22];
        readonly List<(MatchPlayer By, ulong Time, bool Slide)> open = [];

        public void Look()
        {
            ulong now = match.GetMatchTimeMs();
            WatchRolling(now);
            WatchKeepers(now);
            WatchCorners(now);
            for (int side = 0; side < 2; side++)
                for (int i = 0; i < match.GetTeam(side)!.GetPlayers().Count; i++)
                {
                    MatchPlayer player = match.GetTeam(side)!.GetPlayers()[i];
                    if (!player.IsOnPitch()) continue;
                    PlayerActionType action = player.GetCurrentActionType();
                    if (action != before[side * 11 + i] && action is PlayerActionType.Sliding or PlayerActionType.Interfere
                        && match.IsClockRunning() && match.GetPossessionTeamIndex() != side)
                        open.Add((player, now, action == PlayerActionType.Sliding));
                    before[side * 11 + i] = action;
                }
            for (int i = open.Count - 1; i >= 0; i--)
            {
                var (by, time, slide) = open[i];
                if (now < time + 2000) continue;
                bool won = match.GetPossessionTeamIndex() == by.GetTeamIndex();
                bool touched = by.GetBallTakenTime() >= time && by.GetBallTakenTime() < time + 1000;
                if (slide)
                {
                    Interlocked.Increment(ref Slides);
                    if (touched) Interlocked.Increment(ref Touched);
                    if (won) Interlocked.Increment(ref Won);
                }
                else
                {
                    Interlocked.Increment(ref Pokes);
                    if (touched) Interlocked.Increment(ref PokesTouched);
                    if (won) Interlocked.Increment(ref PokesWon);
                }
                open.RemoveAt(i);
            }
        }

        public static int Corners, CornerGoals;
        public static readonly ConcurrentDictionary<PlayerActionType, int> CornerCauses = [];
        readonly int[] corners = new int[2], scored = new int[2];
        readonly ulong[] cornerTaken = new ulong[2];

        /// <summary>Records what leads to corners, and the goals that follow them.</summary>
        void WatchCorners(ulong now)
        {
            for (int side = 0; side < 2; side++)
            {
                MatchStatistics statistics = match.GetStatistics();
                if (statistics.GetCorners(side) != corners[side])
                {
                    corners[side] = statistics.GetCorners(side);
                    Interlocked.Increment(ref Corners);
                    CornerCauses.AddOrUpdate(match.GetBall().GetBallTouchType(), 1, (_, count) => count + 1);
                    cornerTaken[side] = now;
                }
                // The time only starts when the corner is taken.
                if (match.IsTaking(SetPieceType.Corner) && cornerTaken[side] > 0) cornerTaken[side] = now;
                if (statistics.GetGoalCount(side) == scored[side]) continue;
                scored[side] = statistics.GetGoalCount(side);
                if (cornerTaken[side] > 0 && now < cornerTaken[side] + 15000) Interlocked.Increment(ref CornerGoals);
                cornerTaken[side] = 0;
            }
        }

        public static int LooseBalls;
        ulong touched, counted;

        /// <summary>Counts balls that a player has pushed ahead along the ground and that nobody plays for 1.8 s.</summary>
        void WatchRolling(ulong now)
        {
            ulong last = 0;
            foreach (int side in (int[])[0, 1])
                foreach (MatchPlayer player in match.GetTeam(side)!.GetPlayers())
                    last = Math.Max(last, player.GetBallTakenTime());
            if (last != touched || !match.IsClockRunning() || match.GetHolder() != null
                || match.GetBall().GetBallTouchType() is not (PlayerActionType.BallControl or PlayerActionType.Trap)
                || match.GetBall().PredictL(0).z > 6000) (touched, counted) = (last, now);
            if (counted == ulong.MaxValue || now < counted + 1800) return;
            Interlocked.Increment(ref LooseBalls);
            counted = ulong.MaxValue;
        }

        public static double Keepers;
        public static int HeadedGoals, HeadersWithoutDive;
        readonly int[] goals = new int[2];
        readonly ulong[] lastDive = new ulong[2];

        /// <summary>Counts headed goals, and those for which the goalkeeper did not dive.</summary>
        void WatchKeepers(ulong now)
        {
            for (int side = 0; side < 2; side++)
            {
                MatchPlayer? keeper = match.GetTeam(side)!.FindGoalkeeper();
                if (keeper?.GetCurrentActionType() == PlayerActionType.Deflect) lastDive[side] = now;
                if (report.HeadedGoals[1 - side] == goals[side]) continue;
                goals[side] = report.HeadedGoals[1 - side];
                Interlocked.Increment(ref HeadedGoals);
                if (now > lastDive[side] + 600) Interlocked.Increment(ref HeadersWithoutDive);
            }
        }

        public void Finish()
        {
            lock (defaultPairs) Keepers += (100.0 * (float)match.GetTeam(0)!.FindGoalkeeper()!.Stamina.Fraction
                + 100.0 * (float)match.GetTeam(1)!.FindGoalkeeper()!.Stamina.Fraction) / 2;
        }
    }

    static void Print(string name, (int Pair, bool Swapped, MatchReport Report)[] all)
    {
        double count = all.Length;
        double Mean(Func<MatchReport, int[]> of) => all.Sum(one => of(one.Report).Sum()) / count;
        int first = 0, second = 0, home = 0, away = 0;
        foreach (var (_, swapped, report) in all)
        {
            int lead = Math.Sign(report.Score[0] - report.Score[1]);
            if (lead > 0) home++;
            if (lead < 0) away++;
            if (swapped) lead = -lead;
            if (lead > 0) first++;
            if (lead < 0) second++;
        }
        double goals = Mean(r => r.Score);
        // First for the club that is named first, then for the other one.
        string BothClubs(Func<MatchReport, int[]> of) =>
            $"{all.Sum(one => of(one.Report)[one.Swapped ? 1 : 0])}:{all.Sum(one => of(one.Report)[one.Swapped ? 0 : 1])}";
        Console.WriteLine(string.Create(CultureInfo.InvariantCulture,
            $"{name,-24} {count,4} goals {goals:f2} goalless "
            + $"{100 * all.Count(one => one.Report.Score.Sum() == 0) / count,3:f0}% won {first,3} {second,3} "
            + $"({BothClubs(r => r.Score)}, shots {BothClubs(r => r.Shots)}) home {home,3} {away,3} shots "
            + $"{Mean(r => r.Shots),5:f1} on {Mean(r => r.ShotsOnTarget),4:f1} saves {Mean(r => r.Saves):f1} corners "
            + $"{Mean(r => r.Corners):f2} head {Mean(r => r.HeadedGoals):f2} far {Mean(r => r.LongGoals):f2} pen "
            + $"{Mean(r => r.Penalties):f2} yel {Mean(r => r.YellowCards):f2} red {Mean(r => r.RedCards):f2} foul "
            + $"{Mean(r => r.Fouls) - Mean(r => r.Offsides):f1} off {Mean(r => r.Offsides):f1} slides "
            + $"{Mean(r => r.Slides):f1} pass {100 * Mean(r => r.PassesCompleted) / Mean(r => r.Passes):f0}% of "
            + $"{Mean(r => r.Passes):f0} throw {Mean(r => r.ThrowIns):f1} gk {Mean(r => r.GoalKicks):f1} alone "
            + $"{all.Average(one => one.Report.LongestUntouched):f1} stuck {all.Sum(one => one.Report.StuckRestarts)}"));
    }
}
