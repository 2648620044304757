namespace Server;

/// <summary>A player who has signed in.</summary>
sealed class Player(Account account)
{
    public int Id => Account.Id;
    public Account Account { get; set; } = account;
    /// <summary>`null`: disconnected, but still part of a running match.</summary>
    public Connection? Connection { get; set; }
    public RunningMatch? Match { get; set; }
    /// <summary>The network from which the player has last connected.</summary>
    public ClientNetwork Network { get; set; }
    /// <summary>The host name that the player's game uses for this server.</summary>
    public string Host { get; set; } = "";
    /// <summary>Checksum of the files of the player's game.</summary>
    public string ContentHash { get; set; } = "";
    public Invitation? Invitation { get; set; }
    /// <summary>IDs of players whose invitation was declined, and until when they cannot send another one.</summary>
    public Dictionary<int, long> DeclinedUntil { get; } = [];
    /// <summary>Time of the last update of the friend list, or of the next one if it is scheduled.</summary>
    public long FriendListTime { get; set; } = long.MinValue / 2;
    public DateTime OnlineSince { get; } = DateTime.Now;

    /// <summary>Returns name and code, for the log of the server's operator.</summary>
    public override string ToString() => Account.Name == "" ? Account.Code : $"{Account.Name} ({Account.Code})";

    public bool IsOnline => Connection != null;
    public bool IsFree => IsOnline && (Match?.IsOverFor(this) ?? true);
}

/// <summary>A connected player, for the server's operator.</summary>
public sealed record ConnectedPlayer(string Code, string Name, string Address, DateTime OnlineSince, string? Opponent);
