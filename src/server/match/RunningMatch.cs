using System.Buffers.Binary;
using System.Text;
using System.Text.Json;
using System.Text.Json.Nodes;

namespace Server;

/// <summary>A match of two players. Every 30 ms both get the same piece: what each of them orders. Nobody is waited
/// for.</summary>
sealed partial class RunningMatch
{
    /// <summary>In ms: so much of the match each piece brings, and a match takes no longer than it is long.</summary>
    public const double PieceTime = 30;
    /// <summary>Times in ms.</summary>
    const int awayAfter = 1000, bothGone = 60000, secondResult = 60000, togetherAgain = 15000;
    /// <summary>Pieces that wait for a player before his way counts as closed: 20 seconds.</summary>
    const int mostWaiting = 600;
    const int timeOuts = 3, helpChanges = 50;

    enum Phase { Loading, Playing, Over }

    readonly MatchLink link;
    readonly Lock gate = new();
    readonly MatchRecord record = new();
    readonly uint seed;
    /// <summary>Somebody may come back with a newer game.</summary>
    readonly string content;
    readonly long begun = MatchLink.Now;
    Phase phase;
    double nextPiece;
    bool runs, stands;
    /// <summary>Once: were it the judge who ends the server with it, no start would ever last.</summary>
    readonly bool isReopened;
    long standsSince, resultSince, goneSince, togetherSince;
    /// <summary>Time-outs that somebody may still take.</summary>
    int granted;
    readonly bool[] toldAway = new bool[2];
    /// <summary>The two have disagreed before.</summary>
    bool differed;
    /// <summary>It is just being played again.</summary>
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

    /// <summary>One that waited for its judge when the server was ended. Nobody plays it any more.</summary>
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
    /// <summary>It is over, and all that stays of it has been written down.</summary>
    public bool IsDone
    {
        get
        {
            if (phase != Phase.Over || !gate.TryEnter()) return false;
            gate.Exit();
            return true;
        }
    }
    /// <summary>Both have told how it has ended, and differ: nobody plays it any more.</summary>
    public bool IsPlayed => Array.TrueForAll(Sides, side => side.Goals != null);

    /// <summary>Nobody waits for the judge before his next match.</summary>
    public bool IsOverFor(Player player) => IsOver || SideOf(player) is { HasLeft: true } or { Goals: not null };

    MatchSide Other(MatchSide side) => Sides[0] == side ? Sides[1] : Sides[0];
    MatchSide? SideOf(Player player) => Sides[0].Player == player ? Sides[0] : Sides[1].Player == player ? Sides[1] : null;

    public void Announce()
    {
        lock (gate)
            foreach (MatchSide side in Sides) Call(side, false);
    }

    /// <summary>Tells a player which match to load, and where its pieces come from. `back`: it runs already.</summary>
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

    // What players say over TCP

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
                    throw new InvalidDataException($"There is no message {id}.");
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

    /// <summary>He had asked for it, and has begun something else meanwhile.</summary>
    public void Decline(Player player, int rival)
    {
        lock (gate)
            if (phase == Phase.Loading && SideOf(player) is { } side && Other(side).Player.Id == rival) CallOff("busy");
    }

    /// <summary>Who has loaded the match hears whether the other one is still there, and how long he is waited for.</summary>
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

    /// <summary>Whose game has been closed before the kick-off is not waited for as long as one that loads.</summary>
    bool HasGone(MatchSide side) =>
        side is { Line: null, GoneSince: > 0 } && MatchLink.Now - side.GoneSince > link.Options.BackWithin * 1000;

    void AskTimeOut(MatchSide side)
    {
        if (!runs || stands || ++side.TimeOuts > timeOuts) return;
        granted++;
        Appoint(side, MessageId.TimeOut, 0, new() { ["type"] = 1 });
    }

    /// <summary>From now on the computer plays for him when he does nothing, or no longer does.</summary>
    void ChangeHelp(MatchSide side, bool auto)
    {
        if (runs && ++side.HelpChanges <= helpChanges) Appoint(side, MessageId.Help, auto ? 2 : 1, new() { ["auto"] = auto });
    }

    /// <summary>Both machines do it at the same time of the match. `kind`: what the record says of it.</summary>
    void Appoint(MatchSide side, int id, int kind, JsonObject content)
    {
        int number = Sides[0] == side ? 0 : 1;
        // Late enough that nobody has played so far yet.
        int time = Math.Max(Sides[0].Step, Sides[1].Step) * 10 + 1000;
        Span<byte> piece = stackalloc byte[MatchRecord.PieceSize];
        piece.Clear();
        piece[..4].Fill(255);
        (piece[4], piece[5]) = ((byte)number, (byte)kind);
        BinaryPrimitives.WriteInt32LittleEndian(piece[6..], time);
        (content["side"], content["time"]) = (number, time);
        Put(ServerMessage.Of(id, content), piece);
    }

    /// <summary>Few of the things that happen in a match matter here. Their numbers are those of the game's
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
            throw new InvalidDataException("A result has two numbers.");
        if (record.Count * PieceTime < link.Options.ShortestMatch * 1000)
            throw new InvalidDataException("No match ends so early.");
        side.Goals = [Number(goals[0]), Number(goals[1])];
        if (resultSince == 0) resultSince = MatchLink.Now;
        Book();

