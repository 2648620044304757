using System.Text.RegularExpressions;

namespace Content;

/// <summary>Builds the layouts of the menus, their icons and their texts.</summary>
static class UiBuild
{
    public static IEnumerable<string> Sources(string content) =>
        new[] { "ui", "texts" }
            .SelectMany(folder => Directory.EnumerateFiles(Path.Combine(content, folder), "*", SearchOption.AllDirectories))
            .Append(Path.Combine(content, "controls.txt"));

    public static void Run(string content, string build)
    {
        Faults faults = new();
        StepOutput output = new(build, "ui");
        string from = Path.Combine(content, "ui");
        IconDrawing.DrawAll(Path.Combine(from, "icons.txt"), output, faults);
        HashSet<string> words = CopyTexts(Path.Combine(content, "texts"), output, faults);

        List<string> layouts = [];
        foreach (string file in Directory.EnumerateFiles(from, "*.txt", SearchOption.AllDirectories)
            .Order(StringComparer.Ordinal))
        {
            string name = Path.GetRelativePath(from, file).Replace('\\', '/');
            if (name == "icons.txt") continue;
            string text = File.ReadAllText(file);
            File.WriteAllText(output.Add("ui/" + name), text);
            layouts.Add("ui/" + name[..^4]);
            foreach (Match word in Regex.Matches(text, @"=""?@(\w+)"))
                faults.Expect(words.Contains(word.Groups[1].Value), $"{name}: there is no text \"{word.Groups[1].Value}\".");
        }
        File.Copy(Path.Combine(content, "controls.txt"), output.Add("controls.txt"), true);
        output.DeleteStale();
        TryLayouts(build, layouts, faults);
        faults.ThrowIfAny();
    }

    /// <summary>Instantiates each layout once and reports everything that it lacks.</summary>
    static void TryLayouts(string build, List<string> layouts, Faults faults)
    {
        void Note(Engine.LogEntry entry) => faults.Add(entry.Text);
        Engine.Log.Written += Note;
        Engine.Assets.AddFolder(build);
        Engine.App.Start(false);
        foreach (string layout in layouts)
        {
            Engine.Node screen = new Engine.Node("screen").Add<Engine.Canvas>().Node;
            Engine.Assets.Make(layout, screen);
            // Lists need one row, otherwise errors in their row layout stay hidden.
            foreach (Engine.ListView list in screen.All<Engine.ListView>()) list.Count = 1;
        }
        Engine.App.Tick();
        Engine.App.Stop();
        Engine.Log.Written -= Note;
    }

    /// <summary>Copies the texts, lines of `key,text` in which `^` starts a new line, and returns all keys.</summary>
    static HashSet<string> CopyTexts(string from, StepOutput output, Faults faults)
    {
        HashSet<string> words = [];
        foreach (string file in Directory.EnumerateFiles(from, "*.csv"))
        {
            HashSet<string> own = [];
            int number = 0;
            foreach (string line in File.ReadLines(file))
                if (number++ > 0 && line.Trim() != "")
                {
                    string[] parts = line.Split(',');
                    faults.Expect(parts.Length == 2 && !line.Contains('@'),
                        $"{Path.GetFileName(file)}, line {number}: write a key, a comma and a text without \"@\". "
                        + "For a comma in the text, write \";\".");
                    faults.Expect(own.Add(parts[0]),
                        $"{Path.GetFileName(file)}, line {number}: \"{parts[0]}\" is defined twice.");
                }
            words.UnionWith(own);
            File.Copy(file, output.Add("texts/" + Path.GetFileName(file)), true);
        }
        return words;
    }
}
