using System.Net;

namespace Server;

public sealed record ServerOptions
{
    public const int DefaultPort = 14000;

    /// <summary>Loopback: for the games on this computer. Any: for everybody.</summary>
    public IPAddress Address { get; init; } = IPAddress.Loopback;
    /// <summary>0 takes a free one, for tests. TCP and UDP use the same number.</summary>
    public int Port { get; init; } = DefaultPort;
    /// <summary>Accounts, clubs, results: all that outlives the process.</summary>
    public required string DataFile { get; init; }
    /// <summary>For the server that a game runs for itself, whose player has his club beside the game as well: a damaged file
    /// without a copy is put aside and a new one begun, with a new key, and this is called. Null: the server does not
    /// start.</summary>
    public Action? BeginsAnew { get; init; }

    /// <summary>What is served over HTTP, and what stands there when the folder has no such file: path below `www`, text. Several
    /// folders are joined as in PATH; the first that has a file gives it.</summary>
    public string? Www { get; init; }
    public IReadOnlyDictionary<string, string> Texts { get; init; } = new Dictionary<string, string>();

    /// <summary>A file for what games tell about how their players fare. Null: nobody wants to hear it.</summary>
    public string? Records { get; init; }

    /// <summary>Only games with this content may sign in: two that differ cannot play each other. Empty: any. Asked each time,
    /// because updates come while the server runs.</summary>
    public Func<string> Content { get; init; } = static () => "";
    /// <summary>The row of matches that two friends play.</summary>
    public int MatchDefine { get; init; } = 1;

    /// <summary>Plays a match again when the two do not agree, or when one of them is gone. Null, or no answer: then only what
    /// both say is certain.</summary>
    public Func<MatchDispute, Task<MatchVerdict?>>? Judge { get; init; }
    /// <summary>So many matches it plays at once.</summary>
    public int Judges { get; init; } = 1;

    /// <summary>Faults.</summary>
    public Action<string> Log { get; init; } = static _ => { };
    /// <summary>Who comes and goes, who plays whom, what was refused: for whoever runs the server.</summary>
    public Action<string> News { get; init; } = static _ => { };

    // What comes in is limited. Times in seconds.
    public int Connections { get; init; } = 2000;
    /// <summary>So many of them can be players': the others are for those who come.</summary>
    public int Players { get; init; } = 1500;
    public int ConnectionsAnAddress { get; init; } = 16;
    /// <summary>So many can be on their way in at once.</summary>
    public int Tickets { get; init; } = 10000;
    public double FirstMessageWithin { get; init; } = 10;
    /// <summary>Who has signed in says something every 5 seconds; a computer without power says nothing any more, not even
    /// goodbye.</summary>
    public double SilenceEndsLine { get; init; } = 90;
    public int MessagesASecond { get; init; } = 20;
    public int MessagesAtOnce { get; init; } = 60;
    /// <summary>Clubs, friends and invitations take work: from one address more of them have to wait. Sixteen players can sign in
    /// there at once.</summary>
    public int RequestsAtOnce { get; init; } = 48;
    public int RequestsAMinute { get; init; } = 20;
    /// <summary>Somebody has to load his match in this time.</summary>
    public double LoadWithin { get; init; } = 60;
    /// <summary>And come back in this one, if his line ends before the kick-off.</summary>
    public double BackWithin { get; init; } = 5;
    public double UdpWithin { get; init; } = 4;
    public double InvitationLasts { get; init; } = 30;
    /// <summary>So long a goal is shown again and a time-out lasts at most, whatever the two say.</summary>
    public double ReplayLasts { get; init; } = 15;
    public double TimeOutLasts { get; init; } = 60;
    public double LongestMatch { get; init; } = 20 * 60;
    /// <summary>No result is believed before so much has been played.</summary>
    public double ShortestMatch { get; init; } = 30;
    /// <summary>From one address. Who comes anew more often has to wait.</summary>
    public int NewLinesAMinute { get; init; } = 30;
    /// <summary>From one address, too.</summary>
    public int NewAccountsAnHour { get; init; } = 60;
}