        static int Number(JsonElement json) =>
            json.ValueKind == JsonValueKind.Number && json.TryGetInt32(out int goals) && goals is >= 0 and <= 99
                ? goals : throw new InvalidDataException("That is no result.");
    }

    /// <summary>Both say the same. What one says alone, or against the other, is looked at: the match is played again
    /// here.</summary>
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
            // Where nobody ever looks, who is there is believed.
            else if (link.Options.Judge == null && second is { Goals: null, IsAway: true }) Close(first.Goals!);
            else LeaveOpen();
        });
    }

    /// <summary>Nobody plays it any more: should the server be ended now, however that happens, the next one has it judged. No
    /// other match waits for the disk.</summary>
    void Keep()
    {
        lock (gate)
            if (phase != Phase.Over)
                link.Store.KeepOpen(new([.. Sides.Select(side => side.Player.Account)], seed, [Sides[0].LineUp, Sides[1].LineUp],
                    [Sides[0].Auto, Sides[1].Auto], [Sides[0].Goals, Sides[1].Goals], content, record.Pack()));
    }

    /// <summary>These have said that it is over, and it was not. What somebody has said since then still counts.</summary>
    void StillPlays(MatchSide[] liars)
    {
        foreach (MatchSide liar in liars)
        {
            link.Journal.Say(liar.Player.House, $"Match {Id}: {liar.Player} says that it has ended, and it has not.");
            liar.Goals = null;
            liar.FalseEnds++;
        }
        resultSince = Array.Exists(Sides, side => side.Goals != null) ? MatchLink.Now : 0;
        if (Array.FindIndex(Sides, side => side.FalseEnds > 1) is >= 0 and var loser) Lose(loser);
    }

    /// <summary>Nobody can tell who is right, so nothing counts; and whoever still plays has not ended this match, whatever the
    /// other one says.</summary>
    void LeaveOpen()
    {
        int[]?[] said = [.. Sides.Select(side => side.Goals)];
        string[] told = [.. said.Select(goals => goals == null ? "nothing" : $"{goals[0]}-{goals[1]}")];
        Warn($"one says {told[0]}, the other {told[1]}");
        End([0, 0], "differs", [.. said.Select(goals => goals == null ? null : Outcome(goals, -1, false, 1, "differs"))]);
    }

    /// <summary>The two disagree; for whoever runs the server.</summary>
    void Warn(string what) => link.Journal.Warn(Sides[0].Player.House, $"match {Id}, {what}");

    void Close(int[] goals)
    {
        int winner = goals[0] == goals[1] ? -1 : goals[0] > goals[1] ? 0 : 1;
        End(goals, "played", Outcome(goals, winner, true, 1), Outcome(goals, winner, true, 1));
    }

    /// <summary>Play goes on meanwhile: whoever is away may still come back and see the end himself. `then` hears what came of
    /// it, and who had said before that the match was over.</summary>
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
        // First: whoever hears it may be asked for the next match at once.
        phase = Phase.Over;
        foreach (MatchSide side in Sides) Send(side, MessageId.Result, Outcome([0, 0], -1, false, 0, why));
        CloseWays();
    }

    void CloseWays()
    {
        foreach (MatchSide side in Sides) side.Line?.Send(ServerMessage.Of(MessageId.MatchOver));
    }

    /// <summary>`results`: what each side hears; null: it plays on alone. Whoever is away hears it when he signs in
    /// again.</summary>
    void End(int[] goals, string kind, params JsonObject?[] results)
    {
        phase = Phase.Over;
        // Before they are told: he may come back meanwhile.
        Connection?[] lines = [.. Sides.Select(side => side.Line)];
        bool[] away = [.. Sides.Select((side, i) => side.IsAway || lines[i] == null)];
        for (int i = 0; i < Sides.Length; i++)
        {
            if (results[i] is { } result) lines[i]?.Send(MessageId.Result, result);
            else lines[i]?.Send(ServerMessage.Of(MessageId.Verify));
        }
        CloseWays();
        // Before all that the match was: a nearly full disk may still take it.
        for (int i = 0; i < results.Length; i++)
        {
            if (!away[i] || results[i] is not { } result) continue;
            // By then his game knows nothing of this match. If it has heard the result after all, the seed tells.
            (result["seed"], result["side"], result["rival"]) = (seed, i, Card(Sides[1 - i].Player.Account));
            long kept = link.Store.KeepResult(Sides[i].Player.Id, ServerMessage.Of(MessageId.Result, result));
            lines[i]?.Told(kept);
        }
        link.Store.AddMatch(new([Sides[0].Player.Id, Sides[1].Player.Id], seed, link.Options.MatchDefine,
            [Sides[0].LineUp, Sides[1].LineUp], goals, kind, record.Pack()));
    }

    /// <summary>Something in here went wrong: the two play on alone.</summary>
    public void Abandon()
    {
        lock (gate)
        {
            if (phase == Phase.Over) return;
            foreach (MatchSide side in Sides) side.Line?.Send(ServerMessage.Of(MessageId.Verify));
            phase = Phase.Over;
        }
    }

    // Lines that break and come back

    /// <summary>His line is gone, or he has been called to his next match.</summary>
    public void Leave(Player player)
    {
        lock (gate)
        {
            if (SideOf(player) is not { } side || phase == Phase.Over) return;
            side.HasLeft |= player.Match != this || side.Goals != null && !player.IsHere;
            // He may be back on another line before this one was missed.
            if (side.Line != null) return;
            link.Close(side);
            side.Kcp = null;
            side.Streams = side.WayIsChosen = false;
            // He has to load it again: nobody kicks off without him.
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
