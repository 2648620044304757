namespace Simulation;

/// <summary>How a story match differs from an ordinary one: where it starts, with which score, and how hard it is.</summary>
public sealed class StoryMatchConfig
{
    /// <summary>AI level in challenges, in percent.</summary>
    public int Difficult { get; init; }
    /// <summary>Minute at which the match ends early; 0: it does not.</summary>
    public int EndTime { get; init; }
    public int[] InitScore { get; init; } = [0, 0];
    /// <summary>Scorers of the goals in `InitScore`. `PC` stands for the user's team, `NPC` for the opponents. A scorer is a
    /// line-up slot counted from 1, or `StoryMatchDirector.OwnPlayerSlot`.</summary>
    public int[] PCGoalScorer { get; init; } = [0, 0];
    public int[] PCGoalTime { get; init; } = [0, 0];
    public int[] NPCGoalScorer { get; init; } = [0, 0];
    public int[] NPCGoalTime { get; init; } = [0, 0];

    public int StartMinute { get; init; }
    /// <summary>Team that takes the first restart: 0 the user's, above 0 the opponents, -1 the one that would kick off in this
    /// half.</summary>
    public int StartSide { get; init; } = -1;
    /// <summary>First restart: 1 kick-off, 2 throw-in, 3 corner, 4 penalty, 5 free kick, 6 goal kick.</summary>
    public int StartRestartType { get; init; } = 1;
    /// <summary>Line-up slot of the taker; 0: chosen as usual.</summary>
    public int StartTakerPosition { get; init; }
    /// <summary>Position of a free kick in metres from the centre spot: towards the goal that the user attacks, and across the
    /// pitch.</summary>
    public int[]? FreeKickSpot { get; init; }

    /// <summary>Up to three tasks.</summary>
    public IReadOnlyList<Config.RPMatchTaskDefine> TaskDefines { get; init; } = [];
    /// <summary>Above 0: completed tasks have a golden icon.</summary>
    public int GoldTaskIcon { get; init; }
    /// <summary>When the scene ends: 1 by goal difference, 2 when the attack is over, 3 by goals of the user's own player.
    /// `FinishParameter` holds the comparison (1: more than, 2: equal to, otherwise less than) and the value to compare
    /// with.</summary>
    public int FinishCondition { get; init; }
    public int[] FinishParameter { get; init; } = [];
    /// <summary>When to check whether the user has failed: 1 from a given minute on, 2 when the attack is over, 3 in either case.
    /// The user has failed if the comparison in `BackParameter` is true. It holds the minute (not for 2), comparison and value as
    /// in `FinishParameter`, and what to compare: 0 goals of the team, 1 goals of the user's own player.</summary>
    public int BackCondition { get; init; }
    public int[] BackParameter { get; init; } = [];
    /// <summary>When the user may skip the rest of the match: 1 depending on the goal difference, 2 from a given minute on, 3
    /// when all tasks are completed. `SkipParameter` holds the comparison and its value for 1, the minute for 2.</summary>
    public int SkipCondition { get; init; }
    public int[] SkipParameter { get; init; } = [];
    public bool UseFunctionSkipMatch { get; init; }
    public bool FunctionSkipUnlocked { get; init; }
    public int SkipMatchSeconds { get; init; }

    public int SkipType { get; init; }
    public bool ReduceDifficulty { get; init; }
    public bool BecomeEasy { get; init; }
    public bool BecomeHard { get; init; }
}
