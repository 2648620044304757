namespace Server;

/// <summary>What whoever runs this server reads: who comes and goes, who plays whom, and what was refused. Nobody can fill it
/// from outside.</summary>
sealed class Journal(ServerOptions options)
{
    const int longest = 200;

    /// <summary>Each house once in a minute, and all together no more than anybody would read.</summary>
    readonly Allowance each = new(1, 1), all = new(30, 1);
    /// <summary>What its players do and tell, from one house and from all: an evening with many friends needs less.</summary>
    readonly Allowance own = new(120, 60), everybodys = new(3600, 60);
    readonly Lock gate = new();
    int untold;

    public void Say(House from, string news)
    {
        if (MaySay(from)) options.News(PlainText.Of(news, longest));
    }

    /// <summary>Something went wrong, and whoever comes from there may have done it on purpose.</summary>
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
            string more = untold > 0 ? $" And {untold} more since the last time." : "";
            options.News(PlainText.Of($"Refused: {from}, {why}{more}", longest));
            untold = 0;
        }
    }
}
