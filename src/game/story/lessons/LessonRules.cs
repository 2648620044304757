using Simulation;

namespace Game;

/// <summary>What holds whoever teaches: a lesson of several scenes, or the coach in a timeline.</summary>
static class LessonRules
{
    /// <summary>After so many failures the next step comes all the same.</summary>
    internal const int Tries = 3;
    /// <summary>Seconds: who has touched anything is not waited for any longer.</summary>
    internal const float Patience = 8;
    /// <summary>In ms.</summary>
    const ulong lostAfter = 900;

    /// <summary>This side has taken the ball, and keeps it.</summary>
    internal static bool HasTakenBall(MatchSimulation match, int side)
    {
        MatchTeam team = match.GetTeam(side)!;
        return match.GetPossessionTeamIndex() == side && team.CanPlayBall()
            && team.GetBallHolderTime() + lostAfter < match.GetMatchTimeMs();
    }
}
