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

/// <summary>How play restarts.</summary>
public enum SetPieceType
{
    None = 0,
    KickOff = 1,
    GoalKick = 2,
    FreeKick = 3,
    Corner = 4,
    ThrowIn = 5,
    Penalty = 6,
    /// <summary>Players are placed for a lesson.</summary>
    Tutorial = 7,
    /// <summary>Players stand where a recording puts them.</summary>
    Recording = 8,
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

public enum BallTouchKind
{
    IntentionalKicked = 0,
    IntentionalNonkicked = 1,
    Accidental = 2,
    None = 3,
    Size = 4,
}

public enum OfficialType
{
    e_OfficialType_Referee = 0,
    e_OfficialType_Linesman = 1,
}

/// <summary>Task of the user in a lesson.</summary>
public enum TutorialCheckType
{
    None = 0,
    Position = 1,
    ShortPass = 2,
    HighPass = 3,
    LongPass = 4,
    Shoot = 5,
}
