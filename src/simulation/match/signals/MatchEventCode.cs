namespace Simulation;

/// <summary>Events of a match that scripts receive as the first argument of `MatchEventNotify`.</summary>
public enum MatchEventCode
{
    PauseBegins = 1,
    Injury = 2,
    YellowCard = 4,
    RedCard = 5,
    MatchEnds = 6,
    GivenUp = 7,
    ReplayBegins = 8,
    ReplayEnds = 9,
    RestartBegins = 11,
    RestartTaken = 12,
    /// <summary>The clock shows 30 or 60 minutes.</summary>
    MinuteMark = 13,
}
