using Simulation;

namespace Game;

/// <summary>Rules shared by lessons with several scenes and by timelines with a coach.</summary>
static class LessonRules
{
    /// <summary>Number of failures after which the lesson continues anyway.</summary>
    internal const int MaxFailures = 3;
    /// <summary>Seconds for which the lesson waits for the right input once the user has pressed something. Before that, it waits
    /// without limit.</summary>
    internal const float Patience = 8;
    /// <summary>Seconds for which a text is shown at least, whatever the user presses.</summary>
    internal const float MinReadingTime = 1;
    /// <summary>Time in ms for which a team must have had the ball before it counts as won.</summary>
    const ulong minPossession = 900;

    /// <summary>Whether a player of this team has the ball, and the opponents have not just played it.</summary>
    internal static bool IsInControl(MatchSimulation match, int side) =>
        match.GetPossessionPlayer()?.GetTeamIndex() == side && match.GetControlSide() != 1 - side;

    /// <summary>Whether this team has won the ball and kept it.</summary>
    internal static bool HasTakenBall(MatchSimulation match, int side)
    {
        MatchTeam team = match.GetTeam(side)!;
        return match.GetPossessionTeamIndex() == side && team.CanPlayBall()
            && team.GetBallHolderTime() + minPossession < match.GetMatchTimeMs();
    }
}
