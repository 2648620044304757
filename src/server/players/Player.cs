namespace Server;

/// <summary>Somebody who has signed in.</summary>
sealed class Player(Account account)
{
    public int Id => Account.Id;
    public Account Account { get; set; } = account;
    /// <summary>Null: gone, but a match of his still runs.</summary>
    public Connection? Connection { get; set; }
    public RunningMatch? Match { get; set; }
    /// <summary>Where he was last.</summary>
    public House House { get; set; }
    /// <summary>By which name he reaches this server.</summary>
    public string Host { get; set; } = "";
    /// <summary>The sum of his game's files.</summary>
    public string Content { get; set; } = "";
    public Invitation? Invitation { get; set; }
    /// <summary>To whom he has said no, and until when he does not hear that one's question again.</summary>
    public Dictionary<int, long> Refused { get; } = [];
    /// <summary>He has heard of his friends at this time, or will.</summary>
    public long ToldOfFriends { get; set; } = long.MinValue / 2;
    public DateTime Since { get; } = DateTime.Now;

    /// <summary>As whoever runs the server reads him.</summary>
    public override string ToString() => Account.Name == "" ? Account.Code : $"{Account.Name} ({Account.Code})";

    public bool IsHere => Connection != null;
    public bool IsFree => IsHere && (Match?.IsOverFor(this) ?? true);
}

/// <summary>`Guest` has not answered yet.</summary>
sealed record Invitation(Player Host, Player Guest, string LineUp, bool Auto, long Until);

/// <summary>Somebody who is here, for whoever runs the server.</summary>
public sealed record Visitor(string Code, string Name, string Address, DateTime Since, string? Plays);
