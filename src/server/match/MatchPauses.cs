namespace Server;

/// <summary>Decides when play stops and continues, from what both clients report. During a time-out no input batches are sent.
/// Goal replays need no pause: the clients ignore all batches up to the one with which play continues.</summary>
sealed class MatchPauses(MatchClient[] clients, ServerOptions options)
{
    const int maxTimeOuts = 3;

    /// <summary>Reports from one client since play last continued.</summary>
    struct Reports
    {
        public long? ReplaySince, TimeOutSince;
        public bool HasReplayEnded, HasTimeOutEnded;
    }

    readonly Reports[] reports = new Reports[2];
    readonly int[] timeOuts = new int[2];
    /// <summary>Number of time-outs that players have requested and not taken yet.</summary>
    int pendingTimeOuts;
    long? stoppedAt;

    /// <summary>Whether play has stopped for a time-out.</summary>
    public bool IsStopped => stoppedAt != null;

    /// <summary>Grants a player a time-out, which begins at the next opportunity. Returns false if play has already stopped, or
    /// if the player has no time-outs left.</summary>
    public bool RequestTimeOut(int side)
    {
        if (IsStopped || ++timeOuts[side] > maxTimeOuts) return false;
        pendingTimeOuts++;
        return true;
    }

    public void OnReplayBegins(int side) => reports[side].ReplaySince ??= MatchRelay.Now;
    public void OnReplayEnds(int side) => reports[side].HasReplayEnded = true;
    public void OnTimeOutBegins(int side) => reports[side].TimeOutSince ??= MatchRelay.Now;
    public void OnTimeOutEnds(int side) => reports[side].HasTimeOutEnded = true;

    /// <summary>Stops play when a time-out begins. Returns true when play continues, which both clients have to be
    /// told.</summary>
    public bool Update()
    {
        bool continues = !IsStopped && (AllPresent(report => report.HasReplayEnded) || Array.Exists(reports, HasExpired));
        if (!continues && !IsStopped && IsTimeOut())
        {
            stoppedAt = MatchRelay.Now;
            pendingTimeOuts = Math.Max(0, pendingTimeOuts - 1);
        }
        if (IsStopped && (HasPassed(stoppedAt, options.MaxTimeOutDuration) || AllPresent(report => report.HasTimeOutEnded)))
        {
            stoppedAt = null;
            foreach (MatchClient client in clients) client.Input.ClearButtons();
            continues = true;
        }
        if (continues) Array.Clear(reports);
        return continues;
    }

    /// <summary>Whether a time-out has begun. A single client cannot decide that: either both report it, or one of them has
    /// requested a time-out before.</summary>
    bool IsTimeOut() =>
        AllPresent(report => report.TimeOutSince != null)
        && (pendingTimeOuts > 0 || Array.TrueForAll(reports, report => report.TimeOutSince != null));

    /// <summary>Whether a client has waited for the other one for too long. Play then continues anyway.</summary>
    bool HasExpired(Reports report) =>
        HasPassed(report.ReplaySince, options.MaxReplayDuration) || HasPassed(report.TimeOutSince, options.MaxTimeOutDuration);

    static bool HasPassed(long? since, double seconds) => MatchRelay.Now - since > seconds * 1000;

    /// <summary>Whether `test` is true of what all present clients have reported. False if none is present.</summary>
    bool AllPresent(Predicate<Reports> test)
    {
        bool isAnyPresent = false;
        foreach (MatchClient client in clients)
        {
            if (client.Input.IsAway || !client.Transport.IsStreaming) continue;
            if (!test(reports[client.Side])) return false;
            isAnyPresent = true;
        }
        return isAnyPresent;
    }
}
