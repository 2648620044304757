using System.Net;
using System.Text.Json;
using System.Text.Json.Nodes;
using static Server.MatchProtocol;

namespace Server;

/// <summary>A match between two players, in lockstep: every 30 ms both get the same input batch, with the input of both. It does
/// not wait for either of them. Its lock also protects its clients and all the parts of which it consists.</summary>
sealed class RunningMatch
{
    /// <summary>Timeouts in ms: without input from a client, and for loading the match again.</summary>
    const int awayTimeout = 1000, resyncTimeout = 15000;
    const int maxHelpChanges = 50;

    /// <summary>`Starting`: both clients have loaded the match, but UDP or TCP is still being chosen. `Playing`: input batches
    /// are being sent.</summary>
    enum Phase { Loading, Starting, Playing }

    readonly MatchRelay relay;
    readonly Lock gate = new();
    readonly MatchPauses pauses;
    readonly DesyncDetector desyncDetector = new();
    readonly MatchOutcome outcome;
    readonly long startTime = MatchRelay.Now;
    Phase phase;
    double nextBatch, nextUpdate;
    readonly bool[] reportedAway = new bool[2];
    long? bothAwaySince;
    /// <summary>When the clients diverged, if both are loading the match again.</summary>
    long? resyncSince;
    bool hasDesynced;

    public RunningMatch(MatchRelay relay, int id, uint seed, Player[] players, string[] lineUps, bool[] auto)
    {
        this.relay = relay;
        Id = id;
        Seed = seed;
        ContentHash = players[0].ContentHash;
        Clients = [.. players.Select((player, side) => new MatchClient(relay, player, side, lineUps[side], auto[side]))];
        Stream = new(Clients);
        pauses = new(Clients, relay.Options);
        outcome = new(relay, this, gate);
    }

    /// <summary>Restores a match that was waiting for the judge when the server ended. Nobody plays it any more.</summary>
    public RunningMatch(MatchRelay relay, int id, DisputedMatch open)
        : this(relay, id, open.Seed, [.. open.Players.Select(player => new Player(player) { ContentHash = open.Content })],
            open.LineUps, open.Auto)
    {
        phase = Phase.Playing;
        Stream.Restore(open.Record);
        outcome.IsRestored = true;
        foreach (MatchClient client in Clients)
        {
            client.HasLeft = true;
            client.Goals = open.Goals[client.Side];
        }
    }

    public int Id { get; }
    public uint Seed { get; }
    /// <summary>Checksum of the game's files at the start: a player may come back with newer ones.</summary>
    public string ContentHash { get; }
    public MatchClient[] Clients { get; }
    public MatchStream Stream { get; }
    public bool IsOver => outcome.IsOver;
    /// <summary>Whether the match is over and everything about it has been stored.</summary>
    public bool IsDone
    {
        get
        {
            if (!IsOver || !gate.TryEnter()) return false;
            gate.Exit();
            return true;
        }
    }
    /// <summary>Whether both clients have reported a result, but different ones: nobody plays the match any more.</summary>
    public bool HasTwoResults => Array.TrueForAll(Clients, client => client.Goals != null);

    /// <summary>Whether the player can start another match. There is no need to wait for the judge's verdict.</summary>
    public bool IsOverFor(Player player) => IsOver || FindClient(player) is { HasLeft: true } or { Goals: not null };

    MatchClient Other(MatchClient client) => Clients[1 - client.Side];
    MatchClient? FindClient(Player player) => Array.Find(Clients, client => client.Player == player);

    /// <summary>Logs a disagreement between the clients, for the server's operator.</summary>
    public void Warn(string what) => relay.Log.Warn(Clients[0].Player.Network, $"match {Id}, {what}");

    // What clients send

