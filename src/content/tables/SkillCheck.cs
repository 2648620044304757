/*
 * Compares the skill files with the tables in both directions, then examines the XML of each file.
 * `Check` collects all findings in `faults` instead of throwing, so one bad file does not hide
 * errors in others. `CheckFile` tests attributes, IDs and buffs element by element, then lets
 * `CheckCycles` follow the links between events.
 */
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
        // These name patterns are the only link between a table row and its file.
        HashSet<string> expected =
        [
            .. table.PlayerSkillList.Select(row => $"SkillEvent_{row.ID}.xml"),
            .. table.PlayerTechList.Select(row => $"TechEvent_{row.ID}.xml"),
            .. table.TeamStrategySkill.Select(row => $"TeamStrategy_{row.ID}.xml"),
        ];
        foreach (string file in expected.Except(files.Keys)) faults.Add($"skills/{file} is missing");
        foreach (string file in files.Keys.Except(expected)) faults.Add($"skills/{file}: no table has this skill");
        // Includes files that no table expects, so their contents are checked too.
        foreach ((string file, string text) in files) CheckFile(table, $"skills/{file}", text, faults);
    }

    static void CheckFile(Config.Table table, string location, string text, Faults faults)
    {
        XElement root;
        try
        {
            root = XDocument.Parse(text).Root!;
        }
        catch (XmlException fault)
        {
            faults.Add($"{location}: {fault.Message}");
            // Without a parsed tree, nothing else in this file can be checked.
            return;
        }
        foreach (XElement element in root.Descendants())
        {
            string[] requiredAttributes = element.Name.LocalName switch
            {
                "Event" => ["ID", "Name", "Comment"],
                "Action" or "Condition" => ["ID", "Name", "Comment", "Color"],
                _ => [],
            };
            string name = $"{element.Name} {element.Attribute("Name")?.Value}";
            foreach (string attribute in requiredAttributes)
                faults.Expect(element.Attribute(attribute) != null, $"{location}: {name} needs {attribute}");
            Enum? kind = element.Name.LocalName switch
            {
                "Action" => KindOf<SkillBehaviourKind>(element),
                "Condition" => KindOf<SkillConditionType>(element),
                _ => null,
            };
            // An ID that is missing or cannot be parsed gives null and passes here; a missing one
            // is already reported above. A number without a member in the enum still parses, but
            // its text is the number itself, such as "999", so it differs from the name and is
            // reported.
            faults.Expect(kind == null || kind.ToString() == element.Attribute("Name")?.Value,
                $"{location}: {name} has the ID of {kind}");
            faults.Expect(element.Attribute("PreEvent")?.Value != "0", $"{location}: PreEvent must not be 0");
            // "12|15" needs both buffs 12 and 15. A missing `ActionValue` counts as one empty ID,
            // which matches no buff and is reported.
            if (element.Name == "Action" && element.Attribute("ID")?.Value == buffAction)
                foreach (string buff in (element.Attribute("ActionValue")?.Value ?? "").Split('|'))
                    faults.Expect(table.PlayerBuff.Exists(row => row.ID.ToString() == buff),
                        $"{location}: there is no buff {buff}");
        }
        CheckCycles(location, root, faults);
    }

    /// <summary>Returns the kind that an element's ID stands for. The match reads the ID and people read the name, so the two
    /// must agree.</summary>
    static Enum? KindOf<T>(XElement element) where T : struct, Enum =>
        Enum.TryParse(element.Attribute("ID")?.Value, out T kind) ? kind : null;

    /// <summary>Reports events that trigger themselves again, directly or through others: they would fire forever.</summary>
    static void CheckCycles(string location, XElement root, Faults faults)
    {
        // Maps each event's ID to the IDs it triggers. Events with the same ID are combined, and
        // an unknown ID leads nowhere.
        ILookup<string?, string?> next = root.Descendants("Event").ToLookup(
            element => element.Attribute("ID")?.Value, element => element.Element("OutEvent")?.Attribute("OutEvent")?.Value);
        foreach (string? start in next.Select(group => group.Key))
        {
            // `start` is not entered beforehand, so finding it here later proves a way back. With
            // 1 to 2, 2 to 3 and 3 to 1, all three are reported; an event 4 that only leads into
            // the circle is not. Following each ID only once ends the search even in a circle.
            HashSet<string?> visited = [];
            Queue<string?> queue = new(next[start]);
            while (queue.TryDequeue(out string? kind))
                if (kind != null && visited.Add(kind))
                    foreach (string? further in next[kind]) queue.Enqueue(further);
            faults.Expect(!visited.Contains(start), $"{location}: event {start} leads back to itself");
        }
    }
}
