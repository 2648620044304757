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

        Tally shots = new(), attacks = new(), tackles = new(), corners = new(), looseBalls = new(), goalkeepers = new();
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
            MatchWatch[] watches =
            [
                new ShotWatch(match, shots), new AttackWatch(match, names, attacks), new TackleWatch(match, tackles),
                new CornerWatch(match, corners), new LooseBallWatch(match, looseBalls),
                new GoalkeeperWatch(match, report, goalkeepers),
            ];
            while (!match.IsGameOver() && match.GetMatchTimeMs() < Program.MatchLimit)
            {
                runner.Tick();
                observer.Update();
                foreach (MatchWatch watch in watches) watch.Update();
            }
            observer.Finish();
            foreach (MatchWatch watch in watches) watch.Finish();
            reports.Add((pair, swapped, report));
        });
        for (int pair = 0; pair < pairs.Count; pair++) Print(pairs[pair], [.. reports.Where(match => match.Pair == pair)]);
        Print("all", [.. reports]);
        ShotWatch.Print(shots, reports.Count);
        AttackWatch.Print(attacks);
        TackleWatch.Print(tackles);
        CornerWatch.Print(corners);
        LooseBallWatch.Print(looseBalls, reports.Count);
        GoalkeeperWatch.Print(goalkeepers, reports.Count);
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

    static void Print(string name, (int Pair, bool Swapped, MatchReport Report)[] all)
    {
        double count = all.Length;
        double Mean(Func<MatchReport, int[]> of) => all.Sum(match => of(match.Report).Sum()) / count;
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
        // Formats the totals of both clubs, in the order in which the clubs are named.
        string BothClubs(Func<MatchReport, int[]> of) =>
            $"{all.Sum(match => of(match.Report)[match.Swapped ? 1 : 0])}:"
            + $"{all.Sum(match => of(match.Report)[match.Swapped ? 0 : 1])}";
        Console.WriteLine(string.Create(CultureInfo.InvariantCulture,
            $"{name,-24} {count,4} goals {goals:f2} goalless "
            + $"{100 * all.Count(match => match.Report.Score.Sum() == 0) / count,3:f0}% won {first,3} {second,3} "
            + $"({BothClubs(r => r.Score)}, shots {BothClubs(r => r.Shots)}) home {home,3} {away,3} shots "
            + $"{Mean(r => r.Shots),5:f1} on {Mean(r => r.ShotsOnTarget),4:f1} saves {Mean(r => r.Saves):f1} corners "
            + $"{Mean(r => r.Corners):f2} head {Mean(r => r.HeadedGoals):f2} far {Mean(r => r.LongGoals):f2} pen "
            + $"{Mean(r => r.Penalties):f2} yel {Mean(r => r.YellowCards):f2} red {Mean(r => r.RedCards):f2} foul "
            + $"{Mean(r => r.Fouls) - Mean(r => r.Offsides):f1} off {Mean(r => r.Offsides):f1} slides "
            + $"{Mean(r => r.Slides):f1} pass {100 * Mean(r => r.PassesCompleted) / Mean(r => r.Passes):f0}% of "
            + $"{Mean(r => r.Passes):f0} throw {Mean(r => r.ThrowIns):f1} gk {Mean(r => r.GoalKicks):f1} alone "
            + $"{all.Average(match => match.Report.LongestUntouched):f1} stuck {all.Sum(match => match.Report.StuckRestarts)}"));
    }
}