    /// <summary>Handles a message over TCP.</summary>
    public void Receive(Player player, int id, byte[] message)
    {
        lock (gate)
        {
            if (IsOver || FindClient(player) is not { } client) return;
            switch (id)
            {
                case MessageId.Input:
                    client.Input.Receive(message);
                    CompareCheck(client, message);
                    break;
                case MessageId.Loading:
                    OnLoading(client, ServerMessage.ParseJson(message));
                    break;
                case MessageId.GoOn:
                    pauses.OnReplayEnds(client.Side);
                    break;
                case MessageId.Verify:
                    if (desyncDetector.AddReport(client.Side, message) is { } desync) OnDesync(desync);
                    break;
                case MessageId.TimeOut:
                    if (phase == Phase.Playing && pauses.RequestTimeOut(client.Side))
                        Stream.AddEvent(client, MessageId.TimeOut, 0, new() { ["type"] = 1 });
                    break;
                case MessageId.TimeOutOver:
                    pauses.OnTimeOutEnds(client.Side);
                    break;
                case MessageId.Help:
                    // Whether the computer plays for a player who does nothing.
                    bool auto = ServerMessage.ParseJson(message).Bool("auto");
                    if (phase == Phase.Playing && ++client.HelpChanges <= maxHelpChanges)
                        Stream.AddEvent(client, MessageId.Help, (byte)(auto ? 2 : 1), new() { ["auto"] = auto });
                    break;
                case MessageId.Event:
                    OnEvent(client, ServerMessage.ParseJson(message).Int("code", 0, 1000));
                    break;
                case MessageId.Result:
                    outcome.OnResult(client, ServerMessage.ParseJson(message));
                    break;
                default:
                    throw new InvalidDataException($"Unknown message {id}.");
            }
        }
    }

    /// <summary>Handles the few events of a match that matter to the server.</summary>
    void OnEvent(MatchClient client, int code)
    {
        if (code == TimeOutBegins) pauses.OnTimeOutBegins(client.Side);
        else if (code == ReplayBegins) pauses.OnReplayBegins(client.Side);
        else if (code == GivenUp) outcome.GiveUp(client.Side, $"side {client.Side} gave up");
    }

    /// <summary>Passes a datagram to the client's transport, and compares the checksums that have arrived with it.</summary>
    public void Receive(MatchClient client, ReadOnlySpan<byte> datagram, SocketAddress from)
    {
        lock (gate)
        {
            if (IsOver) return;
            client.Transport.Receive(datagram, from);
            Span<byte> message = stackalloc byte[64];
            while (client.Transport.TryRead(message, out int length))
                if (phase != Phase.Loading) CompareCheck(client, message[..length]);
        }
    }

    // Loading, disconnecting and reconnecting

    public void Start()
    {
        lock (gate)
            foreach (MatchClient client in Clients) SendMatch(client, false);
    }

    /// <summary>Tells a client which match to load, and where to get its stream. `isReconnect`: the match is already
    /// running.</summary>
    void SendMatch(MatchClient client, bool isReconnect)
    {
        MatchClient other = Other(client);
        client.LoadingPercent = 0;
        client.IsReconnecting = isReconnect;
        client.Input.HasBegun = false;
        client.Connection?.Send(MessageId.Match, new()
        {
            ["match"] = Id, ["side"] = client.Side, ["seed"] = Seed, ["define"] = relay.Options.MatchDefine,
            ["lineups"] = new JsonArray(Clients[0].LineUp, Clients[1].LineUp),
            ["auto"] = other.HelpsIdle, ["own"] = client.HelpsIdle,
            ["rival"] = other.Player.Account.Describe(), ["back"] = isReconnect,
        });
        client.Transport.SendEndpoint(this);
    }

    void OnLoading(MatchClient client, JsonElement json)
    {
        MatchClient other = Other(client);
        client.LoadingPercent = json.Int("mark", 0, 100);
        other.Connection?.Send(MessageId.Loading, new() { ["mark"] = client.LoadingPercent });
        if (client.LoadingPercent < 100) return;
        client.Checksum = json.Text("sum", 64);
        if (phase != Phase.Loading) client.Connection?.Send(MessageId.KickOff, []);
        else if (other.LoadingPercent < 100) SendRivalState(client);
        else if (client.Checksum != other.Checksum) outcome.CallOff("version");
        else
        {
            phase = Phase.Starting;
            foreach (MatchClient ready in Clients) ready.Connection?.Send(MessageId.KickOff, []);
        }
    }

