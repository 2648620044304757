using System.Globalization;

namespace Content;

/// <summary>Builds the shaders and the layouts of the match's scene, with a copy of the scene for each variant, such as
/// evenings.</summary>
static class LayoutBuild
{
    public static IEnumerable<string> Sources(string content) =>
    [
        .. Directory.EnumerateFiles(Path.Combine(content, "shaders")),
        .. Directory.EnumerateFiles(Path.Combine(content, "scene", "layouts"), "*", SearchOption.AllDirectories),
        SceneVariantsFile(content),
    ];

    static string SceneVariantsFile(string content) => Path.Combine(content, "scene", "variants.txt");

    public static void Run(string content, string build)
    {
        CheckMixer(Path.Combine(content, "scene", "layouts", "mixer.txt"));
        StepOutput output = new(build, "layouts");
        Copy(Path.Combine(content, "shaders"), "shaders", ".glsl", output);
        Copy(Path.Combine(content, "scene", "layouts"), "", ".txt", output);
        output.DeleteStale();
        WriteSceneVariants(SceneVariantsFile(content), Path.Combine(build, "SceneBattle_"));
        // The engine switches to simpler meshes by itself, so all quality levels share a template.
        string models = Path.Combine(build, "PlayerModel");
        foreach (var (template, endings) in new[]
        {
            ("Outfield_Low", "_HQ _N _S"), ("Keeper_Low", "_HQ _N _S"), ("PlayerBlueOfficial", "_S"),
        })
            foreach (string ending in endings.Split(' '))
                File.Copy(Path.Combine(models, template + ".txt"), Path.Combine(models, template + ending + ".txt"), true);
    }

    /// <summary>Copies files that the game reads as they are. A line `#use Name` includes the file Name.part.</summary>
    static void Copy(string from, string to, string ending, StepOutput output)
    {
        foreach (string file in Directory.EnumerateFiles(from, "*" + ending, SearchOption.AllDirectories))
            File.WriteAllText(output.Add(Path.Combine(to, Path.GetRelativePath(from, file))), string.Concat(File.ReadLines(file)
                .Select(line => line.StartsWith("#use ")
                    ? File.ReadAllText(Path.Combine(from, line[5..].Trim() + ".part")) : line + "\n")));
    }

    /// <summary>Checks that each mood sets the volumes of the same groups. The game ignores anything else.</summary>
    static void CheckMixer(string file)
    {
        Faults faults = new();
        string[][] moods = [.. ContentFiles.ReadWords(file)];
        string[] groups = [.. moods[0][1..].Select(volume => volume.Split('=')[0])];
        foreach (string[] mood in moods)
            faults.Expect(mood[1..].Select(volume => volume.Split('=')[0]).SequenceEqual(groups)
                && mood[1..].All(volume => float.TryParse(volume.Split('=')[^1], CultureInfo.InvariantCulture, out _)),
                $"scene/layouts/mixer.txt: {mood[0]} must set {string.Join(", ", groups)}, each to a number");
        faults.ThrowIfAny();
    }

    /// <summary>Writes copies of the match's scene in which some lines are changed, such as `SceneBattle_evening`.</summary>
    static void WriteSceneVariants(string file, string scenes)
    {
        ILookup<string, string> variants = File.ReadLines(file).Where(line => line.Length > 0 && line[0] != '#')
            .Select(line => line.Split(' ', 2, StringSplitOptions.RemoveEmptyEntries | StringSplitOptions.TrimEntries))
            .ToLookup(parts => parts[0], parts =>
                parts.Length == 2 ? parts[1] : throw new ContentException($"scene/variants.txt: {parts[0]} changes nothing"));
        foreach (string name in variants.Select(variant => variant.Key).Append("small_evening"))
        {
            string[] scene = File.ReadAllLines(scenes + "new.txt");
            foreach (string change in name.Split('_').SelectMany(part => variants[part]))
            {
                string node = change[0] == '"' ? change[..(change.IndexOf('"', 1) + 1)] : change.Split(' ')[0];
                int line = Array.FindIndex(scene, text => text.TrimStart().StartsWith(node + " "));
                if (line < 0) throw new ContentException($"scene/variants.txt: the scene has no {node}");
                scene[line] += " " + change[node.Length..].Trim();
            }
            File.WriteAllLines(scenes + name + ".txt", scene);
        }
    }
}
