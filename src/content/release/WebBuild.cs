namespace Content;

/// <summary>Copies the texts that a server offers to its players: news, terms of use and privacy notice.</summary>
static class WebBuild
{
    public static IEnumerable<string> Sources(string content) =>
        Directory.EnumerateFiles(Path.Combine(content, "web"), "*", SearchOption.AllDirectories);

    public static void Run(string content, string build)
    {
        Faults faults = new();
        StepOutput output = new(build, "web");
        foreach (string file in Sources(content))
        {
            string name = Path.GetRelativePath(content, file).Replace('\\', '/');
            faults.Expect(new FileInfo(file).Length > 0, $"{name} is empty: the game would take it for a failed download.");
            File.Copy(file, output.Add(name), true);
        }
        output.DeleteStale();
        faults.ThrowIfAny();
    }
}
