namespace Simulation;

/// <summary>How a match of a story differs from an ordinary one: where it starts, with which score, and how hard it is.</summary>
public sealed partial class StoryMatchConfig
{
    /// <summary>Strength of the computer's players in challenges.</summary>
    public int Difficult { get; init; }
    /// <summary>Minute at which the match is cut off; 0: it is not.</summary>
    public int EndTime { get; init; }
    public int[] InitScore { get; init; } = [0, 0];
    /// <summary>Who scored those goals and when: 99 is the user's own footballer, any other number a place in the line-up from
    /// 1.</summary>
    public int[] PCGoalScorer { get; init; } = [0, 0];
    public int[] PCGoalTime { get; init; } = [0, 0];
    public int[] NPCGoalScorer { get; init; } = [0, 0];
    public int[] NPCGoalTime { get; init; } = [0, 0];

    public int StartMinute { get; init; }
    /// <summary>Who takes the first restart: -1 as the minute says, 0 the user's side, else the other.</summary>
    public int StartSide { get; init; } = -1;
    /// <summary>1 kick-off, 2 throw-in, 3 corner, 4 penalty, 5 free kick, 6 goal kick.</summary>
    public int StartRestartType { get; init; } = 1;
    /// <summary>Place in the formation of the taker; 0: chosen as usual.</summary>
    public int StartTakerPosition { get; init; }
    /// <summary>Column and row of the pitch grid.</summary>
    public int[]? FreeKickSpot { get; init; }

    /// <summary>What is asked for, three things at most.</summary>
    public IReadOnlyList<Config.RPMatchTaskDefine> TaskDefines { get; init; } = [];
    /// <summary>More than 0: tasks that are done shine in gold.</summary>
    public int GoldTaskIcon { get; init; }
    /// <summary>When the scene is over: 1 goal difference, 2 the attack is over, 3 goals of the user's own footballer. With a
    /// comparison (1 more than, 2 just as many, else fewer) and what is compared with.</summary>
    public int FinishCondition { get; init; }
    public int[] FinishParameter { get; init; } = [];
    /// <summary>When it has failed: 1 from a minute on, 2 when the attack is over, 3 either. Minute (not for 2), comparison,
    /// value, and what is measured: 0 goals of the side, 1 of the own footballer.</summary>
    public int BackCondition { get; init; }
    public int[] BackParameter { get; init; } = [];
    /// <summary>When the rest may be skipped: 1 goal difference, 2 from a minute on, 3 all tasks done.</summary>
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
