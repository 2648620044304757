using System.Buffers.Binary;
using System.Text;
using System.Text.Json;
using System.Text.Json.Nodes;

namespace Server;

/// <summary>A match between two players, in lockstep: every 30 ms both get the same input batch, with the input of both. It does
/// not wait for either of them.</summary>
sealed partial class RunningMatch
{
    /// <summary>In ms: the duration of play that one batch covers. Batches are sent at the same rate, in real time.</summary>
    public const double BatchDuration = 30;
    /// <summary>In ms.</summary>
    const int awayTimeout = 1000, bothAwayTimeout = 60000, secondResultTimeout = 60000, resyncTimeout = 15000;
    /// <summary>Unacknowledged batches after which UDP counts as blocked: 18 seconds.</summary>
    const int maxUnacknowledged = 600;
    const int maxTimeOuts = 3, maxHelpChanges = 50;

    enum Phase { Loading, Playing, Over }

    readonly MatchRelay relay;
    readonly Lock gate = new();
    readonly MatchRecord record = new();
    readonly uint seed;
    /// <summary>Checksum of the game's files at the start: a player may come back with newer ones.</summary>
    readonly string contentHash;
    readonly long startTime = MatchRelay.Now;
    Phase phase;
    double nextBatch;
    /// <summary>Whether input batches are being sent. `Phase.Playing` begins a little earlier, while UDP or TCP is still being
    /// chosen.</summary>
    bool isRunning;
    /// <summary>Whether play has stopped for a time-out, and since when.</summary>
    bool isPaused;
    long pausedSince;
    /// <summary>Whether it was restored after a restart. That happens only once: if the match crashes the judge, and the server
    /// with it, it would otherwise do so at every start.</summary>
    readonly bool isRestored;
    /// <summary>When the first client reported a result, both players became absent, and both clients began to load the match
    /// again. 0: that is not the case.</summary>
    long resultSince, bothAwaySince, resyncSince;
    /// <summary>Time-outs that players have requested and not taken yet.</summary>
    int pendingTimeOuts;
    readonly bool[] reportedAway = new bool[2];
    /// <summary>Whether the clients have been out of sync before.</summary>
    bool hasDesynced;
    /// <summary>Whether the judge is replaying it, or will.</summary>
    bool isJudged;
    double nextUpdate;

    public RunningMatch(MatchRelay relay, int id, uint seed, MatchClient[] clients)
    {
        this.relay = relay;
        this.seed = seed;
        contentHash = clients[0].Player.ContentHash;
        Id = id;
        Clients = clients;
    }

    /// <summary>Restores a match that was waiting for the judge when the server ended. Nobody plays it any more.</summary>
    public RunningMatch(MatchRelay relay, int id, DisputedMatch open) : this(relay, id, open.Seed,
        [.. open.Players.Select((player, i) =>
            new MatchClient(new(player) { ContentHash = open.Content }, open.LineUps[i], open.Auto[i])
            {
                HasLeft = true, Goals = open.Goals[i],
            })])
    {
        record = new(open.Record);
        phase = Phase.Playing;
        isRunning = isRestored = true;
        resultSince = startTime;
    }

    public int Id { get; }
    public MatchClient[] Clients { get; }
    public uint Seed => seed;
    public bool IsOver => phase == Phase.Over;
    /// <summary>Whether the match is over and everything about it has been stored.</summary>
    public bool IsDone
    {
        get
        {
            if (phase != Phase.Over || !gate.TryEnter()) return false;
            gate.Exit();
            return true;
        }
    }
    /// <summary>Whether both clients have reported a result, but different ones: nobody plays the match any more.</summary>
    public bool HasTwoResults => Array.TrueForAll(Clients, client => client.Goals != null);

    /// <summary>Whether the player can start another match. There is no need to wait for the judge.</summary>
    public bool IsOverFor(Player player) => IsOver || FindClient(player) is { HasLeft: true } or { Goals: not null };

    MatchClient Other(MatchClient client) => Clients[0] == client ? Clients[1] : Clients[0];
    MatchClient? FindClient(Player player) =>
        Clients[0].Player == player ? Clients[0] : Clients[1].Player == player ? Clients[1] : null;

