namespace Simulation;

public enum MatchPeriod
{
    PreMatch = 0,
    FirstHalf = 1,
    SecondHalf = 2,
    FirstExtraTime = 3,
    SecondExtraTime = 4,
    Penalties = 5,
}

/// <summary>How a match ended. `MatchForceEnd` and `MatchLoseEnd`: the user's team has lost. The two `Oppo` values: the opponents
/// have lost.</summary>
public enum MatchEndType
{
    None = -1,
    Pause = 0,
    MatchEnd = 1,
    MatchForceEnd = 2,
    MatchOppoForceEnd = 3,
    MatchLoseEnd = 4,
    MatchOppoLoseEnd = 5,
}
