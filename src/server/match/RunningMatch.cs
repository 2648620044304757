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
    public const double PieceTime = 30;
    /// <summary>In ms.</summary>
    const int awayAfter = 1000, bothGone = 60000, secondResult = 60000, togetherAgain = 15000;
    /// <summary>Unacknowledged batches after which UDP counts as blocked: 18 seconds.</summary>
    const int mostWaiting = 600;
    const int timeOuts = 3, helpChanges = 50;

    enum Phase { Loading, Playing, Over }

    readonly MatchLink link;
    readonly Lock gate = new();
    readonly MatchRecord record = new();
    readonly uint seed;
    /// <summary>Checksum of the game's files at the start: a player may come back with newer ones.</summary>
    readonly string content;
    readonly long begun = MatchLink.Now;
    Phase phase;
    double nextPiece;
    bool runs, stands;
    /// <summary>Whether it was restored after a restart. That happens only once: if the match crashes the judge, and the server
    /// with it, it would otherwise do so at every start.</summary>
    readonly bool isReopened;
    long standsSince, resultSince, goneSince, togetherSince;
    /// <summary>Time-outs that players have requested and not taken yet.</summary>
    int granted;
    readonly bool[] toldAway = new bool[2];
    /// <summary>Whether the clients have been out of sync before.</summary>
    bool differed;
    /// <summary>Whether the judge is replaying it, or will.</summary>
    bool isJudged;
    double nextLook;

    public RunningMatch(MatchLink link, int id, uint seed, MatchSide[] sides)
    {
        this.link = link;
        this.seed = seed;
        content = sides[0].Player.Content;
        Id = id;
        Sides = sides;
    }

    /// <summary>Restores a match that was waiting for the judge when the server ended. Nobody plays it any more.</summary>
    public RunningMatch(MatchLink link, int id, OpenMatch open) : this(link, id, open.Seed,
        [.. open.Players.Select((player, i) => new MatchSide(new(player) { Content = open.Content }, open.LineUps[i], open.Auto[i])
        {
            HasLeft = true, Goals = open.Goals[i],
        })])
    {
        record = new(open.Record);
        phase = Phase.Playing;
        runs = isReopened = true;
        resultSince = begun;
    }

    public int Id { get; }
    public MatchSide[] Sides { get; }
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
    public bool IsPlayed => Array.TrueForAll(Sides, side => side.Goals != null);

    /// <summary>Whether the player can start another match. There is no need to wait for the judge.</summary>
    public bool IsOverFor(Player player) => IsOver || SideOf(player) is { HasLeft: true } or { Goals: not null };

    MatchSide Other(MatchSide side) => Sides[0] == side ? Sides[1] : Sides[0];
    MatchSide? SideOf(Player player) => Sides[0].Player == player ? Sides[0] : Sides[1].Player == player ? Sides[1] : null;

    public void Announce()
    {
        lock (gate)
            foreach (MatchSide side in Sides) Call(side, false);
    }

    /// <summary>Tells a client which match to load, and where to get its input batches. `back`: the match is already
    /// running.</summary>
    void Call(MatchSide side, bool back)
    {
        link.Open(this, side);
        side.Kcp = null;
        side.Address = null;
        side.Unread = 0;
        side.Called = side.Line?.Called;
        side.WayIsChosen = side.Streams = side.Ordered = false;
        side.WayAskedAt = MatchLink.Now;
        side.Mark = 0;
        side.ComesBack = back;
        Send(side, MessageId.Match, new()
        {
            ["match"] = Id, ["side"] = Sides[0] == side ? 0 : 1, ["seed"] = seed, ["define"] = link.Options.MatchDefine,
            ["lineups"] = new JsonArray(Sides[0].LineUp, Sides[1].LineUp), ["auto"] = Other(side).Auto, ["own"] = side.Auto,
            ["rival"] = Card(Other(side).Player.Account), ["back"] = back,
        });
        byte[] host = Encoding.UTF8.GetBytes(side.Player.Host),
            key = side.Line is { IsHidden: true } ? DatagramSeal.NewKey() : [];
        side.Seal = key.Length > 0 ? new(key, true) : null;
        byte[] endpoint = new byte[14 + host.Length + key.Length];
        BinaryPrimitives.WriteInt32LittleEndian(endpoint, link.Port);
        BinaryPrimitives.WriteUInt32LittleEndian(endpoint.AsSpan(4), side.Conversation);
        BinaryPrimitives.WriteUInt32LittleEndian(endpoint.AsSpan(8), side.Token);
        BinaryPrimitives.WriteUInt16LittleEndian(endpoint.AsSpan(12), (ushort)host.Length);
        host.CopyTo(endpoint, 14);
        key.CopyTo(endpoint, 14 + host.Length);
        side.Line?.Send(ServerMessage.Of(MessageId.UdpEndpoint, endpoint));
    }

    static JsonObject Card(Account player) =>
        new() { ["user"] = player.Id, ["name"] = player.Name, ["crest"] = player.Crest };

    static void Send(MatchSide side, int id, JsonObject content) => side.Line?.Send(id, content);

    // Messages over TCP

    public void Receive(Player player, int id, byte[] message)
    {
        lock (gate)
        {
            if (phase == Phase.Over || SideOf(player) is not { } side) return;
            switch (id)
            {
                case MessageId.Input:
                    Order(side, message);
                    Check(side, message);
                    break;
                case MessageId.Loading:
                    Load(side, ServerMessage.Json(message));
                    break;
                case MessageId.GoOn:
                    side.ReplayOver = true;
                    break;
                case MessageId.Verify:
                    Report(side, message);
                    break;
                case MessageId.TimeOut:
                    AskTimeOut(side);
                    break;
                case MessageId.TimeOutOver:
                    side.PauseOver = true;
                    break;
                case MessageId.Help:
                    ChangeHelp(side, ServerMessage.Json(message).Yes("auto"));
                    break;
                case MessageId.Event:
                    Hear(side, ServerMessage.Json(message));
                    break;
                case MessageId.Result:
                    Finish(side, ServerMessage.Json(message));
                    break;
                default:
                    throw new InvalidDataException($"Unknown message {id}.");
            }
        }
    }

    void Load(MatchSide side, JsonElement json)
    {
        side.Mark = json.Int("mark", 0, 100);
        Send(Other(side), MessageId.Loading, new() { ["mark"] = side.Mark });
        if (side.Mark < 100) return;
        side.Sum = json.Text("sum", 64);
        if (phase == Phase.Playing) Send(side, MessageId.KickOff, []);
        else if (Other(side).Mark == 100)
        {
            if (side.Sum != Other(side).Sum) CallOff("version");
            else
            {
                phase = Phase.Playing;
                foreach (MatchSide one in Sides) Send(one, MessageId.KickOff, []);
            }
        }
        else TellWhoWaits(side);
    }

    /// <summary>Calls the match off: the player who suggested it has begun something else meanwhile.</summary>
    public void Decline(Player player, int rival)
    {
        lock (gate)
            if (phase == Phase.Loading && SideOf(player) is { } side && Other(side).Player.Id == rival) CallOff("busy");
    }

    /// <summary>Tells a client that has loaded the match whether the opponent is still connected, and how long the match waits
    /// for them.</summary>
    void TellWhoWaits(MatchSide side)
    {
        if (phase != Phase.Loading || side.Mark < 100) return;
        bool isHere = Other(side).Line != null;
        double left = link.Options.LoadWithin - (MatchLink.Now - begun) / 1000;
        Send(side, MessageId.Rival, new()
        {
            ["state"] = isHere ? 0 : 1, ["wait"] = (int)Math.Max(0, isHere ? left : Math.Min(left, link.Options.BackWithin)),
        });
    }

    /// <summary>Before the kick-off, a client that has disconnected gets less time than one that is still loading.</summary>
    bool HasGone(MatchSide side) =>
        side is { Line: null, GoneSince: > 0 } && MatchLink.Now - side.GoneSince > link.Options.BackWithin * 1000;

    void AskTimeOut(MatchSide side)
    {
        if (!runs || stands || ++side.TimeOuts > timeOuts) return;
        granted++;
        Appoint(side, MessageId.TimeOut, 0, new() { ["type"] = 1 });
    }

    /// <summary>Changes whether the computer plays for a player who does nothing.</summary>
    void ChangeHelp(MatchSide side, bool auto)
    {
        if (runs && ++side.HelpChanges <= helpChanges) Appoint(side, MessageId.Help, auto ? 2 : 1, new() { ["auto"] = auto });
    }

    /// <summary>Schedules an event for the same match time on both clients. `kind`: its code in the record.</summary>
    void Appoint(MatchSide side, int id, int kind, JsonObject content)
    {
        int number = Sides[0] == side ? 0 : 1;
        // Late enough that neither client has played that far.
        int time = Math.Max(Sides[0].Step, Sides[1].Step) * 10 + 1000;
        Span<byte> piece = stackalloc byte[MatchRecord.PieceSize];
        piece.Clear();
        piece[..4].Fill(255);
        (piece[4], piece[5]) = ((byte)number, (byte)kind);
        BinaryPrimitives.WriteInt32LittleEndian(piece[6..], time);
        (content["side"], content["time"]) = (number, time);
        Put(ServerMessage.Of(id, content), piece);
    }

    /// <summary>Handles the few events of a match that matter to the server. Their numbers are those of the game's
    /// `MatchEventCode`.</summary>
    void Hear(MatchSide side, JsonElement json)
    {
        const int pauseBegins = 1, givenUp = 7, replayBegins = 8;
        switch (json.Int("code", 0, 1000))
        {
            case pauseBegins:
                if (side.PauseSince == 0) side.PauseSince = MatchLink.Now;
                break;
            case replayBegins:
                if (side.ReplaySince == 0) side.ReplaySince = MatchLink.Now;
                break;
            case givenUp:
                int loser = Sides[0] == side ? 0 : 1;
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

    void Finish(MatchSide side, JsonElement json)
    {
        if (!json.TryGetProperty("goals", out JsonElement goals) || goals.ValueKind != JsonValueKind.Array
            || goals.GetArrayLength() != 2)
            throw new InvalidDataException("A result must have two numbers.");
        if (record.Count * PieceTime < link.Options.ShortestMatch * 1000)
            throw new InvalidDataException("The result came too early.");
        side.Goals = [Number(goals[0]), Number(goals[1])];
        if (resultSince == 0) resultSince = MatchLink.Now;
        Book();

        static int Number(JsonElement json) =>
            json.ValueKind == JsonValueKind.Number && json.TryGetInt32(out int goals) && goals is >= 0 and <= 99
                ? goals : throw new InvalidDataException("The result is invalid.");
    }

    /// <summary>Ends the match if both clients report the same result. If they differ, or only one of them has reported, the
    /// judge decides.</summary>
    void Book()
    {
        MatchSide? first = Sides[0].Goals != null ? Sides[0] : Sides[1].Goals != null ? Sides[1] : null;
        if (first == null) return;
        MatchSide second = Other(first);
        if (second.Goals?.AsSpan().SequenceEqual(first.Goals) == true)
        {
            Close(first.Goals!);
            return;
        }
        long waited = MatchLink.Now - resultSince;
        if (isJudged || second.Goals == null && waited < secondResult && !(second.IsAway && waited > 3000)) return;
        if (!isReopened) Task.Run(Keep);
        Judge(-1, (verdict, said) =>
        {
            if (verdict?.Goals != null) Close(verdict.Goals);
            else if (verdict != null) StillPlays(said);
            // If there is no judge, the client that is still connected is believed.
            else if (link.Options.Judge == null && second is { Goals: null, IsAway: true }) Close(first.Goals!);
            else LeaveOpen();
        });
    }

    /// <summary>Stores the match, so that it is still judged if the server ends now, for whatever reason. Runs on another thread,
    /// because other matches must not wait for the disk.</summary>
    void Keep()
    {
        lock (gate)
            if (phase != Phase.Over)
                link.Store.KeepOpen(new([.. Sides.Select(side => side.Player.Account)], seed, [Sides[0].LineUp, Sides[1].LineUp],
                    [Sides[0].Auto, Sides[1].Auto], [Sides[0].Goals, Sides[1].Goals], content, record.Pack()));
    }

    /// <summary>These clients have reported the end of a match that was not over. Results reported since then still
    /// count.</summary>
    void StillPlays(MatchSide[] liars)
    {
        foreach (MatchSide liar in liars)
        {
            link.Journal.Say(liar.Player.House, $"Match {Id}: {liar.Player} reported its end, but it was not over.");
            liar.Goals = null;
            liar.FalseEnds++;
        }
        resultSince = Array.Exists(Sides, side => side.Goals != null) ? MatchLink.Now : 0;
        if (Array.FindIndex(Sides, side => side.FalseEnds > 1) is >= 0 and var loser) Lose(loser);
    }

    /// <summary>Ends the match without a winner, as nobody can tell which client is right. One that is still playing continues
    /// alone, whatever the other has reported.</summary>
    void LeaveOpen()
    {
        int[]?[] said = [.. Sides.Select(side => side.Goals)];
        string[] told = [.. said.Select(goals => goals == null ? "nothing" : $"{goals[0]}-{goals[1]}")];
        Warn($"the players report different results: {told[0]} and {told[1]}");
        End([0, 0], "differs", [.. said.Select(goals => goals == null ? null : Outcome(goals, -1, false, 1, "differs"))]);
    }

    /// <summary>Logs a disagreement between the clients, for the server's operator.</summary>
    void Warn(string what) => link.Journal.Warn(Sides[0].Player.House, $"match {Id}, {what}");

    void Close(int[] goals)
    {
        int winner = goals[0] == goals[1] ? -1 : goals[0] > goals[1] ? 0 : 1;
        End(goals, "played", Outcome(goals, winner, true, 1), Outcome(goals, winner, true, 1));
    }

    /// <summary>Asks the judge. Play continues meanwhile: an absent player may still come back and finish the match. `then` gets
    /// the verdict, and the clients that had reported a result before.</summary>
    void Judge(int step, Action<MatchVerdict?, MatchSide[]> then)
    {
        isJudged = true;
        MatchSide[] said = [];
        link.Quarrels.Add([.. Sides.Select(side => side.Player)], new(Begin, verdict =>
        {
            lock (gate)
            {
                isJudged = false;
                if (phase != Phase.Over && !link.IsOver) then(verdict, said);
            }
        }));

        MatchDispute? Begin()
        {
            lock (gate)
            {
                if (phase == Phase.Over) return null;
                said = Array.FindAll(Sides, side => side.Goals != null);
                return new(seed, link.Options.MatchDefine, [Sides[0].LineUp, Sides[1].LineUp], [Sides[0].Auto, Sides[1].Auto],
                    [.. record.Messages()], step, content);
            }
        }
    }

    void CallOff(string why)
    {
        // This comes first: a player who gets the result may be invited to the next match at once.
        phase = Phase.Over;
        foreach (MatchSide side in Sides) Send(side, MessageId.Result, Outcome([0, 0], -1, false, 0, why));
        CloseWays();
    }

    void CloseWays()
    {
        foreach (MatchSide side in Sides) side.Line?.Send(ServerMessage.Of(MessageId.MatchOver));
    }

    /// <summary>`results`: what each client is told; `null`: it continues alone. Absent players are told when they sign in
    /// again.</summary>
    void End(int[] goals, string kind, params JsonObject?[] results)
    {
        phase = Phase.Over;
        // Read before the results are sent, as players may reconnect meanwhile.
        Connection?[] lines = [.. Sides.Select(side => side.Line)];
        bool[] away = [.. Sides.Select((side, i) => side.IsAway || lines[i] == null)];
        for (int i = 0; i < Sides.Length; i++)
        {
            if (results[i] is { } result) lines[i]?.Send(MessageId.Result, result);
            else lines[i]?.Send(ServerMessage.Of(MessageId.Verify));
        }
        CloseWays();
        // Results are stored before the match itself: they may fit on a disk that is nearly full.
        for (int i = 0; i < results.Length; i++)
        {
            if (!away[i] || results[i] is not { } result) continue;
            // By then the game no longer knows the match. The seed tells it whether it has received this result already.
            (result["seed"], result["side"], result["rival"]) = (seed, i, Card(Sides[1 - i].Player.Account));
            long kept = link.Store.KeepResult(Sides[i].Player.Id, ServerMessage.Of(MessageId.Result, result));
            lines[i]?.Told(kept);
        }
        link.Store.AddMatch(new([Sides[0].Player.Id, Sides[1].Player.Id], seed, link.Options.MatchDefine,
            [Sides[0].LineUp, Sides[1].LineUp], goals, kind, record.Pack()));
    }

    /// <summary>Something has failed here: both clients continue alone.</summary>
    public void Abandon()
    {
        lock (gate)
        {
            if (phase == Phase.Over) return;
            foreach (MatchSide side in Sides) side.Line?.Send(ServerMessage.Of(MessageId.Verify));
            phase = Phase.Over;
        }
    }

    // Disconnecting and reconnecting

    /// <summary>Called when the player has disconnected or started the next match.</summary>
    public void Leave(Player player)
    {
        lock (gate)
        {
            if (SideOf(player) is not { } side || phase == Phase.Over) return;
            side.HasLeft |= player.Match != this || side.Goals != null && !player.IsHere;
            // The player may have reconnected before the server noticed the interruption.
            if (side.Line != null) return;
            link.Close(side);
            side.Kcp = null;
            side.Streams = side.WayIsChosen = false;
            // The client has to load the match again, and the kick-off waits for that.
            side.Mark = 0;
            side.GoneSince = MatchLink.Now;
            TellWhoWaits(Other(side));
        }
    }

    public void Return(Player player)
    {
        lock (gate)
        {
            if (SideOf(player) is not { HasLeft: false } side || phase == Phase.Over) return;
            side.GoneSince = 0;
            Call(side, phase == Phase.Playing);
            TellWhoWaits(Other(side));
        }
    }
}