    public void Start()
    {
        lock (gate)
            foreach (MatchClient client in Clients) SendMatch(client, false);
    }

    /// <summary>Tells a client which match to load, and where to get its input batches. `isReconnect`: the match is already
    /// running.</summary>
    void SendMatch(MatchClient client, bool isReconnect)
    {
        relay.Open(this, client);
        client.Kcp = null;
        client.Address = null;
        client.UnverifiedBudget = 0;
        client.LocalAddress = client.Connection?.LocalAddress;
        client.IsTransportChosen = client.IsStreaming = client.HasSentInput = false;
        client.UdpOfferedAt = MatchRelay.Now;
        client.Mark = 0;
        client.IsReconnecting = isReconnect;
        Send(client, MessageId.Match, new()
        {
            ["match"] = Id, ["side"] = Clients[0] == client ? 0 : 1, ["seed"] = seed, ["define"] = relay.Options.MatchDefine,
            ["lineups"] = new JsonArray(Clients[0].LineUp, Clients[1].LineUp), ["auto"] = Other(client).Auto,
            ["own"] = client.Auto, ["rival"] = Describe(Other(client).Player.Account), ["back"] = isReconnect,
        });
        byte[] host = Encoding.UTF8.GetBytes(client.Player.Host),
            key = client.Connection is { HasTls: true } ? DatagramSeal.NewKey() : [];
        client.Seal = key.Length > 0 ? new(key, true) : null;
        byte[] endpoint = new byte[14 + host.Length + key.Length];
        BinaryPrimitives.WriteInt32LittleEndian(endpoint, relay.Port);
        BinaryPrimitives.WriteUInt32LittleEndian(endpoint.AsSpan(4), client.Conversation);
        BinaryPrimitives.WriteUInt32LittleEndian(endpoint.AsSpan(8), client.Token);
        BinaryPrimitives.WriteUInt16LittleEndian(endpoint.AsSpan(12), (ushort)host.Length);
        host.CopyTo(endpoint, 14);
        key.CopyTo(endpoint, 14 + host.Length);
        client.Connection?.Send(ServerMessage.Of(MessageId.UdpEndpoint, endpoint));
    }

    static JsonObject Describe(Account player) =>
        new() { ["user"] = player.Id, ["name"] = player.Name, ["crest"] = player.Crest };

    static void Send(MatchClient client, int id, JsonObject content) => client.Connection?.Send(id, content);

    // Messages over TCP

    public void Receive(Player player, int id, byte[] message)
    {
        lock (gate)
        {
            if (phase == Phase.Over || FindClient(player) is not { } client) return;
            switch (id)
            {
                case MessageId.Input:
                    OnInput(client, message);
                    CompareCheck(client, message);
                    break;
                case MessageId.Loading:
                    OnLoading(client, ServerMessage.ParseJson(message));
                    break;
                case MessageId.GoOn:
                    client.HasReplayEnded = true;
                    break;
                case MessageId.Verify:
                    CompareReport(client, message);
                    break;
                case MessageId.TimeOut:
                    RequestTimeOut(client);
                    break;
                case MessageId.TimeOutOver:
                    client.HasPauseEnded = true;
                    break;
                case MessageId.Help:
                    ChangeHelp(client, ServerMessage.ParseJson(message).Bool("auto"));
                    break;
                case MessageId.Event:
                    OnEvent(client, ServerMessage.ParseJson(message));
                    break;
                case MessageId.Result:
                    OnResult(client, ServerMessage.ParseJson(message));
                    break;
                default:
                    throw new InvalidDataException($"Unknown message {id}.");
            }
        }
    }

    void OnLoading(MatchClient client, JsonElement json)
    {
        client.Mark = json.Int("mark", 0, 100);
        Send(Other(client), MessageId.Loading, new() { ["mark"] = client.Mark });
        if (client.Mark < 100) return;
        client.Checksum = json.Text("sum", 64);
        if (phase == Phase.Playing) Send(client, MessageId.KickOff, []);
        else if (Other(client).Mark == 100)
        {
            if (client.Checksum != Other(client).Checksum) CallOff("version");
            else
            {
                phase = Phase.Playing;
                foreach (MatchClient player in Clients) Send(player, MessageId.KickOff, []);
            }
        }
        else SendRivalState(client);
    }

