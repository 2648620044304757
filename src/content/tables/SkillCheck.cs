using System.Xml;
using System.Xml.Linq;
using Simulation;

namespace Content;

/// <summary>Checks that each skill and technique has a skill file that the match can load.</summary>
static class SkillCheck
{
    /// <summary>ID of the action that applies buffs to a player.</summary>
    const string buffAction = "32";

    public static void Check(Config.Table table, IReadOnlyDictionary<string, string> files, Faults faults)
    {
        HashSet<string> wanted =
        [
            .. table.PlayerSkillList.Select(row => $"SkillEvent_{row.ID}.xml"),
            .. table.PlayerTechList.Select(row => $"TechEvent_{row.ID}.xml"),
            .. table.TeamStrategySkill.Select(row => $"TeamStrategy_{row.ID}.xml"),
        ];
        foreach (string file in wanted.Except(files.Keys)) faults.Add($"skills/{file} is missing");
        foreach (string file in files.Keys.Except(wanted)) faults.Add($"skills/{file}: no table has this skill");
        foreach ((string file, string text) in files) CheckFile(table, $"skills/{file}", text, faults);
    }

    static void CheckFile(Config.Table table, string place, string text, Faults faults)
    {
        XElement root;
        try
        {
            root = XDocument.Parse(text).Root!;
        }
        catch (XmlException fault)
        {
            faults.Add($"{place}: {fault.Message}");
            return;
        }
        foreach (XElement element in root.Descendants())
        {
            string[] needed = element.Name.LocalName switch
            {
                "Event" => ["ID", "Name", "Comment"],
                "Action" or "Condition" => ["ID", "Name", "Comment", "Color"],
                _ => [],
            };
            string name = $"{element.Name} {element.Attribute("Name")?.Value}";
            foreach (string attribute in needed)
                faults.Expect(element.Attribute(attribute) != null, $"{place}: {name} needs {attribute}");
            Enum? meaning = element.Name.LocalName switch
            {
                "Action" => Meaning<SkillBehaviourKind>(element),
                "Condition" => Meaning<SkillConditionType>(element),
                _ => null,
            };
            faults.Expect(meaning == null || meaning.ToString() == element.Attribute("Name")?.Value,
                $"{place}: {name} has the ID of {meaning}");
            faults.Expect(element.Attribute("PreEvent")?.Value != "0", $"{place}: PreEvent must not be 0");
            if (element.Name == "Action" && element.Attribute("ID")?.Value == buffAction)
                foreach (string buff in (element.Attribute("ActionValue")?.Value ?? "").Split('|'))
                    faults.Expect(table.PlayerBuff.Exists(row => row.ID.ToString() == buff), $"{place}: there is no buff {buff}");
        }
        CheckCircles(place, root, faults);
    }

    /// <summary>The kind that the ID stands for. The match reads the ID and people read the name, so the two must
    /// agree.</summary>
    static Enum? Meaning<T>(XElement element) where T : struct, Enum =>
        Enum.TryParse(element.Attribute("ID")?.Value, out T kind) ? kind : null;

    /// <summary>An event that triggers itself again, directly or through others, would fire forever.</summary>
    static void CheckCircles(string place, XElement root, Faults faults)
    {
        ILookup<string?, string?> next = root.Descendants("Event").ToLookup(
            element => element.Attribute("ID")?.Value, element => element.Element("OutEvent")?.Attribute("OutEvent")?.Value);
        foreach (string? start in next.Select(group => group.Key))
        {
            HashSet<string?> reached = [];
            Queue<string?> open = new(next[start]);
            while (open.TryDequeue(out string? kind))
                if (kind != null && reached.Add(kind))
                    foreach (string? further in next[kind]) open.Enqueue(further);
            faults.Expect(!reached.Contains(start), $"{place}: event {start} leads back to itself");
        }
    }
}
