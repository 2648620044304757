namespace Simulation;

/// What scripts are told about a match: the first number of "MatchEventNotify".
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
    /// The clock shows 30 or 60 minutes.
    MinuteMark = 13,
}
