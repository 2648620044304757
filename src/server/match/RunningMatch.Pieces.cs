using System.Buffers.Binary;
using System.Net;

namespace Server;

// The stream: input from each client, and input batches to both.
sealed partial class RunningMatch
{
    // Datagrams from clients

    /// <summary>`isNewest`: the datagram cannot be a copy of one that was intercepted.</summary>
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
            // A client gets a new address when it changes its network.
            if (isNewest) SendTo(side, from);
            if (!side.Kcp.IsRead) side.Unread += 3 * content.Length;
            if (MatchLink.Now - side.HeardAt > 300) side.Kcp.ResendAll();
            side.Kcp.Input(content, true, false);
            Span<byte> message = stackalloc byte[64];
            // If a check fails, both clients load the match again and get a new KCP session.
            while (side.Kcp?.PeekSize() is >= 0 and var size)
            {
                if (size > message.Length)
                {
                    // No valid message is this long.
                    side.Kcp = null;
                    return;
                }
                side.Kcp.Recv(message);
                if (phase == Phase.Playing) Check(side, message[..size]);
            }
        }
    }

    /// <summary>Handles a ping. While it reconnects, a client sends nothing else, but needs the batches made meanwhile: so pings,
    /// too, allow for more data to an unverified address.</summary>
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
                // The client needs no support for this.
                Repeats = 2,
                Arrived = data => Order(side, data),
            };
            side.Kcp.NoDelay(1, 10, 2, 1);
            side.Kcp.WndSize(128, 128);
        }
        if (side.Kcp != null) SendTo(side, from);
        link.Send(side, [MessageId.UdpAnswer, 0, (byte)(side.Kcp != null ? 1 : 0)], from);
    }

    /// <summary>Sets the address to send to. It may not be the client's own, as a sender can fake its address.</summary>
    static void SendTo(MatchSide side, SocketAddress address)
    {
        if (side.Address?.Equals(address) == true) return;
        side.Address = new(address.Family, address.Size);
        address.Buffer.Span[..address.Size].CopyTo(side.Address.Buffer.Span);
        side.Kcp!.Move();
    }

    void Order(MatchSide side, ReadOnlySpan<byte> message)
    {
        // No client is ahead of the input batches, except for the steps that it predicts.
        const int stepsAPiece = 3, mostGuessed = 3;
        if (message.Length is not (12 or 13) || ServerMessage.IdOf(message) != MessageId.Input) return;
        int step = Math.Min(BinaryPrimitives.ReadInt32LittleEndian(message[2..]), (record.Count + mostGuessed) * stepsAPiece);
        side.Order(step, BinaryPrimitives.ReadInt32LittleEndian(message[6..]),
            BinaryPrimitives.ReadInt16LittleEndian(message[10..]), MatchLink.Now);
    }

    // Input batches

    /// <summary>Advances the match. Returns the time at which this has to be called again, in ms.</summary>
    public double Advance(double time)
    {
        if (time < nextLook) return nextLook;
        // While the end of this match is written to the disk, the others must not wait.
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
        // After a delay of the server, missed batches are left out: the clients would only have to rush.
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

    /// <summary>Sends the whole record at once. The stream continues from there.</summary>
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

    /// <summary>Adds a message to both streams and to the record, so that every client finds it at the same position.</summary>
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
            // The client receives nothing over UDP. If its TCP connection still works, it loads the match again and may use that
            // instead.
            Call(side, true);
            return;
        }
        side.Kcp.Flush(false);
    }

    /// <summary>Whether no batches are sent, during a time-out or while both clients load the match again.</summary>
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
            // A single client cannot stop play: either both report the time-out, or one of them has requested it.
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

    /// <summary>Whether a client has waited for the other one for too long, after a replay or in a time-out. Play then continues
    /// anyway.</summary>
    bool HasWaited(MatchSide side) =>
        side.ReplaySince != 0 && MatchLink.Now - side.ReplaySince > link.Options.ReplayLasts * 1000
        || side.PauseSince != 0 && MatchLink.Now - side.PauseSince > link.Options.TimeOutLasts * 1000;

    /// <summary>Whether this is true of all clients that are present; false if there are none.</summary>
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

    // Desync detection

    /// <summary>Compares one byte for each 100 ms of the match. It only shows that the clients have diverged.</summary>
    void Check(MatchSide side, ReadOnlySpan<byte> message)
    {
        if (message.Length != 13 || ServerMessage.IdOf(message) != MessageId.Input || side.ComesBack || side.Checks.Count > 20000)
            return;
        int number = side.Checks.Count;
        side.Checks.Add(message[12]);
        List<byte> others = Other(side).Checks;
        if (number < others.Count && others[number] != message[12]) Differ($"check {number}");
    }

    /// <summary>Compares checksums of every player and the ball, one set per second of the match, which show where the clients
    /// have diverged.</summary>
    void Report(MatchSide side, ReadOnlySpan<byte> message)
    {
        const int sums = ServerMessage.SumsInReport, kept = 64;
        if (message.Length != 6 + 4 * sums) throw new InvalidDataException($"A report must have {sums} checksums.");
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

    /// <summary>Both clients continue alone, and the match does not count. But a player whose matches have diverged with three
    /// different opponents loses: that is no longer the fault of the connection.</summary>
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

    /// <summary>Declares a player the loser whose game has reported something false for the second time.</summary>
    void Lose(int side)
    {
        link.Journal.Say(Sides[side].Player.House,
            $"Match {Id}: {Sides[side].Player} loses, because the game reported false data.");
        GiveUp(side, "differs");
    }

    /// <summary>Handles clients that have diverged. The first time, both replay the record, which needs no predictions that could
    /// go wrong.</summary>
    void Differ(string what, int step = -1, uint[][]? sums = null)
    {
        // Clients that have finished the match are not called back.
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
