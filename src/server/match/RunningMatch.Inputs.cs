using System.Buffers.Binary;
using System.Net;

namespace Server;

// The stream: input from each client, and input batches to both.
sealed partial class RunningMatch
{
    // Datagrams from clients

    /// <summary>`isFresh`: the datagram cannot be a copy of one that was intercepted.</summary>
    public void Receive(MatchClient client, ReadOnlySpan<byte> content, SocketAddress from, bool isFresh)
    {
        lock (gate)
        {
            if (phase == Phase.Over) return;
            if (content.Length == 2)
            {
                if (ServerMessage.IdOf(content) == MessageId.UdpAnswer && isFresh) OnUdpAnswer(client, from);
                return;
            }
            if (client.Kcp == null) return;
            // A client gets a new address when it changes its network.
            if (isFresh) SetAddress(client, from);
            if (!client.Kcp.IsPeerVerified) client.UnverifiedBudget += 3 * content.Length;
            if (MatchRelay.Now - client.LastInputAt > 300) client.Kcp.ResendAll();
            client.Kcp.Input(content, true, false);
            Span<byte> message = stackalloc byte[64];
            // If a check fails, both clients load the match again and get a new KCP session.
            while (client.Kcp?.PeekSize() is >= 0 and var size)
            {
                if (size > message.Length)
                {
                    // No valid message is this long.
                    client.Kcp = null;
                    return;
                }
                client.Kcp.Recv(message);
                if (phase == Phase.Playing) CompareCheck(client, message[..size]);
            }
        }
    }

    /// <summary>Handles a ping. While it reconnects, a client sends nothing else, but needs the batches made meanwhile: so pings,
    /// too, allow for more data to an unverified address.</summary>
    public void Ping(MatchClient client, int length)
    {
        lock (gate) client.UnverifiedBudget += 3 * length;
    }

    void OnUdpAnswer(MatchClient client, SocketAddress from)
    {
        if (!client.IsTransportChosen)
        {
            client.IsTransportChosen = true;
            client.Kcp = new KcpSession(client.Conversation, (bytes, length) => relay.Send(client, bytes, length))
            {
                // The client needs no support for this.
                RedundantSegments = 2,
                SegmentReceived = data => OnInput(client, data),
            };
            client.Kcp.NoDelay(1, 10, 2, 1);
            client.Kcp.WndSize(128, 128);
        }
        if (client.Kcp != null) SetAddress(client, from);
        relay.Send(client, [MessageId.UdpAnswer, 0, (byte)(client.Kcp != null ? 1 : 0)], from);
    }

    /// <summary>Sets the address to send to. It may not be the client's own, as a sender can fake its address.</summary>
    static void SetAddress(MatchClient client, SocketAddress address)
    {
        if (client.Address?.Equals(address) == true) return;
        client.Address = new(address.Family, address.Size);
        address.Buffer.Span[..address.Size].CopyTo(client.Address.Buffer.Span);
        client.Kcp!.Move();
    }

    void OnInput(MatchClient client, ReadOnlySpan<byte> message)
    {
        // No client is ahead of the input batches, except for the steps that it predicts.
        const int stepsPerBatch = 3, maxPredicted = 3;
        if (message.Length is not (12 or 13) || ServerMessage.IdOf(message) != MessageId.Input) return;
        int step = Math.Min(BinaryPrimitives.ReadInt32LittleEndian(message[2..]), (record.Count + maxPredicted) * stepsPerBatch);
        client.Order(step, BinaryPrimitives.ReadInt32LittleEndian(message[6..]),
            BinaryPrimitives.ReadInt16LittleEndian(message[10..]), MatchRelay.Now);
    }

    // Input batches

    /// <summary>Advances the match. Returns the time at which this has to be called again, in ms.</summary>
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
        if (phase == Phase.Over) return time;
        if (!isRunning && Array.Exists(Clients, HasLeftForGood))
        {
            CallOff("left");
            return time;
        }
        if (phase == Phase.Loading)
        {
            if (MatchRelay.Now - startTime > relay.Options.LoadTimeout * 1000) CallOff("late");
            return time + 50;
        }
        ChooseTransports();
        if (!isRunning && !CanStart())
        {
            if (MatchRelay.Now - startTime > (relay.Options.LoadTimeout + 10) * 1000) CallOff("late");
            return time + 5;
        }
        if (!isRunning) nextBatch = time;
        isRunning = true;
        if (time < nextBatch) return nextBatch;

