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

/// <summary>How a match ended. The local team loses by `MatchForceEnd` and `MatchLoseEnd`, its opponents by the two `Oppo`
/// values.</summary>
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
