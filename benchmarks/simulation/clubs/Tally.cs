using System.Collections.Concurrent;

namespace Benchmarks;

/// <summary>A table of sums over all matches of a benchmark, which play on several threads.</summary>
sealed class Tally
{
    readonly ConcurrentDictionary<(string Row, string Column), double> sums = [];

    public void Add(string row, string column, double amount = 1) =>
        sums.AddOrUpdate((row, column), amount, (_, sum) => sum + amount);

    public double this[string row, string column] => sums.GetValueOrDefault((row, column));

    public double Total(string column) => Rows.Sum(row => this[row, column]);

    public IEnumerable<string> Rows => sums.Keys.Select(key => key.Row).Distinct().Order(StringComparer.Ordinal);
}
