using System.Globalization;
using LuaFramework;
using Simulation;

namespace Game.Tests;

/// <summary>Careers in which every match is played through the keyboard, by simulated users with human reaction times.</summary>
public sealed class PlayedCareerTests(ITestOutputHelper output) : HeadlessGameTest
{
    const ulong maxMatchMs = 1800000;

    static int ReadNumber(string name, int defaultValue) =>
        Environment.GetEnvironmentVariable(name) is { } text ? int.Parse(text, CultureInfo.InvariantCulture) : defaultValue;

    /// <summary>The environment variables CAREERS=8 and SEASONS=10 play more careers and seasons. Half of the users are good
    /// players.</summary>
    [Fact, Trait("Speed", "slow")]
    public void SixPlayedSeasonsNeverCorruptAClub()
    {
        int careers = ReadNumber("CAREERS", 2), seasons = ReadNumber("SEASONS", 6);
        AppFacade.Instance.AddManager<MatchDataManager>("MatchDataManager");
        using ScriptEngine scripts = ClubTests.LoadRules();
        scripts.CallFunction("Played.Found", careers);
        var played = new int[careers];
        uint seed = 0;
        while (played.Any(done => done < seasons))
        {
            List<(int Career, MatchSimulation Match, string About)> matches = [];
            for (int career = 1; career <= careers; career++)
            {
                if (played[career - 1] == seasons) continue;
                object?[] next = scripts.CallFunction("Played.Next", career)!, teams = scripts.CallFunction("Played.Teams")!;
                matches.Add((career, Begin(++seed, next, teams), string.Join(' ', next)));
            }
            Parallel.ForEach(matches, entry =>
                new MatchRunner(entry.Match, new HumanLikePlayer(entry.Match, entry.Career, entry.Career % 4 > 1))
                    .RunUntil(maxMatchMs));
            foreach (var (career, match, about) in matches)
            {
                int side = match.GetUserSide();
                Dictionary<string, object> own = TeamReport.Create(match, side), other = TeamReport.Create(match, 1 - side);
                int penalties = (int)own["penalties"] - (int)other["penalties"];
                output.WriteLine($"match {career}: {about}  {own["goals"]}:{other["goals"]}"
                    + (penalties == 0 ? "" : $" ({own["penalties"]}:{other["penalties"]})"));
                if (scripts.CallFunction("Played.Ended", career, own["goals"], other["goals"], own["men"], penalties)
                    is not [string line, ..]) continue;
                played[career - 1]++;
                output.WriteLine($"career {career}, {line}");
            }
        }
        Assert.Empty(warnings);
    }

    static MatchSimulation Begin(uint seed, object?[] next, object?[] teams)
    {
        MatchOptions options = GameContent.Instance.Options(seed)
            .WithMatchDefine(Convert.ToInt32(next[0], CultureInfo.InvariantCulture));
        return new(options with
        {
            UserSide = Convert.ToInt32(teams[2], CultureInfo.InvariantCulture),
            AILevel = Convert.ToInt32(next[1], CultureInfo.InvariantCulture),
            MatchRule = options.MatchRule | (next[2] is "cup" ? MatchRuleFlags.Overtime | MatchRuleFlags.ShootOut : 0),
            TeamBuffID = GameSettings.Instance.TeamBuffID,
            TacticRoutineGroupAddParam = GameSettings.Instance.TacticRoutineGroupAddParam,
        }, (TeamData)teams[0]!, (TeamData)teams[1]!);
    }
}
