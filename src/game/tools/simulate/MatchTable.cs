/*
 * Builds a text table from finished reports and writes it to the console. Each entry of the
 * statistics list holds a row's name, a function for the text of one match and a function for the
 * number that enters the average. Pair and One create these entries for values per team and for
 * single values, and Print applies them to the reports.
 */
using System.Globalization;

namespace Game;

/// <summary>Prints reports as a table: a row for each statistic, a column for each match, and the averages.</summary>
static class MatchTable
{
    /// <summary>More columns do not fit into a terminal. The averages still include all matches.</summary>
    const int maxMatches = 8;

    /// <summary>
    /// The order here is the order of the rows. A new statistic needs only a new entry.
    /// </summary>
    static readonly (string Name, Func<MatchReport, string> Value, Func<MatchReport, double> Number)[] statistics =
    [
        Pair("score", r => r.Score), Pair("shots", r => r.Shots), Pair("shots on target", r => r.ShotsOnTarget),
        Pair("passes", r => r.Passes), Pair("passes completed", r => r.PassesCompleted), Pair("possession, %", r => r.Possession),
        Pair("tackles", r => r.Tackles), Pair("headers", r => r.Headers), Pair("saves", r => r.Saves),
        Pair("fouls", r => r.Fouls), Pair("slides", r => r.Slides),
        Pair("yellow cards", r => r.YellowCards), Pair("red cards", r => r.RedCards), Pair("corners", r => r.Corners),
        Pair("throw-ins", r => r.ThrowIns),
        Pair("goal kicks", r => r.GoalKicks), Pair("offsides", r => r.Offsides), Pair("penalties", r => r.Penalties),
        Pair("goals from penalties", r => r.PenaltyGoals), Pair("headed goals", r => r.HeadedGoals),
        Pair("goals from outside the box", r => r.LongGoals), Pair("goals from free kicks", r => r.FreeKickGoals),
        Pair("stamina at the end, %", r => r.StaminaAtEnd),
        One("ball in play, fraction", r => r.BallInPlay), One("longest time without a touch, s", r => r.LongestUntouched),
        One("players frozen, s", r => r.Frozen), One("players skating, s", r => r.Skating),
        One("players outside the pitch, s", r => r.Outside), One("stuck restarts", r => r.StuckRestarts),
        One("errors", r => r.Errors),
        One("speed, times real time", r => r.RealTimeFactor), One("bytes allocated per step", r => r.BytesPerStep),
    ];

    /// <summary>
    /// Needs at least one report, since Average throws on an empty list.
    /// </summary>
    public static void Print(IReadOnlyList<MatchReport> reports)
    {
        var shown = reports.Take(maxMatches);
        Console.WriteLine(new TextTable
        {
            columnNames = ["seed", .. shown.Select(report => report.Seed.ToString(CultureInfo.InvariantCulture)), "average"],
            rows = [.. statistics.Select(statistic => (List<string>)
                [statistic.Name, .. shown.Select(statistic.Value), Text(reports.Average(statistic.Number))])],
        });
    }

    /// <summary>
    /// Averages are per team, not per match: scores of 2:1 and 0:0 give 1.5 and 0, and so 0.75 in
    /// the last column.
    /// </summary>
    static (string, Func<MatchReport, string>, Func<MatchReport, double>) Pair(string name, Func<MatchReport, int[]> value) =>
        (name, report => $"{value(report)[0]}:{value(report)[1]}", report => value(report).Average());

    static (string, Func<MatchReport, string>, Func<MatchReport, double>) One(string name, Func<MatchReport, double> value) =>
        (name, report => Text(value(report)), value);

    /// <summary>
    /// Small values keep up to two decimals, larger ones none: 1.5 stays 1.5, while 123.4 becomes
    /// 123.
    /// </summary>
    static string Text(double value) => value.ToString(value < 100 ? "0.##" : "0", CultureInfo.InvariantCulture);
}
