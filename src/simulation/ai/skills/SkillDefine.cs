namespace Simulation;

/// <summary>One event of a skill, technique or team strategy, as its file has it: when it may happen and what it does.</summary>
public sealed partial class SkillDefine : IComparable<SkillDefine>
{
    /// <summary>The kind of match event that fires it.</summary>
    public int ID;
    public string Name = "";
    public string Comment = "";

    /// <summary>Its place in the file.</summary>
    public int Order;

    /// <summary>How often it may happen.</summary>
    public int EventDoCount = 1;
    public bool HasIsActiveCondition;
    public int ActiveStartTiming;
    public int PreEvent;
    public int OutEvent;

    /// <summary>Null when there are none.</summary>
    public List<SkillEffectDefine>? Actions;
    public List<XmlDefinitionEntry>? Conditions;

    public int CompareTo(SkillDefine? other) => other == null ? 1 : Order.CompareTo(other.Order);
}

/// <summary>How an event has gone in this match. Times in ms of live play.</summary>
public struct SkillEventState()
{
    public bool Enabled = true;
    public int DoCount;
    public ulong FirstDoTime;
    public ulong LastDoTime;
}

/// <summary>One thing that a skill event does.</summary>
public sealed partial class SkillEffectDefine
{
    public int ID;
    public string Name = "";
    public string Comment = "";
    public int Row;
    public FloatColor Color;
    public string ColorText = "";
    public string ActionValueText = "";
    public int[]? ActionValues;

    /// <summary>"Value1" to "Value4", as written and taken apart.</summary>
    public readonly string[] ValueTexts = ["", "", "", ""];
    public readonly int[]?[] Values = new int[]?[4];
    public string OnEventDoCountText = "";
    public int OnEventDoCount;
}
