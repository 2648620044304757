namespace Content;

/// The texts that a server hands out to its players: news, rules, what is kept about them.
static class WebBuild
{
    public static IEnumerable<string> Sources(string content) =>
        Directory.EnumerateFiles(Path.Combine(content, "web"), "*", SearchOption.AllDirectories);

    public static void Run(string content, string build)
    {
        Faults faults = new();
        foreach (string file in Sources(content))
        {
            string name = Path.GetRelativePath(content, file), copy = Path.Combine(build, name);
            faults.Expect(new FileInfo(file).Length > 0, $"{name} is empty: the game would take it for a failed download.");
            Directory.CreateDirectory(Path.GetDirectoryName(copy)!);
            File.Copy(file, copy, true);
        }
        faults.Check();
    }
}
