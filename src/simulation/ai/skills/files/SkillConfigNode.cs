global using SkillConfigNodeKind = Simulation.EventNodeKind;

namespace Simulation;

/// <summary>Attributes that conditions and actions of a skill file have in common.</summary>
sealed class SkillConfigNode(SkillConfigNodeKind kind, string name, string comment, string color)
{
    public readonly SkillConfigNodeKind kind = kind;
    public readonly string name = name;
    public readonly string comment = comment;
    public readonly string color = color;

    /// <summary>The number of the condition or action.</summary>
    public int id;

    /// <summary>The original text and its parsed numbers, null if it is empty.</summary>
    public string value = "";
    public int[]? values;
}
