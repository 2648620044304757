namespace Simulation;

/// One event of a skill, technique or team strategy: when it may happen and what it does.
public sealed partial class SkillDefine : IComparable<SkillDefine>
{
    /// The kind of match event that fires it.
    public int ID;
    public string Name = "";
    public string Comment = "";

    /// Its place in the file.
    public int Order;

    /// How often it may happen.
    public int EventDoCount = 1;
    public bool HasIsActiveCondition;
    public int ActiveStartTiming;
    public int PreEvent;
    public int OutEvent;

    /// Null when there are none.
    public List<SkillEffectDefine>? Actions;
    public List<XmlDefinitionEntry>? Conditions;

    // How it has gone in this match; times in ms of live play.
    public bool Enabled = true;
    public int DoCount;
    public ulong FirstDoTime;
    public ulong LastDoTime;

    public int CompareTo(SkillDefine? other) => other == null ? 1 : Order.CompareTo(other.Order);

    public void Reset()
    {
        DoCount = 0;
        Enabled = true;
        FirstDoTime = LastDoTime = 0;
    }
}

/// One thing that a skill event does.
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

    /// "Value1" to "Value4", as written and taken apart.
    public readonly string[] ValueTexts = ["", "", "", ""];
    public readonly int[]?[] Values = new int[]?[4];
    public string OnEventDoCountText = "";
    public int OnEventDoCount;
}
