global using SkillConfigNodeKind = Simulation.EventNodeKind;

namespace Simulation;

/// <summary>What conditions and actions of a skill file say in the same way.</summary>
sealed class SkillConfigNode(SkillConfigNodeKind kind, string name, string comment, string color)
{
    public readonly SkillConfigNodeKind kind = kind;
    public readonly string name = name;
    public readonly string comment = comment;
    public readonly string color = color;

    /// <summary>Which condition or action it is.</summary>
    public int id;

    /// <summary>As written, and taken apart; null when nothing is.</summary>
    public string value = "";
    public int[]? values;
}
