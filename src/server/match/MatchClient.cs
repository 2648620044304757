namespace Server;

/// <summary>One of the two clients in a match, who may disconnect and come back.</summary>
sealed class MatchClient
{
    public MatchClient(MatchRelay relay, Player player, int side, string lineUp, bool auto)
    {
        Player = player;
        Side = side;
        LineUp = lineUp;
        HelpsIdle = auto;
        Transport = new(relay, this);
    }

    public Player Player { get; }
    /// <summary>0 or 1: index of the client in the match.</summary>
    public int Side { get; }
    public string LineUp { get; }
    /// <summary>Whether the computer plays when the player does nothing.</summary>
    public bool HelpsIdle { get; }
    public ClientTransport Transport { get; }
    public ClientInput Input { get; } = new();

    /// <summary>Whether the player has reported the result and left, perhaps for another match. The official result follows
    /// later.</summary>
    public bool HasLeft { get; set; }
    /// <summary>`null`: not connected.</summary>
    public Connection? Connection => HasLeft ? null : Player.Connection;
    /// <summary>Time of the disconnect, in ms. `null`: still connected, as far as the server has noticed.</summary>
    public long? DisconnectedAt { get; set; }

    /// <summary>Loading progress in percent. 100: ready for the kick-off.</summary>
    public int LoadingPercent { get; set; }
    /// <summary>Checksum of the match that the client has loaded.</summary>
    public string Checksum { get; set; } = "";
    /// <summary>Whether the client has loaded a match that was already running, and so first gets the record of everything
    /// before.</summary>
    public bool IsReconnecting { get; set; }

    public int HelpChanges { get; set; }
    /// <summary>The result that the client has reported; `null`: none.</summary>
    public int[]? Goals { get; set; }
}
