namespace Server;

/// <summary>IDs of the messages between game and server. Each comment lists the content that the game sends, then that of the
/// server. Braces contain the fields of a JSON object; `ServerMessage.lua` has the types of those that the game
/// receives.</summary>
public static class MessageId
{
    // The match, often over UDP

    /// <summary>Game: latest step, `InputBits`, who plays (0: the computer, 1: the player, -1: as before), and for every 100 ms
    /// of the match a check byte, see `DesyncDetector`.</summary>
    public const int Input = 105;
    /// <summary>Server: for both players, `InputBits` and who plays.</summary>
    public const int Inputs = 106;
    /// <summary>Game: the goal replay was watched. Server: play continues with the next batch.</summary>
    public const int GoOn = 107;
    /// <summary>Game: a step and its checksums. Server: the clients have diverged, so this one continues alone.</summary>
    public const int Verify = 108;

    // The connection

    /// <summary>Game: a timestamp, which the server returns.</summary>
    public const int Ping = 200;
    /// <summary>Game: it can send over UDP. Server: 1 if UDP will be used, otherwise 0.</summary>
    public const int UdpAnswer = 203;
    /// <summary>Server: where to send datagrams, see `ClientTransport.SendEndpoint`.</summary>
    public const int UdpEndpoint = 204;
    /// <summary>Server: there will be no more datagrams.</summary>
    public const int MatchOver = 205;

    // Signing in: the first connection is only for the ticket

    /// <summary>Game: { secret, version, content }, the last one is a checksum of its files.</summary>
    public const int SignIn = 301;
    /// <summary>Server: { user, code, ticket, key, port } or { error }.</summary>
    public const int Ticket = 302;
    /// <summary>Game: { ticket, host }.</summary>
    public const int Enter = 303;
    /// <summary>Server: { user }, and { match } if one is still running.</summary>
    public const int Entered = 304;
    /// <summary>Game: { c }, its time in ms. Server: { s, c, zone }, with its own time and time zone.</summary>
    public const int Time = 305;

    // Two players and their match. `auto`: whether the computer plays for a player who does nothing

    /// <summary>Game: { user, lineup, auto }. Server: { user, name, crest } of the host.</summary>
    public const int Invite = 401;
    /// <summary>Game: { user, yes, lineup, auto }. Server: { user, yes }.</summary>
    public const int Answer = 402;
    /// <summary>Server: { match, side, seed, define, lineups, auto, own, rival, back }. `auto` is that of the opponent, `own`
    /// that of the player. `back`: the match is already running.</summary>
    public const int Match = 403;
    /// <summary>Game: { mark, sum }, with the loading progress in percent and, at 100, the match's checksum. Server: { mark },
    /// the opponent's progress.</summary>
    public const int Loading = 404;
    /// <summary>Server: { }, both have loaded the match.</summary>
    public const int KickOff = 405;
    /// <summary>Game: { }, requests a time-out. Server: { type, side, time }, in ms of match time.</summary>
    public const int TimeOut = 406;
    /// <summary>Game: { }, the player wants to continue.</summary>
    public const int TimeOutOver = 407;
    /// <summary>Game: { code, ms }, with the game's `MatchEventCode`.</summary>
    public const int Event = 408;
    /// <summary>Game: { goals, kind }. Server: { goals, winner, counts, kind, why }, and { seed, side, rival } if the player has
    /// missed the end.</summary>
    public const int Result = 409;
    /// <summary>Server: see `MatchStream.GetRecord`.</summary>
    public const int Record = 410;
    /// <summary>Server: { state, wait }. `state` is 1 if the opponent is away, `wait` the seconds until the match is called
    /// off.</summary>
    public const int Rival = 411;
    /// <summary>Changes `auto` during the match. Game: { auto }. Server: { auto, side, time }, in ms of match time.</summary>
    public const int Help = 412;

    // The club and its friends

    /// <summary>Game: { }. Server: { rev, club }, or { } if there is none.</summary>
    public const int LoadClub = 1001;
    /// <summary>Game: { rev, club }. Server: { rev }, or the stored { rev, club } if that is newer.</summary>
    public const int SaveClub = 1002;
    /// <summary>Game: { }. Server: { code, friends, asks }, each time something changes. `asks`: players whose friend requests
    /// are open.</summary>
    public const int Friends = 1003;
    /// <summary>Game: { code }, or { user } to accept a request. Server: { ok, asks, refused, full }. `asks`: a new request has
    /// been sent. `refused`: the player has recently declined one. `full`: the player has too many open ones.</summary>
    public const int AddFriend = 1004;
    /// <summary>Game: { user }.</summary>
    public const int RemoveFriend = 1006;

    /// <summary>Game: a log line for the server's operator, after its kind and length.</summary>
    public const int Log = 65481;
}
