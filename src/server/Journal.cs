using System.Net;

namespace Server;

/// <summary>What whoever runs this server reads: who comes and goes, who plays whom, and what was refused. Nobody can fill it
/// from outside.</summary>
sealed class Journal(ServerOptions options)
{
    const int longest = 200;

    /// <summary>Each house once in a minute, and all together no more than anybody would read.</summary>
    readonly Allowance each = new(1, 1), all = new(30, 1);
    /// <summary>What its players do and tell: an evening with many friends needs less.</summary>
    readonly Allowance own = new(120, 60);
    readonly Lock gate = new();
    int untold;

    public void Say(IPAddress? from, string news)
    {
        if (own.Take(from ?? IPAddress.None)) options.News(PlainText.Of(news, longest));
    }

    public void Refuse(IPAddress? from, string why)
    {
        lock (gate)
        {
            if (!each.Take(from ?? IPAddress.None) || !all.Take(IPAddress.Any))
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
