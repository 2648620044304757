namespace Server;

/// <summary>Matches that have to be played again, because their two players do not agree. Who quarrels all the time waits behind
/// everybody else, and so does who is new here: however many come to disturb, a friend's match is next.</summary>
sealed class Quarrels(ServerOptions options)
{
    /// <summary>`Begin`: what the judge has to know; null when it has been settled meanwhile. `End` hears what he says: null when
    /// he cannot tell.</summary>
    public sealed record Case(Func<MatchDispute?> Begin, Action<MatchVerdict?> End);

    /// <summary>Behind these nobody waits any more: nothing counts then.</summary>
    const int most = 1000;
    /// <summary>From one house four at once, then one a minute. Who is ahead of that by so much is not listened to.</summary>
    readonly Allowance calm = new(4, 4);
    static readonly TimeSpan patience = TimeSpan.FromMinutes(10);

    readonly Lock gate = new();
    readonly SortedDictionary<(TimeSpan Ahead, int Oldest, int Number), Case> waiting = [];
    int number, judged;
    bool isOver;

    /// <summary>Ends are told on another thread.</summary>
    public void Add(Player[] players, Case one)
    {
        // The other one has come to no quarrel yet, and is not kept waiting with him. Who has waited since before the last start
        // comes from nowhere.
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
            catch (Exception fault) { options.Log($"A match cannot be played again: {fault.Message}"); }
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

    /// <summary>It writes to the disk, which may be full.</summary>
    void End(Case one, MatchVerdict? verdict)
    {
        try { one.End(verdict); }
        catch (Exception fault) { options.Log($"A match that was played again: {fault}"); }
    }

    /// <summary>The server ends soon: who still waits hears that nobody can tell.</summary>
    public void Close()
    {
        foreach (Case one in Forget()) End(one, null);
    }

    /// <summary>The server ends now, and nothing is booked any more.</summary>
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
