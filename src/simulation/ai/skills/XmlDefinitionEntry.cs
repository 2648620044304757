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

    /// <summary>As written, and taken apart; null when nothing is.</summary>
    public string? strValue;
    public int[]? values;

    /// <summary>The areas in `values`, and the same areas of the other half. Made when first needed.</summary>
    public PitchZoneFlags[]? areaMasks;
}
