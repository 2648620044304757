namespace Server;

/// <summary>Somebody who has signed in.</summary>
sealed class Player(Account account)
{
    public int Id => Account.Id;
    public Account Account { get; set; } = account;
    /// <summary>Null: gone, but a match of his still runs.</summary>
    public Connection? Connection { get; set; }
    public RunningMatch? Match { get; set; }
    /// <summary>By which name he reaches this server.</summary>
    public string Host { get; set; } = "";
    public Invitation? Invitation { get; set; }

    public bool IsHere => Connection != null;
    public bool IsFree => IsHere && (Match?.IsOver ?? true);
}

/// <summary>`Guest` has not answered yet.</summary>
sealed record Invitation(Player Host, Player Guest, string LineUp, bool Auto, long Until);
