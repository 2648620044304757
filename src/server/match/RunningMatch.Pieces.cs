using System.Buffers.Binary;
using System.Net;

namespace Server;

// The stream: orders in, pieces out.
sealed partial class RunningMatch
{
    // What a player sends over UDP

    /// <summary>`isNewest`: nobody can have copied it from the air.</summary>
    public void Receive(MatchSide side, ReadOnlySpan<byte> content, SocketAddress from, bool isNewest)
    {
        lock (gate)
        {
            if (phase == Phase.Over) return;
            if (content.Length == 2)
            {
                if (ServerMessage.IdOf(content) == MessageId.UdpAnswer && isNewest) AnswerWay(side, from);
                return;
            }
            if (side.Kcp == null) return;
            // He may come from a new address after a change of his network.
            if (isNewest) SendTo(side, from);
            if (!side.Kcp.IsRead) side.Unread += 3 * content.Length;
            if (MatchLink.Now - side.HeardAt > 300) side.Kcp.ResendAll();
            side.Kcp.Input(content, true, false);
            Span<byte> message = stackalloc byte[64];
            // A check that fails has both load the match again, and their ways with it.
            while (side.Kcp?.PeekSize() is >= 0 and var size)
            {
                if (size > message.Length)
                {
                    // Nothing so long is ever sent here.
                    side.Kcp = null;
                    return;
                }
                side.Kcp.Recv(message);
                if (phase == Phase.Playing) Check(side, message[..size]);
            }
        }
    }

    /// <summary>Who comes back says nothing else before he has caught up, and has to be sent what goes on meanwhile.</summary>
    public void Ping(MatchSide side, int length)
    {
        lock (gate) side.Unread += 3 * length;
    }

    void AnswerWay(MatchSide side, SocketAddress from)
    {
        if (!side.WayIsChosen)
        {
            side.WayIsChosen = true;
            side.Kcp = new KcpSession(side.Conversation, (bytes, length) => link.Send(side, bytes, length))
            {
                // The client needs to know nothing of it.
                Repeats = 2,
                Arrived = data => Order(side, data),
            };
            side.Kcp.NoDelay(1, 10, 2, 1);
            side.Kcp.WndSize(128, 128);
        }
        if (side.Kcp != null) SendTo(side, from);
        link.Send(side, [MessageId.UdpAnswer, 0, (byte)(side.Kcp != null ? 1 : 0)], from);
    }

    /// <summary>It need not be his own: anybody can write another one on what he sends.</summary>
    static void SendTo(MatchSide side, SocketAddress address)
    {
        if (side.Address?.Equals(address) == true) return;
        side.Address = new(address.Family, address.Size);
        address.Buffer.Span[..address.Size].CopyTo(side.Address.Buffer.Span);
        side.Kcp!.Move();
    }

    void Order(MatchSide side, ReadOnlySpan<byte> message)
    {
        // Nobody is further than the pieces go, but for what he guesses.
        const int stepsAPiece = 3, mostGuessed = 3;
        if (message.Length is not (12 or 13) || ServerMessage.IdOf(message) != MessageId.Input) return;
        int step = Math.Min(BinaryPrimitives.ReadInt32LittleEndian(message[2..]), (record.Count + mostGuessed) * stepsAPiece);
        side.Order(step, BinaryPrimitives.ReadInt32LittleEndian(message[6..]),
            BinaryPrimitives.ReadInt16LittleEndian(message[10..]), MatchLink.Now);
    }

    // Pieces

    /// <summary>Lets the time pass; the answer is when something is due again. In ms.</summary>
    public double Advance(double time)
    {
        if (time < nextLook) return nextLook;
        // While its end is written to the disk no other match waits for it.
        if (!gate.TryEnter()) return time + 1;
        try { return nextLook = Pass(time); }
        finally { gate.Exit(); }
    }

    double Pass(double time)
    {
        if (phase == Phase.Over) return time;
        if (!runs && Array.Exists(Sides, HasGone))
        {
            CallOff("left");
            return time;
        }
        if (phase == Phase.Loading)
        {
            if (MatchLink.Now - begun > link.Options.LoadWithin * 1000) CallOff("late");
            return time + 50;
        }
        ChooseWays();
        if (!runs && !Begins())
        {
            if (MatchLink.Now - begun > (link.Options.LoadWithin + 10) * 1000) CallOff("late");
            return time + 5;
        }
        if (!runs) nextPiece = time;
        runs = true;
        if (time < nextPiece) return nextPiece;

        link.PiecesMade++;
        if (time - nextPiece > 20) link.PiecesLate++;
        // After a hiccup of the machine nothing is made up for: the two would only have to run.
        nextPiece = time - nextPiece > 200 ? time + PieceTime : nextPiece + PieceTime;
        WatchSides();
        if (phase == Phase.Over) return time;
        if (!IsPlayed && !Stands()) MakePiece();
        foreach (MatchSide side in Sides) Flush(side);
        return nextPiece;
    }

