namespace Simulation;

/// <summary>A buff and what it changes: entry i of each list belongs to the i-th stat that it changes.</summary>
public sealed class BuffRecord : TimedRecord
{
    public int buffId;
    public int buffType;
    /// <summary>Maximum value of `stackCount`. 0: the buff does not stack.</summary>
    public int maxStack;
    public int groupId;
    /// <summary>How many buffs of its group can be active at the same time.</summary>
    public int groupStack;
    public int groupPriority;
    public int stackCount;

    /// <summary>The player and the skill that gave the buff.</summary>
    public int sourcePlayerId;
    public string sourcePlayerName = "";
    public int sourceSkillId;
    /// <summary>Text key of the skill's name.</summary>
    public string sourceTag = "";
    public int sourceTeamIndex;

    public readonly List<int> propertyIds = [];
    public readonly List<int> propertyNums = [];
    public readonly List<int> propertyValues = [];
    public readonly List<int> propertyTypes = [];

    /// <summary>Identifies a buff by its id, the player who gave it, and his team. Unambiguous, since all buff ids have three
    /// digits and team indexes have one.</summary>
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
