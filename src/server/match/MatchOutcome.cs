using System.Text.Json;
using System.Text.Json.Nodes;
using static Server.MatchProtocol;

namespace Server;

/// <summary>Decides how a match ends. The server knows no football, so it relies on both clients reporting the same result. If
/// they do not, the judge replays the match. All calls need the lock of the match.</summary>
sealed class MatchOutcome(MatchRelay relay, RunningMatch match, Lock gate)
{
    /// <summary>Timeouts for the second client's result, in ms: normally, and if that client is away.</summary>
    const int secondResultTimeout = 60000, awayResultTimeout = 3000;

    readonly MatchClient[] clients = match.Clients;
    /// <summary>How often each client has reported the end although the match was not over.</summary>
    readonly int[] falseResults = new int[2];
    /// <summary>Time of the first reported result.</summary>
    long resultSince = MatchRelay.Now;

    /// <summary>Whether the match was restored after a restart. It is then not saved again: if it crashes the judge, and the
    /// server with it, that would otherwise happen at every start.</summary>
    public bool IsRestored { get; set; }
    public bool IsOver { get; private set; }
    /// <summary>Whether the match is waiting for the judge or being replayed.</summary>
    public bool IsJudged { get; private set; }
    public bool HasResult => Array.Exists(clients, client => client.Goals != null);

    string[] LineUps => [clients[0].LineUp, clients[1].LineUp];
    bool[] Auto => [clients[0].HelpsIdle, clients[1].HelpsIdle];

    // Results that clients report

    public void OnResult(MatchClient client, JsonElement json)
    {
        if (!json.TryGetProperty("goals", out JsonElement goals) || goals.ValueKind != JsonValueKind.Array
            || goals.GetArrayLength() != 2)
            throw new InvalidDataException("A result must have two numbers.");
        if (match.Stream.EntryCount * MatchStream.BatchDuration < relay.Options.MinMatchDuration * 1000)
            throw new InvalidDataException("The result came too early.");
        if (!HasResult) resultSince = MatchRelay.Now;
        client.Goals = [Number(goals[0]), Number(goals[1])];
        Settle();

        static int Number(JsonElement json) =>
            json.ValueKind == JsonValueKind.Number && json.TryGetInt32(out int goals) && goals is >= 0 and <= 99
                ? goals : throw new InvalidDataException("The result is invalid.");
    }

    /// <summary>Ends the match if both clients have reported the same result. If they differ, or the second one does not come,
    /// the judge decides.</summary>
    public void Settle()
    {
        if (Array.Find(clients, client => client.Goals != null) is not { Goals: { } goals } first) return;
        MatchClient second = clients[1 - first.Side];
        if (second.Goals?.AsSpan().SequenceEqual(goals) == true)
        {
            EndWithResult(goals);
            return;
        }
        int timeout = second.Input.IsAway ? awayResultTimeout : secondResultTimeout;
        if (IsJudged || second.Goals == null && MatchRelay.Now - resultSince < timeout) return;
        if (!IsRestored) Task.Run(SaveDisputed);
        RequestJudgement(-1, (verdict, reporters) =>
        {
            if (verdict?.Goals != null) EndWithResult(verdict.Goals);
            else if (verdict != null) RejectResults(reporters);
            // If there is no judge, the client that is still connected is believed.
            else if (relay.Options.Judge == null && second is { Goals: null, Input.IsAway: true }) EndWithResult(goals);
            else EndUndecided();
        });
    }

    /// <summary>Discards the results of clients that have reported the end although the match was not over. Results that arrived
    /// while the judge was replaying the match still count.</summary>
    void RejectResults(MatchClient[] reporters)
    {
        foreach (MatchClient reporter in reporters)
        {
            relay.Log.Info(reporter.Player.Network,
                $"Match {match.Id}: {reporter.Player} reported its end, but it was not over.");
            reporter.Goals = null;
            falseResults[reporter.Side]++;
        }
        resultSince = MatchRelay.Now;
        if (Array.FindIndex(falseResults, count => count > 1) is >= 0 and var loser) Disqualify(loser);
    }

    // The judge

    /// <summary>Lets the judge find out whose match is wrong.</summary>
    public void Judge(Desync desync) => RequestJudgement(desync.Step, (verdict, _) =>
    {
        bool[] isWrong = [.. clients.Select(client => verdict?.Checksums is { } correct
            && desync.Checksums?[client.Side].AsSpan().SequenceEqual(correct) == false)];
        if (isWrong[0] == isWrong[1]) EndDesynced();
        else Disqualify(isWrong[0] ? 0 : 1);
    });

    /// <summary>Queues the match for the judge. Play continues meanwhile: an absent player may still come back and finish the
    /// match. `then` gets the verdict, and the clients that had reported a result before.</summary>
    void RequestJudgement(int step, Action<MatchVerdict?, MatchClient[]> then)
    {
        IsJudged = true;
        MatchClient[] reporters = [];
        relay.Disputes.Add([.. clients.Select(client => client.Player)], new(Begin, verdict =>
        {
            lock (gate)
            {
                IsJudged = false;
                if (!IsOver && !relay.IsStopping) then(verdict, reporters);
            }
        }));

        MatchDispute? Begin()
        {
            lock (gate)
            {
                if (IsOver) return null;
                reporters = Array.FindAll(clients, client => client.Goals != null);
                return new(match.Seed, relay.Options.MatchDefine, LineUps, Auto, [.. match.Stream.GetRecord()], step,
                    match.ContentHash);
            }
        }
    }

