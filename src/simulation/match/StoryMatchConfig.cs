namespace Simulation;

/// How a match of a story differs from an ordinary one: where it starts, with which score, and how hard it is.
public sealed partial class StoryMatchConfig
{
    /// Strength of the computer's players in challenges.
    public int Difficult { get; init; }
    /// Minute at which the match is cut off; 0: it is not.
    public int EndTime { get; init; }
    public int[] InitScore { get; init; } = [0, 0];
    /// Who scored those goals and when: 99 is the user's own footballer, any other number a place in the line-up from 1.
    public int[] PCGoalScorer { get; init; } = [0, 0];
    public int[] PCGoalTime { get; init; } = [0, 0];
    public int[] NPCGoalScorer { get; init; } = [0, 0];
    public int[] NPCGoalTime { get; init; } = [0, 0];

    public int StartMinute { get; init; }
    /// Who takes the first restart: -1 as the minute says, 0 the user's side, else the other.
    public int StartSide { get; init; } = -1;
    /// 1 kick-off, 2 throw-in, 3 corner, 4 penalty, 5 free kick, 6 goal kick.
    public int StartRestartType { get; init; } = 1;
    /// Place in the formation of the taker; 0: chosen as usual.
    public int StartTakerPosition { get; init; }
    /// Column and row of the pitch grid.
    public int[]? FreeKickSpot { get; init; }

    public int SkipType { get; init; }
    public bool ReduceDifficulty { get; init; }
    public bool BecomeEasy { get; init; }
    public bool BecomeHard { get; init; }
}
