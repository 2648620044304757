using System.Net;

namespace Server;

public sealed record ServerOptions
{
    public const int DefaultPort = 14000;

    /// <summary>Loopback: only games on this computer can connect. Any: everybody can.</summary>
    public IPAddress Address { get; init; } = IPAddress.Loopback;
    /// <summary>0 selects a free one, for tests. TCP and UDP use the same number.</summary>
    public int Port { get; init; } = DefaultPort;
    /// <summary>The database with everything that outlives the process: accounts, clubs, results.</summary>
    public required string DataFile { get; init; }
    /// <summary>For the server that a game runs for itself, whose player also has the club outside of the database. If the
    /// database is damaged and has no copy, it is moved away, a new one with a new key is created, and this is called. `null`:
    /// the server does not start then.</summary>
    public Action? OnDatabaseReset { get; init; }

    /// <summary>`Www`: the folders to serve over HTTP, separated as in PATH; the first one that contains a file provides it.
    /// `FallbackFiles`: replacements for files that are in none of them, by their path.</summary>
    public string? Www { get; init; }
    public IReadOnlyDictionary<string, string> FallbackFiles { get; init; } = new Dictionary<string, string>();

    /// <summary>File for telemetry from games. `null`: off.</summary>
    public string? TelemetryFile { get; init; }

    /// <summary>Checksum of the files that games need to sign in: two games with different ones cannot play each other. Empty:
    /// any. Read for each sign-in, because updates arrive while the server runs.</summary>
    public Func<string> GetContentHash { get; init; } = static () => "";
    /// <summary>Row of the table `MatchDefine` for matches between friends.</summary>
    public int MatchDefine { get; init; } = 1;

    /// <summary>Replays a match if the two players report different results, or if one of them is gone. If this or its result is
    /// `null`, only results that both players report are certain.</summary>
    public Func<MatchDispute, Task<MatchVerdict?>>? Judge { get; init; }
    /// <summary>Number of matches that it can replay at the same time.</summary>
    public int MaxParallelJudgements { get; init; } = 1;

    /// <summary>Called with errors.</summary>
    public Action<string> Log { get; init; } = static _ => { };
    /// <summary>Called with activity for the server's operator: who connects and disconnects, who plays whom, what was
    /// refused.</summary>
    public Action<string> LogActivity { get; init; } = static _ => { };

    // Limits for clients. Times are in seconds.
    public int Connections { get; init; } = 2000;
    /// <summary>Maximum number of signed-in players. The remaining connections are reserved for new arrivals.</summary>
    public int Players { get; init; } = 1500;
    public int ConnectionsPerNetwork { get; init; } = 16;
    /// <summary>Maximum number of players who are signing in at the same time.</summary>
    public int Tickets { get; init; } = 10000;
    public double FirstMessageTimeout { get; init; } = 10;
    /// <summary>Signed-in clients send something every 5 seconds. A computer that loses power sends nothing at all, not even the
    /// end of the connection.</summary>
    public double ConnectionTimeout { get; init; } = 90;
    public int MessagesPerSecond { get; init; } = 20;
    public int MessageBurst { get; init; } = 60;
    /// <summary>Requests about clubs, friends and invitations are expensive. Beyond this number, further ones from the same
    /// client network are delayed. Sixteen players can sign in there at once.</summary>
    public int RequestBurst { get; init; } = 48;
    public int RequestsPerMinute { get; init; } = 20;
    /// <summary>Maximum time for loading a match.</summary>
    public double LoadTimeout { get; init; } = 60;
    /// <summary>Maximum time for reconnecting before the kick-off.</summary>
    public double ReconnectTimeout { get; init; } = 5;
    public double UdpTimeout { get; init; } = 4;
    public double InvitationTimeout { get; init; } = 30;
    /// <summary>Maximum duration of a goal replay and of a time-out, whatever the players report.</summary>
    public double MaxReplayDuration { get; init; } = 15;
    public double MaxTimeOutDuration { get; init; } = 60;
    public double MaxMatchDuration { get; init; } = 20 * 60;
    /// <summary>Results are rejected if less than this has been played.</summary>
    public double MinMatchDuration { get; init; } = 30;
    /// <summary>Per client network. Further connections are refused for a while.</summary>
    public int NewConnectionsPerMinute { get; init; } = 30;
    /// <summary>Per client network.</summary>
    public int NewAccountsPerHour { get; init; } = 60;
}