    /// <summary>Calls off the match between `player` and `rival` if it has not begun, because `player` has started something else
    /// since sending the invitation.</summary>
    public void CallOff(Player player, int rival)
    {
        lock (gate)
            if (!IsOver && phase == Phase.Loading && FindClient(player) is { } client && Other(client).Player.Id == rival)
                outcome.CallOff("busy");
    }

    /// <summary>Treats the player as absent, after a disconnect or the start of the next match.</summary>
    public void OnPlayerLeft(Player player)
    {
        lock (gate)
        {
            if (IsOver || FindClient(player) is not { } client) return;
            client.HasLeft |= player.Match != this || client.Goals != null && !player.IsOnline;
            // The player may have reconnected before the server noticed the interruption.
            if (client.Connection != null) return;
            client.Transport.Close();
            // The client has to load the match again, and the kick-off waits for that.
            client.LoadingPercent = 0;
            client.DisconnectedAt = MatchRelay.Now;
            SendRivalState(Other(client));
        }
    }

    public void OnPlayerReturned(Player player)
    {
        lock (gate)
        {
            if (IsOver || FindClient(player) is not { HasLeft: false } client) return;
            client.DisconnectedAt = null;
            SendMatch(client, phase != Phase.Loading);
            SendRivalState(Other(client));
        }
    }

    /// <summary>Tells a client that has loaded the match whether the opponent is still connected, and how long the match waits
    /// for them.</summary>
    void SendRivalState(MatchClient client)
    {
        if (phase != Phase.Loading || client.LoadingPercent < 100) return;
        bool isConnected = Other(client).Connection != null;
        double secondsLeft = relay.Options.LoadTimeout - (MatchRelay.Now - startTime) / 1000;
        if (!isConnected) secondsLeft = Math.Min(secondsLeft, relay.Options.KickOffReconnectTimeout);
        client.Connection?.Send(MessageId.Rival,
            new() { ["state"] = isConnected ? 0 : 1, ["wait"] = (int)Math.Max(0, secondsLeft) });
    }

    // The clock

    /// <summary>Advances the match. Returns the time of the next call, in ms.</summary>
    public double Advance(double time)
    {
        if (time < nextUpdate) return nextUpdate;
        // While the end of this match is written to the disk, the others must not wait.
        if (!gate.TryEnter()) return time + 1;
        try { return nextUpdate = Update(time); }
        finally { gate.Exit(); }
    }

    double Update(double time)
    {
        if (phase != Phase.Playing) CheckStart();
        if (IsOver) return time;
        if (phase == Phase.Loading) return time + 50;
        StartStreams();
        if (phase == Phase.Starting)
        {
            if (!Array.TrueForAll(Clients, client => client.Input.HasBegun && client.Transport.IsChosen)) return time + 5;
            phase = Phase.Playing;
            nextBatch = time;
        }
        if (time < nextBatch) return nextBatch;

        relay.BatchesSent++;
        if (time - nextBatch > 20) relay.LateBatches++;
        // After a delay of the server, missed batches are left out: the clients would only have to catch up.
        nextBatch = (time - nextBatch > 200 ? time : nextBatch) + MatchStream.BatchDuration;
        CheckPresence();
        if (IsOver) return time;
        if (!HasTwoResults && !IsResyncing())
        {
            if (pauses.Update()) Stream.AddContinuation();
            if (!pauses.IsStopped) Stream.AddInput();
        }
        foreach (MatchClient client in Clients)
            // UDP is blocked. The client has to load the match again, and can then use TCP.
            if (!client.Transport.Flush()) SendMatch(client, true);
        return nextBatch;
    }

