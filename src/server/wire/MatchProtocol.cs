namespace Server;

/// <summary>The few numbers of the game's match that the server has to know. `MatchProtocolTests` compares them with the
/// game.</summary>
public static class MatchProtocol
{
    /// <summary>Duration of a match step, in ms.</summary>
    public const int StepDuration = 10;
    /// <summary>Number of successive match steps that use the same input.</summary>
    public const int StepsPerInput = 3;
    /// <summary>Number of inputs that a game may predict, in order to play ahead of the server.</summary>
    public const int MaxPredictedInputs = 3;

    public const int PlayersPerTeam = 11;
    /// <summary>Number of checksums in a `MessageId.Verify` from a game: one for each player on the pitch, then that of the
    /// ball.</summary>
    public const int ChecksumsInReport = 2 * PlayersPerTeam + 1;

    // Events in a `MessageId.Event`, with the codes of the game's `MatchEventCode`. The server ignores all others.
    public const int TimeOutBegins = 1, GivenUp = 7, ReplayBegins = 8;

    // How a match has ended for the client that gets a `MessageId.Result`, as in the game's `MatchEndType`.
    public const int CalledOff = 0, Played = 1, GaveUp = 2, OpponentGaveUp = 3;
}