    /// <summary>Calls the match off: the player who suggested it has begun something else meanwhile.</summary>
    public void Decline(Player player, int rival)
    {
        lock (gate)
            if (phase == Phase.Loading && FindClient(player) is { } client && Other(client).Player.Id == rival) CallOff("busy");
    }

    /// <summary>Tells a client that has loaded the match whether the opponent is still connected, and how long the match waits
    /// for them.</summary>
    void SendRivalState(MatchClient client)
    {
        if (phase != Phase.Loading || client.Mark < 100) return;
        bool isConnected = Other(client).Connection != null;
        double secondsLeft = relay.Options.LoadTimeout - (MatchRelay.Now - startTime) / 1000;
        Send(client, MessageId.Rival, new()
        {
            ["state"] = isConnected ? 0 : 1,
            ["wait"] = (int)Math.Max(0, isConnected ? secondsLeft : Math.Min(secondsLeft, relay.Options.ReconnectTimeout)),
        });
    }

    /// <summary>Before the kick-off, a client that has disconnected gets less time than one that is still loading.</summary>
    bool HasLeftForGood(MatchClient client) =>
        client is { Connection: null, DisconnectedAt: > 0 }
        && MatchRelay.Now - client.DisconnectedAt > relay.Options.ReconnectTimeout * 1000;

    void RequestTimeOut(MatchClient client)
    {
        if (!isRunning || isPaused || ++client.TimeOuts > maxTimeOuts) return;
        pendingTimeOuts++;
        Schedule(client, MessageId.TimeOut, 0, new() { ["type"] = 1 });
    }

    /// <summary>Changes whether the computer plays for a player who does nothing.</summary>
    void ChangeHelp(MatchClient client, bool auto)
    {
        if (isRunning && ++client.HelpChanges <= maxHelpChanges)
            Schedule(client, MessageId.Help, auto ? 2 : 1, new() { ["auto"] = auto });
    }

    /// <summary>Schedules an event for the same match time on both clients. `kind`: its code in the record.</summary>
    void Schedule(MatchClient client, int id, int kind, JsonObject content)
    {
        int number = Clients[0] == client ? 0 : 1;
        // Late enough that neither client has played that far.
        int time = Math.Max(Clients[0].Step, Clients[1].Step) * 10 + 1000;
        Span<byte> batch = stackalloc byte[MatchRecord.BatchSize];
        batch.Clear();
        batch[..4].Fill(255);
        (batch[4], batch[5]) = ((byte)number, (byte)kind);
        BinaryPrimitives.WriteInt32LittleEndian(batch[6..], time);
        (content["side"], content["time"]) = (number, time);
        AddToStreams(ServerMessage.Of(id, content), batch);
    }

    /// <summary>Handles the few events of a match that matter to the server. Their numbers are those of the game's
    /// `MatchEventCode`.</summary>
    void OnEvent(MatchClient client, JsonElement json)
    {
        const int pauseBegins = 1, givenUp = 7, replayBegins = 8;
        switch (json.Int("code", 0, 1000))
        {
            case pauseBegins:
                if (client.PauseSince == 0) client.PauseSince = MatchRelay.Now;
                break;
            case replayBegins:
                if (client.ReplaySince == 0) client.ReplaySince = MatchRelay.Now;
                break;
            case givenUp:
                int loser = Clients[0] == client ? 0 : 1;
                GiveUp(loser, $"side {loser} gave up");
                break;
        }
    }

    void GiveUp(int loser, string kind) => End([0, 0], kind,
        Outcome([0, 0], 1 - loser, true, loser == 0 ? 2 : 3),
        Outcome([0, 0], 1 - loser, true, loser == 1 ? 2 : 3));

    static JsonObject Outcome(int[] goals, int winner, bool counts, int kind, string why = "") => new()
    {
        ["goals"] = new JsonArray(goals[0], goals[1]), ["winner"] = winner, ["counts"] = counts, ["kind"] = kind, ["why"] = why,
    };

