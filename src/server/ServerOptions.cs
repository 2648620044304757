using System.Net;

namespace Server;

public sealed record ServerOptions
{
    public const int DefaultPort = 14000;

    /// <summary>Address on which the server listens. Loopback: only games on this computer can connect. Any: everybody
    /// can.</summary>
    public IPAddress Address { get; init; } = IPAddress.Loopback;
    /// <summary>TCP and UDP port. 0: any free one, for tests.</summary>
    public int Port { get; init; } = DefaultPort;
    /// <summary>The database with everything that outlives the process: accounts, clubs, results.</summary>
    public required string DataFile { get; init; }
    /// <summary>Called when the database was damaged and had no backup, so that a new one with a new key was created. `null`: the
    /// server does not start then. Only set this if players also have their clubs elsewhere, as on the server that each game runs
    /// for itself.</summary>
    public Action? OnDatabaseReset { get; init; }

    /// <summary>`WebFolders`: the folders to serve over HTTP, separated as in PATH; the first one that contains a file provides
    /// it. `FallbackFiles`: replacements for files that are in none of them, by their path.</summary>
    public string? WebFolders { get; init; }
    public IReadOnlyDictionary<string, string> FallbackFiles { get; init; } = new Dictionary<string, string>();

    /// <summary>File for telemetry from games. `null`: off.</summary>
    public string? TelemetryFile { get; init; }

    /// <summary>Returns the checksum of the game files that clients must have to sign in: two games with different files cannot
    /// play each other. Empty: any files. Called for each sign-in, because updates arrive while the server runs.</summary>
    public Func<string> GetContentHash { get; init; } = static () => "";
    /// <summary>Row of the table `MatchDefine` for matches between friends.</summary>
    public int MatchDefine { get; init; } = 1;

    /// <summary>Replays a match whose players have reported different results, or one of whose players has left. Returns `null`
    /// if no verdict is possible. `null`: there is no judge.</summary>
    public Func<MatchDispute, Task<MatchVerdict?>>? Judge { get; init; }
    /// <summary>Number of matches that the judge can replay at the same time.</summary>
    public int MaxParallelJudgements { get; init; } = 1;

    /// <summary>Called with each error message.</summary>
    public Action<string> Log { get; init; } = static _ => { };
    /// <summary>Called with activity for the server's operator: who connects and disconnects, who plays whom, what was
    /// refused.</summary>
    public Action<string> LogActivity { get; init; } = static _ => { };

    // Limits for clients. Times are in seconds.
    public int MaxConnections { get; init; } = 2000;
    /// <summary>Maximum number of signed-in players. The remaining connections are reserved for new arrivals.</summary>
    public int MaxPlayers { get; init; } = 1500;
    public int MaxConnectionsPerNetwork { get; init; } = 16;
    /// <summary>Maximum number of players who are signing in at the same time.</summary>
    public int MaxTickets { get; init; } = 10000;
    public double FirstMessageTimeout { get; init; } = 10;
    /// <summary>Maximum silence of a signed-in client, which normally sends something every 5 seconds. A computer that loses
    /// power does not even close its connection.</summary>
    public double ConnectionTimeout { get; init; } = 90;
    public int MessagesPerSecond { get; init; } = 20;
    public int MessageBurst { get; init; } = 60;
    /// <summary>Number of requests about clubs, friends and invitations that a client network can send at once. Further ones are
    /// delayed, as they are expensive. The default is enough for sixteen players who sign in together.</summary>
    public int RequestBurst { get; init; } = 48;
    public int RequestsPerMinute { get; init; } = 20;
    /// <summary>Maximum time for loading a match.</summary>
    public double LoadTimeout { get; init; } = 60;
    /// <summary>Maximum time for reconnecting before the kick-off. Once a match has begun, it does not wait.</summary>
    public double KickOffReconnectTimeout { get; init; } = 5;
    /// <summary>How long a match goes on while both players are away.</summary>
    public double BothAwayTimeout { get; init; } = 60;
    public double UdpTimeout { get; init; } = 4;
    public double InvitationTimeout { get; init; } = 30;
    /// <summary>Maximum duration of a goal replay and of a time-out, whatever the players report.</summary>
    public double MaxReplayDuration { get; init; } = 15;
    public double MaxTimeOutDuration { get; init; } = 60;
    public double MaxMatchDuration { get; init; } = 20 * 60;
    /// <summary>Minimum duration of a match. Earlier results are rejected.</summary>
    public double MinMatchDuration { get; init; } = 30;
    /// <summary>Maximum rate of new connections from each `ClientNetwork`, apart from short bursts. Further ones are
    /// refused.</summary>
    public int NewConnectionsPerMinute { get; init; } = 30;
    /// <summary>Maximum rate of new accounts from each `ClientNetwork`.</summary>
    public int NewAccountsPerHour { get; init; } = 60;
}