        relay.BatchesSent++;
        if (time - nextBatch > 20) relay.LateBatches++;
        // After a delay of the server, missed batches are left out: the clients would only have to rush.
        nextBatch = time - nextBatch > 200 ? time + BatchDuration : nextBatch + BatchDuration;
        CheckPresence();
        if (phase == Phase.Over) return time;
        if (!HasTwoResults && !IsPaused()) SendBatch();
        foreach (MatchClient client in Clients) Flush(client);
        return nextBatch;
    }

    void ChooseTransports()
    {
        foreach (MatchClient client in Clients)
        {
            if (!client.IsTransportChosen && MatchRelay.Now - client.UdpOfferedAt > relay.Options.UdpTimeout * 1000)
                client.IsTransportChosen = true;
            if (client.IsTransportChosen && client.Mark == 100 && !client.IsStreaming && client.Connection != null)
                StartStream(client);
        }
    }

    /// <summary>Sends the whole record at once. The stream continues from there.</summary>
    void StartStream(MatchClient client)
    {
        client.IsStreaming = true;
        if (!client.IsReconnecting) return;
        foreach (byte[] message in record.Messages()) client.Connection?.Send(message);
    }

    bool CanStart() =>
        Clients[0] is { HasSentInput: true, IsTransportChosen: true }
        && Clients[1] is { HasSentInput: true, IsTransportChosen: true };

    void SendBatch()
    {
        Span<byte> message = stackalloc byte[2 + MatchRecord.BatchSize];
        BinaryPrimitives.WriteUInt16LittleEndian(message, MessageId.Inputs);
        for (int i = 0; i < 2; i++)
        {
            var (input, mode) = Clients[i].TakeInput();
            BinaryPrimitives.WriteInt32LittleEndian(message[(2 + 6 * i)..], input & InputBits.All);
            BinaryPrimitives.WriteInt16LittleEndian(message[(6 + 6 * i)..], mode);
        }
        AddToStreams(message, message[2..]);
    }

    /// <summary>Adds a message to both streams and to the record, so that every client finds it at the same position.</summary>
    void AddToStreams(ReadOnlySpan<byte> message, ReadOnlySpan<byte> batch)
    {
        record.Add(batch);
        foreach (MatchClient client in Clients)
        {
            if (!client.IsStreaming) continue;
            if (client.Kcp != null) client.Kcp.Send(message);
            else client.Connection?.Send(message);
        }
    }

    void Flush(MatchClient client)
    {
        if (client.Kcp == null) return;
        if (client.Kcp.Unacknowledged > maxUnacknowledged)
        {
            // The client receives nothing over UDP. If its TCP connection still works, it loads the match again and may use that
            // instead.
            SendMatch(client, true);
            return;
        }
        client.Kcp.Flush(false);
    }

    /// <summary>Whether no batches are sent, during a time-out or while both clients load the match again.</summary>
    bool IsPaused()
    {
        long now = MatchRelay.Now;
        if (resyncSince != 0)
        {
            if (now - resyncSince < resyncTimeout
                && Array.Exists(Clients, client => client.Connection != null && !client.HasSentInput))
                return true;
            resyncSince = 0;
        }
        if (!isPaused)
        {
            if (AllPresent(client => client.HasReplayEnded) || Array.Exists(Clients, HasPauseExpired)) Resume();
            // A single client cannot stop play: either both report the time-out, or one of them has requested it.
            if (!AllPresent(client => client.PauseSince != 0)
                || pendingTimeOuts == 0 && Array.Exists(Clients, client => client.PauseSince == 0))
                return false;
            pendingTimeOuts = Math.Max(0, pendingTimeOuts - 1);
            isPaused = true;
            pausedSince = now;
        }
        if (now - pausedSince < relay.Options.MaxTimeOutDuration * 1000 && !AllPresent(client => client.HasPauseEnded))
            return true;
        isPaused = false;
        foreach (MatchClient client in Clients) client.ClearButtons();
        Resume();
        return false;
    }

    /// <summary>Whether a client has waited for the other one for too long, after a replay or in a time-out. Play then continues
    /// anyway.</summary>
    bool HasPauseExpired(MatchClient client) =>
        client.ReplaySince != 0 && MatchRelay.Now - client.ReplaySince > relay.Options.MaxReplayDuration * 1000
        || client.PauseSince != 0 && MatchRelay.Now - client.PauseSince > relay.Options.MaxTimeOutDuration * 1000;

    /// <summary>Whether this is true of all clients that are present; false if there are none.</summary>
    bool AllPresent(Predicate<MatchClient> test)
    {
        bool isAnyPresent = false;
        foreach (MatchClient client in Clients)
        {
            if (client.IsAway || !client.IsStreaming) continue;
            if (!test(client)) return false;
            isAnyPresent = true;
        }
        return isAnyPresent;
    }

    void Resume()
    {
        Span<byte> batch = stackalloc byte[MatchRecord.BatchSize];
        batch.Fill(255);
        AddToStreams(ServerMessage.Of(MessageId.GoOn), batch);
        foreach (MatchClient client in Clients)
        {
            client.HasReplayEnded = client.HasPauseEnded = false;
            client.ReplaySince = client.PauseSince = 0;
        }
    }

    void CheckPresence()
    {
        long now = MatchRelay.Now;
        for (int i = 0; i < 2; i++)
        {
            MatchClient client = Clients[i];
            if (!client.IsAway && now - client.LastInputAt > awayTimeout && resyncSince == 0 && !isPaused) client.SetAway();
            if (client.IsAway == reportedAway[i]) continue;
            reportedAway[i] = client.IsAway;
            Send(Other(client), MessageId.Rival, new() { ["state"] = client.IsAway ? 1 : 0, ["wait"] = 0 });
        }
        if (!Array.TrueForAll(Clients, client => client.IsAway)) bothAwaySince = 0;
        else if (bothAwaySince == 0) bothAwaySince = now;
        if (resultSince != 0) SettleResult();
        else if (bothAwaySince != 0 && now - bothAwaySince > bothAwayTimeout
            || now - startTime > relay.Options.MaxMatchDuration * 1000)
            CallOff("gone");
    }

    // Desync detection

    /// <summary>Compares one byte for each 100 ms of the match. It only shows that the clients have diverged.</summary>
    void CompareCheck(MatchClient client, ReadOnlySpan<byte> message)
    {
        if (message.Length != 13 || ServerMessage.IdOf(message) != MessageId.Input || client.IsReconnecting
            || client.Checks.Count > 20000)
            return;
        int number = client.Checks.Count;
        client.Checks.Add(message[12]);
        List<byte> otherChecks = Other(client).Checks;
        if (number < otherChecks.Count && otherChecks[number] != message[12]) OnDesync($"check {number}");
    }

    /// <summary>Compares checksums of every player and the ball, one set per second of the match, which show where the clients
    /// have diverged.</summary>
    void CompareReport(MatchClient client, ReadOnlySpan<byte> message)
    {
        const int checksumCount = ServerMessage.ChecksumsInReport, maxReports = 64;
        if (message.Length != 6 + 4 * checksumCount)
            throw new InvalidDataException($"A report must have {checksumCount} checksums.");
        int step = BinaryPrimitives.ReadInt32LittleEndian(message[2..]);
        uint[] report = new uint[checksumCount];
        for (int i = 0; i < checksumCount; i++) report[i] = BinaryPrimitives.ReadUInt32LittleEndian(message[(6 + 4 * i)..]);
        if (Other(client).Reports.Remove(step, out uint[]? other))
        {
            int first = report.AsSpan().CommonPrefixLength(other);
            if (first == checksumCount) return;
            OnDesync($"step {step}: " + (first == checksumCount - 1 ? "the ball" : $"side {first / 11}, number {first % 11 + 1}"),
                step, Clients[0] == client ? [report, other] : [other, report]);
            return;
        }
        if (client.Reports.Count >= maxReports) client.Reports.Clear();
        client.Reports[step] = report;
    }

    /// <summary>Both clients continue alone, and the match does not count. But a player whose matches have diverged with three
    /// different opponents loses: that is no longer the fault of the connection.</summary>
    void EndDesynced()
    {
        const int maxOpponents = 3;
        int[] opponents = [.. Clients.Select(client => relay.Store.AddDesync(client.Player.Id, Other(client).Player.Id))];
        int loser = Array.FindIndex(opponents, count => count >= maxOpponents);
        if (loser >= 0 && opponents[1 - loser] < maxOpponents)
        {
            Disqualify(loser);
            return;
        }
        End([0, 0], "differs", null, null);
    }

    /// <summary>Declares a player the loser whose game has reported something false for the second time.</summary>
    void Disqualify(int loser)
    {
        relay.Log.Info(Clients[loser].Player.Network,
            $"Match {Id}: {Clients[loser].Player} loses, because the game reported false data.");
        GiveUp(loser, "differs");
    }

    /// <summary>Handles clients that have diverged. The first time, both replay the record, which needs no predictions that could
    /// go wrong.</summary>
    void OnDesync(string what, int step = -1, uint[][]? checksums = null)
    {
        // Clients that have finished the match are not called back.
        if (isJudged || resyncSince != 0 || Array.Exists(Clients, client => client.Goals != null)) return;
        Warn(what);
        if (hasDesynced)
        {
            RequestJudgement(step, (verdict, _) =>
            {
                bool[] isWrong = [.. Clients.Select((_, i) =>
                    verdict?.Checksums != null && checksums != null && !checksums[i].AsSpan().SequenceEqual(verdict.Checksums))];
                if (isWrong[0] == isWrong[1]) EndDesynced();
                else Disqualify(isWrong[0] ? 0 : 1);
            });
            return;
        }
        hasDesynced = true;
        resyncSince = MatchRelay.Now;
        foreach (MatchClient client in Clients)
        {
            client.Checks.Clear();
            client.Reports.Clear();
            SendMatch(client, true);
        }
    }
}
