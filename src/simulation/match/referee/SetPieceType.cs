namespace Simulation;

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
