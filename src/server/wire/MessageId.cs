namespace Server;

/// <summary>IDs of the messages between game and server. Those for the club begin at 1000.</summary>
public static class MessageId
{
    // The match
    public const int Input = 105, Inputs = 106, GoOn = 107, Verify = 108;
    // The connection
    public const int Ping = 200, UdpAnswer = 203, UdpEndpoint = 204, MatchOver = 205;
    // Signing in
    public const int SignIn = 301, Ticket = 302, Enter = 303, Entered = 304, Time = 305;
    // Two players and their match
    public const int Invite = 401, Answer = 402, Match = 403, Loading = 404, KickOff = 405, TimeOut = 406, TimeOutOver = 407,
        Event = 408, Result = 409, Record = 410, Rival = 411, Help = 412;
    // The club
    public const int LoadClub = 1001, SaveClub = 1002, Friends = 1003, AddFriend = 1004, RemoveFriend = 1006;
    /// <summary>A log line for the server's operator.</summary>
    public const int Log = 65481;
}