    /// <summary>Stores the match, so that it is still judged if the server ends now, for whatever reason. Runs on another thread,
    /// because other matches must not wait for the disk.</summary>
    void SaveDisputed()
    {
        lock (gate)
            if (!IsOver)
                relay.Store.SaveDisputed(new([.. clients.Select(client => client.Player.Account)], match.Seed, LineUps, Auto,
                    [clients[0].Goals, clients[1].Goals], match.ContentHash, match.Stream.Pack()));
    }

    // The end

    void EndWithResult(int[] goals)
    {
        int winner = goals[0] == goals[1] ? -1 : goals[0] > goals[1] ? 0 : 1;
        End(goals, "played", _ => Result(goals, winner, true, Played));
    }

    public void GiveUp(int loser, string reason) => End([0, 0], reason,
        client => Result([0, 0], 1 - loser, true, client.Side == loser ? GaveUp : OpponentGaveUp));

    /// <summary>Ends the match as lost for a player whose game has sent false data.</summary>
    void Disqualify(int loser)
    {
        relay.Log.Info(clients[loser].Player.Network,
            $"Match {match.Id}: {clients[loser].Player} loses, because the game reported false data.");
        GiveUp(loser, "differs");
    }

    /// <summary>Ends the match without a winner, as nobody can tell which client is right. A client that has not reported a
    /// result yet continues alone.</summary>
    void EndUndecided()
    {
        string[] reported = [.. clients.Select(client => client.Goals is { } goals ? $"{goals[0]}-{goals[1]}" : "nothing")];
        match.Warn($"the players report different results: {reported[0]} and {reported[1]}");
        End([0, 0], "differs", client => client.Goals is { } goals ? Result(goals, -1, false, Played, "differs") : null);
    }

    /// <summary>Lets both clients continue alone; the match does not count. Exception: a player whose matches have diverged with
    /// three different opponents loses, as the connection can no longer be to blame.</summary>
    void EndDesynced()
    {
        const int maxOpponents = 3;
        int[] ids = [clients[0].Player.Id, clients[1].Player.Id],
            opponents = [relay.Store.AddDesync(ids[0], ids[1]), relay.Store.AddDesync(ids[1], ids[0])];
        int loser = Array.FindIndex(opponents, count => count >= maxOpponents);
        if (loser >= 0 && opponents[1 - loser] < maxOpponents) Disqualify(loser);
        else End([0, 0], "differs", _ => null);
    }

    /// <summary>Ends and stores the match. `reason`: for the database. `resultFor`: returns what a client is told; `null`: it
    /// continues alone. Absent players are told when they sign in again.</summary>
    void End(int[] goals, string reason, Func<MatchClient, JsonObject?> resultFor)
    {
        // Set this first: a player who gets the result may be invited to the next match at once.
        IsOver = true;
        List<(MatchClient Client, Connection? Connection, JsonObject Result)> missed = [];
        foreach (MatchClient client in clients)
        {
            // Read only once, as the player may reconnect meanwhile.
            Connection? connection = client.Connection;
            JsonObject? result = resultFor(client);
            connection?.Send(result != null
                ? ServerMessage.Of(MessageId.Result, result) : ServerMessage.Of(MessageId.Verify));
            connection?.Send(ServerMessage.Of(MessageId.MatchOver));
            if (result != null && (connection == null || client.Input.IsAway)) missed.Add((client, connection, result));
        }
        // Results are stored before the match itself: they may fit on a disk that is nearly full.
        foreach (var (client, connection, result) in missed)
        {
            // The player may get this message when the game has forgotten the match, so add what describes it. By the seed, the
            // game recognises a result that it has already received.
            result["seed"] = match.Seed;
            result["side"] = client.Side;
            result["rival"] = clients[1 - client.Side].Player.Account.Describe();
            long resultId = relay.Store.SaveResult(client.Player.Id, ServerMessage.Of(MessageId.Result, result));
            connection?.MarkSent(resultId);
        }
        relay.Store.AddMatch(new([clients[0].Player.Id, clients[1].Player.Id], match.Seed, relay.Options.MatchDefine, LineUps,
            goals, reason, match.Stream.Pack()));
    }

    /// <summary>Ends a match that does not count and is not stored.</summary>
    public void CallOff(string why)
    {
        IsOver = true;
        foreach (MatchClient client in clients)
        {
            client.Connection?.Send(MessageId.Result, Result([0, 0], -1, false, CalledOff, why));
            client.Connection?.Send(ServerMessage.Of(MessageId.MatchOver));
        }
    }

    /// <summary>Lets both clients continue alone, because the server has failed.</summary>
    public void Abandon()
    {
        if (IsOver) return;
        IsOver = true;
        foreach (MatchClient client in clients) client.Connection?.Send(ServerMessage.Of(MessageId.Verify));
    }

    static JsonObject Result(int[] goals, int winner, bool counts, int kind, string why = "") => new()
    {
        ["goals"] = new JsonArray(goals[0], goals[1]), ["winner"] = winner, ["counts"] = counts, ["kind"] = kind, ["why"] = why,
    };
}
