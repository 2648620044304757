using System.Globalization;

namespace Game;

/// <summary>Prints reports as a table: a row for each match, then the averages.</summary>
static class MatchTable
{
    static readonly (string Name, Func<MatchReport, string> Value, Func<MatchReport, double> Number)[] columns =
    [
        Pair("score", r => r.Score), Pair("shots", r => r.Shots), Pair("on target", r => r.ShotsOnTarget),
        Pair("passes", r => r.Passes), Pair("completed", r => r.PassesCompleted), Pair("poss. %", r => r.Possession),
        Pair("tackles", r => r.Tackles), Pair("headers", r => r.Headers), Pair("saves", r => r.Saves),
        Pair("fouls", r => r.Fouls), Pair("slides", r => r.Slides),
        Pair("yellow", r => r.YellowCards), Pair("red", r => r.RedCards), Pair("corners", r => r.Corners),
        Pair("throws", r => r.ThrowIns),
        Pair("g.kicks", r => r.GoalKicks), Pair("offside", r => r.Offsides), Pair("penalties", r => r.Penalties),
        Pair("scored", r => r.PenaltyGoals), Pair("headed", r => r.HeadedGoals), Pair("long range", r => r.LongGoals),
        Pair("free kick", r => r.FreeKickGoals), Pair("stamina %", r => r.StaminaAtEnd),
        One("in play", r => r.BallInPlay), One("untouched", r => r.LongestUntouched), One("frozen", r => r.Frozen),
        One("skating", r => r.Skating), One("outside", r => r.Outside), One("stuck", r => r.StuckRestarts),
        One("errors", r => r.Errors),
        One("speed", r => r.RealTimeFactor), One("bytes", r => r.BytesPerStep),
    ];

    public static void Print(IReadOnlyList<MatchReport> reports)
    {
        TextTable table = new()
        {
            columnNames = ["seed", .. columns.Select(column => column.Name)],
            rows = [.. reports.Select(report => (List<string>)[report.Seed.ToString(CultureInfo.InvariantCulture),
                .. columns.Select(column => column.Value(report))])],
        };
        if (reports.Count > 1) table.rows.Add(["mean", .. columns.Select(column => Text(reports.Average(column.Number)))]);
        Console.WriteLine(table);
    }

    static (string, Func<MatchReport, string>, Func<MatchReport, double>) Pair(string name, Func<MatchReport, int[]> value) =>
        (name, report => $"{value(report)[0]}:{value(report)[1]}", report => value(report).Average());

    static (string, Func<MatchReport, string>, Func<MatchReport, double>) One(string name, Func<MatchReport, double> value) =>
        (name, report => Text(value(report)), value);

    static string Text(double value) => value.ToString(value < 100 ? "0.##" : "0", CultureInfo.InvariantCulture);
}
