namespace Content;

/// <summary>Builds what an update contains beside changed files: the release notes in `New.txt`, and hand-painted shirts. The
/// game keeps these in a separate package.</summary>
static class ExtrasBuild
{
    static string Folder(string content) => Path.Combine(content, "new");

    public static IEnumerable<string> Sources(string content) => Directory.EnumerateFiles(Folder(content));

    /// <summary>Names of the hand-painted shirts, as the `TeamShirt` table refers to them.</summary>
    public static IEnumerable<string> Shirts(string content) =>
        Directory.EnumerateFiles(Folder(content), "*.png").Select(file => Path.GetFileNameWithoutExtension(file));

    public static void Run(string content, string build)
    {
        // Maximum number of lines: more do not fit into the message that shows them in the game.
        const int maxLines = 3;
        Faults faults = new();
        StepOutput output = new(build, "new");
        foreach (string file in Sources(content))
        {
            if (file.EndsWith(".txt", StringComparison.Ordinal))
                faults.Expect(File.ReadAllText(file).Split("\n----\n").All(half => half.Trim().Split('\n').Length <= maxLines),
                    $"new/{Path.GetFileName(file)} has more than {maxLines} lines in one language.");
            File.Copy(file, output.Add(Path.Combine(Engine.UpdatePaths.ExtrasFolder, Path.GetFileName(file))), true);
        }
        output.DeleteStale();
        faults.ThrowIfAny();
    }
}