    void ChooseWays()
    {
        foreach (MatchSide side in Sides)
        {
            if (!side.WayIsChosen && MatchLink.Now - side.WayAskedAt > link.Options.UdpWithin * 1000) side.WayIsChosen = true;
            if (side.WayIsChosen && side.Mark == 100 && !side.Streams && side.Line != null) BringUpToDate(side);
        }
    }

    /// <summary>All that was, at once; then the stream goes on from there.</summary>
    void BringUpToDate(MatchSide side)
    {
        side.Streams = true;
        if (!side.ComesBack) return;
        foreach (byte[] message in record.Messages()) side.Line?.Send(message);
    }

    bool Begins() => Sides[0] is { Ordered: true, WayIsChosen: true } && Sides[1] is { Ordered: true, WayIsChosen: true };

    void MakePiece()
    {
        Span<byte> message = stackalloc byte[2 + MatchRecord.PieceSize];
        BinaryPrimitives.WriteUInt16LittleEndian(message, MessageId.Inputs);
        for (int i = 0; i < 2; i++)
        {
            var (word, mode) = Sides[i].TakeOrders();
            BinaryPrimitives.WriteInt32LittleEndian(message[(2 + 6 * i)..], word & OrderWord.All);
            BinaryPrimitives.WriteInt16LittleEndian(message[(6 + 6 * i)..], mode);
        }
        Put(message, message[2..]);
    }

    /// <summary>Into the stream of both, and into the record: each machine finds it at the same place.</summary>
    void Put(ReadOnlySpan<byte> message, ReadOnlySpan<byte> piece)
    {
        record.Add(piece);
        foreach (MatchSide side in Sides)
        {
            if (!side.Streams) continue;
            if (side.Kcp != null) side.Kcp.Send(message);
            else side.Line?.Send(message);
        }
    }

    void Flush(MatchSide side)
    {
        if (side.Kcp == null) return;
        if (side.Kcp.Waiting > mostWaiting)
        {
            // He hears nothing. If his other line still stands, he loads the match again and may come by another way.
            Call(side, true);
            return;
        }
        side.Kcp.Flush(false);
    }

    /// <summary>True while no pieces are made: a time-out, or both load the match again.</summary>
    bool Stands()
    {
        long now = MatchLink.Now;
        if (togetherSince != 0)
        {
            if (now - togetherSince < togetherAgain && Array.Exists(Sides, side => side.Line != null && !side.Ordered))
                return true;
            togetherSince = 0;
        }
        if (!stands)
        {
            if (All(side => side.ReplayOver) || Array.Exists(Sides, HasWaited)) GoOn();
            // Nobody stops play by his word alone: either both say so, or he had asked for it.
            if (!All(side => side.PauseSince != 0) || granted == 0 && Array.Exists(Sides, side => side.PauseSince == 0))
                return false;
            granted = Math.Max(0, granted - 1);
            stands = true;
            standsSince = now;
        }
        if (now - standsSince < link.Options.TimeOutLasts * 1000 && !All(side => side.PauseOver)) return true;
        stands = false;
        foreach (MatchSide side in Sides) side.ForgetPresses();
        GoOn();
        return false;
    }

    /// <summary>His game stands until the other one says something. It goes on without that, too.</summary>
    bool HasWaited(MatchSide side) =>
        side.ReplaySince != 0 && MatchLink.Now - side.ReplaySince > link.Options.ReplayLasts * 1000
        || side.PauseSince != 0 && MatchLink.Now - side.PauseSince > link.Options.TimeOutLasts * 1000;

    /// <summary>Who is away does not count; with nobody there it is never true.</summary>
    bool All(Predicate<MatchSide> says)
    {
        bool anybody = false;
        foreach (MatchSide side in Sides)
        {
            if (side.IsAway || !side.Streams) continue;
            if (!says(side)) return false;
            anybody = true;
        }
        return anybody;
    }

