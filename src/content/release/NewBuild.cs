namespace Content;

/// <summary>What an update brings beside changed files: "New.txt", which says what is new, and shirts that somebody has painted.
/// The game keeps them in a package of their own.</summary>
static class NewBuild
{
    static string Folder(string content) => Path.Combine(content, "new");

    public static IEnumerable<string> Sources(string content) => Directory.EnumerateFiles(Folder(content));

    /// <summary>By the names that the shirt table may give them.</summary>
    public static IEnumerable<string> Shirts(string content) =>
        Directory.EnumerateFiles(Folder(content), "*.png").Select(file => Path.GetFileNameWithoutExtension(file));

    public static void Run(string content, string build)
    {
        // So many the letter has room for.
        const int lines = 3;
        Faults faults = new();
        MadeFiles made = new(build, "new");
        foreach (string file in Sources(content))
        {
            if (file.EndsWith(".txt", StringComparison.Ordinal))
                faults.Expect(File.ReadAllText(file).Split("\n----\n").All(half => half.Trim().Split('\n').Length <= lines),
                    $"new/{Path.GetFileName(file)} has more than {lines} lines in one language.");
            File.Copy(file, made.Add(Path.Combine(Engine.Releases.New, Path.GetFileName(file))), true);
        }
        made.DeleteOldOnes();
        faults.Check();
    }
}
