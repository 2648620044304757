using System.Text.Json.Nodes;
using Server;
using Simulation;

namespace Game;

/// <summary>`./play online`: simulated users play each other over the real server, with bad connections on request.</summary>
static class OnlineCommand
{
    sealed record CommandOptions(int Matches, int Seed, double Delay, double Jitter, double Loss, double Burst,
        double Cut, bool Json, int Define, double Seconds);

    public static int Run(string[] arguments)
    {
        if (Read(arguments) is not { } options) return 2;
        // Load the clips before the matches begin, so that none of them waits for that.
        _ = GameContent.Instance.Animations;
        string file = Path.Combine(Path.GetTempPath(), $"online-{Environment.ProcessId}.db");
        using MatchJudge judge = new(SquadsByName);
        GameServer server = GameServer.Start(new()
        {
            Port = 0, DataFile = file, MatchDefine = options.Define, MinMatchDuration = options.Define == 90 ? 30 : 240,
            MaxConnectionsPerNetwork = 2000, NewConnectionsPerMinute = 10000, NewAccountsPerHour = 10000, Judge = judge.Judge,
            MaxParallelJudgements = MatchJudge.MaxMatches, Log = Console.Error.WriteLine,
        }).Result!;
        int differences = 0;
        Lock printing = new();
        Thread[] matches = [.. Enumerable.Range(0, options.Matches).Select(i => new Thread(() =>
        {
            using OnlineGame game = new("127.0.0.1", server.Port, options.Seed + i, options.Delay, options.Jitter, options.Loss,
                options.Burst) { CutEvery = options.Cut };
            game.Play(options.Seconds);
            lock (printing)
            {
                Print(game, options, i);
                differences += game.Differences;
            }
        }) { Name = "game " + i })];
        foreach (Thread match in matches) match.Start();
        foreach (Thread match in matches) match.Join();
        server.DisposeAsync().AsTask().Wait();
        foreach (string leftover in Directory.EnumerateFiles(Path.GetTempPath(), Path.GetFileName(file) + "*"))
            File.Delete(leftover);
        return differences == 0 ? 0 : 1;
    }

    /// <summary>Creates both teams from the names of squads, because simulated users have no clubs.</summary>
    internal static TeamData[] SquadsByName(string first, string second) =>
        [GameContent.Instance.LineUp(first), GameContent.Instance.LineUp(second)];

    static void Print(OnlineGame game, CommandOptions options, int number)
    {
        List<double> lags = [.. game.InputLags.Order()];
        double lag = GetLag(50), highLag = GetLag(95),
            predictions = GetRate(game.PredictionCount), rollbacks = GetRate(game.RollbackCount);
        int[] goals = game.Players[0].Result?.Goals ?? [0, 0];
        string score = $"{goals[0]}-{goals[1]}";
        bool counts = game.IsOver && game.Players.All(player => player.Result?.Counts == true);
        Console.WriteLine(options.Json
            ? new JsonObject
            {
                ["seed"] = options.Seed + number, ["inputLagMs"] = lag, ["inputLagMs95"] = highLag,
                ["predictionsPerSecond"] = predictions, ["rollbacksPerSecond"] = rollbacks, ["compared"] = game.Compared,
                ["differences"] = game.Differences, ["score"] = score, ["counts"] = counts,
            }.ToJsonString()
            : $"Match {number + 1}: {score}{(counts ? "" : " (not counted)")}. Input lag: median {lag} ms, "
                + $"95th percentile {highLag}. Per second: {predictions} predictions, {rollbacks} rollbacks. "
                + $"{game.Compared} states compared, {game.Differences} different.");

        double GetLag(int percentile) => lags.Count == 0 ? 0 : Math.Round(lags[lags.Count * percentile / 100]);
        // Per second and player.
        double GetRate(int count) => Math.Round(count / (Math.Max(1, game.Seconds) * 2), 2);
    }

    static CommandOptions? Read(string[] arguments)
    {
        CommandLine given = new("online", arguments);
        CommandOptions options = new(given.Number("--matches", 1, matches => matches is >= 1 and <= 100),
            given.Number("--seed", 1),
            given.Number("--delay", 40.0), given.Number("--jitter", 0.0), given.Number("--loss", 0.0, percent => percent < 100),
            given.Number("--burst", 0.0), given.Number("--cut", 0.0, seconds => seconds is 0 or >= 5), given.Has("--json"),
            given.Number("--kind", 1), given.Number("--seconds", 1200.0));
        return given.IsValid() ? options : null;
    }
}