    void GoOn()
    {
        Span<byte> piece = stackalloc byte[MatchRecord.PieceSize];
        piece.Fill(255);
        Put(ServerMessage.Of(MessageId.GoOn), piece);
        foreach (MatchSide side in Sides)
        {
            side.ReplayOver = side.PauseOver = false;
            side.ReplaySince = side.PauseSince = 0;
        }
    }

    void WatchSides()
    {
        long now = MatchLink.Now;
        for (int i = 0; i < 2; i++)
        {
            MatchSide side = Sides[i];
            if (!side.IsAway && now - side.HeardAt > awayAfter && togetherSince == 0 && !stands) side.Away();
            if (side.IsAway == toldAway[i]) continue;
            toldAway[i] = side.IsAway;
            Send(Other(side), MessageId.Rival, new() { ["state"] = side.IsAway ? 1 : 0, ["wait"] = 0 });
        }
        if (!Array.TrueForAll(Sides, side => side.IsAway)) goneSince = 0;
        else if (goneSince == 0) goneSince = now;
        if (resultSince != 0) Book();
        else if (goneSince != 0 && now - goneSince > bothGone || now - begun > link.Options.LongestMatch * 1000) CallOff("gone");
    }

    // Do the two still play the same match?

    /// <summary>One byte, ten times a second of the match: it only says that something is wrong.</summary>
    void Check(MatchSide side, ReadOnlySpan<byte> message)
    {
        if (message.Length != 13 || ServerMessage.IdOf(message) != MessageId.Input || side.ComesBack || side.Checks.Count > 20000)
            return;
        int number = side.Checks.Count;
        side.Checks.Add(message[12]);
        List<byte> others = Other(side).Checks;
        if (number < others.Count && others[number] != message[12]) Differ($"check {number}");
    }

    /// <summary>Each second a sum for every player and the ball: it says who.</summary>
    void Report(MatchSide side, ReadOnlySpan<byte> message)
    {
        const int sums = ServerMessage.SumsInReport, kept = 64;
        if (message.Length != 6 + 4 * sums) throw new InvalidDataException($"A report has {sums} sums.");
        int step = BinaryPrimitives.ReadInt32LittleEndian(message[2..]);
        uint[] report = new uint[sums];
        for (int i = 0; i < sums; i++) report[i] = BinaryPrimitives.ReadUInt32LittleEndian(message[(6 + 4 * i)..]);
        if (Other(side).Reports.Remove(step, out uint[]? other))
        {
            int first = report.AsSpan().CommonPrefixLength(other);
            if (first == sums) return;
            Differ($"step {step}: " + (first == sums - 1 ? "the ball" : $"side {first / 11}, number {first % 11 + 1}"),
                step, Sides[0] == side ? [report, other] : [other, report]);
            return;
        }
        if (side.Reports.Count >= kept) side.Reports.Clear();
        side.Reports[step] = report;
    }

    /// <summary>Each plays on alone, and nothing counts. But who comes apart with everybody he meets is no victim of his line:
    /// from the third one on he has lost.</summary>
    void Part()
    {
        const int often = 3;
        int[] quarrels = [.. Sides.Select(side => link.Store.Quarrel(side.Player.Id, Other(side).Player.Id))];
        int loser = Array.FindIndex(quarrels, count => count >= often);
        if (loser >= 0 && quarrels[1 - loser] < often)
        {
            Lose(loser);
            return;
        }
        End([0, 0], "differs", null, null);
    }

    /// <summary>His machine has told twice what is not so.</summary>
    void Lose(int side)
    {
        link.Journal.Say(Sides[side].Player.House,
            $"Match {Id} is lost for {Sides[side].Player}: what his game tells of it is not so.");
        GiveUp(side, "differs");
    }

    /// <summary>The first time both play the record again: a straight run has no guess that could go wrong.</summary>
    void Differ(string what, int step = -1, uint[][]? sums = null)
    {
        // Who has come to the end is not called back.
        if (isJudged || togetherSince != 0 || Array.Exists(Sides, side => side.Goals != null)) return;
        Warn(what);
        if (differed)
        {
            Judge(step, (verdict, _) =>
            {
                bool[] wrong = [.. Sides.Select((_, i) =>
                    verdict?.Sums != null && sums != null && !sums[i].AsSpan().SequenceEqual(verdict.Sums))];
                if (wrong[0] == wrong[1]) Part();
                else Lose(wrong[0] ? 0 : 1);
            });
            return;
        }
        differed = true;
        togetherSince = MatchLink.Now;
        foreach (MatchSide side in Sides)
        {
            side.Checks.Clear();
            side.Reports.Clear();
            Call(side, true);
        }
    }
}
