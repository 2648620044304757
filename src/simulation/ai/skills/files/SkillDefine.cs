namespace Simulation;

/// <summary>An event of a skill, technique or team strategy, as its file defines it: when it can fire and what it does.</summary>
public sealed class SkillDefine : IComparable<SkillDefine>
{
    /// <summary>The `MatchEventKind` that triggers the event.</summary>
    public int ID;
    public string Name = "";
    public string Comment = "";

    /// <summary>Position of the event in the file.</summary>
    public int Order;

    /// <summary>How often the event can fire.</summary>
    public int EventDoCount = 1;
    public bool HasIsActiveCondition;
    public int ActiveStartTiming;
    public int PreEvent;
    public int OutEvent;

    public List<SkillEffectDefine>? Actions;
    public List<XmlDefinitionEntry>? Conditions;

    public int CompareTo(SkillDefine? other) => other == null ? 1 : Order.CompareTo(other.Order);
}

/// <summary>How often and when an event has fired in this match. Times in ms of live play.</summary>
public struct SkillEventState()
{
    public bool Enabled = true;
    public int DoCount;
    public ulong FirstDoTime;
    public ulong LastDoTime;
}

/// <summary>An action of a skill event.</summary>
public sealed class SkillEffectDefine
{
    public int ID;
    public string Name = "";
    public string Comment = "";
    public int Row;
    public FloatColor Color;
    public string ColorText = "";
    public string ActionValueText = "";
    public int[]? ActionValues;

    /// <summary>The attributes "Value1" to "Value4": the original texts and their parsed numbers.</summary>
    public readonly string[] ValueTexts = ["", "", "", ""];
    public readonly int[]?[] Values = new int[]?[4];
    public string OnEventDoCountText = "";
    public int OnEventDoCount;
}

/// <summary>One condition of a skill event.</summary>
public sealed class XmlDefinitionEntry
{
    public SkillConditionType conditionType;
    public string name = "";
    public string comment = "";
    public int row;
    public FloatColor color;
    public string colorText = "";

    /// <summary>The original text and its parsed numbers, null if there is none.</summary>
    public string? strValue;
    public int[]? values;

    /// <summary>The areas in `values`, and the corresponding areas of the other half. Set when the events are loaded.</summary>
    public PitchZoneFlags[]? areaMasks;
}
