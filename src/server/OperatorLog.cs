namespace Server;

/// <summary>Log for the server's operator: who connects and disconnects, who plays whom, and what was refused. Rate limits keep
/// clients from flooding it.</summary>
sealed class OperatorLog(ServerOptions options)
{
    const int maxLength = 200;

    /// <summary>Rate limits for refusals: one per minute for each client network, and 30 per minute in total.</summary>
    readonly RateLimiter refusalsPerNetwork = new(1, 1), refusalsInTotal = new(30, 1);
    /// <summary>Rate limits for the activity of players, per client network and in total. An evening with many friends stays
    /// below them.</summary>
    readonly RateLimiter activityPerNetwork = new(120, 60), activityInTotal = new(3600, 60);
    readonly Lock gate = new();
    int suppressed;

    public void Info(ClientNetwork network, string text)
    {
        if (IsWithinLimits(network)) options.LogActivity(PlainText.Clean(text, maxLength));
    }

    /// <summary>Logs an error within the rate limits, as a client may have caused it on purpose.</summary>
    public void Warn(ClientNetwork network, string error)
    {
        if (IsWithinLimits(network)) options.Log(error);
    }

    bool IsWithinLimits(ClientNetwork network) => activityPerNetwork.TryTake(network) && activityInTotal.TryTake(default);

    public void ReportRefusal(ClientNetwork network, string reason)
    {
        lock (gate)
        {
            if (!refusalsPerNetwork.TryTake(network) || !refusalsInTotal.TryTake(default))
            {
                suppressed++;
                return;
            }
            string more = suppressed > 0 ? $" {suppressed} more were refused since the last report." : "";
            options.LogActivity(PlainText.Clean($"Refused: {network}, {reason}{more}", maxLength));
            suppressed = 0;
        }
    }
}
