using Simulation;

namespace Game;

/// What holds whoever teaches: a lesson of several scenes, or the coach in a timeline.
static class LessonRules
{
    /// After so many failures the next step comes all the same.
    internal const int Tries = 3;
    /// Seconds: who has touched anything is not waited for any longer.
    internal const float Patience = 8;
    /// In ms.
    const ulong lostAfter = 900;

    /// This side has taken the ball, and keeps it.
    internal static bool HasTakenBall(MatchSimulation match, int side)
    {
        MatchTeam team = match.GetTeam(side)!;
        return match.GetPossessionTeamIndex() == side && team.CanPlayBall()
            && team.GetBallHolderTime() + lostAfter < match.GetMatchTimeMs();
    }
}
