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

    public void CopyFrom(TimedRecord source)
    {
        startTime = source.startTime;
        stopTime = source.stopTime;
        endTime = source.endTime;
        duration = source.duration;
        periodLimit = source.periodLimit;
        source.turnLimit.CopyTo(turnLimit, 0);
        source.turnStart.CopyTo(turnStart, 0);
        scaleMode = source.scaleMode;
        scaleValue = source.scaleValue;
    }
}

/// <summary>A buff and what it changes: entry i of each list belongs to the i-th statistic.</summary>
public sealed class BuffRecord : TimedRecord
{
    public int buffId;
    public int buffType;
    public int groupId;
    public int groupPriority;
    public int stackCount;
    public readonly List<int> propertyIds = [];
    public readonly List<int> propertyNums = [];
    public readonly List<int> propertyValues = [];
    public readonly List<int> propertyTypes = [];

    public override void Reset()
    {
        buffId = buffType = groupId = groupPriority = stackCount = 0;
        propertyIds.Clear();
        propertyNums.Clear();
        propertyValues.Clear();
        propertyTypes.Clear();
        base.Reset();
    }

    public void CopyFrom(BuffRecord source)
    {
        base.CopyFrom(source);
        buffId = source.buffId;
        buffType = source.buffType;
        groupId = source.groupId;
        groupPriority = source.groupPriority;
        stackCount = source.stackCount;
        source.propertyIds.CopyInto(propertyIds);
        source.propertyNums.CopyInto(propertyNums);
        source.propertyValues.CopyInto(propertyValues);
        source.propertyTypes.CopyInto(propertyTypes);
    }
}
