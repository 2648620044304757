using System.Globalization;
using System.Xml;

namespace Simulation;

/// <summary>Reads skill event files, and checks whether a set of pitch areas contains an area.</summary>
public static class MatchXmlDefinitions
{
    const string kSkillEventPrefix = "SkillEvent_";
    const string kTechEventPrefix = "TechEvent_";
    const string kTeamStrategyPrefix = "TeamStrategy_";

    public static string GetEventFileName(int id, EventFileKind kind)
    {
        string prefix = kind switch
        {
            EventFileKind.TeamStrategy => kTeamStrategyPrefix,
            EventFileKind.Skill => kSkillEventPrefix,
            _ => kTechEventPrefix,
        };
        return $"{prefix}{id}.xml";
    }

    /// <summary>Parses a skill file and returns its root element. Files come from a server, so they may neither define document
    /// types nor refer to other files.</summary>
    public static XmlElement LoadXmlRoot(byte[] file)
    {
        var settings = new XmlReaderSettings { DtdProcessing = DtdProcessing.Prohibit, XmlResolver = null };
        using var reader = XmlReader.Create(new MemoryStream(file), settings);
        var document = new XmlDocument { XmlResolver = null };
        document.Load(reader);
        return document.DocumentElement!;
    }

    /// <summary>Parses the events of a skill file. Returns null if there are none, or if any of them is invalid.</summary>
    public static List<SkillDefine>? ParseEvents(MatchPlayer? player, IReadOnlyList<XmlElement>? events, int skillId)
    {
        if (events == null || events.Count == 0) return null;
        var result = new List<SkillDefine>(events.Count);
        try
        {
            foreach (var element in events) result.Add(ParseEvent(player, element, result.Count, skillId));
        }
        catch (Exception error) when (error is FormatException or OverflowException)
        {
            MatchDebugLog.LogError(error.Message);
            return null;
        }
        return result;
    }

    static SkillDefine ParseEvent(MatchPlayer? player, XmlElement element, int order, int skillId)
    {
        var define = new SkillDefine
        {
            ID = Number(element, "ID"), Name = Text(element, "Name"), Comment = Text(element, "Comment"), Order = order,
        };
        foreach (XmlNode node in element.ChildNodes)
        {
            if (node is not XmlElement child) continue;
            switch (ParseNodeKind(child.Name))
            {
                case EventNodeKind.PreEvent:
                    if (child.HasAttribute("PreEvent")) define.PreEvent = Number(child, "PreEvent");
                    break;
                case EventNodeKind.OutEvent:
                    if (child.HasAttribute("OutEvent")) define.OutEvent = Number(child, "OutEvent");
                    break;
                case EventNodeKind.Action:
                    (define.Actions ??= []).Add(ParseAction(child)!);
                    break;
                case EventNodeKind.Condition:
                    var condition = ParseCondition(child)!;
                    (define.Conditions ??= []).Add(condition);
                    ApplyToEvent(condition, define, player, skillId);
                    break;
            }
        }
        return define;
    }

    /// <summary>Applies a condition that also sets a property of its event. Most conditions do not.</summary>
    static void ApplyToEvent(XmlDefinitionEntry condition, SkillDefine define, MatchPlayer? player, int skillId)
    {
        int[]? values = condition.values;
        if (condition.conditionType == SkillConditionType.IsActive)
        {
            define.HasIsActiveCondition = true;
        }
        else if (condition.conditionType == SkillConditionType.EventDoCount)
        {
            define.EventDoCount = values is { Length: > 0 }
                ? values[0]
                : throw new FormatException(
                    $"Skill {skillId}, event \"{define.Name}\": EventDoCount needs a number in StrValue.");
        }
        else if (condition.conditionType == SkillConditionType.ActiveStartTiming && player != null)
        {
            if (values?.Length == 4) define.ActiveStartTiming = SkillUtil.GetKeepTime(player, [values[1], values[2], values[3]]);
            else MatchDebugLog.Log("skill {0} ActiveStartTiming Param Error", skillId);
        }
    }

    static SkillConfigNode ReadNode(XmlElement element)
    {
        var node = new SkillConfigNode(ParseNodeKind(element.Name), Text(element, "Name"), Text(element, "Comment"),
            Text(element, "Color"))
        {
            id = Number(element, "ID"),
        };
        node.value = Optional(element, node.kind == SkillConfigNodeKind.Condition ? "StrValue" : "ActionValue") ?? "";
        node.values = ParseList(node.value);
        return node;
    }