    void OnResult(MatchClient client, JsonElement json)
    {
        if (!json.TryGetProperty("goals", out JsonElement goals) || goals.ValueKind != JsonValueKind.Array
            || goals.GetArrayLength() != 2)
            throw new InvalidDataException("A result must have two numbers.");
        if (record.Count * BatchDuration < relay.Options.MinMatchDuration * 1000)
            throw new InvalidDataException("The result came too early.");
        client.Goals = [Number(goals[0]), Number(goals[1])];
        if (resultSince == 0) resultSince = MatchRelay.Now;
        SettleResult();

        static int Number(JsonElement json) =>
            json.ValueKind == JsonValueKind.Number && json.TryGetInt32(out int goals) && goals is >= 0 and <= 99
                ? goals : throw new InvalidDataException("The result is invalid.");
    }

    /// <summary>Ends the match if both clients report the same result. If they differ, or only one of them has reported, the
    /// judge decides.</summary>
    void SettleResult()
    {
        MatchClient? first = Clients[0].Goals != null ? Clients[0] : Clients[1].Goals != null ? Clients[1] : null;
        if (first == null) return;
        MatchClient second = Other(first);
        if (second.Goals?.AsSpan().SequenceEqual(first.Goals) == true)
        {
            EndWithResult(first.Goals!);
            return;
        }
        long waited = MatchRelay.Now - resultSince;
        if (isJudged || second.Goals == null && waited < secondResultTimeout && !(second.IsAway && waited > 3000)) return;
        if (!isRestored) Task.Run(SaveDisputed);
        RequestJudgement(-1, (verdict, reporters) =>
        {
            if (verdict?.Goals != null) EndWithResult(verdict.Goals);
            else if (verdict != null) RejectResults(reporters);
            // If there is no judge, the client that is still connected is believed.
            else if (relay.Options.Judge == null && second is { Goals: null, IsAway: true }) EndWithResult(first.Goals!);
            else EndUndecided();
        });
    }

    /// <summary>Stores the match, so that it is still judged if the server ends now, for whatever reason. Runs on another thread,
    /// because other matches must not wait for the disk.</summary>
    void SaveDisputed()
    {
        lock (gate)
            if (phase != Phase.Over)
                relay.Store.SaveDisputed(new([.. Clients.Select(client => client.Player.Account)], seed,
                    [Clients[0].LineUp, Clients[1].LineUp],
                    [Clients[0].Auto, Clients[1].Auto], [Clients[0].Goals, Clients[1].Goals], contentHash, record.Pack()));
    }

    /// <summary>These clients have reported the end of a match that was not over. Results reported since then still
    /// count.</summary>
    void RejectResults(MatchClient[] reporters)
    {
        foreach (MatchClient reporter in reporters)
        {
            relay.Log.Info(reporter.Player.Network, $"Match {Id}: {reporter.Player} reported its end, but it was not over.");
            reporter.Goals = null;
            reporter.FalseResults++;
        }
        resultSince = Array.Exists(Clients, client => client.Goals != null) ? MatchRelay.Now : 0;
        if (Array.FindIndex(Clients, client => client.FalseResults > 1) is >= 0 and var loser) Disqualify(loser);
    }

    /// <summary>Ends the match without a winner, as nobody can tell which client is right. One that is still playing continues
    /// alone, whatever the other has reported.</summary>
    void EndUndecided()
    {
        int[]?[] reported = [.. Clients.Select(client => client.Goals)];
        string[] texts = [.. reported.Select(goals => goals == null ? "nothing" : $"{goals[0]}-{goals[1]}")];
        Warn($"the players report different results: {texts[0]} and {texts[1]}");
        End([0, 0], "differs", [.. reported.Select(goals => goals == null ? null : Outcome(goals, -1, false, 1, "differs"))]);
    }

    /// <summary>Logs a disagreement between the clients, for the server's operator.</summary>
    void Warn(string what) => relay.Log.Warn(Clients[0].Player.Network, $"match {Id}, {what}");

    void EndWithResult(int[] goals)
    {
        int winner = goals[0] == goals[1] ? -1 : goals[0] > goals[1] ? 0 : 1;
        End(goals, "played", Outcome(goals, winner, true, 1), Outcome(goals, winner, true, 1));
    }

