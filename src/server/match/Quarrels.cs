namespace Server;

/// <summary>Queue of disputed matches that the judge has to replay. Players who often cause disputes come last, as do new
/// accounts: however many of them try to disturb, other players' disputes come first.</summary>
sealed class Quarrels(ServerOptions options)
{
    /// <summary>`Begin`: returns what the judge has to know, or `null` if the dispute has been settled meanwhile. `End`: gets the
    /// verdict, or `null` if there is none.</summary>
    public sealed record Case(Func<MatchDispute?> Begin, Action<MatchVerdict?> End);

    /// <summary>Maximum length of the queue. Beyond it, the last dispute is dropped and the match does not count.</summary>
    const int most = 1000;
    /// <summary>Allows four disputes at once per client network, then one per minute. If a network exceeds that by `patience`,
    /// its disputes are dropped.</summary>
    readonly Allowance calm = new(4, 4);
    static readonly TimeSpan patience = TimeSpan.FromMinutes(10);

    readonly Lock gate = new();
    readonly SortedDictionary<(TimeSpan Ahead, int Oldest, int Number), Case> waiting = [];
    int number, judged;
    bool isOver;

    /// <summary>Adds a dispute. Its `End` is called on another thread.</summary>
    public void Add(Player[] players, Case one)
    {
        // The player with fewer disputes decides the position, and need not wait because of the opponent. Disputes from before a
        // restart have no client network, and come first.
        TimeSpan ahead = players.Select(player => player.House).Distinct()
            .Min(house => house == default ? TimeSpan.Zero : calm.TakeLater(house, patience));
        Case? dropped = null;
        lock (gate)
        {
            if (isOver || ahead >= patience) dropped = one;
            else waiting.Add((ahead, players.Min(player => player.Id), ++number), one);
            if (waiting.Count > most && waiting.Keys.Last() is var last) waiting.Remove(last, out dropped);
            if (judged < options.Judges && waiting.Count > 0)
            {
                judged++;
                Task.Run(Judge);
            }
        }
        if (dropped != null) Task.Run(() => End(dropped, null));
    }

    async Task Judge()
    {
        while (Next() is { } next)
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

    Case? Next()
    {
        lock (gate)
        {
            if (waiting.Count == 0)
            {
                judged--;
                return null;
            }
            var first = waiting.Keys.First();
            waiting.Remove(first, out Case? next);
            return next;
        }
    }

    /// <summary>Writes to the disk, which may be full.</summary>
    void End(Case one, MatchVerdict? verdict)
    {
        try { one.End(verdict); }
        catch (Exception fault) { options.Log($"A disputed match could not be ended: {fault}"); }
    }

    /// <summary>For a server that ends soon: ends all waiting disputes without a verdict.</summary>
    public void Close()
    {
        foreach (Case one in Forget()) End(one, null);
    }

    /// <summary>For a server that ends now and stores nothing any more: drops all waiting disputes.</summary>
    public Case[] Forget()
    {
        lock (gate)
        {
            isOver = true;
            Case[] left = [.. waiting.Values];
            waiting.Clear();
            return left;
        }
    }
}
