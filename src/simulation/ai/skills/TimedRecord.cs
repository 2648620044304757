namespace Simulation;

/// <summary>Something in force on a player until its time, its period or its turns are over. Times in ms of live play.</summary>
public class TimedRecord : ResettableItem
{
    public ulong startTime;

    /// <summary>An effect goes when this comes; 0: not used.</summary>
    public ulong stopTime;
    public ulong endTime;

    /// <summary>0: time does not end it.</summary>
    public int duration = -1;

    /// <summary>`PreMatch`: no period ends it.</summary>
    public MatchPeriod periodLimit;

    /// <summary>Whose turns count (1 both sides', 2 the holder's, 3 the other side's; 0 and below: none) and how many.</summary>
    public readonly int[] turnLimit = [-1, 0];

    /// <summary>Turns of the holder's and of the other side when it began.</summary>
    public readonly int[] turnStart = [0, 0];

    /// <summary>How the scene object is scaled: 0 not, 1 times `scaleValue`, 2 to tenths of `scaleValue` on the ground.</summary>
    public int scaleMode;
    public int scaleValue;

    public override void Reset()
    {
        startTime = stopTime = endTime = 0;
        duration = -1;
        periodLimit = MatchPeriod.PreMatch;
        turnLimit[0] = -1;
        turnLimit[1] = turnStart[0] = turnStart[1] = 0;
        scaleMode = scaleValue = 0;
        base.Reset();
    }

    public void CopyFrom(TimedRecord source) => CopyPlan.CopyAll(source, this);
}

/// <summary>A buff and what it changes: entry i of each list belongs to the i-th statistic.</summary>
public sealed class BuffRecord : TimedRecord
{
    public int buffId;
    public int buffType;
    /// <summary>So often at once at most; 0: it does not add up.</summary>
    public int maxStack;
    public int groupId;
    /// <summary>So many of its group at once.</summary>
    public int groupStack;
    public int groupPriority;
    public int stackCount;

    /// <summary>Who gave it, and by which skill of his.</summary>
    public int sourcePlayerId;
    public string sourcePlayerName = "";
    public int sourceSkillId;
    /// <summary>Key of that skill's name.</summary>
    public string sourceTag = "";
    public int sourceTeamIndex;

    public readonly List<int> propertyIds = [];
    public readonly List<int> propertyNums = [];
    public readonly List<int> propertyValues = [];
    public readonly List<int> propertyTypes = [];

    /// <summary>Which buff, from whom, from which side: no two that are in force have the same.</summary>
    public string key => $"{buffId}{sourcePlayerId}{sourceTeamIndex}";

    public override void Reset()
    {
        buffId = buffType = maxStack = groupId = groupStack = groupPriority = stackCount = 0;
        sourcePlayerId = sourceSkillId = sourceTeamIndex = 0;
        sourcePlayerName = sourceTag = "";
        propertyIds.Clear();
        propertyNums.Clear();
        propertyValues.Clear();
        propertyTypes.Clear();
        base.Reset();
    }

    public void CopyFrom(BuffRecord source) => CopyPlan.CopyAll(source, this);
}
