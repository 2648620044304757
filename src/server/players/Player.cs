namespace Server;

/// Somebody who has signed in.
sealed class Player(Account account)
{
    public int Id => Account.Id;
    public Account Account { get; set; } = account;
    /// Null: gone, but a match of his still runs.
    public Connection? Connection { get; set; }
    public RunningMatch? Match { get; set; }
    /// By which name he reaches this server.
    public string Host { get; set; } = "";
    public Invitation? Invitation { get; set; }

    public bool IsHere => Connection != null;
    public bool IsFree => IsHere && (Match?.IsOver ?? true);
}

/// `Guest` has not answered yet.
sealed record Invitation(Player Host, Player Guest, string LineUp, bool Auto, long Until);