    /// <summary>Calls off a match that does not begin in time. A client that has disconnected gets less time than one that is
    /// still loading.</summary>
    void CheckStart()
    {
        // Choosing between UDP and TCP takes some time, too.
        double timeout = relay.Options.LoadTimeout + (phase == Phase.Loading ? 0 : 10);
        if (Array.Exists(Clients, HasLeftForGood)) outcome.CallOff("left");
        else if (MatchRelay.Now - startTime > timeout * 1000) outcome.CallOff("late");

        bool HasLeftForGood(MatchClient client) =>
            client.Connection == null && MatchRelay.Now - client.DisconnectedAt > relay.Options.KickOffReconnectTimeout * 1000;
    }

    /// <summary>Starts the stream of each client that is ready. Those that have reconnected first get the whole record.</summary>
    void StartStreams()
    {
        foreach (MatchClient client in Clients)
        {
            client.Transport.CheckTimeout();
            if (client.LoadingPercent < 100 || client.Connection == null
                || !client.Transport.IsChosen || client.Transport.IsStreaming)
                continue;
            client.Transport.StartStream();
            if (!client.IsReconnecting) continue;
            foreach (byte[] message in Stream.GetRecord()) client.Connection?.Send(message);
        }
    }

    /// <summary>Tells each client whether the opponent is away. Ends a match that nobody plays any more.</summary>
    void CheckPresence()
    {
        long now = MatchRelay.Now;
        foreach (MatchClient client in Clients)
        {
            ClientInput input = client.Input;
            if (!input.IsAway && now - input.LastReceivedAt > awayTimeout && resyncSince == null && !pauses.IsStopped)
                input.SetAway();
            if (input.IsAway == reportedAway[client.Side]) continue;
            reportedAway[client.Side] = input.IsAway;
            Other(client).Connection?.Send(MessageId.Rival, new() { ["state"] = input.IsAway ? 1 : 0, ["wait"] = 0 });
        }
        bothAwaySince = Array.TrueForAll(Clients, client => client.Input.IsAway) ? bothAwaySince ?? now : null;
        if (outcome.HasResult) outcome.Settle();
        else if (now - bothAwaySince > relay.Options.BothAwayTimeout * 1000
            || now - startTime > relay.Options.MaxMatchDuration * 1000)
            outcome.CallOff("gone");
    }

    // Clients that have diverged

    /// <summary>Compares the check bytes that the clients add to some of their input. Those of a client that has reconnected
    /// during the match do not count.</summary>
    void CompareCheck(MatchClient client, ReadOnlySpan<byte> input)
    {
        if (input.Length == 13 && ServerMessage.IdOf(input) == MessageId.Input && !client.IsReconnecting
            && desyncDetector.AddCheck(client.Side, input[12]) is { } desync)
            OnDesync(desync);
    }

    /// <summary>Handles a difference between the two clients' matches. The first time, both replay the record, which needs no
    /// predictions that could go wrong. After that, the judge decides.</summary>
    void OnDesync(Desync desync)
    {
        // Clients that have finished the match are not called back.
        if (outcome.IsJudged || outcome.HasResult || resyncSince != null) return;
        Warn(desync.Description);
        if (hasDesynced)
        {
            outcome.Judge(desync);
            return;
        }
        hasDesynced = true;
        resyncSince = MatchRelay.Now;
        desyncDetector.Reset();
        foreach (MatchClient client in Clients) SendMatch(client, true);
    }

    /// <summary>Whether both clients are loading the match again. The stream stops meanwhile.</summary>
    bool IsResyncing()
    {
        if (MatchRelay.Now - resyncSince >= resyncTimeout
            || Array.TrueForAll(Clients, client => client.Connection == null || client.Input.HasBegun))
            resyncSince = null;
        return resyncSince != null;
    }

    /// <summary>Lets both clients continue alone, because the server has failed.</summary>
    public void Abandon()
    {
        lock (gate) outcome.Abandon();
    }
}
