using System.Net;

namespace Server;

/// <summary>What whoever runs this server reads: who comes and goes, who plays whom, and what was refused. Nobody can fill it
/// from outside.</summary>
sealed class Journal(ServerOptions options)
{
    const int longest = 200;

    /// <summary>Each house once in a minute, and all together no more than anybody would read.</summary>
    readonly Allowance each = new(1, 1), all = new(30, 1);
    readonly Lock gate = new();
    int untold;

    public void Say(string news) => options.News(PlainText.Of(news, longest));

    public void Refuse(IPAddress? from, string why)
    {
        lock (gate)
        {
            if (!each.Take(from ?? IPAddress.None) || !all.Take(IPAddress.Any))
            {
                untold++;
                return;
            }
            Say($"Refused: {from}, {why}{(untold > 0 ? $" And {untold} more since the last time." : "")}");
            untold = 0;
        }
    }
}
