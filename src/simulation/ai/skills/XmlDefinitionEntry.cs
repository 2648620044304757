namespace Simulation;

/// One condition of a skill event.
public sealed partial class XmlDefinitionEntry
{
    public SkillConditionType conditionType;
    public string name = "";
    public string comment = "";
    public int row;
    public FloatColor color;
    public string colorText = "";

    /// As written, and taken apart; null when nothing is.
    public string? strValue;
    public int[]? values;

    /// The areas in `values`, and the same areas of the other half. Made when first needed.
    public PitchZoneFlags[]? areaMasks;
}
