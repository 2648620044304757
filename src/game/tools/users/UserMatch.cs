using Simulation;

namespace Game;

/// <summary>Creates matches for a simulated user, whose team depends on whether the seed is odd or even.</summary>
static class UserMatch
{
    public static MatchSimulation Begin(int seed, int level) =>
        Create((uint)seed, options => options with { UserSide = seed % 2, AILevel = level });

    /// <summary>Creates a match that begins with a set piece in its 60th minute, for or against the user.</summary>
    public static MatchSimulation BeginWith(SetPieceType kind, bool forUser, int seed, int level, int[]? freeKickSpot = null)
    {
        // Neighbouring seeds start with similar random numbers.
        const int seedDistance = 104729;
        return Create((uint)(seed * seedDistance), options => options with
        {
            UserSide = seed % 2,
            IsRolePlay = true,
            AILevel = level,
            MatchBG = new()
            {
                StartMinute = 60, StartSide = forUser ? 0 : 1, StartRestartType = SetPieceTakers.GetStoryRestartType(kind),
                FreeKickSpot = freeKickSpot,
            },
        });
    }

    static MatchSimulation Create(uint seed, Func<MatchOptions, MatchOptions> change)
    {
        GameContent content = GameContent.Instance;
        return new(change(content.Options(seed)), content.LineUp("redmoor"), content.LineUp("bluehaven"));
    }
}