    static XmlDefinitionEntry? ParseCondition(XmlElement? element)
    {
        if (element == null) return null;
        SkillConfigNode node = ReadNode(element);
        return new XmlDefinitionEntry
        {
            conditionType = (SkillConditionType)node.id,
            name = node.name,
            comment = node.comment,
            colorText = node.color,
            color = ParseColor(node.color),
            strValue = element.HasAttribute("StrValue") ? node.value : null,
            values = node.values,
            row = OptionalNumber(element, "Row"),
        };
    }

    static SkillEffectDefine? ParseAction(XmlElement? element)
    {
        if (element == null) return null;
        SkillConfigNode node = ReadNode(element);
        var action = new SkillEffectDefine
        {
            ID = node.id,
            Name = node.name,
            Comment = node.comment,
            ColorText = node.color,
            Color = ParseColor(node.color),
            ActionValueText = node.value,
            ActionValues = node.values,
            OnEventDoCountText = Optional(element, "OnEventDoCount") ?? "",
            OnEventDoCount = OptionalNumber(element, "OnEventDoCount"),
            Row = OptionalNumber(element, "Row"),
        };
        for (int i = 0; i < 4; i++)
        {
            string? text = Optional(element, $"Value{i + 1}");
            action.ValueTexts[i] = text ?? "";
            action.Values[i] = ParseList(text);
        }
        return action;
    }

    static EventNodeKind ParseNodeKind(string? name) => name switch
    {
        nameof(EventNodeKind.PreEvent) => EventNodeKind.PreEvent,
        nameof(EventNodeKind.OutEvent) => EventNodeKind.OutEvent,
        nameof(EventNodeKind.PreCondition) => EventNodeKind.PreCondition,
        nameof(EventNodeKind.OutCondition) => EventNodeKind.OutCondition,
        nameof(EventNodeKind.Action) => EventNodeKind.Action,
        nameof(EventNodeKind.EventParam) => EventNodeKind.EventParam,
        nameof(EventNodeKind.Condition) => EventNodeKind.Condition,
        _ => EventNodeKind.None,
    };

    /// <summary>Returns a set of pitch areas as a bit mask. Bit n - 1 stands for area n.</summary>
    public static long BuildZoneMask(IReadOnlyList<int>? zones)
    {
        long mask = 0;
        for (int i = 0; i < zones?.Count; i++) mask |= 1L << (zones[i] + 63 & 63);
        return mask;
    }

    public static bool IsZoneInMask(long mask, int zone) => (mask & 1L << (zone + 63 & 63)) > 0;

    static string? Optional(XmlElement element, string name) => element.HasAttribute(name) ? element.GetAttribute(name) : null;

    static string Text(XmlElement element, string name) =>
        Optional(element, name) ?? throw new FormatException($"<{element.Name}> needs the attribute {name}.");

    static int Number(XmlElement element, string name) => ParseNumber(element, name, Text(element, name));

    static int OptionalNumber(XmlElement element, string name)
    {
        string? text = Optional(element, name);
        return string.IsNullOrEmpty(text) ? 0 : ParseNumber(element, name, text);
    }

    static int ParseNumber(XmlElement element, string name, string text) =>
        int.TryParse(text, NumberStyles.Integer, CultureInfo.InvariantCulture, out int value)
            ? value
            : throw new FormatException($"<{element.Name}> {name}=\"{text}\" is not a whole number.");

    /// <summary>Parses "3|5". Parts that are not numbers count as 0.</summary>
    static int[]? ParseList(string? text)
    {
        if (string.IsNullOrEmpty(text)) return null;
        string[] pieces = text.Split('|');
        var values = new int[pieces.Length];
        for (int i = 0; i < pieces.Length; i++)
            _ = int.TryParse(pieces[i], NumberStyles.Integer, CultureInfo.InvariantCulture, out values[i]);
        return values;
    }

    /// <summary>Parses "255,128,0".</summary>
    static FloatColor ParseColor(string text)
    {
        string[] pieces = text.Split(',');
        Span<int> parts = stackalloc int[3];
        for (int i = 0; i < 3; i++)
            if (i >= pieces.Length || !int.TryParse(pieces[i], NumberStyles.Integer, CultureInfo.InvariantCulture, out parts[i]))
                throw new FormatException($"Color=\"{text}\" needs three whole numbers: red, green and blue.");
        return new FloatColor(parts[0] / 255f, parts[1] / 255f, parts[2] / 255f);
    }
}
