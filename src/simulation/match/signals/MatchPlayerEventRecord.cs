namespace Simulation;

/// <summary>Player events that the scoreboard shows.</summary>
public enum MatchPlayerEventKind
{
    none,
    RedCard,
    YellowCard,
    YellowToRed,
    SwitchPlayer,
    MinorInjury,
    SeriousInjury,
    Excited,
    Goal,
}

/// <summary>A player event for the scoreboard.</summary>
public sealed class MatchPlayerEventRecord
{
    public MatchPlayerEventKind kind;
    public int teamId;
    internal string teamName = "";
    public string teamLogo = "";
    public int playerId;
    public string playerName = "";
    public string playerNumber = "";

    /// <summary>In a substitution: the player who leaves the pitch.</summary>
    public string otherPlayerName = "";
    public string otherPlayerNumber = "";
    public ulong time;

    public MatchPlayerEventRecord()
    {
    }

    public MatchPlayerEventRecord(PlayerData player, TeamData team, MatchPlayerEventKind kind, ulong time)
    {
        this.kind = kind;
        teamId = team.DatabaseID;
        teamName = team.Name;
        teamLogo = team.GetTeamLogo();
        playerId = player.DatabaseID;
        playerName = player.LastName;
        playerNumber = player.Number;
        this.time = time;
    }
}