    /// <summary>Asks the judge. Play continues meanwhile: an absent player may still come back and finish the match. `then` gets
    /// the verdict, and the clients that had reported a result before.</summary>
    void RequestJudgement(int step, Action<MatchVerdict?, MatchClient[]> then)
    {
        isJudged = true;
        MatchClient[] reporters = [];
        relay.Disputes.Add([.. Clients.Select(client => client.Player)], new(Begin, verdict =>
        {
            lock (gate)
            {
                isJudged = false;
                if (phase != Phase.Over && !relay.IsOver) then(verdict, reporters);
            }
        }));

        MatchDispute? Begin()
        {
            lock (gate)
            {
                if (phase == Phase.Over) return null;
                reporters = Array.FindAll(Clients, client => client.Goals != null);
                return new(seed, relay.Options.MatchDefine, [Clients[0].LineUp, Clients[1].LineUp],
                    [Clients[0].Auto, Clients[1].Auto], [.. record.Messages()], step, contentHash);
            }
        }
    }

    void CallOff(string why)
    {
        // This comes first: a player who gets the result may be invited to the next match at once.
        phase = Phase.Over;
        foreach (MatchClient client in Clients) Send(client, MessageId.Result, Outcome([0, 0], -1, false, 0, why));
        SendMatchOver();
    }

    void SendMatchOver()
    {
        foreach (MatchClient client in Clients) client.Connection?.Send(ServerMessage.Of(MessageId.MatchOver));
    }

    /// <summary>`results`: what each client is told; `null`: it continues alone. Absent players are told when they sign in
    /// again.</summary>
    void End(int[] goals, string kind, params JsonObject?[] results)
    {
        phase = Phase.Over;
        // Read before the results are sent, as players may reconnect meanwhile.
        Connection?[] connections = [.. Clients.Select(client => client.Connection)];
        bool[] away = [.. Clients.Select((client, i) => client.IsAway || connections[i] == null)];
        for (int i = 0; i < Clients.Length; i++)
        {
            if (results[i] is { } result) connections[i]?.Send(MessageId.Result, result);
            else connections[i]?.Send(ServerMessage.Of(MessageId.Verify));
        }
        SendMatchOver();
        // Results are stored before the match itself: they may fit on a disk that is nearly full.
        for (int i = 0; i < results.Length; i++)
        {
            if (!away[i] || results[i] is not { } result) continue;
            // By then the game no longer knows the match. The seed tells it whether it has received this result already.
            (result["seed"], result["side"], result["rival"]) = (seed, i, Describe(Clients[1 - i].Player.Account));
            long resultId = relay.Store.SaveResult(Clients[i].Player.Id, ServerMessage.Of(MessageId.Result, result));
            connections[i]?.MarkSent(resultId);
        }
        relay.Store.AddMatch(new([Clients[0].Player.Id, Clients[1].Player.Id], seed, relay.Options.MatchDefine,
            [Clients[0].LineUp, Clients[1].LineUp], goals, kind, record.Pack()));
    }

    /// <summary>Something has failed here: both clients continue alone.</summary>
    public void Abandon()
    {
        lock (gate)
        {
            if (phase == Phase.Over) return;
            foreach (MatchClient client in Clients) client.Connection?.Send(ServerMessage.Of(MessageId.Verify));
            phase = Phase.Over;
        }
    }

    // Disconnecting and reconnecting

    /// <summary>Called when the player has disconnected or started the next match.</summary>
    public void Leave(Player player)
    {
        lock (gate)
        {
            if (FindClient(player) is not { } client || phase == Phase.Over) return;
            client.HasLeft |= player.Match != this || client.Goals != null && !player.IsOnline;
            // The player may have reconnected before the server noticed the interruption.
            if (client.Connection != null) return;
            relay.Close(client);
            client.Kcp = null;
            client.IsStreaming = client.IsTransportChosen = false;
            // The client has to load the match again, and the kick-off waits for that.
            client.Mark = 0;
            client.DisconnectedAt = MatchRelay.Now;
            SendRivalState(Other(client));
        }
    }

    public void Return(Player player)
    {
        lock (gate)
        {
            if (FindClient(player) is not { HasLeft: false } client || phase == Phase.Over) return;
            client.DisconnectedAt = 0;
            SendMatch(client, phase == Phase.Playing);
            SendRivalState(Other(client));
        }
    }
}
