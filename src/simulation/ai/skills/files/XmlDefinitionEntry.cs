namespace Simulation;

/// <summary>One condition of a skill event.</summary>
public sealed partial class XmlDefinitionEntry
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
