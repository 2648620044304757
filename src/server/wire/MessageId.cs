namespace Server;

/// <summary>IDs of the messages between game and server. Each comment says what a message from the game contains, and what one
/// from the server contains. Braces contain the fields of a JSON object; `ServerMessage.lua` has the types of those that the game
/// receives.</summary>
public static class MessageId
{
    // The match, often over UDP

    /// <summary>From the game: latest step, `InputBits`, who plays (0: the computer, 1: the player, -1: as before), and for every
    /// 100 ms of the match a check byte, see `DesyncDetector`.</summary>
    public const int Input = 105;
    /// <summary>From the server: for both players, `InputBits` and who plays.</summary>
    public const int Inputs = 106;
    /// <summary>From the game: the goal replay was watched. From the server: play continues with the next batch.</summary>
    public const int GoOn = 107;
    /// <summary>From the game: a step and its checksums. From the server: the clients have diverged, so this one continues
    /// alone.</summary>
    public const int Verify = 108;

    // The connection

    /// <summary>From the game: a timestamp, which the server returns.</summary>
    public const int Ping = 200;
    /// <summary>From the game: it can send over UDP. From the server: 1 if UDP will be used, otherwise 0.</summary>
    public const int UdpAnswer = 203;
    /// <summary>From the server: where to send datagrams, see `ClientTransport.SendEndpoint`.</summary>
    public const int UdpEndpoint = 204;
    /// <summary>From the server: there will be no more datagrams.</summary>
    public const int MatchOver = 205;

    // Signing in: the first connection is only for the ticket

    /// <summary>From the game: { secret, version, content }, the last one is a checksum of its files.</summary>
    public const int SignIn = 301;
    /// <summary>From the server: { user, code, ticket, key, port } or { error }.</summary>
    public const int Ticket = 302;
    /// <summary>From the game: { ticket, host }.</summary>
    public const int Enter = 303;
    /// <summary>From the server: { user }, and { match } if one is still running.</summary>
    public const int Entered = 304;
    /// <summary>From the game: { c }, its time in ms. From the server: { s, c, zone }, with its own time and time zone.</summary>
    public const int Time = 305;

    // Two players and their match. `auto`: whether the computer plays for a player who does nothing

    /// <summary>From the game: { user, lineup, auto }. From the server: { user, name, crest } of the host.</summary>
    public const int Invite = 401;
    /// <summary>From the game: { user, yes, lineup, auto, busy }. From the server: { user, yes, busy, expired }. `busy`: the
    /// invited player is in a match. `expired`: the player who gets this has accepted too late.</summary>
    public const int Answer = 402;
    /// <summary>From the server: { match, side, seed, define, lineups, auto, own, rival, back }. `auto` is that of the opponent,
    /// `own` that of the player. `back`: the match is already running.</summary>
    public const int Match = 403;
    /// <summary>From the game: { mark, sum }, with the loading progress in percent and, at 100, the match's checksum. From the
    /// server: { mark }, the opponent's progress.</summary>
    public const int Loading = 404;
    /// <summary>From the server: { }, both have loaded the match.</summary>
    public const int KickOff = 405;
    /// <summary>From the game: { }, requests a time-out. From the server: { type, side, time }, in ms of match time.</summary>
    public const int TimeOut = 406;
    /// <summary>From the game: { }, the player wants to continue.</summary>
    public const int TimeOutOver = 407;
    /// <summary>From the game: { code, ms }, with the game's `MatchEventCode`.</summary>
    public const int Event = 408;
    /// <summary>From the game: { goals, kind }. From the server: { goals, winner, counts, kind, why }, and { seed, side, rival }
    /// if the player has missed the end.</summary>
    public const int Result = 409;
    /// <summary>From the server: see `MatchStream.GetRecord`.</summary>
    public const int Record = 410;
    /// <summary>From the server: { state, wait }. `state` is 1 if the opponent is away, `wait` the seconds until the match is
    /// called off.</summary>
    public const int Rival = 411;
    /// <summary>Changes `auto` during the match. From the game: { auto }. From the server: { auto, side, time }, in ms of match
    /// time.</summary>
    public const int Help = 412;

    // The club and its friends

    /// <summary>From the game: { }. From the server: { rev, club }, or { } if there is none.</summary>
    public const int LoadClub = 1001;
    /// <summary>From the game: { rev, club }. From the server: { rev }, or the stored { rev, club } if that is newer.</summary>
    public const int SaveClub = 1002;
    /// <summary>From the game: { }. From the server: { code, friends, asks }, each time something changes. `asks`: players whose
    /// friend requests are open.</summary>
    public const int Friends = 1003;
    /// <summary>From the game: { code }, or { user } to accept a request. From the server: { ok, asks, refused, full }. `asks`: a
    /// new request has been sent. `refused`: the player has recently declined one. `full`: the player has too many open
    /// ones.</summary>
    public const int AddFriend = 1004;
    /// <summary>From the game: { user }.</summary>
    public const int RemoveFriend = 1006;

    /// <summary>From the game: a log line for the server's operator, after its kind and length.</summary>
    public const int Log = 65481;
}
