namespace Server;

/// <summary>Queue of disputed matches that the judge has to replay. Players who often cause disputes come last, as do new
/// accounts: however many of them try to disturb, other players' disputes come first.</summary>
sealed class DisputeQueue(ServerOptions options)
{
    /// <summary>A waiting dispute. `Begin`: returns what the judge has to know, or `null` if the dispute has been settled
    /// meanwhile. `End`: called with the verdict, or `null` if there is none.</summary>
    public sealed record Dispute(Func<MatchDispute?> Begin, Action<MatchVerdict?> End);

    /// <summary>Maximum length of the queue. Beyond it, the last dispute is dropped and the match does not count.</summary>
    const int maxLength = 1000;
    /// <summary>Allowance per client network: four disputes at once, then one per minute. The more a network exceeds it, the
    /// later its disputes are judged; from `maxDelay` on, they are dropped.</summary>
    readonly RateLimiter limiter = new(4, 4);
    static readonly TimeSpan maxDelay = TimeSpan.FromMinutes(10);

    readonly Lock gate = new();
    readonly SortedDictionary<(TimeSpan Delay, int OldestPlayer, int Number), Dispute> waiting = [];
    int lastNumber, judgesRunning;
    bool isClosed;

    /// <summary>Adds a dispute. Its `End` is called on another thread.</summary>
    public void Add(Player[] players, Dispute dispute)
    {
        // The player with fewer disputes decides the position, so as not to suffer from the opponent's. Disputes from before a
        // restart have no client network, and come first.
        TimeSpan delay = players.Select(player => player.Network).Distinct()
            .Min(network => network == default ? TimeSpan.Zero : limiter.Reserve(network, maxDelay));
        Dispute? dropped = null;
        lock (gate)
        {
            if (isClosed || delay >= maxDelay) dropped = dispute;
            else waiting.Add((delay, players.Min(player => player.Id), ++lastNumber), dispute);
            if (waiting.Count > maxLength && waiting.Keys.Last() is var last) waiting.Remove(last, out dropped);
            if (judgesRunning < options.MaxParallelJudgements && waiting.Count > 0)
            {
                judgesRunning++;
                Task.Run(ProcessQueue);
            }
        }
        if (dropped != null) Task.Run(() => End(dropped, null));
    }

    async Task ProcessQueue()
    {
        while (TakeNext() is { } next)
        {
            MatchVerdict? verdict = null;
            try
            {
                if (next.Begin() is not { } dispute) continue;
                if (options.Judge is { } judge) verdict = await judge(dispute);
            }
            catch (Exception fault) { options.Log($"A disputed match cannot be replayed: {fault.Message}"); }
            End(next, verdict);
        }
    }

    Dispute? TakeNext()
    {
        lock (gate)
        {
            if (waiting.Count == 0)
            {
                judgesRunning--;
                return null;
            }
            var first = waiting.Keys.First();
            waiting.Remove(first, out Dispute? next);
            return next;
        }
    }

    /// <summary>Ends a dispute. Errors are logged, as this writes to the disk, which may be full.</summary>
    void End(Dispute dispute, MatchVerdict? verdict)
    {
        try { dispute.End(verdict); }
        catch (Exception fault) { options.Log($"A disputed match could not be ended: {fault}"); }
    }

    /// <summary>Ends all waiting disputes without a verdict, because the server ends soon.</summary>
    public void Close()
    {
        foreach (Dispute dispute in DropAll()) End(dispute, null);
    }

    /// <summary>Drops all waiting disputes, because the server ends now and stores nothing any more.</summary>
    public Dispute[] DropAll()
    {
        lock (gate)
        {
            isClosed = true;
            Dispute[] dropped = [.. waiting.Values];
            waiting.Clear();
            return dropped;
        }
    }
}
