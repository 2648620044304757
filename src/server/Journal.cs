namespace Server;

/// <summary>Log for the server's operator: who connects and disconnects, who plays whom, and what was refused. Rate limits keep
/// clients from flooding it.</summary>
sealed class Journal(ServerOptions options)
{
    const int longest = 200;

    /// <summary>Refusals: one per minute from each client network, and in total no more than anybody would read.</summary>
    readonly Allowance each = new(1, 1), all = new(30, 1);
    /// <summary>Activity of players, per client network and in total. An evening with many friends stays below that.</summary>
    readonly Allowance own = new(120, 60), everybodys = new(3600, 60);
    readonly Lock gate = new();
    int untold;

    public void Say(House from, string news)
    {
        if (MaySay(from)) options.News(PlainText.Of(news, longest));
    }

    /// <summary>Logs an error that a client may have caused on purpose.</summary>
    public void Warn(House from, string fault)
    {
        if (MaySay(from)) options.Log(fault);
    }

    bool MaySay(House from) => own.Take(from) && everybodys.Take(default);

    public void Refuse(House from, string why)
    {
        lock (gate)
        {
            if (!each.Take(from) || !all.Take(default))
            {
                untold++;
                return;
            }
            string more = untold > 0 ? $" {untold} more were refused since the last report." : "";
            options.News(PlainText.Of($"Refused: {from}, {why}{more}", longest));
            untold = 0;
        }
    }
}
